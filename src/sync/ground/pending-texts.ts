/** Why a row from the server waits here; the push writes the last one over the second. */
export const PARENT_MISSING_TEXT = 'induknya belum ada di perangkat ini';
export const WAITING_FOR_PUSH_TEXT = 'menunggu kiriman perangkat ini';
/** The row is here already, only without the row that it belongs to, such as a debt without its order. */
export const REFERENCE_MISSING_TEXT = 'menunggu data yang disebutnya';
export const SERVER_COPY_APPLIED_TEXT = 'salinan pusat diterapkan';

/** Why an order is sent once more though the server has taken it before. */
export const PAID_OTHERWISE_TEXT = 'Di pusat, nota ini tidak tercatat dibayar seperti di tablet ini.';

export const pendingRowUnit = (table: string, rowId: string) => `baris:${table}:${rowId}`;
