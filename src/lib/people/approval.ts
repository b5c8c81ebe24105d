import type { PermissionFlag } from './hak-akses';

declare const agreed: unique symbol;

/**
 * A superior's consent: his id, stored as such. Not just anybody's id: only a checked PIN or a right of
 * one's own makes one, in `services/accounts/rights/approval`.
 */
export type Approval = string & { readonly [agreed]: true };

/** Whose consent is wanted, and what the PIN pad says of it. */
export interface WantedApproval {
  /** What a manager must hold; an owner holds it all. Without any, every superior may agree. */
  right?: PermissionFlag | readonly PermissionFlag[];
  ownerOnly?: boolean;
  title?: string;
  /** What the PIN pad asks, where that isn't the refusal's own sentence. */
  question?: string;
  /** What is being approved: sentences, and rows of label and value. */
  details?: readonly (string | readonly [label: string, value: string])[];
}

/** Runs an operation, and where that wants an approval, repeats it with one. */
export type WithApproval = <Result>(
  operation: (approvedBy: Approval | null) => Promise<Result>,
) => Promise<Result>;

/**
 * Refuses what a superior has to allow first. An operation names all that it wants at once, and is repeated
 * with the approval; see `useWithApproval`.
 */
export class PerluPersetujuan extends Error {
  override readonly name: string = 'PerluPersetujuan';

  constructor(
    sentence: string,
    readonly wanted: WantedApproval = {},
  ) {
    super(sentence);
  }
}

/** The PIN pad was closed without an approval. Whoever closed it knows, so this has nothing to say. */
export class NobodyAgreed extends Error {
  override readonly name = 'NobodyAgreed';
}
