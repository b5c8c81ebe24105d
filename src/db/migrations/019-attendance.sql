CREATE TABLE IF NOT EXISTS attendances (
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
);
CREATE INDEX IF NOT EXISTS idx_attendance_outlet_date ON attendances (outlet_id, work_date);
CREATE INDEX IF NOT EXISTS idx_attendance_user ON attendances (user_id, work_date);
