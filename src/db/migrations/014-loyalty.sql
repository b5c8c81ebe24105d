CREATE TABLE IF NOT EXISTS loyalty_programs (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  program_name TEXT NOT NULL DEFAULT 'Member Club',
  points_per_rupiah REAL NOT NULL DEFAULT 0.0001,
  inactivity_months INTEGER NOT NULL DEFAULT 12,
  is_active INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  UNIQUE (outlet_id)
);
CREATE TABLE IF NOT EXISTS loyalty_tiers (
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
  updated_at TEXT NOT NULL,
  UNIQUE (outlet_id, tier_order)
);
CREATE TABLE IF NOT EXISTS loyalty_members (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  name TEXT NOT NULL,
  phone TEXT NOT NULL,
  birth_date TEXT,
  tier_id TEXT,
  total_points INTEGER NOT NULL DEFAULT 0,
  last_transaction_at TEXT,
  is_active INTEGER NOT NULL DEFAULT 1,
  joined_at TEXT NOT NULL,
  UNIQUE (outlet_id, phone)
);
CREATE TABLE IF NOT EXISTS loyalty_point_logs (
  id TEXT PRIMARY KEY,
  member_id TEXT NOT NULL,
  order_id TEXT,
  points_delta INTEGER NOT NULL,
  reason TEXT NOT NULL,
  note TEXT,
  created_at TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS loyalty_birthday_claims (
  id TEXT PRIMARY KEY,
  member_id TEXT NOT NULL,
  claim_year INTEGER NOT NULL,
  order_id TEXT,
  claimed_at TEXT NOT NULL,
  UNIQUE (member_id, claim_year)
);
