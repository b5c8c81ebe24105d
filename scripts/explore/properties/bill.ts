import { always, next } from '@antithesishq/bombadil';
import { extract } from '@antithesishq/bombadil/browser';

/** Half a rupiah is shown as a whole one. */
const ROUNDED = 1;

type Bill = {
  /** From the subtotal to the rounding, as they stand on the screen. */
  rows: [label: string, amount: number][];
  total: number;
};

const bills = extract(({ document }) => readBills(document));

export const billsAddUp = always(() =>
  bills.current.every(({ rows, total }) => Math.abs(sumOf(rows) - total) <= ROUNDED),
);

const screen = extract(({ document, window }) => {
  const paid = document.querySelector('[data-uji=lunas]');
  return { place: window.location.hash, paid: paid && amountIn(paid.textContent) };
});

/** From the counter to the checkout, and from there to what was paid. */
export const aBillCostsTheSameOnEachScreen = always(() => {
  const { place } = screen.current;
  const bill = bills.current[0];
  if (!bill) return true;
  return next(() => {
    const now = bills.current[0];
    const isHandedOver = place === '#/pos' && screen.current.place === '#/pos/checkout';
    if (isHandedOver && now) return sumOf(now.rows.filter(isOfTheGoods)) === sumOf(bill.rows);
    const { paid } = screen.current;
    return place !== '#/pos/checkout' || paid === null || paid === bill.total;
  });
});

/** The checkout adds the ride and the tip, and takes off what was paid before. */
function isOfTheGoods([label]: Bill['rows'][number]): boolean {
  return !/Ongkos|Tip|DP|saldo/.test(label);
}

function sumOf(rows: Bill['rows']): number {
  return rows.reduce((sum, [, amount]) => sum + amount, 0);
}

function readBills(document: Document): Bill[] {
  const starts = [...document.querySelectorAll('dt')].filter(
    (label) => label.textContent === 'Subtotal' && label.getClientRects().length > 0,
  );
  return starts.flatMap((start) => {
    let box = start.closest('dl')!.parentElement!;
    let end = totalIn(box);
    while (!end && box.parentElement) {
      box = box.parentElement;
      end = totalIn(box);
    }
    const total = end ? amountIn(end.parentElement!.textContent) : null;
    // What lies in a drawer that is still to be counted is hidden.
    if (!end || total === null) return [];
    const isIncluded = /sudah termasuk/.test(box.textContent);
    const rows = [...box.querySelectorAll('dt')]
      .filter((label) => start.compareDocumentPosition(label) !== Node.DOCUMENT_POSITION_PRECEDING)
      .filter((label) => label.compareDocumentPosition(end) === Node.DOCUMENT_POSITION_FOLLOWING)
      .map((label): [string, number] => [
        label.textContent,
        amountIn(label.nextElementSibling!.textContent) ?? 0,
      ])
      .filter(([label]) => label !== 'Tagihan' && !label.includes('termasuk'))
      .filter(([label]) => !(isIncluded && /^(Service|PB1|PPN|Pajak)/.test(label)));
    return [{ rows, total }];
  });
}

function totalIn(box: Element): Element | undefined {
  return [...box.querySelectorAll('span, dt, p')].find((element) => /^total$/i.test(element.textContent));
}

/** Of a text like "− Rp 12.500". */
function amountIn(text: string): number | null {
  const found = /(−)?\s*Rp\s*([\d.]+)/.exec(text);
  return found && Number(found[2]!.replaceAll('.', '')) * (found[1] ? -1 : 1);
}
