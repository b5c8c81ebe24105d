/*
 * Lets a DishBook see one dish and call it off, then asks whether the portions still standing on
 * orders are a fault.
 */
import { expect, test } from 'vitest';
import { DishBook } from './dish-book';

const TEA = { id: '2b61760f-b522-4ab4-b078-ac89361689a5', name: 'Es Teh', quantity: 1 };

/** Whoever paid for it hadn't heard that it was called off. */
test.each([
  ['was paid', [{ isUndone: false }], false],
  ['was paid, until the money went back', [{ isUndone: true }], true],
  ['is due elsewhere, too', [{ isUndone: true }, { isPaid: false, isUndone: false }], false],
])(
  'the book knows whether all is right with a dish that was called off, and %s',
  async (_, orders, isRight) => {
    // After the call-off 0 portions are due. One undone portion leaves 1 - 1 = 0, which is right;
    // a second that isn't undone leaves 2 - 1 = 1.
    const book = new DishBook();
    book.see([{ ...TEA, order_id: 'nota' }]);
    await book.callOff([TEA], () => Promise.resolve());
    const lines = orders.map((order) => ({ ...TEA, orderId: 'nota', isPaid: true, ...order }));
    expect(book.faults(lines, () => false).length === 0).toBe(isRight);
  },
);
