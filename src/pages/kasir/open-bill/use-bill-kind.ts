import { useState } from 'react';

export type BillKind = 'kafe' | 'arena';

const STORAGE_KEY = 'open-bill-jenis';

/** Which bills the cashier wants to see, for as long as the app is open. */
export function useBillKind(): [BillKind, (kind: BillKind) => void] {
  const [kind, setKind] = useState(readKind);
  return [
    kind,
    (chosen) => {
      setKind(chosen);
      try {
        sessionStorage.setItem(STORAGE_KEY, chosen);
      } catch {
        // The choice then holds for this visit.
      }
    },
  ];
}

function readKind(): BillKind {
  try {
    return sessionStorage.getItem(STORAGE_KEY) === 'arena' ? 'arena' : 'kafe';
  } catch {
    return 'kafe';
  }
}
