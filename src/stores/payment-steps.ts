import { useEffect, useState } from 'react';
import type { PartWithProof } from '@/services/payment/process-payment';
import { useCartStore } from './cart.store';
import { keepPhoto } from './kept-photos';

type Step =
  | 'way'
  | 'open step'
  | 'parts'
  | 'amount of the next part'
  | 'way of the next part'
  | 'equal shares'
  | 'asked'
  | 'come by phone'
  | 'proof';

/** How far the payment on the screen has got, by sale: none takes over the money of another. */
const steps: Record<string, unknown> = {};

const keyOf = (saleId: string, step: Step) => `${saleId} ${step}`;

/** As `useState`, for what a payment goes on with after the system has thrown its page away. */
export function useKeptStep<Value>(
  step: Step,
  initial: Value,
  toKeep: (value: Value) => Value = (value) => value,
) {
  const key = useCartStore(({ saleId }) => keyOf(saleId, step));
  const [value, setValue] = useState(() => (key in steps ? (steps[key] as Value) : initial));
  const kept = toKeep(value);
  useEffect(() => {
    steps[key] = kept;
    if (kept instanceof Blob) keepPhoto(kept);
    return () => {
      delete steps[key];
    };
  }, [key, kept]);
  return [value, setValue] as const;
}

export function stepsOf(saleId: string): typeof steps {
  return Object.fromEntries(Object.entries(steps).filter(([key]) => key.startsWith(saleId)));
}

export function forgetSteps(saleId: string): void {
  for (const key of Object.keys(stepsOf(saleId))) delete steps[key];
}

/** Before the checkout opens. */
export function goOnWith(kept: typeof steps): void {
  Object.assign(steps, kept);
}

/**
 * What guests have paid for a sale that isn't stored yet, and what they may be paying: here, from their phones or in a
 * partner's app, since none of it may be lost without a word. Only what was taken here is given back.
 */
export function unstoredMoney(saleId: string): { taken: number; maybePaid: number } {
  const read = <Value>(step: Step, none: Value) => (steps[keyOf(saleId, step)] as Value | undefined) ?? none;
  const asked = read('asked', 0);
  const isProven = read<Blob | null>('proof', null) !== null;
  const parts = read<readonly PartWithProof[]>('parts', []);
  return {
    taken: parts.reduce((sum, { jumlah }) => sum + jumlah, isProven ? asked : 0),
    maybePaid: isProven ? 0 : asked,
  };
}
