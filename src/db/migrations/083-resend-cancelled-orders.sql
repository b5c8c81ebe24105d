-- The server once refused a parked order that was cancelled before payment, and accepts it now.
UPDATE orders SET push_gagal = 0, push_alasan = NULL
WHERE is_dirty = 1 AND push_gagal > 0 AND status = 'cancelled'
  AND push_alasan LIKE '%tidak membawa snapshot tarif%';
