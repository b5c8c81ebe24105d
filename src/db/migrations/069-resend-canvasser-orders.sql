-- The server once refused these kinds of order and accepts them now.
UPDATE orders SET push_gagal = 0, push_alasan = NULL
WHERE is_dirty = 1 AND push_gagal > 0 AND order_type IN ('canvasser', 'reservation');
