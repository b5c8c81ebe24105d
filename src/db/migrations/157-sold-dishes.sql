-- Removing a dish, a size or an option asks whether any order names it, and the server may remove hundreds at once.
CREATE INDEX IF NOT EXISTS idx_order_items_menu ON order_items (menu_item_id);
CREATE INDEX IF NOT EXISTS idx_order_items_varian ON order_items (variant_id) WHERE variant_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_order_item_modifiers_pilihan ON order_item_modifiers (option_id);
CREATE INDEX IF NOT EXISTS idx_order_item_components_isi ON order_item_components (child_item_id);
