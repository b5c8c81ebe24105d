import { branch, leaf } from '@antithesishq/bombadil/actions';
import {
  actions,
  extract,
  getFingerprint,
  weighted,
  type ActionTemplate,
  type Fingerprint,
} from '@antithesishq/bombadil/browser';
// The tester reads this file without knowing the aliases.
// oxlint-disable-next-line import/no-relative-parent-imports
import { OWNER_PIN } from '../../test/browser/business.ts';

/** What would end the exploration, or lead out of the app. */
const FORBIDDEN =
  /keluar|logout|ganti akun|bukan saya|akun lain|reset|hapus (semua )?data|nonaktifkan|kredensial|hubungkan/i;

/** A cashier sells most of the time, but the ways to pay are few among all that can be touched. */
const WEIGHTS: readonly [RegExp, number][] = [
  [/^(bayar|uang pas|lunas|simpan|setuju|pesanan berikutnya)/i, 30],
  [/^kasir|Rp|tambah/i, 4],
  [/./s, 2],
];

/** Everything that a finger can reach now: nothing lies over it. */
const targets = extract(({ document, window }) => {
  const found: { name: string; kind: string; x: number; y: number; fingerprint: Fingerprint }[] = [];
  const pressable = 'a[href], button, input, select, textarea, [role=button], [role=option], [role=menuitem]';
  for (const element of document.querySelectorAll<HTMLElement>(pressable)) {
    if (element.matches(':disabled, [type=file], [style*=text-security]')) continue;
    const box = element.getBoundingClientRect();
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
    if (x < 0 || y < 0 || x >= window.innerWidth || y >= window.innerHeight) continue;
    const top = document.elementFromPoint(x, y);
    if (!top || !(element.contains(top) || element.closest('label')?.contains(top))) continue;
    const name = element.getAttribute('aria-label') ?? element.innerText ?? '';
    found.push({ name, kind: element.tagName, x, y, fingerprint: getFingerprint(element) });
  }
  return found;
});

/** Before the app lies the empty page that the browser opened with. */
const canGoBack = extract(({ navigationHistory }) => navigationHistory.back.length > 1);

const place = extract(({ window }) => window.location.hash);
let lastPlace = '';

const typedDigits = extract(({ document }) => {
  const dots = document.querySelector('[role=status][aria-label$=" angka"]');
  return dots ? Number.parseInt(dots.getAttribute('aria-label')!, 10) : null;
});

const field = extract(({ document }) => {
  const focused = document.activeElement;
  if (focused?.matches('select')) return 'select';
  if (!focused?.matches('input:not([style*=text-security], [type=file]), textarea')) return null;
  return focused.getAttribute('inputmode') ?? focused.getAttribute('type') ?? 'text';
});

const click = ({ fingerprint, x, y }: (typeof targets.current)[number]): ActionTemplate => ({
  Click: { fingerprint, point: { x, y } },
});

const safeTargets = () =>
  targets.current.filter(
    // Wrong digits would lock the PIN pad for minutes.
    ({ name }) => !FORBIDDEN.test(name) && (typedDigits.current === null || !/^\d$/.test(name)),
  );

const clicks = actions(() =>
  branch(safeTargets().map((target) => [weightOf(target.name), leaf(click(target))])),
);

const weightOf = (name: string) => WEIGHTS.find(([words]) => words.test(name))?.[1] ?? 1;

const pin = actions(() => {
  const next = typedDigits.current === null ? undefined : OWNER_PIN[typedDigits.current];
  return targets.current.filter(({ name }) => name === next).map(click);
});

const delayMillis: [number, number] = [1, 20];
const typing = actions(() => {
  if (field.current === null) return [];
  if (field.current === 'select') return [{ PressKey: { code: 40 } }, { PressKey: { code: 13 } }];
  const isNumber = /numeric|decimal|tel|number/.test(field.current);
  const text = isNumber ? { Regexp: '[0-9]{1,7}' } : { Text: [1, 40] as [number, number] };
  return [
    { TypeText: { text, delayMillis } },
    { PressKey: { code: 8 } },
    { PressKey: { code: 13 } },
    { PressKey: { code: 27 } },
  ];
});

const scrolls = actions(() =>
  safeTargets().flatMap(({ x, y }) => [
    { ScrollDown: { origin: { x, y }, distance: [50, 400] } },
    { ScrollUp: { origin: { x, y }, distance: [50, 400] } },
  ]),
);

/** Only where there is something else to do: the app would never come to its screens. */
const leaps = actions(() => {
  if (safeTargets().length < 3) return [];
  return weighted([
    [9, canGoBack.current ? 'Back' : 'Wait'],
    [1, 'Reload'],
  ]).generate();
});

/** While the next screen is on its way, the last one can still be touched. */
const patience = actions(() => {
  const hasMoved = place.current !== lastPlace;
  lastPlace = place.current;
  return hasMoved ? ['Wait'] : [];
});

export const cashier = weighted([
  [100, clicks],
  [1000, pin],
  [1000, patience],
  [30, typing],
  [5, scrolls],
  [3, leaps],
  // There must always be something to do, also while the app is still starting.
  [1, 'Wait'],
]);
