-- Granted only together with the column: a right withdrawn later must stay withdrawn.
-- @atomic unless user_permissions.can_pay_supplier
ALTER TABLE user_permissions ADD COLUMN can_pay_supplier INTEGER NOT NULL DEFAULT 0;
UPDATE user_permissions SET can_pay_supplier = 1
WHERE user_id IN (SELECT id FROM users WHERE role IN ('owner', 'manager'));
-- @end
