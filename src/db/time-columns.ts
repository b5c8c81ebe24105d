/** How tablets write a time: to the millisecond in UTC, or as the day alone. Of a voucher's times, only the date counts. */
export type TimeKind = 'moment' | 'day' | 'dated';

const COLUMNS: Readonly<Record<TimeKind, string>> = {
  moment: `batal_disetujui_pada cancelled_at claimed_at clock_in clock_out closed_at created_at credentials_updated_at
    deposit_paid_at dibatalkan_pada dp_selesai_pada joined_at last_transaction_at opened_at paid_at ready_at refund_at
    refunded_at synced_at updated_at used_at voided_at`,
  day: `active_from active_to birth_date due_date expense_date production_date purchase_date reservation_date
    transfer_date work_date`,
  dated: 'valid_from valid_to',
};

/** The columns that hold a time, in all tables of which the central server has rows, too. */
export const TIME_COLUMNS: ReadonlyMap<string, TimeKind> = new Map(
  (['moment', 'day', 'dated'] as const).flatMap((kind) =>
    COLUMNS[kind].split(/\s+/).map((column) => [column, kind] as const),
  ),
);
