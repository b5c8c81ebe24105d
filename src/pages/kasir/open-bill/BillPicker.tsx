import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { SearchField } from '@/components/ui/TextField';
import {
  BILL_SEARCH_PLACEHOLDER,
  billDisplayName,
  matchesBillSearch,
  normalizeBillSearch,
} from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { openBillsQuery } from '@/services/bills/open-bills.queries';
import { useAppStore } from '@/stores/app.store';

const FEW = 5;

/** Where a bill's guests are, as the room calls it. */
export function billPlace(card: OpenBillCard): string {
  if (card.arenaSesiId) return card.mejaArena ?? 'Meja Arena';
  return card.meja.length > 0 ? `Meja ${card.meja.join(', ')}` : billDisplayName(card);
}

/** Another unpaid bill of the outlet, to be joined with this one. */
export function BillPicker({
  title,
  subtitle,
  isOffered,
  onChoose,
  onClose,
}: {
  title: string;
  subtitle: string;
  isOffered: (card: OpenBillCard) => boolean;
  onChoose: (card: OpenBillCard) => void;
  onClose: () => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data: cards } = useQuery(openBillsQuery(outletId, { semuaNota: true }));
  const [search, setSearch] = useState('');
  const offered = cards?.filter(isOffered);
  const found = offered?.filter((card) => matchesBillSearch(card, normalizeBillSearch(search)));
  return (
    <BottomSheet title={title} subtitle={subtitle} closeLabel="Batal" onClose={onClose}>
      {offered && offered.length > FEW && (
        <div className="pb-3">
          <SearchField
            placeholder={BILL_SEARCH_PLACEHOLDER}
            aria-label="Cari kode, nama, nomor atau meja"
            value={search}
            onChange={setSearch}
          />
        </div>
      )}
      {!found && <p className="text-tinta-2">Memuat bill...</p>}
      {found?.length === 0 && (
        <p className="text-tinta-2">
          {search ? 'Tidak ada bill yang cocok.' : 'Belum ada bill lain yang belum dibayar.'}
        </p>
      )}
      {found && found.length > 0 && (
        <Panel flush>
          {found.map((card) => (
            <ListRow
              key={card.kunci}
              title={billPlace(card)}
              detail={[
                card.kode ?? `#${card.nomor[0]}`,
                card.meja.length > 0 && card.nama,
                `${card.jumlahMenu} menu`,
              ]
                .filter(Boolean)
                .join(' · ')}
              amount={<Amount value={card.total} />}
              onClick={() => onChoose(card)}
            />
          ))}
        </Panel>
      )}
    </BottomSheet>
  );
}
