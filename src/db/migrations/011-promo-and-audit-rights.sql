-- Granted only together with the columns: a right withdrawn later must stay withdrawn.
-- @atomic unless user_permissions.can_view_audit_log
ALTER TABLE user_permissions ADD COLUMN can_manage_promo INTEGER NOT NULL DEFAULT 0;
ALTER TABLE user_permissions ADD COLUMN can_view_audit_log INTEGER NOT NULL DEFAULT 0;
UPDATE user_permissions SET can_manage_promo = 1, can_view_audit_log = 1
WHERE user_id IN (SELECT id FROM users WHERE role IN ('owner', 'manager'));
-- @end
