import { useState } from 'react';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { useArenaEnabled } from '@/stores/arena-settings';
import { useFeatureFlags } from '@/stores/feature-flags';

type TargetKind = 'makan' | 'arena' | 'lain';

export interface KindChoice {
  kind: TargetKind;
  options: { id: TargetKind; label: string }[];
  choose: (kind: TargetKind) => void;
  isOfKind: (card: OpenBillCard) => boolean;
  /** What is said where there is none. */
  none: string;
}

/** Guests who eat mostly join the game that they play, so games are offered first where there are any. */
export function useTargetKind(candidates: readonly OpenBillCard[], source: OpenBillCard): KindChoice {
  const hasArena = useArenaEnabled();
  const { table } = useFeatureFlags().labels;
  const [chosen, setChosen] = useState<TargetKind | null>(null);
  const has = (kind: TargetKind) => candidates.some((card) => billGroupKind(card) === kind);
  const options: KindChoice['options'] = [
    { id: 'makan', label: `${table} makan` },
    ...(hasArena ? [{ id: 'arena' as const, label: 'Meja Arena' }] : []),
    ...(has('lain') ? [{ id: 'lain' as const, label: `Tanpa ${table.toLowerCase()}` }] : []),
  ];
  const preferred: TargetKind = hasArena && billGroupKind(source) !== 'arena' ? 'arena' : 'makan';
  const offered = options.map(({ id }) => id);
  const kind =
    offered.find((id) => id === chosen) ?? [preferred, ...offered].find((id) => has(id)) ?? preferred;
  return {
    kind,
    options,
    choose: setChosen,
    isOfKind: (card) => billGroupKind(card) === kind,
    none: {
      makan: `Belum ada ${table.toLowerCase()} lain yang punya bill.`,
      arena: 'Belum ada meja Arena yang sedang disewa.',
      lain: 'Belum ada bill lain yang belum dibayar.',
    }[kind],
  };
}

function billGroupKind({ arenaSesiId, mejaArena, meja }: OpenBillCard): TargetKind {
  if (arenaSesiId || mejaArena) return 'arena';
  return meja.length > 0 ? 'makan' : 'lain';
}
