CREATE TABLE IF NOT EXISTS receivables (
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
);
CREATE TABLE IF NOT EXISTS receivable_payments (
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
);
CREATE TABLE IF NOT EXISTS supplier_payments (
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
);
ALTER TABLE purchase_orders ADD COLUMN paid_amount REAL DEFAULT 0;
CREATE INDEX IF NOT EXISTS idx_receivables_outlet_status ON receivables (outlet_id, status);
CREATE INDEX IF NOT EXISTS idx_receivable_payments_ref ON receivable_payments (receivable_id);
CREATE INDEX IF NOT EXISTS idx_supplier_payments_po ON supplier_payments (purchase_order_id);
ALTER TABLE outlets ADD COLUMN payment_credit INTEGER DEFAULT 0;
