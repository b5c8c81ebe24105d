import { sharesNamed } from '@/lib/money/split-payment';
import type { PartWithProof, PaymentInput } from './process-payment';

/** Of a bill that has become less since, the first guest has paid all: that is no payment in parts any more. */
export function paidInParts(parts: readonly PartWithProof[]): PaymentInput {
  const [only, ...others] = parts;
  if (!only || others.length > 0) return { method: 'split', parts: sharesNamed(parts) };
  return { method: only.metode, proof: only.foto, received: only.diterima || undefined };
}
