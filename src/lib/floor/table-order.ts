const inOrder = new Intl.Collator('id-ID', { numeric: true });

/** 1, 2, 3, 10, also as T1, T2, T10. */
export function byTableNumber(a: { table_number: string }, b: { table_number: string }): number {
  return inOrder.compare(a.table_number, b.table_number);
}
