ALTER TABLE menu_items ADD COLUMN is_bundle INTEGER NOT NULL DEFAULT 0;
CREATE TABLE IF NOT EXISTS menu_item_components (
  id TEXT PRIMARY KEY,
  parent_item_id TEXT NOT NULL REFERENCES menu_items(id) ON DELETE CASCADE,
  child_item_id TEXT NOT NULL REFERENCES menu_items(id),
  quantity REAL NOT NULL CHECK (quantity > 0),
  sort_order INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1,
  UNIQUE (parent_item_id, child_item_id)
);
CREATE INDEX IF NOT EXISTS idx_menu_item_components_parent ON menu_item_components (parent_item_id);
CREATE INDEX IF NOT EXISTS idx_menu_item_components_child ON menu_item_components (child_item_id);
CREATE TABLE IF NOT EXISTS order_item_components (
  id TEXT PRIMARY KEY,
  order_item_id TEXT NOT NULL REFERENCES order_items(id) ON DELETE CASCADE,
  child_item_id TEXT REFERENCES menu_items(id),
  name TEXT NOT NULL,
  quantity REAL NOT NULL,
  hpp_snapshot REAL NOT NULL DEFAULT 0,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
);
CREATE INDEX IF NOT EXISTS idx_order_item_components_item ON order_item_components (order_item_id);
-- A bundle holds single items only, and is sold without recipe, variants or options of its own:
-- stock and cost would otherwise be counted twice.
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_self BEFORE INSERT ON menu_item_components
WHEN NEW.parent_item_id = NEW.child_item_id
BEGIN
  SELECT RAISE(ABORT, 'Paket tidak boleh memuat dirinya sendiri.');
END;
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_nested BEFORE INSERT ON menu_item_components
WHEN NEW.parent_item_id <> NEW.child_item_id AND (SELECT is_bundle FROM menu_items WHERE id = NEW.child_item_id) = 1
BEGIN
  SELECT RAISE(ABORT, 'Komponen paket harus menu satuan, bukan paket lain.');
END;
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_promote BEFORE UPDATE OF is_bundle ON menu_items
WHEN NEW.is_bundle = 1 AND OLD.is_bundle = 0 AND EXISTS (SELECT 1 FROM menu_item_components WHERE child_item_id = NEW.id)
BEGIN
  SELECT RAISE(ABORT, 'Menu ini sudah dipakai sebagai komponen paket lain, jadi tidak bisa dijadikan paket.');
END;
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_recipe BEFORE INSERT ON item_recipes
WHEN (SELECT is_bundle FROM menu_items WHERE id = NEW.item_id) = 1
BEGIN
  SELECT RAISE(ABORT, 'Paket tidak boleh punya resep sendiri — stoknya dipotong lewat resep komponennya.');
END;
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_promote_with_recipe BEFORE UPDATE OF is_bundle ON menu_items
WHEN NEW.is_bundle = 1 AND OLD.is_bundle = 0 AND EXISTS (SELECT 1 FROM item_recipes WHERE item_id = NEW.id)
BEGIN
  SELECT RAISE(ABORT, 'Menu ini punya resep sendiri. Hapus resepnya dulu sebelum dijadikan paket.');
END;
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_variant BEFORE INSERT ON item_variants
WHEN (SELECT is_bundle FROM menu_items WHERE id = NEW.item_id) = 1
BEGIN
  SELECT RAISE(ABORT, 'Paket tidak boleh punya varian. Buat paket terpisah untuk setiap pilihan.');
END;
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_modifier BEFORE INSERT ON item_modifiers
WHEN (SELECT is_bundle FROM menu_items WHERE id = NEW.item_id) = 1
BEGIN
  SELECT RAISE(ABORT, 'Paket tidak boleh punya modifier tambahan.');
END;
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_promote_with_variant BEFORE UPDATE OF is_bundle ON menu_items
WHEN NEW.is_bundle = 1 AND OLD.is_bundle = 0 AND EXISTS (SELECT 1 FROM item_variants WHERE item_id = NEW.id)
BEGIN
  SELECT RAISE(ABORT, 'Menu ini punya varian. Hapus variannya dulu sebelum dijadikan paket.');
END;
