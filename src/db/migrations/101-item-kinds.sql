-- NULL is unknown: a default would be proposed to the server and overturn the owner's label.
ALTER TABLE menu_items ADD COLUMN jenis_item TEXT;
UPDATE menu_items SET jenis_item = 'paket' WHERE is_bundle = 1 AND COALESCE(jenis_item, '') <> 'paket';
-- A recipe line refuses the quantity 0 that the server takes for removed, hence a mark of its own.
ALTER TABLE item_recipes ADD COLUMN dicabut INTEGER NOT NULL DEFAULT 0;
DROP TRIGGER IF EXISTS trg_bundle_no_promote_with_recipe;
CREATE TRIGGER IF NOT EXISTS trg_bundle_no_promote_with_recipe BEFORE UPDATE OF is_bundle ON menu_items
WHEN NEW.is_bundle = 1 AND OLD.is_bundle = 0 AND EXISTS (
  SELECT 1 FROM item_recipes WHERE item_id = NEW.id AND quantity > 0 AND COALESCE(dicabut, 0) = 0
)
BEGIN
  SELECT RAISE(ABORT, 'Menu ini punya resep sendiri. Hapus resepnya dulu sebelum dijadikan paket.');
END;
