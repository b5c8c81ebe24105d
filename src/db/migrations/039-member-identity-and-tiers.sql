ALTER TABLE loyalty_members ADD COLUMN nik TEXT;
ALTER TABLE loyalty_members ADD COLUMN total_spend REAL NOT NULL DEFAULT 0;
ALTER TABLE loyalty_members ADD COLUMN visit_count INTEGER NOT NULL DEFAULT 0;
CREATE UNIQUE INDEX IF NOT EXISTS idx_loyalty_members_nik ON loyalty_members (outlet_id, nik) WHERE nik IS NOT NULL;
ALTER TABLE loyalty_programs ADD COLUMN tier_basis TEXT NOT NULL DEFAULT 'points';
ALTER TABLE loyalty_tiers ADD COLUMN min_spend REAL NOT NULL DEFAULT 0;
ALTER TABLE loyalty_tiers ADD COLUMN min_visits INTEGER NOT NULL DEFAULT 0;
-- From the history, so that a programme that changes its basis doesn't take every member for new.
UPDATE loyalty_members SET
  total_spend = COALESCE((
    SELECT SUM(orders.total) FROM loyalty_point_logs AS log JOIN orders ON orders.id = log.order_id
    WHERE log.member_id = loyalty_members.id AND log.reason = 'purchase'
  ), 0),
  visit_count = (
    SELECT COUNT(DISTINCT log.order_id) FROM loyalty_point_logs AS log
    WHERE log.member_id = loyalty_members.id AND log.reason = 'purchase'
  )
WHERE total_spend = 0 AND visit_count = 0
  AND EXISTS (
    SELECT 1 FROM loyalty_point_logs AS log
    WHERE log.member_id = loyalty_members.id AND log.reason = 'purchase' AND log.order_id IS NOT NULL
  );
