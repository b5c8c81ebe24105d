/** Who the row belongs to, by the name that the customer's record has now. */
export function customerNameSql(alias: string): string {
  return `COALESCE((SELECT name FROM customers WHERE id = ${alias}.customer_id), ${alias}.customer_name)`;
}
