import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView, type Reading } from '@/components/QueryView';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { noteNextScreen } from '@/components/ui/stray-clicks';
import { billDisplayName, matchesBillSearch, normalizeBillSearch } from '@/lib/order/bill-search';
import { billNumberLabel, type OpenBillCard } from '@/lib/order/open-bill';
import { BillAmount } from '@/pages/kasir/BillAmount';
import { openBillsQuery } from '@/services/bills/open-bills.queries';
import { useAppStore } from '@/stores/app.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { BillSearchField } from './BillSearchField';
import type { KindChoice } from './use-target-kind';

const FEW = 5;

/** Where a bill's guests are, as the room calls it. */
export function billPlace(card: OpenBillCard, table: string): string {
  if (card.arenaSesiId) return card.mejaArena ?? 'Meja Arena';
  return card.meja.length > 0 ? `${table} ${card.meja.join(', ')}` : billDisplayName(card);
}

/** All unpaid bills of the outlet, also those that their tables show. */
export function useAllBills() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  return useQuery(openBillsQuery(outletId, { semuaNota: true }));
}

/** Another unpaid bill, to be joined with this one. */
export function BillPicker({
  title,
  subtitle,
  read,
  offered,
  kinds,
  onChoose,
  onClose,
}: {
  title: string;
  subtitle: string;
  read: Reading;
  /** Those of them that fit. */
  offered: readonly OpenBillCard[] | undefined;
  /** Shows them by kind, unless one is searched for. */
  kinds?: KindChoice;
  onChoose: (card: OpenBillCard) => void;
  onClose: () => void;
}) {
  const { table } = useFeatureFlags().labels;
  const [search, setSearch] = useState('');
  const key = normalizeBillSearch(search);
  const found = offered?.filter((card) =>
    key ? matchesBillSearch(card, key) : !kinds || kinds.isOfKind(card),
  );
  return (
    <BottomSheet title={title} subtitle={subtitle} closeLabel="Batal" onClose={onClose}>
      {offered && offered.length > FEW && (
        <div className="pb-3">
          <BillSearchField value={search} onChange={setSearch} />
        </div>
      )}
      {kinds && kinds.options.length > 1 && !key && (
        <div className="pb-3">
          <SegmentedChoice
            label="Jenis bill tujuan"
            value={kinds.kind}
            options={kinds.options}
            onChange={kinds.choose}
          />
        </div>
      )}
      <QueryView
        query={read}
        shown={found}
        rows={4}
        empty={
          <p className="text-tinta-2">
            {key ? 'Tidak ada bill yang cocok.' : (kinds?.none ?? 'Belum ada bill lain yang belum dibayar.')}
          </p>
        }
      >
        {(cards) => (
          <Panel flush className="-mx-4">
            {cards.map((card) => (
              <ListRow
                key={card.kunci}
                title={billPlace(card, table)}
                detail={[
                  card.kode ?? billNumberLabel(card),
                  card.meja.length > 0 && card.nama,
                  card.jumlahMenu > 0 && `${card.jumlahMenu} menu`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
                amount={<BillAmount bill={card} />}
                onClick={() => {
                  // What joins the bills comes up where the last of them lies.
                  noteNextScreen();
                  onChoose(card);
                }}
              />
            ))}
          </Panel>
        )}
      </QueryView>
    </BottomSheet>
  );
}
