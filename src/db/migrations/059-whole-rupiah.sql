-- The server keeps these as whole rupiah and refuses fractions.
UPDATE productions SET total_cost = ROUND(total_cost), cost_per_unit = ROUND(cost_per_unit)
WHERE total_cost <> ROUND(total_cost) OR cost_per_unit <> ROUND(cost_per_unit);
UPDATE stock_transfers SET total_value = ROUND(total_value) WHERE total_value <> ROUND(total_value);
