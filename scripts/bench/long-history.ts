/** What a tablet holds after years. The functions run in the browser. */

export const HISTORY = { orders: 100_000, debts: 20_000, openBills: 200, products: 1000 };

/** Orders with their dishes and log entries, 250 for each shift, the open one too; debts, of which a quarter is still owed. */
export async function fillHistory({ orders, debts }: typeof HISTORY): Promise<void> {
  const { execute, tuntaskanWal } = appDatabase;
  const each = (rows: number) =>
    `WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ${rows})`;
  const minutesAgo = (minutes: string) =>
    `strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-' || (${minutes}) || ' minutes')`;
  const time = minutesAgo(`(${orders} - n) * 5`);
  const outlet = '(SELECT id FROM outlets)';
  const owner = `(SELECT id FROM users WHERE role = 'owner')`;
  const dish = '(SELECT id FROM menu_items WHERE is_bundle = 0)';
  await execute(`
    ${each(orders / 250 - 1)} INSERT INTO shifts (id, outlet_id, user_id, name, opened_at, closed_at, opening_cash, closing_cash_expected,
        closing_cash_actual, cash_difference, status)
      SELECT 'lama-' || n, ${outlet}, ${owner}, 'Pagi', ${minutesAgo(`(${orders} - n * 250 + 249) * 5`)},
        ${minutesAgo(`(${orders} - n * 250) * 5`)}, 100000, 2600000, 2600000, 0, 'closed' FROM urutan;
    ${each(orders)} INSERT INTO orders (id, local_order_number, outlet_id, shift_id, user_id, order_type, customer_name, subtotal,
        total, payment_method, status, created_at, updated_at)
      SELECT 'lama-' || n, 'T1-20250101-' || n, ${outlet},
        COALESCE((SELECT id FROM shifts WHERE id = 'lama-' || ((n - 1) / 250 + 1)), (SELECT id FROM shifts WHERE status = 'open')), ${owner}, 'takeaway',
        'Tamu ' || (n % 5000), 10000, 10000, CASE n % 3 WHEN 0 THEN 'qris' ELSE 'cash' END, 'paid', ${time}, ${time} FROM urutan;
    ${each(orders)} INSERT INTO order_items (id, order_id, menu_item_id, name, unit_price, quantity, subtotal, status, created_at)
      SELECT 'lama-' || n, 'lama-' || n, ${dish}, 'Kopi', 10000, 1, 10000, 'served', ${time} FROM urutan;
    ${each(orders)} INSERT INTO audit_log (id, action, category, target_id, created_at, is_dirty)
      SELECT 'lama-' || n, 'order_created', 'order', 'lama-' || n, ${time}, 0 FROM urutan;
    ${each(debts)} INSERT INTO receivables (id, outlet_id, order_id, customer_name, amount, paid_amount, due_date, status, created_at, is_dirty)
      SELECT 'lama-' || n, ${outlet}, 'lama-' || n, 'Tamu ' || (n % 5000), 10000, CASE n % 4 WHEN 0 THEN 2500 ELSE 10000 END,
        date('now', '-' || (n % 300) || ' days'), CASE n % 4 WHEN 0 THEN 'open' ELSE 'settled' END, ${time}, 0 FROM urutan;`);
  // A history grown day by day leaves no log of its size behind.
  await tuntaskanWal();
}

/** Unpaid bills of the open shift, each with three dishes; the kitchen still has to make those of every second one. */
export async function fillOpenBills({ openBills }: typeof HISTORY): Promise<void> {
  const each = `WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ${openBills})`;
  const time = `strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-' || (${openBills} - n) || ' seconds')`;
  await appDatabase.execute(`
    ${each} INSERT INTO orders (id, local_order_number, outlet_id, shift_id, user_id, order_type, customer_name, subtotal, total, status, created_at, updated_at)
      SELECT 'bon-' || n, 'T1-20260101-' || n, outlet_id, id, user_id, 'takeaway', 'Ibu ' || n, 30000, 30000, 'open', ${time}, ${time}
      FROM urutan JOIN shifts ON status = 'open';
    ${each} INSERT INTO order_items (id, order_id, menu_item_id, name, unit_price, quantity, subtotal, status, created_at)
      SELECT 'bon-' || n || '-' || dish.rowid, 'bon-' || n, dish.id, dish.name, 10000, 1, 10000, CASE n % 2 WHEN 0 THEN 'served' ELSE 'pending' END, ${time}
      FROM urutan JOIN (SELECT rowid, id, name FROM menu_items WHERE is_bundle = 0 ORDER BY rowid LIMIT 3) AS dish;`);
}

export async function fillMenu({ products }: typeof HISTORY): Promise<void> {
  await appDatabase.run(
    `WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ?)
     INSERT INTO menu_items (id, category_id, name, base_price, is_active, is_available, sort_order)
       SELECT 'produk-' || n, (SELECT id FROM menu_categories), printf('Produk %04d', n),
         10000 + n, 1, 1, n - 10000 FROM urutan`,
    [products],
  );
}

export interface Cafe {
  days: number;
  salesADay: number;
}

/** A café that has sold for so many days until yesterday, with all that real sales leave behind, and sells today. */
export async function fillCafe({ days, salesADay }: Cafe): Promise<void> {
  const { cafeDay, repeatedDay, savedBills, tuntaskanWal } = appDatabase;
  const { furnishCafe, playDay } = await cafeDay();
  const { repeatDay } = await repeatedDay();
  const openingTime = (daysAgo: number) =>
    new Date(Date.now() - daysAgo * 86_400_000 - 5 * 3_600_000).toISOString();
  await furnishCafe();
  await repeatDay(days, () => playDay(openingTime(days), salesADay, { closes: true }));
  await playDay(openingTime(0), Math.round(salesADay / 3), { closes: false });
  await (await savedBills()).keepBills(20);
  await tuntaskanWal();
}
