import { useState } from 'react';

/** The drawn plan, or a card for each table. */
type FloorView = 'denah' | 'daftar';

const STORAGE_KEY = 'sorvena.denah-meja.tampilan';

/** How this tablet shows its rooms, also after a restart. */
export function useFloorView(): [FloorView, (view: FloorView) => void] {
  const [view, setView] = useState(readView);
  return [
    view,
    (chosen) => {
      setView(chosen);
      try {
        localStorage.setItem(STORAGE_KEY, chosen);
      } catch {
        // The choice then holds for this visit.
      }
    },
  ];
}

function readView(): FloorView {
  try {
    return localStorage.getItem(STORAGE_KEY) === 'daftar' ? 'daftar' : 'denah';
  } catch {
    return 'denah';
  }
}
