/** As the first start made it: people's changes are marked, and what the server knows has a time. */
export function isExample({
  synced_at,
  is_dirty,
}: {
  synced_at: string | null;
  is_dirty: number | null;
}): boolean {
  return !synced_at && !is_dirty;
}
