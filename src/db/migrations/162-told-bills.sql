-- What the central server was last known to say of an unpaid bill (isi), and what this tablet had changed of it until
-- then (ubahan): so that a copy which knows less undoes nothing. It is never sent.
CREATE TABLE IF NOT EXISTS nota_pusat (
  order_id TEXT PRIMARY KEY,
  isi TEXT NOT NULL,
  ubahan TEXT NOT NULL DEFAULT '{}'
);
