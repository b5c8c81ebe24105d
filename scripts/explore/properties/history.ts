import { always } from '@antithesishq/bombadil';
import { extract } from '@antithesishq/bombadil/browser';

/** What the list says of the opened order, and what its details say. */
const opened = extract(({ document }) => {
  const title = [...document.querySelectorAll('h2')].find(({ textContent }) =>
    textContent.startsWith('Order #'),
  );
  const details = title?.closest('[role=dialog], section, aside')?.querySelector('[aria-label=Total]');
  const number = title?.textContent.replace('Order ', '');
  const row = [...document.querySelectorAll('li')].find(({ textContent }) => textContent.startsWith(number!));
  const total = details && /Total\s*(Rp\s*[\d.]+)/.exec(details.textContent)?.[1];
  return total && row ? { total, row: row.textContent } : null;
});

export const detailsSayWhatTheListSays = always(
  () => opened.current === null || opened.current.row.includes(opened.current.total),
);
