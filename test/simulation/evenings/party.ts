/** People who come together, and what the staff have noted of them. */
export interface Party {
  /** Whoever comes again is booked by the same name. */
  name: string;
  /** Where they sit, or will. */
  tableId: string;
  /** Their reservation, where they have one. */
  booking: string | null;
  dp: number;
  state: 'expected' | 'here' | 'gone';
  /** They order nothing more. */
  isFull: boolean;
  /** Where somebody has noted that they sit, who haven't ordered since. */
  seatedAt: string | null;
  /** Where that was ever noted, and on how many tablets. */
  seats: readonly string[];
  seatedBy: ReadonlySet<unknown>;
  /** Seated by one tablet, and served or moved by another that hadn't heard of it: neither can know of the other. */
  isAstray: boolean;
  /** Changed tables, and only a bill by their name tells it. */
  hasSlipped: boolean;
  /** The paid bill that their deposit was taken off, or what else became of it. */
  usedFor: string | null;
}

export function newParty(name: string, tableId: string, changes: Partial<Party> = {}): Party {
  const nobody = {
    booking: null,
    dp: 0,
    isFull: false,
    seatedAt: null,
    seats: [],
    seatedBy: new Set(),
    isAstray: false,
    hasSlipped: false,
    usedFor: null,
  };
  return { ...nobody, name, tableId, state: 'expected', ...changes };
}

/** A bill as its guests know it. */
export interface EveningBill {
  eaters: Set<Party>;
  state: 'open' | 'paid' | 'undone';
  /** Whoever served them hadn't heard that they sit there. */
  isUnheard: boolean;
}

export const isDecided = ({ usedFor }: Party) => usedFor === 'dikembalikan' || usedFor === 'hangus';
