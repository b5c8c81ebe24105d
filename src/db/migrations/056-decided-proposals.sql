ALTER TABLE usulan_tertunda ADD COLUMN status TEXT NOT NULL DEFAULT 'menunggu';
ALTER TABLE usulan_tertunda ADD COLUMN catatan TEXT;
ALTER TABLE usulan_tertunda ADD COLUMN diputus_pada TEXT;
