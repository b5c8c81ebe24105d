-- The first tables. Later changes are migrations: an existing table keeps the columns it has.
PRAGMA foreign_keys = ON;

CREATE TABLE IF NOT EXISTS app_settings (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL,
  updated_at TEXT
);

CREATE TABLE IF NOT EXISTS outlets (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  address TEXT,
  phone TEXT,
  tax_type TEXT DEFAULT 'pb1',
  stok_offline_ketat INTEGER NOT NULL DEFAULT 0,
  tax_rate REAL DEFAULT 10,
  service_charge_rate REAL DEFAULT 0,
  price_mode TEXT DEFAULT 'exclude',
  rounding_mode TEXT DEFAULT 'off',
  rounding_to INTEGER DEFAULT 0,
  payment_cash INTEGER DEFAULT 1,
  payment_qris INTEGER DEFAULT 0,
  payment_edc INTEGER DEFAULT 0,
  payment_transfer INTEGER DEFAULT 0,
  qris_image_path TEXT,
  qris_merchant_name TEXT,
  qris_mode TEXT DEFAULT 'static',
  qris_nmid TEXT,
  qris_merchant_city TEXT,
  transfer_bank_name TEXT,
  transfer_account_number TEXT,
  transfer_account_name TEXT,
  receipt_business_name TEXT,
  receipt_tagline TEXT,
  receipt_logo_path TEXT,
  receipt_logo_bitmap_path TEXT,
  receipt_logo_enabled INTEGER DEFAULT 0,
  receipt_instagram TEXT,
  receipt_website TEXT,
  receipt_npwp TEXT,
  receipt_title TEXT DEFAULT 'NOTA PEMBAYARAN',
  receipt_footer TEXT,
  receipt_show_service INTEGER DEFAULT 1,
  receipt_show_tax INTEGER DEFAULT 1,
  receipt_show_rounding INTEGER DEFAULT 1,
  receipt_show_cashier INTEGER DEFAULT 1,
  receipt_show_table INTEGER DEFAULT 1,
  receipt_show_order_number INTEGER DEFAULT 1,
  receipt_template TEXT NOT NULL DEFAULT 'ringkas',
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS users (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  email TEXT UNIQUE,
  password_hash TEXT,
  pin_hash TEXT,
  role TEXT NOT NULL,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS user_permissions (
  user_id TEXT PRIMARY KEY REFERENCES users(id),
  can_discount_item INTEGER DEFAULT 1,
  can_discount_order INTEGER DEFAULT 1,
  can_discount_bypass_approval INTEGER DEFAULT 0,
  can_change_price INTEGER DEFAULT 0,
  can_cancel_order INTEGER DEFAULT 1,
  can_void_order INTEGER DEFAULT 0,
  can_refund INTEGER DEFAULT 0,
  can_reprint INTEGER DEFAULT 1,
  can_close_shift INTEGER DEFAULT 1,
  can_view_sales_report INTEGER DEFAULT 1,
  can_view_profit_report INTEGER DEFAULT 0,
  can_export_csv INTEGER DEFAULT 0,
  can_add_edit_menu INTEGER DEFAULT 0,
  can_delete_menu INTEGER DEFAULT 0,
  can_access_outlet_settings INTEGER DEFAULT 0,
  can_manage_staff INTEGER DEFAULT 0,
  can_input_stock_mutation INTEGER DEFAULT 1,
  can_input_purchase INTEGER DEFAULT 0,
  can_delete_local_data INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS menu_categories (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  sort_order INTEGER DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  printer_target TEXT DEFAULT 'kasir',
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS menu_items (
  id TEXT PRIMARY KEY,
  category_id TEXT REFERENCES menu_categories(id),
  name TEXT NOT NULL,
  description TEXT,
  base_price REAL NOT NULL,
  hpp REAL DEFAULT 0,
  is_available INTEGER DEFAULT 1,
  is_active INTEGER DEFAULT 1,
  sort_order INTEGER DEFAULT 0,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS menu_images (
  id TEXT PRIMARY KEY,
  item_id TEXT REFERENCES menu_items(id),
  local_path TEXT,
  server_url TEXT,
  sort_order INTEGER DEFAULT 0,
  is_primary INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS item_variants (
  id TEXT PRIMARY KEY,
  item_id TEXT REFERENCES menu_items(id),
  name TEXT NOT NULL,
  price REAL NOT NULL,
  is_active INTEGER DEFAULT 1
);

CREATE TABLE IF NOT EXISTS modifiers (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  is_required INTEGER DEFAULT 0,
  min_select INTEGER DEFAULT 0,
  max_select INTEGER DEFAULT 1,
  is_active INTEGER DEFAULT 1
);

CREATE TABLE IF NOT EXISTS modifier_options (
  id TEXT PRIMARY KEY,
  modifier_id TEXT REFERENCES modifiers(id),
  name TEXT NOT NULL,
  price REAL DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  sort_order INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS item_modifiers (
  item_id TEXT REFERENCES menu_items(id),
  modifier_id TEXT REFERENCES modifiers(id),
  PRIMARY KEY (item_id, modifier_id)
);

CREATE TABLE IF NOT EXISTS price_levels (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  description TEXT,
  is_default INTEGER DEFAULT 0,
  sort_order INTEGER DEFAULT 0,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS price_level_prices (
  id TEXT PRIMARY KEY,
  level_id TEXT REFERENCES price_levels(id),
  item_id TEXT REFERENCES menu_items(id),
  price REAL NOT NULL
);

CREATE TABLE IF NOT EXISTS promotions (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  type TEXT NOT NULL,
  value_type TEXT NOT NULL,
  value REAL NOT NULL,
  buy_qty INTEGER DEFAULT 1,
  get_qty INTEGER DEFAULT 1,
  get_item_id TEXT,
  get_discount_pct REAL,
  category_id TEXT,
  item_id TEXT,
  active_from TEXT,
  active_to TEXT,
  active_hours_start TEXT,
  active_hours_end TEXT,
  active_days TEXT,
  is_active INTEGER DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS vouchers (
  id TEXT PRIMARY KEY,
  code TEXT NOT NULL UNIQUE,
  promotion_id TEXT REFERENCES promotions(id),
  max_uses INTEGER DEFAULT 1,
  used_count INTEGER DEFAULT 0,
  valid_from TEXT,
  valid_to TEXT,
  is_active INTEGER DEFAULT 1
);

CREATE TABLE IF NOT EXISTS voucher_usages (
  id TEXT PRIMARY KEY,
  voucher_id TEXT REFERENCES vouchers(id),
  order_id TEXT,
  used_at TEXT,
  used_by TEXT REFERENCES users(id)
);

CREATE TABLE IF NOT EXISTS dining_rooms (
  id TEXT PRIMARY KEY,
  outlet_id TEXT REFERENCES outlets(id),
  name TEXT NOT NULL,
  sort_order INTEGER DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS dining_tables (
  id TEXT PRIMARY KEY,
  room_id TEXT REFERENCES dining_rooms(id),
  table_number TEXT NOT NULL,
  capacity INTEGER DEFAULT 4,
  status TEXT DEFAULT 'available',
  current_order_id TEXT,
  qr_token TEXT,
  is_active INTEGER DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS shifts (
  id TEXT PRIMARY KEY,
  outlet_id TEXT REFERENCES outlets(id),
  user_id TEXT REFERENCES users(id),
  name TEXT,
  opened_at TEXT NOT NULL,
  closed_at TEXT,
  opening_cash REAL DEFAULT 0,
  closing_cash_expected REAL,
  closing_cash_actual REAL,
  cash_difference REAL,
  status TEXT DEFAULT 'open',
  notes TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS cash_mutations (
  id TEXT PRIMARY KEY,
  shift_id TEXT REFERENCES shifts(id),
  type TEXT NOT NULL,
  amount REAL NOT NULL,
  description TEXT,
  created_at TEXT,
  created_by TEXT REFERENCES users(id),
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS orders (
  id TEXT PRIMARY KEY,
  local_order_number TEXT NOT NULL,
  server_order_number TEXT,
  shift_id TEXT REFERENCES shifts(id),
  outlet_id TEXT REFERENCES outlets(id),
  user_id TEXT REFERENCES users(id),
  order_type TEXT NOT NULL,
  table_id TEXT REFERENCES dining_tables(id),
  reservation_id TEXT,
  customer_name TEXT,
  customer_phone TEXT,
  customer_address TEXT,
  price_level_id TEXT REFERENCES price_levels(id),
  subtotal REAL DEFAULT 0,
  discount_amount REAL DEFAULT 0,
  discount_pct REAL DEFAULT 0,
  service_charge_amount REAL DEFAULT 0,
  tax_amount REAL DEFAULT 0,
  rounding_amount REAL DEFAULT 0,
  total REAL DEFAULT 0,
  payment_method TEXT,
  cash_tendered REAL,
  change_amount REAL,
  deposit_amount REAL DEFAULT 0,
  void_reason TEXT,
  voided_by TEXT REFERENCES users(id),
  voided_at TEXT,
  status TEXT DEFAULT 'open',
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0,
  payment_proof_image TEXT
);
CREATE INDEX IF NOT EXISTS idx_orders_status ON orders (status);
CREATE INDEX IF NOT EXISTS idx_orders_created_at ON orders (created_at);
CREATE INDEX IF NOT EXISTS idx_orders_is_dirty ON orders (is_dirty);

CREATE TABLE IF NOT EXISTS order_items (
  id TEXT PRIMARY KEY,
  order_id TEXT REFERENCES orders(id),
  menu_item_id TEXT REFERENCES menu_items(id),
  variant_id TEXT REFERENCES item_variants(id),
  name TEXT NOT NULL,
  unit_price REAL NOT NULL,
  quantity INTEGER NOT NULL,
  subtotal REAL NOT NULL,
  discount_amount REAL DEFAULT 0,
  notes TEXT,
  status TEXT DEFAULT 'pending',
  cancelled INTEGER DEFAULT 0,
  cancel_reason TEXT
);
CREATE INDEX IF NOT EXISTS idx_order_items_order_id ON order_items (order_id);

CREATE TABLE IF NOT EXISTS order_item_modifiers (
  id TEXT PRIMARY KEY,
  order_item_id TEXT REFERENCES order_items(id),
  modifier_id TEXT,
  option_id TEXT REFERENCES modifier_options(id),
  option_name TEXT NOT NULL,
  price REAL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS order_discounts (
  id TEXT PRIMARY KEY,
  order_id TEXT REFERENCES orders(id),
  promotion_id TEXT REFERENCES promotions(id),
  voucher_id TEXT REFERENCES vouchers(id),
  type TEXT NOT NULL,
  value_type TEXT NOT NULL,
  value REAL NOT NULL,
  amount REAL NOT NULL,
  approved_by TEXT REFERENCES users(id)
);

CREATE TABLE IF NOT EXISTS inventory_materials (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  unit TEXT NOT NULL,
  cost REAL DEFAULT 0,
  min_stock REAL DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS outlet_stocks (
  id TEXT PRIMARY KEY,
  material_id TEXT REFERENCES inventory_materials(id),
  quantity REAL DEFAULT 0,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS stock_mutations (
  id TEXT PRIMARY KEY,
  material_id TEXT REFERENCES inventory_materials(id),
  type TEXT NOT NULL,
  quantity REAL NOT NULL,
  notes TEXT,
  purchase_order_id TEXT,
  created_at TEXT,
  created_by TEXT REFERENCES users(id),
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS suppliers (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  address TEXT,
  phone TEXT,
  email TEXT,
  notes TEXT,
  is_active INTEGER DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS purchase_orders (
  id TEXT PRIMARY KEY,
  supplier_id TEXT REFERENCES suppliers(id),
  purchase_date TEXT NOT NULL,
  invoice_number TEXT,
  notes TEXT,
  total_amount REAL DEFAULT 0,
  created_at TEXT,
  created_by TEXT REFERENCES users(id),
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS purchase_order_items (
  id TEXT PRIMARY KEY,
  purchase_order_id TEXT REFERENCES purchase_orders(id),
  material_id TEXT REFERENCES inventory_materials(id),
  quantity REAL NOT NULL,
  unit_cost REAL NOT NULL,
  total_cost REAL NOT NULL
);

CREATE TABLE IF NOT EXISTS dining_reservations (
  id TEXT PRIMARY KEY,
  outlet_id TEXT REFERENCES outlets(id),
  table_id TEXT REFERENCES dining_tables(id),
  customer_name TEXT NOT NULL,
  customer_phone TEXT,
  party_size INTEGER DEFAULT 2,
  reservation_date TEXT NOT NULL,
  arrival_time TEXT NOT NULL,
  grace_period_minutes INTEGER DEFAULT 15,
  notes TEXT,
  deposit_amount REAL DEFAULT 0,
  deposit_method TEXT,
  status TEXT DEFAULT 'confirmed',
  created_at TEXT,
  updated_at TEXT,
  created_by TEXT REFERENCES users(id),
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS audit_log (
  id TEXT PRIMARY KEY,
  category TEXT NOT NULL,
  action TEXT NOT NULL,
  user_id TEXT REFERENCES users(id),
  user_name TEXT,
  target_id TEXT,
  target_type TEXT,
  detail TEXT,
  created_at TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_audit_created_at ON audit_log (created_at);
CREATE INDEX IF NOT EXISTS idx_audit_user_id ON audit_log (user_id);
CREATE INDEX IF NOT EXISTS idx_audit_target_id ON audit_log (target_id);

CREATE TABLE IF NOT EXISTS sync_log (
  id TEXT PRIMARY KEY,
  direction TEXT NOT NULL,
  status TEXT NOT NULL,
  records_pushed INTEGER DEFAULT 0,
  records_pulled INTEGER DEFAULT 0,
  error_message TEXT,
  started_at TEXT,
  finished_at TEXT
);

CREATE TABLE IF NOT EXISTS backup_log (
  id TEXT PRIMARY KEY,
  file_name TEXT NOT NULL,
  file_path TEXT NOT NULL,
  file_size_bytes INTEGER,
  created_at TEXT NOT NULL,
  status TEXT DEFAULT 'success'
);

CREATE TABLE IF NOT EXISTS printer_configs (
  type TEXT PRIMARY KEY,
  device_id TEXT NOT NULL,
  device_name TEXT,
  width_mm INTEGER DEFAULT 58,
  enable_auto_cut INTEGER DEFAULT 1,
  chunk_send INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT
);

CREATE TABLE IF NOT EXISTS category_printer_map (
  category_id TEXT PRIMARY KEY REFERENCES menu_categories(id),
  printer_type TEXT NOT NULL DEFAULT 'none'
);

