import { useEffect } from 'react';
import { muatSetelanTersimpan } from '@/stores/online-deposits';
import { useReservasiOnlineStore } from '@/stores/online-deposits.store';

/** How long a table is usually one party's, as the outlet has set it. */
export function useMealMinutes(): number {
  useEffect(() => void muatSetelanTersimpan(), []);
  return useReservasiOnlineStore(({ setelan }) => setelan.lamaMakanMenit);
}
