-- What has left here of such a row since the server last answered: it may have arrived, and come back.
ALTER TABLE baris_pusat ADD COLUMN terkirim TEXT NOT NULL DEFAULT '[]';
