declare const agreed: unique symbol;

/**
 * A superior's consent: his id, stored as such. Not just anybody's id: only a checked PIN or a right of
 * one's own makes one, in `services/accounts/rights/approval`.
 */
export type Approval = string & { readonly [agreed]: true };
