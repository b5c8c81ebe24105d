import { always, eventually } from '@antithesishq/bombadil';
import { extract } from '@antithesishq/bombadil/browser';

export {
  noConsoleErrors,
  noUncaughtExceptions,
  noUnhandledPromiseRejections,
} from '@antithesishq/bombadil/browser/defaults/properties';

const text = extract(({ document }) => document.body?.innerText.trim() ?? '');

/** Code, or a failure in the words of an engine. */
const NOT_FOR_PEOPLE =
  /undefined|\bNaN\b|Infinity|\[object |SQLITE|sqlite3|Error:|Cannot read|is not a function/;

export const speaksToPeople = always(() => !NOT_FOR_PEOPLE.test(text.current));

export const isNeverBlankForLong = always(eventually(() => text.current !== '').within(20, 'seconds'));
