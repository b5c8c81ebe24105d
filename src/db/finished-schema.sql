-- Written by `npm run rows` from the migrations. Change those, not this file.
CREATE TABLE app_settings (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL,
  updated_at TEXT
);
CREATE TABLE outlets (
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
, payment_credit INTEGER DEFAULT 0, is_active INTEGER NOT NULL DEFAULT 1, kolom_tertunda TEXT, qris_image_url TEXT, kasir_kelola_reservasi INTEGER NOT NULL DEFAULT 0, batal_wajib_atasan INTEGER NOT NULL DEFAULT 0, tolak_stok_kurang INTEGER NOT NULL DEFAULT 0, fitur_barcode INTEGER NOT NULL DEFAULT 0, waris_wajib_atasan INTEGER NOT NULL DEFAULT 0, kot_pencetak_pusat TEXT, kot_pencetak_tablet TEXT, hitung_buta INTEGER NOT NULL DEFAULT 1, riwayat_per_shift INTEGER NOT NULL DEFAULT 0, cetak_label INTEGER DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0, kolom_dasar TEXT, bon_wajib_pemilik INTEGER NOT NULL DEFAULT 0, notif_pesanan_masuk INTEGER NOT NULL DEFAULT 1, notif_transaksi_owner INTEGER NOT NULL DEFAULT 0, tagih_hanya_dibuat INTEGER NOT NULL DEFAULT 1, laci_buka_otomatis INTEGER NOT NULL DEFAULT 1, laci_manual_wajib_pin INTEGER NOT NULL DEFAULT 1);
CREATE TABLE users (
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
, security_question TEXT, security_answer_hash TEXT, credentials_updated_at TEXT, dikenal_pusat INTEGER NOT NULL DEFAULT 0, sidik_sandi TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0, pin_versi INTEGER NOT NULL DEFAULT 0);
CREATE TABLE user_permissions (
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
, can_manage_promo INTEGER NOT NULL DEFAULT 0, can_view_audit_log INTEGER NOT NULL DEFAULT 0, can_take_order INTEGER NOT NULL DEFAULT 1, can_settle_payment INTEGER NOT NULL DEFAULT 1, can_view_own_tips INTEGER NOT NULL DEFAULT 0, can_pay_supplier INTEGER NOT NULL DEFAULT 0, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE menu_categories (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  sort_order INTEGER DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  printer_target TEXT DEFAULT 'kasir',
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE menu_items (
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
, is_taxable INTEGER DEFAULT 1, is_service_charged INTEGER DEFAULT 1, kitchen_id TEXT REFERENCES kitchens(id), is_bundle INTEGER NOT NULL DEFAULT 0, hpp_mode TEXT NOT NULL DEFAULT 'manual', sku TEXT, jenis_item TEXT, merek TEXT, rak TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0, jual_pecahan INTEGER NOT NULL DEFAULT 0, satuan_jual TEXT);
CREATE TABLE menu_images (
  id TEXT PRIMARY KEY,
  item_id TEXT REFERENCES menu_items(id),
  local_path TEXT,
  server_url TEXT,
  sort_order INTEGER DEFAULT 0,
  is_primary INTEGER DEFAULT 0
, jalur_server TEXT, jalur_thumb TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, synced_at TEXT, percobaan_kirim INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE item_variants (
  id TEXT PRIMARY KEY,
  item_id TEXT REFERENCES menu_items(id),
  name TEXT NOT NULL,
  price REAL NOT NULL,
  is_active INTEGER DEFAULT 1
, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, hpp_delta REAL NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE modifiers (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  is_required INTEGER DEFAULT 0,
  min_select INTEGER DEFAULT 0,
  max_select INTEGER DEFAULT 1,
  is_active INTEGER DEFAULT 1
, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE modifier_options (
  id TEXT PRIMARY KEY,
  modifier_id TEXT REFERENCES modifiers(id),
  name TEXT NOT NULL,
  price REAL DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  sort_order INTEGER DEFAULT 0
, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, hpp REAL NOT NULL DEFAULT 0, hpp_mode TEXT NOT NULL DEFAULT 'manual', versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE item_modifiers (
  item_id TEXT REFERENCES menu_items(id),
  modifier_id TEXT REFERENCES modifiers(id), synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (item_id, modifier_id)
);
CREATE TABLE price_levels (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  description TEXT,
  is_default INTEGER DEFAULT 0,
  sort_order INTEGER DEFAULT 0,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
, outlet_id TEXT REFERENCES outlets(id), is_active INTEGER NOT NULL DEFAULT 1, versi_lokal INTEGER NOT NULL DEFAULT 0, khusus_member INTEGER NOT NULL DEFAULT 0);
CREATE TABLE price_level_prices (
  id TEXT PRIMARY KEY,
  level_id TEXT REFERENCES price_levels(id),
  item_id TEXT REFERENCES menu_items(id),
  price REAL NOT NULL
, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE promotions (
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
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE vouchers (
  id TEXT PRIMARY KEY,
  code TEXT NOT NULL UNIQUE,
  promotion_id TEXT REFERENCES promotions(id),
  max_uses INTEGER DEFAULT 1,
  used_count INTEGER DEFAULT 0,
  valid_from TEXT,
  valid_to TEXT,
  is_active INTEGER DEFAULT 1
, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE voucher_usages (
  id TEXT PRIMARY KEY,
  voucher_id TEXT REFERENCES vouchers(id),
  order_id TEXT,
  used_at TEXT,
  used_by TEXT REFERENCES users(id)
, is_dirty INTEGER NOT NULL DEFAULT 0, synced_at TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE dining_rooms (
  id TEXT PRIMARY KEY,
  outlet_id TEXT REFERENCES outlets(id),
  name TEXT NOT NULL,
  sort_order INTEGER DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0, denah_lebar INTEGER NOT NULL DEFAULT 1000, denah_tinggi INTEGER NOT NULL DEFAULT 640, denah_versi INTEGER NOT NULL DEFAULT 0);
CREATE TABLE dining_tables (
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
, versi_lokal INTEGER NOT NULL DEFAULT 0, pos_x INTEGER, pos_y INTEGER, lebar INTEGER NOT NULL DEFAULT 80, tinggi INTEGER NOT NULL DEFAULT 80, bentuk TEXT NOT NULL DEFAULT 'kotak', rotasi INTEGER NOT NULL DEFAULT 0, status_denah TEXT);
CREATE TABLE shifts (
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
, closing_denominations TEXT, kas_ditinggal REAL, setor_kepada TEXT, pesanan_diwariskan TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE cash_mutations (
  id TEXT PRIMARY KEY,
  shift_id TEXT REFERENCES shifts(id),
  type TEXT NOT NULL,
  amount REAL NOT NULL,
  description TEXT,
  created_at TEXT,
  created_by TEXT REFERENCES users(id),
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
, jenis TEXT, pihak_user_id TEXT, pihak_nama TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE orders (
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
, notes TEXT, loyalty_discount_amount REAL DEFAULT 0, loyalty_member_id TEXT REFERENCES loyalty_members(id), delivery_partner_id TEXT REFERENCES delivery_partners(id), delivery_fee REAL DEFAULT 0, tip_amount REAL DEFAULT 0, waiter_id TEXT REFERENCES users(id), payment_method_id TEXT REFERENCES payment_methods(id), tax_type_snapshot TEXT, tax_rate_snapshot REAL, service_charge_rate_snapshot REAL, price_mode_snapshot TEXT, refunded_at TEXT, owner_device_id TEXT, push_gagal INTEGER NOT NULL DEFAULT 0, push_alasan TEXT, struk_kode TEXT, shift_id_asal TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0, customer_id TEXT, asal_pusat INTEGER, batal_disetujui_oleh TEXT, batal_disetujui_pada TEXT, harga_terkunci INTEGER NOT NULL DEFAULT 0, rounding_mode_snapshot TEXT, rounding_to_snapshot INTEGER, tagihan_tamu_id TEXT, tagihan_kode TEXT, tagihan_rahasia TEXT, tagihan_jalur TEXT, arena_sesi_id TEXT, arena_meja TEXT, pelanggan_kode TEXT, pelanggan_nama TEXT, dp_saldo REAL NOT NULL DEFAULT 0, asal_publik INTEGER NOT NULL DEFAULT 0, pembayaran TEXT);
CREATE INDEX idx_orders_status ON orders (status);
CREATE INDEX idx_orders_created_at ON orders (created_at);
CREATE INDEX idx_orders_is_dirty ON orders (is_dirty);
CREATE TABLE order_items (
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
, hpp_snapshot REAL DEFAULT NULL, is_dirty INTEGER NOT NULL DEFAULT 0, synced_at TEXT, is_taxable INTEGER DEFAULT 1, is_service_charged INTEGER DEFAULT 1, ready_at TEXT, variant_name TEXT, added_by_promo TEXT, teknisi_id TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0, satuan TEXT, created_at TEXT, jumlah_dibuat REAL NOT NULL DEFAULT 0, jumlah_diantar REAL NOT NULL DEFAULT 0);
CREATE INDEX idx_order_items_order_id ON order_items (order_id);
CREATE TABLE order_item_modifiers (
  id TEXT PRIMARY KEY,
  order_item_id TEXT REFERENCES order_items(id),
  modifier_id TEXT,
  option_id TEXT REFERENCES modifier_options(id),
  option_name TEXT NOT NULL,
  price REAL DEFAULT 0
, is_dirty INTEGER NOT NULL DEFAULT 0, synced_at TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE order_discounts (
  id TEXT PRIMARY KEY,
  order_id TEXT REFERENCES orders(id),
  promotion_id TEXT REFERENCES promotions(id),
  voucher_id TEXT REFERENCES vouchers(id),
  type TEXT NOT NULL,
  value_type TEXT NOT NULL,
  value REAL NOT NULL,
  amount REAL NOT NULL,
  approved_by TEXT REFERENCES users(id)
, is_dirty INTEGER NOT NULL DEFAULT 0, synced_at TEXT, order_item_id TEXT REFERENCES order_items(id), versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE inventory_materials (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  unit TEXT NOT NULL,
  cost REAL DEFAULT 0,
  min_stock REAL DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
, category_id TEXT REFERENCES material_categories(id), harga_efektif REAL, asal_harga TEXT, dikenal_pusat INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE outlet_stocks (
  id TEXT PRIMARY KEY,
  material_id TEXT REFERENCES inventory_materials(id),
  quantity REAL DEFAULT 0,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
, last_synced_qty REAL, outlet_id TEXT, cost REAL, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE stock_mutations (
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
, reference_id TEXT, reference_type TEXT, outlet_id TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE suppliers (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  address TEXT,
  phone TEXT,
  email TEXT,
  notes TEXT,
  is_active INTEGER DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE purchase_orders (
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
, paid_amount REAL DEFAULT 0, outlet_id TEXT REFERENCES outlets(id), dibatalkan_pada TEXT, alasan_batal TEXT, pernah_dikirim INTEGER DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE purchase_order_items (
  id TEXT PRIMARY KEY,
  purchase_order_id TEXT REFERENCES purchase_orders(id),
  material_id TEXT REFERENCES inventory_materials(id),
  quantity REAL NOT NULL,
  unit_cost REAL NOT NULL,
  total_cost REAL NOT NULL
, is_dirty INTEGER NOT NULL DEFAULT 0, synced_at TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE dining_reservations (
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
, jenis TEXT NOT NULL DEFAULT 'meja', dari_tablet INTEGER NOT NULL DEFAULT 0, customer_id TEXT, price_level_id TEXT, order_id TEXT, deposit_paid_at TEXT, tax_type_snapshot TEXT, tax_rate_snapshot REAL, service_charge_rate_snapshot REAL, price_mode_snapshot TEXT, rounding_mode_snapshot TEXT, rounding_to_snapshot INTEGER, subtotal_dipesan INTEGER NOT NULL DEFAULT 0, service_dipesan INTEGER NOT NULL DEFAULT 0, pajak_dipesan INTEGER NOT NULL DEFAULT 0, pembulatan_dipesan INTEGER NOT NULL DEFAULT 0, total_dipesan INTEGER NOT NULL DEFAULT 0, dp_nasib TEXT, dp_selesai_pada TEXT, dp_selesai_oleh TEXT, dp_disetujui_oleh TEXT, dp_alasan TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0, pelanggan_kode TEXT, sumber TEXT DEFAULT 'kasir', lama_makan_menit INTEGER, batas_batal_jam INTEGER, dp_minta_kembali INTEGER DEFAULT 0, ubah_jadwal_kali INTEGER DEFAULT 0, bentrok_online TEXT);
CREATE TABLE audit_log (
  id TEXT PRIMARY KEY,
  category TEXT NOT NULL,
  action TEXT NOT NULL,
  user_id TEXT REFERENCES users(id),
  user_name TEXT,
  target_id TEXT,
  target_type TEXT,
  detail TEXT,
  created_at TEXT NOT NULL
, shift_id TEXT, device_code TEXT, approved_by TEXT, amount_before REAL, amount_after REAL, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 1, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_audit_created_at ON audit_log (created_at);
CREATE INDEX idx_audit_user_id ON audit_log (user_id);
CREATE INDEX idx_audit_target_id ON audit_log (target_id);
CREATE TABLE sync_log (
  id TEXT PRIMARY KEY,
  direction TEXT NOT NULL,
  status TEXT NOT NULL,
  records_pushed INTEGER DEFAULT 0,
  records_pulled INTEGER DEFAULT 0,
  error_message TEXT,
  started_at TEXT,
  finished_at TEXT
, outlet_id TEXT);
CREATE TABLE backup_log (
  id TEXT PRIMARY KEY,
  file_name TEXT NOT NULL,
  file_path TEXT NOT NULL,
  file_size_bytes INTEGER,
  created_at TEXT NOT NULL,
  status TEXT DEFAULT 'success'
, direktori TEXT);
CREATE TABLE printer_configs (
  type TEXT PRIMARY KEY,
  device_id TEXT NOT NULL,
  device_name TEXT,
  width_mm INTEGER DEFAULT 58,
  enable_auto_cut INTEGER DEFAULT 1,
  chunk_send INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT
, label_bahasa TEXT, label_lebar_mm INTEGER, label_tinggi_mm INTEGER, label_celah_mm REAL, label_dpi INTEGER);
CREATE TABLE category_printer_map (
  category_id TEXT PRIMARY KEY REFERENCES menu_categories(id),
  printer_type TEXT NOT NULL DEFAULT 'none'
);
CREATE TABLE item_recipes (
  id TEXT PRIMARY KEY,
  item_id TEXT NOT NULL REFERENCES menu_items(id) ON DELETE CASCADE,
  material_id TEXT NOT NULL REFERENCES inventory_materials(id) ON DELETE CASCADE,
  quantity REAL NOT NULL CHECK (quantity > 0),
  unit TEXT NOT NULL DEFAULT '',
  outlet_id TEXT NOT NULL DEFAULT '',
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')), synced_at TEXT, is_dirty INTEGER DEFAULT 0, qty_input REAL, satuan_input TEXT, dicabut INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0,
  UNIQUE (item_id, material_id)
);
CREATE INDEX idx_item_recipes_item_id ON item_recipes (item_id);
CREATE INDEX idx_item_recipes_material_id ON item_recipes (material_id);
CREATE INDEX idx_stock_mutations_reference_id ON stock_mutations (reference_id);
CREATE TABLE loyalty_programs (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  program_name TEXT NOT NULL DEFAULT 'Member Club',
  points_per_rupiah REAL NOT NULL DEFAULT 0.0001,
  inactivity_months INTEGER NOT NULL DEFAULT 12,
  is_active INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL, tier_basis TEXT NOT NULL DEFAULT 'points', synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0,
  UNIQUE (outlet_id)
);
CREATE TABLE loyalty_tiers (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  tier_order INTEGER NOT NULL,
  name TEXT NOT NULL,
  color TEXT NOT NULL DEFAULT '#94A3B8',
  min_points INTEGER NOT NULL DEFAULT 0,
  discount_pct REAL NOT NULL DEFAULT 0,
  discount_cap INTEGER NOT NULL DEFAULT 0,
  birthday_discount_pct REAL NOT NULL DEFAULT 0,
  birthday_discount_cap INTEGER NOT NULL DEFAULT 0,
  birthday_window_days INTEGER NOT NULL DEFAULT 7,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL, min_spend REAL NOT NULL DEFAULT 0, min_visits INTEGER NOT NULL DEFAULT 0, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0,
  UNIQUE (outlet_id, tier_order)
);
CREATE TABLE loyalty_members (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  name TEXT NOT NULL,
  phone TEXT NOT NULL,
  birth_date TEXT,
  tier_id TEXT,
  total_points INTEGER NOT NULL DEFAULT 0,
  last_transaction_at TEXT,
  is_active INTEGER NOT NULL DEFAULT 1,
  joined_at TEXT NOT NULL, nik TEXT, total_spend REAL NOT NULL DEFAULT 0, visit_count INTEGER NOT NULL DEFAULT 0, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0, pelanggan_kode TEXT,
  UNIQUE (outlet_id, phone)
);
CREATE TABLE loyalty_point_logs (
  id TEXT PRIMARY KEY,
  member_id TEXT NOT NULL,
  order_id TEXT,
  points_delta INTEGER NOT NULL,
  reason TEXT NOT NULL,
  note TEXT,
  created_at TEXT NOT NULL
, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE loyalty_birthday_claims (
  id TEXT PRIMARY KEY,
  member_id TEXT NOT NULL,
  claim_year INTEGER NOT NULL,
  order_id TEXT,
  claimed_at TEXT NOT NULL, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0,
  UNIQUE (member_id, claim_year)
);
CREATE TABLE expense_categories (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  name TEXT NOT NULL,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE expenses (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  category_id TEXT REFERENCES expense_categories(id),
  shift_id TEXT REFERENCES shifts(id),
  cash_mutation_id TEXT,
  description TEXT NOT NULL,
  amount REAL NOT NULL,
  expense_date TEXT NOT NULL,
  payment_source TEXT NOT NULL DEFAULT 'cash',
  is_recurring INTEGER DEFAULT 0,
  recurring_period TEXT,
  notes TEXT,
  created_by TEXT REFERENCES users(id),
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, cancelled_at TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0, approved_by TEXT, foto_lokal TEXT, foto_url TEXT, akun_kas_id TEXT);
CREATE INDEX idx_expenses_outlet_date ON expenses (outlet_id, expense_date);
CREATE INDEX idx_expenses_shift ON expenses (shift_id);
CREATE TABLE material_units (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  description TEXT,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE material_categories (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE attendances (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  user_id TEXT NOT NULL REFERENCES users(id),
  work_date TEXT NOT NULL,
  clock_in TEXT NOT NULL,
  clock_out TEXT,
  notes TEXT,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_attendance_outlet_date ON attendances (outlet_id, work_date);
CREATE INDEX idx_attendance_user ON attendances (user_id, work_date);
CREATE TABLE receivables (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  order_id TEXT REFERENCES orders(id),
  member_id TEXT,
  customer_name TEXT NOT NULL,
  customer_phone TEXT,
  amount REAL NOT NULL,
  paid_amount REAL DEFAULT 0,
  due_date TEXT,
  status TEXT NOT NULL DEFAULT 'open',
  notes TEXT,
  created_by TEXT REFERENCES users(id),
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, customer_id TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE receivable_payments (
  id TEXT PRIMARY KEY,
  receivable_id TEXT NOT NULL REFERENCES receivables(id),
  shift_id TEXT REFERENCES shifts(id),
  cash_mutation_id TEXT,
  amount REAL NOT NULL,
  method TEXT NOT NULL DEFAULT 'cash',
  paid_at TEXT NOT NULL,
  notes TEXT,
  created_by TEXT REFERENCES users(id),
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE supplier_payments (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  supplier_id TEXT REFERENCES suppliers(id),
  purchase_order_id TEXT REFERENCES purchase_orders(id),
  shift_id TEXT REFERENCES shifts(id),
  cash_mutation_id TEXT,
  amount REAL NOT NULL,
  method TEXT NOT NULL DEFAULT 'cash',
  paid_at TEXT NOT NULL,
  notes TEXT,
  created_by TEXT REFERENCES users(id),
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_receivables_outlet_status ON receivables (outlet_id, status);
CREATE INDEX idx_receivable_payments_ref ON receivable_payments (receivable_id);
CREATE INDEX idx_supplier_payments_po ON supplier_payments (purchase_order_id);
CREATE TABLE productions (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  output_material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  output_qty REAL NOT NULL,
  total_cost REAL DEFAULT 0,
  cost_per_unit REAL DEFAULT 0,
  production_date TEXT NOT NULL,
  notes TEXT,
  created_by TEXT REFERENCES users(id),
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, voided_at TEXT, voided_by TEXT, void_reason TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE production_items (
  id TEXT PRIMARY KEY,
  production_id TEXT NOT NULL REFERENCES productions(id),
  material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  quantity REAL NOT NULL,
  unit_cost REAL DEFAULT 0,
  subtotal REAL DEFAULT 0
, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, qty_input REAL, satuan_input TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_productions_outlet_date ON productions (outlet_id, production_date);
CREATE INDEX idx_production_items_ref ON production_items (production_id);
CREATE TABLE delivery_partners (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  name TEXT NOT NULL,
  phone TEXT,
  commission_pct REAL DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  notes TEXT,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
, price_level_id TEXT, payment_method_id TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_orders_delivery_partner ON orders (delivery_partner_id);
CREATE TABLE payment_methods (
  id TEXT PRIMARY KEY,
  outlet_id TEXT,
  name TEXT NOT NULL,
  settlement_type TEXT NOT NULL,
  is_active INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 0,
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_payment_methods_type ON payment_methods (settlement_type);
CREATE TABLE cash_denominations (
  id TEXT PRIMARY KEY,
  value REAL NOT NULL,
  is_active INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 0,
  is_dirty INTEGER NOT NULL DEFAULT 1
, synced_at TEXT, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE kitchens (
  id TEXT PRIMARY KEY,
  outlet_id TEXT,
  name TEXT NOT NULL,
  is_active INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 0,
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE UNIQUE INDEX idx_outlet_stocks_unique ON outlet_stocks (outlet_id, material_id);
CREATE INDEX idx_stock_mutations_outlet ON stock_mutations (outlet_id, material_id);
CREATE TABLE stock_transfers (
  id TEXT PRIMARY KEY,
  from_outlet_id TEXT NOT NULL,
  to_outlet_id TEXT NOT NULL,
  transfer_date TEXT NOT NULL,
  notes TEXT,
  total_value REAL DEFAULT 0,
  created_by TEXT REFERENCES users(id),
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE TABLE stock_transfer_items (
  id TEXT PRIMARY KEY,
  transfer_id TEXT NOT NULL REFERENCES stock_transfers(id),
  material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  quantity REAL NOT NULL,
  unit_cost REAL NOT NULL DEFAULT 0,
  subtotal REAL NOT NULL DEFAULT 0
, synced_at TEXT, is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_transfer_items_transfer ON stock_transfer_items (transfer_id);
CREATE INDEX idx_stock_transfers_date ON stock_transfers (transfer_date);
CREATE INDEX idx_purchase_orders_outlet ON purchase_orders (outlet_id);
CREATE UNIQUE INDEX idx_voucher_usages_unique ON voucher_usages (voucher_id, order_id);
CREATE TABLE inventory_postings (
  id TEXT PRIMARY KEY,
  order_id TEXT NOT NULL,
  outlet_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'pending',
  attempts INTEGER NOT NULL DEFAULT 0,
  last_error TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);
CREATE UNIQUE INDEX idx_inventory_postings_unique ON inventory_postings (order_id, kind);
CREATE INDEX idx_inventory_postings_status ON inventory_postings (status);
CREATE TABLE refunds (
  id TEXT PRIMARY KEY,
  order_id TEXT NOT NULL REFERENCES orders(id),
  outlet_id TEXT NOT NULL,
  shift_id TEXT REFERENCES shifts(id),
  refund_at TEXT NOT NULL,
  method TEXT NOT NULL,
  amount REAL NOT NULL,
  tip_amount REAL NOT NULL DEFAULT 0,
  tax_amount REAL NOT NULL DEFAULT 0,
  delivery_fee REAL NOT NULL DEFAULT 0,
  service_charge_amount REAL NOT NULL DEFAULT 0,
  reason TEXT,
  approved_by TEXT REFERENCES users(id),
  created_by TEXT REFERENCES users(id),
  cash_mutation_id TEXT,
  created_at TEXT NOT NULL,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
, jenis TEXT NOT NULL DEFAULT 'penuh', versi_lokal INTEGER NOT NULL DEFAULT 0, saldo_amount REAL NOT NULL DEFAULT 0);
CREATE INDEX idx_refunds_shift ON refunds (shift_id);
CREATE INDEX idx_refunds_at ON refunds (refund_at);
CREATE INDEX idx_audit_log_action ON audit_log (action);
CREATE UNIQUE INDEX idx_loyalty_members_nik ON loyalty_members (outlet_id, nik) WHERE nik IS NOT NULL;
CREATE TABLE menu_item_components (
  id TEXT PRIMARY KEY,
  parent_item_id TEXT NOT NULL REFERENCES menu_items(id) ON DELETE CASCADE,
  child_item_id TEXT NOT NULL REFERENCES menu_items(id),
  quantity REAL NOT NULL CHECK (quantity > 0),
  sort_order INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1, versi_lokal INTEGER NOT NULL DEFAULT 0,
  UNIQUE (parent_item_id, child_item_id)
);
CREATE INDEX idx_menu_item_components_parent ON menu_item_components (parent_item_id);
CREATE INDEX idx_menu_item_components_child ON menu_item_components (child_item_id);
CREATE TABLE order_item_components (
  id TEXT PRIMARY KEY,
  order_item_id TEXT NOT NULL REFERENCES order_items(id) ON DELETE CASCADE,
  child_item_id TEXT REFERENCES menu_items(id),
  name TEXT NOT NULL,
  quantity REAL NOT NULL,
  hpp_snapshot REAL NOT NULL DEFAULT 0,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_order_item_components_item ON order_item_components (order_item_id);
CREATE TRIGGER trg_bundle_no_self BEFORE INSERT ON menu_item_components
WHEN NEW.parent_item_id = NEW.child_item_id
BEGIN
  SELECT RAISE(ABORT, 'Paket tidak boleh memuat dirinya sendiri.');
END;
CREATE TRIGGER trg_bundle_no_nested BEFORE INSERT ON menu_item_components
WHEN NEW.parent_item_id <> NEW.child_item_id AND (SELECT is_bundle FROM menu_items WHERE id = NEW.child_item_id) = 1
BEGIN
  SELECT RAISE(ABORT, 'Komponen paket harus menu satuan, bukan paket lain.');
END;
CREATE TRIGGER trg_bundle_no_promote BEFORE UPDATE OF is_bundle ON menu_items
WHEN NEW.is_bundle = 1 AND OLD.is_bundle = 0 AND EXISTS (SELECT 1 FROM menu_item_components WHERE child_item_id = NEW.id)
BEGIN
  SELECT RAISE(ABORT, 'Menu ini sudah dipakai sebagai komponen paket lain, jadi tidak bisa dijadikan paket.');
END;
CREATE TRIGGER trg_bundle_no_recipe BEFORE INSERT ON item_recipes
WHEN (SELECT is_bundle FROM menu_items WHERE id = NEW.item_id) = 1
BEGIN
  SELECT RAISE(ABORT, 'Paket tidak boleh punya resep sendiri — stoknya dipotong lewat resep komponennya.');
END;
CREATE TRIGGER trg_bundle_no_variant BEFORE INSERT ON item_variants
WHEN (SELECT is_bundle FROM menu_items WHERE id = NEW.item_id) = 1
BEGIN
  SELECT RAISE(ABORT, 'Paket tidak boleh punya varian. Buat paket terpisah untuk setiap pilihan.');
END;
CREATE TRIGGER trg_bundle_no_modifier BEFORE INSERT ON item_modifiers
WHEN (SELECT is_bundle FROM menu_items WHERE id = NEW.item_id) = 1
BEGIN
  SELECT RAISE(ABORT, 'Paket tidak boleh punya modifier tambahan.');
END;
CREATE TRIGGER trg_bundle_no_promote_with_variant BEFORE UPDATE OF is_bundle ON menu_items
WHEN NEW.is_bundle = 1 AND OLD.is_bundle = 0 AND EXISTS (SELECT 1 FROM item_variants WHERE item_id = NEW.id)
BEGIN
  SELECT RAISE(ABORT, 'Menu ini punya varian. Hapus variannya dulu sebelum dijadikan paket.');
END;
CREATE INDEX idx_orders_owner ON orders (owner_device_id, status);
CREATE TRIGGER trg_voucher_capacity BEFORE UPDATE OF used_count ON vouchers
WHEN NEW.used_count > OLD.used_count
  AND NEW.is_dirty = 1
  AND (NEW.used_count > COALESCE(NEW.max_uses, 1) OR COALESCE(NEW.is_active, 1) = 0)
BEGIN
  SELECT RAISE(ABORT, 'Voucher sudah habis terpakai atau tidak aktif.');
END;
CREATE INDEX idx_loyalty_point_logs_unmarked ON loyalty_point_logs (id)
WHERE synced_at IS NULL AND is_dirty = 0;
CREATE INDEX idx_orders_push_gagal ON orders (is_dirty, push_gagal) WHERE push_gagal > 0;
CREATE TABLE usulan_tertunda (
  tabel TEXT NOT NULL,
  baris_id TEXT NOT NULL,
  dikirim_pada TEXT, status TEXT NOT NULL DEFAULT 'menunggu', catatan TEXT, diputus_pada TEXT,
  PRIMARY KEY (tabel, baris_id)
);
CREATE INDEX idx_audit_log_unmarked ON audit_log (id) WHERE synced_at IS NULL AND is_dirty <> 1;
CREATE TABLE tolakan_baris (
  tabel TEXT NOT NULL,
  baris_id TEXT NOT NULL,
  gagal INTEGER NOT NULL DEFAULT 0,
  alasan TEXT,
  terakhir TEXT NOT NULL,
  PRIMARY KEY (tabel, baris_id)
);
CREATE INDEX idx_tolakan_menyerah ON tolakan_baris (tabel, gagal);
CREATE TABLE satuan_konversi (
  id TEXT PRIMARY KEY,
  material_id TEXT NOT NULL REFERENCES inventory_materials(id) ON DELETE CASCADE,
  nama TEXT NOT NULL,
  faktor REAL NOT NULL,
  is_active INTEGER NOT NULL DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_satuan_konversi_bahan ON satuan_konversi (material_id);
CREATE TABLE resep_tambahan (
  id TEXT PRIMARY KEY,
  modifier_option_id TEXT NOT NULL REFERENCES modifier_options(id),
  material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  quantity REAL NOT NULL DEFAULT 0,
  qty_input REAL,
  satuan_input TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_resep_tambahan_opsi ON resep_tambahan (modifier_option_id);
CREATE INDEX idx_resep_tambahan_bahan ON resep_tambahan (material_id);
CREATE TABLE resep_varian (
  id TEXT PRIMARY KEY,
  variant_id TEXT NOT NULL REFERENCES item_variants(id),
  item_id TEXT NOT NULL REFERENCES menu_items(id),
  material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  quantity REAL NOT NULL DEFAULT 0,
  unit TEXT NOT NULL DEFAULT '',
  qty_input REAL,
  satuan_input TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0, versi_lokal INTEGER NOT NULL DEFAULT 0,
  UNIQUE (variant_id, material_id)
);
CREATE INDEX idx_resep_varian_varian ON resep_varian (variant_id);
CREATE INDEX idx_resep_varian_bahan ON resep_varian (material_id);
CREATE TABLE gambar_server (
  jalur_server TEXT PRIMARY KEY,
  jalur_lokal TEXT NOT NULL,
  ukuran INTEGER NOT NULL DEFAULT 0,
  diunduh_pada TEXT
);
CREATE INDEX idx_menu_images_item ON menu_images (item_id);
CREATE INDEX idx_menu_images_kotor ON menu_images (is_dirty);
CREATE TABLE gambar_antrian (
  id TEXT PRIMARY KEY,
  aksi TEXT NOT NULL,
  item_id TEXT NOT NULL,
  gambar_id TEXT NOT NULL,
  dibuat_pada TEXT NOT NULL,
  percobaan INTEGER NOT NULL DEFAULT 0
);
CREATE UNIQUE INDEX idx_gambar_antrian_niat ON gambar_antrian (aksi, gambar_id);
CREATE TABLE laci_terbuka_pusat (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  device_id TEXT,
  opened_at TEXT NOT NULL
, user_id TEXT, device_name TEXT);
CREATE INDEX idx_orders_shift_id_asal ON orders (shift_id_asal);
CREATE TRIGGER trg_orders_versi_lokal AFTER UPDATE ON orders
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE orders SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE id = NEW.id;
END;
CREATE TABLE customers (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  name TEXT NOT NULL,
  phone TEXT,
  address TEXT,
  notes TEXT,
  member_id TEXT,
  is_active INTEGER NOT NULL DEFAULT 1,
  created_by TEXT,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0, pelanggan_kode TEXT);
CREATE INDEX idx_customers_outlet ON customers (outlet_id, name);
CREATE INDEX idx_menu_items_sku ON menu_items (sku);
CREATE UNIQUE INDEX idx_refunds_order_penuh ON refunds (order_id) WHERE jenis = 'penuh';
CREATE INDEX idx_refunds_order_semua ON refunds (order_id);
CREATE TABLE refund_items (
  id TEXT PRIMARY KEY,
  refund_id TEXT NOT NULL REFERENCES refunds(id) ON DELETE CASCADE,
  order_item_id TEXT NOT NULL,
  quantity REAL NOT NULL,
  amount REAL NOT NULL DEFAULT 0,
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE UNIQUE INDEX idx_refund_items_unik ON refund_items (refund_id, order_item_id);
CREATE INDEX idx_refund_items_baris ON refund_items (order_item_id);
CREATE UNIQUE INDEX idx_stock_mutations_sesi_opname ON stock_mutations (reference_id, material_id) WHERE reference_type = 'opname';
CREATE TABLE kot_tercetak (
  order_item_id TEXT NOT NULL,
  tujuan TEXT NOT NULL,
  order_id TEXT NOT NULL,
  nama TEXT NOT NULL,
  qty INTEGER NOT NULL DEFAULT 0,
  tanda TEXT NOT NULL DEFAULT '',
  updated_at TEXT, dikirim TEXT, kiriman TEXT, dari_luar INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (order_item_id, tujuan)
);
CREATE TABLE kot_nota (
  order_id TEXT PRIMARY KEY,
  dibuat TEXT
, meja TEXT, meja_sebelum TEXT);
CREATE INDEX idx_kot_tercetak_order ON kot_tercetak (order_id);
CREATE TABLE reservasi_barang (
  id TEXT PRIMARY KEY,
  reservation_id TEXT NOT NULL REFERENCES dining_reservations(id) ON DELETE CASCADE,
  urutan INTEGER NOT NULL DEFAULT 0,
  menu_item_id TEXT NOT NULL,
  variant_id TEXT,
  item_name TEXT NOT NULL,
  variant_name TEXT,
  unit_price INTEGER NOT NULL,
  quantity INTEGER NOT NULL,
  notes TEXT,
  is_taxable INTEGER NOT NULL DEFAULT 1,
  is_service_charged INTEGER NOT NULL DEFAULT 1,
  modifiers TEXT NOT NULL DEFAULT '[]',
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0, satuan TEXT);
CREATE INDEX idx_reservasi_barang_reservasi ON reservasi_barang (reservation_id, urutan);
CREATE INDEX idx_reservasi_pesanan ON dining_reservations (outlet_id, jenis, reservation_date);
CREATE TRIGGER trg_bundle_no_promote_with_recipe BEFORE UPDATE OF is_bundle ON menu_items
WHEN NEW.is_bundle = 1 AND OLD.is_bundle = 0 AND EXISTS (
  SELECT 1 FROM item_recipes WHERE item_id = NEW.id AND quantity > 0 AND COALESCE(dicabut, 0) = 0
)
BEGIN
  SELECT RAISE(ABORT, 'Menu ini punya resep sendiri. Hapus resepnya dulu sebelum dijadikan paket.');
END;
CREATE TABLE teknisi (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  phone TEXT,
  is_active INTEGER NOT NULL DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
, versi_lokal INTEGER NOT NULL DEFAULT 0);
CREATE INDEX idx_purchase_order_items_pecahan ON purchase_order_items (purchase_order_id)
WHERE total_cost <> ROUND(total_cost);
CREATE TABLE category_label_map (
  category_id TEXT PRIMARY KEY,
  pakai INTEGER NOT NULL DEFAULT 0
);
CREATE TRIGGER trg_attendances_versi_lokal AFTER UPDATE ON attendances
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE attendances SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_audit_log_versi_lokal AFTER UPDATE ON audit_log
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE audit_log SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_cash_denominations_versi_lokal AFTER UPDATE ON cash_denominations
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE cash_denominations SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_cash_mutations_versi_lokal AFTER UPDATE ON cash_mutations
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE cash_mutations SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_customers_versi_lokal AFTER UPDATE ON customers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE customers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_delivery_partners_versi_lokal AFTER UPDATE ON delivery_partners
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE delivery_partners SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_dining_reservations_versi_lokal AFTER UPDATE ON dining_reservations
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE dining_reservations SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_dining_rooms_versi_lokal AFTER UPDATE ON dining_rooms
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE dining_rooms SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_dining_tables_versi_lokal AFTER UPDATE ON dining_tables
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE dining_tables SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_expense_categories_versi_lokal AFTER UPDATE ON expense_categories
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE expense_categories SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_expenses_versi_lokal AFTER UPDATE ON expenses
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE expenses SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_inventory_materials_versi_lokal AFTER UPDATE ON inventory_materials
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE inventory_materials SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_item_modifiers_versi_lokal AFTER UPDATE ON item_modifiers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE item_modifiers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_item_recipes_versi_lokal AFTER UPDATE ON item_recipes
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE item_recipes SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_item_variants_versi_lokal AFTER UPDATE ON item_variants
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE item_variants SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_kitchens_versi_lokal AFTER UPDATE ON kitchens
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE kitchens SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_loyalty_birthday_claims_versi_lokal AFTER UPDATE ON loyalty_birthday_claims
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_birthday_claims SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_loyalty_members_versi_lokal AFTER UPDATE ON loyalty_members
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_members SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_loyalty_point_logs_versi_lokal AFTER UPDATE ON loyalty_point_logs
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_point_logs SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_loyalty_programs_versi_lokal AFTER UPDATE ON loyalty_programs
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_programs SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_loyalty_tiers_versi_lokal AFTER UPDATE ON loyalty_tiers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE loyalty_tiers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_material_categories_versi_lokal AFTER UPDATE ON material_categories
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE material_categories SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_material_units_versi_lokal AFTER UPDATE ON material_units
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE material_units SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_menu_categories_versi_lokal AFTER UPDATE ON menu_categories
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE menu_categories SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_menu_images_versi_lokal AFTER UPDATE ON menu_images
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE menu_images SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_menu_item_components_versi_lokal AFTER UPDATE ON menu_item_components
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE menu_item_components SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_menu_items_versi_lokal AFTER UPDATE ON menu_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE menu_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_modifier_options_versi_lokal AFTER UPDATE ON modifier_options
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE modifier_options SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_modifiers_versi_lokal AFTER UPDATE ON modifiers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE modifiers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_order_discounts_versi_lokal AFTER UPDATE ON order_discounts
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE order_discounts SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_order_item_components_versi_lokal AFTER UPDATE ON order_item_components
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE order_item_components SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_order_item_modifiers_versi_lokal AFTER UPDATE ON order_item_modifiers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE order_item_modifiers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_order_items_versi_lokal AFTER UPDATE ON order_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE order_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_outlet_stocks_versi_lokal AFTER UPDATE ON outlet_stocks
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE outlet_stocks SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_outlets_versi_lokal AFTER UPDATE ON outlets
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE outlets SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_payment_methods_versi_lokal AFTER UPDATE ON payment_methods
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE payment_methods SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_price_level_prices_versi_lokal AFTER UPDATE ON price_level_prices
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE price_level_prices SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_price_levels_versi_lokal AFTER UPDATE ON price_levels
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE price_levels SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_production_items_versi_lokal AFTER UPDATE ON production_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE production_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_productions_versi_lokal AFTER UPDATE ON productions
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE productions SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_promotions_versi_lokal AFTER UPDATE ON promotions
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE promotions SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_purchase_order_items_versi_lokal AFTER UPDATE ON purchase_order_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE purchase_order_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_purchase_orders_versi_lokal AFTER UPDATE ON purchase_orders
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE purchase_orders SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_receivable_payments_versi_lokal AFTER UPDATE ON receivable_payments
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE receivable_payments SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_receivables_versi_lokal AFTER UPDATE ON receivables
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE receivables SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_refund_items_versi_lokal AFTER UPDATE ON refund_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE refund_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_refunds_versi_lokal AFTER UPDATE ON refunds
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE refunds SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_resep_tambahan_versi_lokal AFTER UPDATE ON resep_tambahan
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE resep_tambahan SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_resep_varian_versi_lokal AFTER UPDATE ON resep_varian
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE resep_varian SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_reservasi_barang_versi_lokal AFTER UPDATE ON reservasi_barang
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE reservasi_barang SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_satuan_konversi_versi_lokal AFTER UPDATE ON satuan_konversi
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE satuan_konversi SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_shifts_versi_lokal AFTER UPDATE ON shifts
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE shifts SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_stock_mutations_versi_lokal AFTER UPDATE ON stock_mutations
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE stock_mutations SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_stock_transfer_items_versi_lokal AFTER UPDATE ON stock_transfer_items
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE stock_transfer_items SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_stock_transfers_versi_lokal AFTER UPDATE ON stock_transfers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE stock_transfers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_supplier_payments_versi_lokal AFTER UPDATE ON supplier_payments
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE supplier_payments SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_suppliers_versi_lokal AFTER UPDATE ON suppliers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE suppliers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_teknisi_versi_lokal AFTER UPDATE ON teknisi
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE teknisi SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_user_permissions_versi_lokal AFTER UPDATE ON user_permissions
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE user_permissions SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_users_versi_lokal AFTER UPDATE ON users
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE users SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_voucher_usages_versi_lokal AFTER UPDATE ON voucher_usages
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE voucher_usages SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_vouchers_versi_lokal AFTER UPDATE ON vouchers
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE vouchers SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE rowid = NEW.rowid;
END;
CREATE TRIGGER trg_orders_versi_awal AFTER INSERT ON orders
WHEN NEW.is_dirty = 1 AND COALESCE(NEW.versi_lokal, 0) = 0
BEGIN
  UPDATE orders SET versi_lokal = 1 WHERE rowid = NEW.rowid;
END;
CREATE TABLE tarikan_tertunda (
  unit TEXT PRIMARY KEY,
  tabel TEXT NOT NULL,
  baris TEXT NOT NULL DEFAULT '',
  pernyataan TEXT NOT NULL,
  pertama TEXT NOT NULL,
  terakhir TEXT NOT NULL,
  gagal INTEGER NOT NULL DEFAULT 0,
  pesan TEXT NOT NULL DEFAULT ''
);
CREATE TABLE karantina_kosong (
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
CREATE INDEX idx_karantina_kosong_kelompok ON karantina_kosong (kelompok);
CREATE TABLE arena_kupon_lokal (
  id TEXT PRIMARY KEY,
  undian_id TEXT NOT NULL,
  nomor TEXT NOT NULL UNIQUE,
  urutan INTEGER NOT NULL,
  order_id TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'baru',
  pesan TEXT,
  dicetak INTEGER NOT NULL DEFAULT 0,
  dibuat_pada TEXT NOT NULL
);
CREATE INDEX ix_arena_kupon_lokal_order ON arena_kupon_lokal (order_id);
CREATE INDEX ix_arena_kupon_lokal_status ON arena_kupon_lokal (status);
CREATE TABLE arena_kupon_urutan (
  undian_id TEXT PRIMARY KEY,
  urutan INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX ix_orders_tagihan_tamu ON orders (tagihan_tamu_id);
CREATE INDEX idx_order_items_tanpa_waktu ON order_items (order_id) WHERE created_at IS NULL;
CREATE TABLE potongan_dilepas (
  order_id TEXT NOT NULL,
  discount_id TEXT NOT NULL,
  dicatat_pada TEXT NOT NULL,
  PRIMARY KEY (order_id, discount_id)
);
CREATE TABLE denah_ornamen (
  id TEXT PRIMARY KEY,
  outlet_id TEXT,
  room_id TEXT NOT NULL,
  jenis TEXT NOT NULL,
  label TEXT NOT NULL DEFAULT '',
  pos_x INTEGER NOT NULL DEFAULT 0,
  pos_y INTEGER NOT NULL DEFAULT 0,
  lebar INTEGER NOT NULL DEFAULT 80,
  tinggi INTEGER NOT NULL DEFAULT 80,
  rotasi INTEGER NOT NULL DEFAULT 0,
  urutan INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX idx_denah_ornamen_ruang ON denah_ornamen (room_id, urutan);
CREATE TABLE order_payments (
  id TEXT PRIMARY KEY,
  order_id TEXT NOT NULL,
  urutan INTEGER NOT NULL,
  metode TEXT NOT NULL,
  payment_method_id TEXT,
  jumlah REAL NOT NULL,
  diterima REAL NOT NULL DEFAULT 0,
  kembalian REAL NOT NULL DEFAULT 0,
  bagian_ke INTEGER,
  bagian_dari INTEGER,
  bukti TEXT,
  created_at TEXT
);
CREATE UNIQUE INDEX idx_order_payments_urutan ON order_payments (order_id, urutan);
CREATE INDEX idx_orders_local_order_number ON orders (local_order_number);
CREATE INDEX idx_order_item_modifiers_item ON order_item_modifiers (order_item_id);
CREATE INDEX idx_order_discounts_order ON order_discounts (order_id);
CREATE INDEX idx_order_discounts_item ON order_discounts (order_item_id) WHERE order_item_id IS NOT NULL;
CREATE INDEX idx_orders_shift ON orders (shift_id);
CREATE INDEX idx_receivables_order ON receivables (order_id) WHERE order_id IS NOT NULL;
CREATE INDEX idx_loyalty_point_logs_order ON loyalty_point_logs (order_id);
CREATE INDEX idx_orders_pelanggan ON orders (substr(customer_phone, -8)) WHERE pelanggan_kode <> '';
CREATE TRIGGER trg_orders_waktu_maju AFTER UPDATE ON orders
WHEN NEW.is_dirty = 1 AND NEW.updated_at < OLD.updated_at
BEGIN
  UPDATE orders SET updated_at = strftime('%Y-%m-%dT%H:%M:%fZ', OLD.updated_at, '+0.001 seconds') WHERE id = NEW.id;
END;
CREATE INDEX idx_stock_mutations_kotor ON stock_mutations (material_id) WHERE is_dirty = 1;
CREATE INDEX idx_audit_log_kotor ON audit_log (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_order_items_kotor ON order_items (order_id) WHERE is_dirty = 1;
CREATE INDEX idx_cash_mutations_kotor ON cash_mutations (shift_id) WHERE is_dirty = 1;
CREATE INDEX idx_loyalty_point_logs_kotor ON loyalty_point_logs (member_id) WHERE is_dirty = 1;
CREATE INDEX idx_voucher_usages_kotor ON voucher_usages (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_receivable_payments_kotor ON receivable_payments (receivable_id) WHERE is_dirty = 1;
CREATE INDEX idx_refunds_kotor ON refunds (order_id) WHERE is_dirty = 1;
CREATE INDEX idx_expenses_kotor ON expenses (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_attendances_kotor ON attendances (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_customers_kotor ON customers (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_loyalty_members_kotor ON loyalty_members (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_receivables_kotor ON receivables (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_order_discounts_kotor ON order_discounts (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_order_item_components_kotor ON order_item_components (is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_expenses_foto_lokal ON expenses (outlet_id) WHERE foto_lokal <> '';
CREATE INDEX idx_orders_member ON orders (loyalty_member_id, is_dirty) WHERE loyalty_member_id IS NOT NULL;
CREATE INDEX idx_order_items_menu ON order_items (menu_item_id);
CREATE INDEX idx_order_items_varian ON order_items (variant_id) WHERE variant_id IS NOT NULL;
CREATE INDEX idx_order_item_modifiers_pilihan ON order_item_modifiers (option_id);
CREATE INDEX idx_order_item_components_isi ON order_item_components (child_item_id);
CREATE INDEX idx_stock_mutations_waktu ON stock_mutations (created_at);
CREATE INDEX idx_loyalty_point_logs_waktu ON loyalty_point_logs (created_at);
CREATE INDEX idx_orders_reservasi ON orders (reservation_id) WHERE reservation_id IS NOT NULL;
CREATE INDEX idx_purchase_order_items_pembelian ON purchase_order_items (purchase_order_id);
CREATE INDEX idx_stock_mutations_pembelian ON stock_mutations (purchase_order_id) WHERE purchase_order_id IS NOT NULL;
CREATE INDEX idx_loyalty_point_logs_member ON loyalty_point_logs (member_id);
CREATE TABLE nota_pusat (
  order_id TEXT PRIMARY KEY,
  isi TEXT NOT NULL,
  ubahan TEXT NOT NULL DEFAULT '{}'
);
CREATE INDEX idx_reservasi_nota ON dining_reservations (order_id) WHERE order_id IS NOT NULL;
CREATE TABLE baris_pusat (
  tabel TEXT NOT NULL,
  baris_id TEXT NOT NULL,
  isi TEXT NOT NULL,
  ubahan TEXT NOT NULL DEFAULT '{}', terkirim TEXT NOT NULL DEFAULT '[]',
  PRIMARY KEY (tabel, baris_id)
);
CREATE TRIGGER trg_customers_baris_pusat AFTER UPDATE ON customers
WHEN COALESCE(OLD.is_dirty, 0) = 0 AND NEW.is_dirty = 1
BEGIN
  INSERT OR IGNORE INTO baris_pusat (tabel, baris_id, isi) VALUES ('customers', OLD.id, json_object(
    'name', OLD.name, 'phone', OLD.phone, 'address', OLD.address, 'notes', OLD.notes, 'member_id', OLD.member_id,
    'is_active', OLD.is_active));
END;
CREATE TRIGGER trg_loyalty_members_baris_pusat AFTER UPDATE ON loyalty_members
WHEN COALESCE(OLD.is_dirty, 0) = 0 AND NEW.is_dirty = 1
BEGIN
  INSERT OR IGNORE INTO baris_pusat (tabel, baris_id, isi) VALUES ('loyalty_members', OLD.id, json_object(
    'name', OLD.name, 'phone', OLD.phone, 'nik', OLD.nik, 'birth_date', OLD.birth_date, 'is_active', OLD.is_active));
END;
CREATE TRIGGER trg_dining_reservations_baris_pusat AFTER UPDATE ON dining_reservations
WHEN COALESCE(OLD.is_dirty, 0) = 0 AND NEW.is_dirty = 1
BEGIN
  INSERT OR IGNORE INTO baris_pusat (tabel, baris_id, isi) VALUES ('dining_reservations', OLD.id, json_object(
    'status', OLD.status, 'dp_nasib', OLD.dp_nasib, 'dp_selesai_pada', OLD.dp_selesai_pada,
    'dp_selesai_oleh', OLD.dp_selesai_oleh, 'dp_disetujui_oleh', OLD.dp_disetujui_oleh, 'dp_alasan', OLD.dp_alasan,
    'order_id', OLD.order_id, 'table_id', OLD.table_id, 'customer_id', OLD.customer_id,
    'customer_name', OLD.customer_name, 'customer_phone', OLD.customer_phone, 'party_size', OLD.party_size,
    'reservation_date', OLD.reservation_date, 'arrival_time', OLD.arrival_time,
    'grace_period_minutes', OLD.grace_period_minutes, 'notes', OLD.notes, 'deposit_amount', OLD.deposit_amount,
    'deposit_method', OLD.deposit_method));
END;
CREATE TABLE hitungan_stok (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  material_id TEXT NOT NULL,
  pada TEXT NOT NULL,
  oleh TEXT,
  UNIQUE (outlet_id, material_id)
);
CREATE TABLE meja_lama (
  order_id TEXT NOT NULL,
  table_id TEXT NOT NULL, pada TEXT,
  PRIMARY KEY (order_id, table_id)
);
CREATE TRIGGER trg_baris_pusat_sekali BEFORE INSERT ON baris_pusat
WHEN EXISTS (SELECT 1 FROM baris_pusat WHERE tabel = NEW.tabel AND baris_id = NEW.baris_id)
BEGIN
  SELECT RAISE(IGNORE);
END;
CREATE TRIGGER trg_meja_lama_sekali BEFORE INSERT ON meja_lama
WHEN EXISTS (SELECT 1 FROM meja_lama WHERE order_id = NEW.order_id AND table_id = NEW.table_id)
BEGIN
  SELECT RAISE(IGNORE);
END;
CREATE INDEX idx_receivable_payments_waktu ON receivable_payments (paid_at);
CREATE INDEX idx_receivables_dicicil ON receivables (id) WHERE status = 'open' AND paid_amount > 0;
CREATE INDEX idx_cash_mutations_dp ON cash_mutations (created_at) WHERE jenis = 'dp_kembali';
CREATE INDEX idx_reservasi_duduk ON dining_reservations (table_id) WHERE status = 'seated';
CREATE INDEX idx_reservasi_tanggal ON dining_reservations (reservation_date);
CREATE INDEX idx_reservasi_kotor ON dining_reservations (is_dirty) WHERE is_dirty = 1;
CREATE TABLE tarikan_datang (
  nomor INTEGER PRIMARY KEY,
  tabel TEXT NOT NULL,
  baris TEXT,
  induk TEXT,
  isi TEXT NOT NULL
);
CREATE INDEX idx_tarikan_datang_tabel ON tarikan_datang (tabel);
CREATE INDEX idx_tarikan_datang_induk ON tarikan_datang (induk) WHERE induk IS NOT NULL;
CREATE INDEX idx_kot_tercetak_kiriman ON kot_tercetak (kiriman) WHERE kiriman IS NOT NULL;
CREATE INDEX idx_cash_mutations_shift ON cash_mutations (shift_id);
CREATE INDEX idx_shifts_outlet ON shifts (outlet_id, status, closed_at);
CREATE INDEX idx_stock_mutations_jenis ON stock_mutations (type, created_at) WHERE type <> 'order_deduct';
CREATE INDEX idx_attendances_terbuka ON attendances (user_id) WHERE clock_out IS NULL;
CREATE INDEX idx_orders_kotor ON orders (outlet_id, status, push_gagal, synced_at, updated_at, created_at, is_dirty) WHERE is_dirty = 1;
CREATE INDEX idx_stock_mutations_urut_kotor ON stock_mutations (is_dirty + 0) WHERE is_dirty = 1;
CREATE INDEX idx_tarikan_datang_baris ON tarikan_datang (baris) WHERE induk IS NOT NULL;
CREATE TABLE nota_tamu_lain (
  order_id TEXT NOT NULL,
  reservation_id TEXT NOT NULL,
  PRIMARY KEY (order_id, reservation_id)
);
CREATE TABLE tamu_duduk (
  reservation_id TEXT PRIMARY KEY,
  pada TEXT NOT NULL
);
CREATE TRIGGER trg_nota_pindah_meja AFTER UPDATE OF table_id ON orders
WHEN OLD.table_id <> '' AND NEW.table_id IS NOT OLD.table_id AND OLD.status IN ('open', 'ready')
BEGIN
  INSERT OR IGNORE INTO meja_lama (order_id, table_id, pada) VALUES (OLD.id, OLD.table_id, NEW.updated_at);
END;
CREATE TRIGGER trg_tamu_pindah_meja AFTER UPDATE OF table_id ON dining_reservations
WHEN NEW.table_id IS NOT OLD.table_id
BEGIN
  DELETE FROM tamu_duduk WHERE reservation_id = OLD.id;
END;
INSERT INTO app_settings VALUES ('business_type', 'fnb_resto', datetime('now'));
INSERT INTO app_settings VALUES ('feature_kitchen_enabled', '1', datetime('now'));
INSERT INTO app_settings VALUES ('feature_recipe_enabled', '0', datetime('now'));
INSERT INTO app_settings VALUES ('feature_table_enabled', '1', datetime('now'));
INSERT INTO app_settings VALUES ('feature_modifier_enabled', '1', datetime('now'));
INSERT INTO app_settings VALUES ('feature_variant_enabled', '1', datetime('now'));
INSERT INTO app_settings VALUES ('feature_material_inventory_enabled', '1', datetime('now'));
INSERT INTO app_settings VALUES ('feature_multi_outlet_enabled', '0', datetime('now'));
INSERT INTO app_settings VALUES ('feature_price_level_enabled', '1', datetime('now'));
INSERT INTO app_settings VALUES ('feature_reservation_enabled', '1', datetime('now'));
INSERT INTO app_settings VALUES ('feature_promo_enabled', '1', datetime('now'));
INSERT INTO app_settings VALUES ('loyalty_total_migrated_v1', '1', datetime('now'));
INSERT INTO app_settings VALUES ('riwayat_dapur_dirapikan_v1', '1', datetime('now'));
INSERT INTO app_settings VALUES ('kolom_kosong_diisi_v1', '1', datetime('now'));
