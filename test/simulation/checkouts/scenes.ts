import type { ActName } from '#test/simulation/pairs/acts';
import { BILLS, type BillKind } from './bills';
import { WAYS, type Way } from './cashier';
import { visitNamed, VISITS, type Visit, type VisitName } from './visits';

export const BY_PHONE = 'sees the guest pay by phone';
/** What others do meanwhile. */
export const MEANWHILE = [
  BY_PHONE,
  'opens the bill',
  'adds a dish',
  'sees guests add by phone',
  'sees guests order beside it by phone',
  'refuses one portion',
  'refuses a dish',
  'takes an amount off',
  'takes off a portion',
  'marks a portion as made',
  'leads the guests to another table',
  'pays',
  'lets a guest pay one portion',
  'divides the bill',
  'joins it to another',
  'calls the order off',
] as const satisfies readonly (ActName | typeof BY_PHONE)[];

export type Meanwhile = (typeof MEANWHILE)[number];

/** What the only tablet can do from its other screens, while the checkout is open. */
const BESIDE_CHECKOUT = [
  'refuses one portion',
  'refuses a dish',
  'marks a portion as made',
  'leads the guests to another table',
  'divides the bill',
  'joins it to another',
  'calls the order off',
] as const satisfies readonly Meanwhile[];
/** What no server has to know of. */
const LOCAL_BILLS = [
  'a plain bill',
  'one with a deposit',
  'one with a voucher of ten percent',
  'one with ten percent by hand',
  'one of an earlier shift',
] as const satisfies readonly BillKind[];

const KINDS = Object.keys(BILLS) as BillKind[];
const SCENES = KINDS.flatMap((kind) => MEANWHILE.flatMap((what) => WAYS.map((way) => ({ kind, what, way }))));
/** A few neighbours have something of everything. No number of scenes is a multiple of it. */
const FAR_APART = 389;
const VISIT_NAMES = Object.keys(VISITS) as VisitName[];

export interface Scene {
  kind: BillKind;
  what: Meanwhile;
  way: Way;
  visit: Visit;
  name: string;
  /** Of whoever takes money for the same bill at another tablet. */
  otherWay: Way | null;
  /** What else may happen while the guest pays. */
  others: readonly Meanwhile[];
}

/** The first thousand numbers are plain visits; each thousand after them has something else besides. */
export function sceneOf(seed: number): Scene {
  const visitName = VISIT_NAMES[Math.floor(seed / SCENES.length) % VISIT_NAMES.length]!;
  const visit = visitNamed(visitName);
  const scene = SCENES[(seed * FAR_APART) % SCENES.length]!;
  const { way } = scene;
  const kind = visit.isAlone ? possible(LOCAL_BILLS, KINDS, scene.kind) : scene.kind;
  const what = visit.isAlone ? possible(BESIDE_CHECKOUT, MEANWHILE, scene.what) : scene.what;
  const otherWay = visit.isAtTwoTills ? WAYS[MEANWHILE.indexOf(what) % WAYS.length]! : null;
  const beside = otherWay ? `takes the money by ${otherWay}` : what;
  const name = `${kind} paid by ${way} ${visitName}, and the other ${beside}`;
  const others = visit.isAlone ? BESIDE_CHECKOUT : MEANWHILE.slice(1);
  return { kind, what, way, otherWay, visit, name, others };
}

function possible<One>(some: readonly One[], all: readonly One[], one: One): One {
  return some.includes(one) ? one : some[all.indexOf(one) % some.length]!;
}
