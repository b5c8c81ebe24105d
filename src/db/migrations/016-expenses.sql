CREATE TABLE IF NOT EXISTS expense_categories (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  name TEXT NOT NULL,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
);
CREATE TABLE IF NOT EXISTS expenses (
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
);
CREATE INDEX IF NOT EXISTS idx_expenses_outlet_date ON expenses (outlet_id, expense_date);
CREATE INDEX IF NOT EXISTS idx_expenses_shift ON expenses (shift_id);
