-- Only missing keys are seeded; what the owner has chosen stays.
INSERT OR IGNORE INTO app_settings (key, value, updated_at) VALUES
  ('business_type', 'fnb_resto', datetime('now')),
  ('feature_kitchen_enabled', '1', datetime('now')),
  ('feature_recipe_enabled', '0', datetime('now')),
  ('feature_table_enabled', '1', datetime('now')),
  ('feature_modifier_enabled', '1', datetime('now')),
  ('feature_variant_enabled', '1', datetime('now')),
  ('feature_material_inventory_enabled', '1', datetime('now')),
  ('feature_multi_outlet_enabled', '0', datetime('now')),
  ('feature_price_level_enabled', '1', datetime('now')),
  ('feature_reservation_enabled', '1', datetime('now')),
  ('feature_promo_enabled', '1', datetime('now'));
