/** Why stock has changed. */
export type StockMovementType =
  | 'purchase'
  | 'adjustment'
  | 'spoilage'
  | 'opname'
  | 'order_deduct'
  | 'order_reversal'
  | 'transfer_out'
  | 'transfer_in'
  | 'production_out'
  | 'production_in'
  | 'production_void';
