-- Every synced row counts its unsent changes, as orders do. A push clears the dirty mark only where
-- the count still is what it sent.
ALTER TABLE attendances ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_attendances_versi_lokal AFTER UPDATE ON attendances
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE attendances SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE audit_log ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_audit_log_versi_lokal AFTER UPDATE ON audit_log
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE audit_log SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE cash_denominations ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_cash_denominations_versi_lokal AFTER UPDATE ON cash_denominations
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE cash_denominations SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE cash_mutations ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_cash_mutations_versi_lokal AFTER UPDATE ON cash_mutations
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE cash_mutations SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE customers ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_customers_versi_lokal AFTER UPDATE ON customers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE customers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE delivery_partners ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_delivery_partners_versi_lokal AFTER UPDATE ON delivery_partners
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE delivery_partners SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE dining_reservations ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_dining_reservations_versi_lokal AFTER UPDATE ON dining_reservations
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE dining_reservations SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE dining_rooms ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_dining_rooms_versi_lokal AFTER UPDATE ON dining_rooms
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE dining_rooms SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE dining_tables ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_dining_tables_versi_lokal AFTER UPDATE ON dining_tables
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE dining_tables SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE expense_categories ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_expense_categories_versi_lokal AFTER UPDATE ON expense_categories
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE expense_categories SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE expenses ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_expenses_versi_lokal AFTER UPDATE ON expenses
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE expenses SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE inventory_materials ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_inventory_materials_versi_lokal AFTER UPDATE ON inventory_materials
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE inventory_materials SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE item_modifiers ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_item_modifiers_versi_lokal AFTER UPDATE ON item_modifiers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE item_modifiers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE item_recipes ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_item_recipes_versi_lokal AFTER UPDATE ON item_recipes
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE item_recipes SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE item_variants ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_item_variants_versi_lokal AFTER UPDATE ON item_variants
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE item_variants SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE kitchens ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_kitchens_versi_lokal AFTER UPDATE ON kitchens
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE kitchens SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE loyalty_birthday_claims ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_loyalty_birthday_claims_versi_lokal AFTER UPDATE ON loyalty_birthday_claims
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_birthday_claims SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE loyalty_members ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_loyalty_members_versi_lokal AFTER UPDATE ON loyalty_members
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_members SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE loyalty_point_logs ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_loyalty_point_logs_versi_lokal AFTER UPDATE ON loyalty_point_logs
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_point_logs SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE loyalty_programs ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_loyalty_programs_versi_lokal AFTER UPDATE ON loyalty_programs
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_programs SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE loyalty_tiers ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_loyalty_tiers_versi_lokal AFTER UPDATE ON loyalty_tiers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_tiers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE material_categories ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_material_categories_versi_lokal AFTER UPDATE ON material_categories
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE material_categories SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE material_units ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_material_units_versi_lokal AFTER UPDATE ON material_units
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE material_units SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE menu_categories ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_menu_categories_versi_lokal AFTER UPDATE ON menu_categories
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE menu_categories SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE menu_images ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_menu_images_versi_lokal AFTER UPDATE ON menu_images
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE menu_images SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE menu_item_components ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_menu_item_components_versi_lokal AFTER UPDATE ON menu_item_components
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE menu_item_components SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE menu_items ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_menu_items_versi_lokal AFTER UPDATE ON menu_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE menu_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE modifier_options ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_modifier_options_versi_lokal AFTER UPDATE ON modifier_options
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE modifier_options SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE modifiers ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_modifiers_versi_lokal AFTER UPDATE ON modifiers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE modifiers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE order_discounts ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_order_discounts_versi_lokal AFTER UPDATE ON order_discounts
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE order_discounts SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE order_item_components ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_order_item_components_versi_lokal AFTER UPDATE ON order_item_components
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE order_item_components SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE order_item_modifiers ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_order_item_modifiers_versi_lokal AFTER UPDATE ON order_item_modifiers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE order_item_modifiers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE order_items ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_order_items_versi_lokal AFTER UPDATE ON order_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE order_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE outlet_stocks ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_outlet_stocks_versi_lokal AFTER UPDATE ON outlet_stocks
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE outlet_stocks SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE outlets ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_outlets_versi_lokal AFTER UPDATE ON outlets
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE outlets SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE payment_methods ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_payment_methods_versi_lokal AFTER UPDATE ON payment_methods
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE payment_methods SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE price_level_prices ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_price_level_prices_versi_lokal AFTER UPDATE ON price_level_prices
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE price_level_prices SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE price_levels ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_price_levels_versi_lokal AFTER UPDATE ON price_levels
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE price_levels SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE production_items ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_production_items_versi_lokal AFTER UPDATE ON production_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE production_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE productions ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_productions_versi_lokal AFTER UPDATE ON productions
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE productions SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE promotions ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_promotions_versi_lokal AFTER UPDATE ON promotions
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE promotions SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE purchase_order_items ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_purchase_order_items_versi_lokal AFTER UPDATE ON purchase_order_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE purchase_order_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE purchase_orders ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_purchase_orders_versi_lokal AFTER UPDATE ON purchase_orders
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE purchase_orders SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE receivable_payments ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_receivable_payments_versi_lokal AFTER UPDATE ON receivable_payments
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE receivable_payments SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE receivables ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_receivables_versi_lokal AFTER UPDATE ON receivables
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE receivables SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE refund_items ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_refund_items_versi_lokal AFTER UPDATE ON refund_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE refund_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE refunds ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_refunds_versi_lokal AFTER UPDATE ON refunds
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE refunds SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE resep_tambahan ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_resep_tambahan_versi_lokal AFTER UPDATE ON resep_tambahan
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE resep_tambahan SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE resep_varian ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_resep_varian_versi_lokal AFTER UPDATE ON resep_varian
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE resep_varian SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE reservasi_barang ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_reservasi_barang_versi_lokal AFTER UPDATE ON reservasi_barang
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE reservasi_barang SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE satuan_konversi ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_satuan_konversi_versi_lokal AFTER UPDATE ON satuan_konversi
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE satuan_konversi SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE shifts ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_shifts_versi_lokal AFTER UPDATE ON shifts
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE shifts SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE stock_mutations ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_stock_mutations_versi_lokal AFTER UPDATE ON stock_mutations
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE stock_mutations SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE stock_transfer_items ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_stock_transfer_items_versi_lokal AFTER UPDATE ON stock_transfer_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE stock_transfer_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE stock_transfers ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_stock_transfers_versi_lokal AFTER UPDATE ON stock_transfers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE stock_transfers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE supplier_payments ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_supplier_payments_versi_lokal AFTER UPDATE ON supplier_payments
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE supplier_payments SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE suppliers ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_suppliers_versi_lokal AFTER UPDATE ON suppliers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE suppliers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE teknisi ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_teknisi_versi_lokal AFTER UPDATE ON teknisi
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE teknisi SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE user_permissions ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_user_permissions_versi_lokal AFTER UPDATE ON user_permissions
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE user_permissions SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE users ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_users_versi_lokal AFTER UPDATE ON users
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE users SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE voucher_usages ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_voucher_usages_versi_lokal AFTER UPDATE ON voucher_usages
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE voucher_usages SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
ALTER TABLE vouchers ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_vouchers_versi_lokal AFTER UPDATE ON vouchers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE vouchers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER IF NOT EXISTS trg_orders_versi_awal AFTER INSERT ON orders
WHEN NEW.is_dirty = 1 AND COALESCE(NEW.versi_lokal, 0) = 0
BEGIN
  UPDATE orders SET versi_lokal = 1 WHERE rowid = NEW.rowid;
END;
-- Pulled groups that could not be applied yet, kept whole.
CREATE TABLE IF NOT EXISTS tarikan_tertunda (
  unit TEXT PRIMARY KEY,
  tabel TEXT NOT NULL,
  baris TEXT NOT NULL DEFAULT '',
  pernyataan TEXT NOT NULL,
  pertama TEXT NOT NULL,
  terakhir TEXT NOT NULL,
  gagal INTEGER NOT NULL DEFAULT 0,
  pesan TEXT NOT NULL DEFAULT ''
);
-- Unsent rows of an outlet that the server had cleared, kept for the owner to decide on.
CREATE TABLE IF NOT EXISTS karantina_kosong (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  kosong_ke_asal INTEGER,
  kelompok TEXT NOT NULL,
  tabel TEXT NOT NULL,
  baris_id TEXT NOT NULL,
  urutan INTEGER NOT NULL,
  isi TEXT NOT NULL,
  dibuat TEXT NOT NULL,
  keputusan TEXT,
  diputuskan_pada TEXT,
  diputuskan_oleh TEXT
);
CREATE INDEX IF NOT EXISTS idx_karantina_kosong_kelompok ON karantina_kosong (kelompok);
