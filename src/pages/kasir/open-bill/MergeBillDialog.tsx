import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SearchField } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import type { SplitLine } from '@/lib/money/bill-split';
import { billDisplayName, matchesBillSearch, normalizeBillSearch } from '@/lib/order/bill-search';
import { tampilDiOpenBill, type OpenBillCard } from '@/lib/order/open-bill';
import { openBillsQuery } from '@/services/bills/open-bills.queries';
import { useAppStore } from '@/stores/app.store';
import { ItemPickList, type PickedQuantities } from '@/pages/kasir/ItemPickList';
import { currentUserId } from './use-open-bill';

/** First which bill takes the dishes, then which dishes. */
export function MergeBillDialog({ source, onClose }: { source: OpenBillCard; onClose: () => void }) {
  const [target, setTarget] = useState<OpenBillCard | null>(null);
  if (target) {
    return <WhatToMove source={source} target={target} onBack={() => setTarget(null)} onClose={onClose} />;
  }
  return <WhereTo source={source} onChoose={setTarget} onClose={onClose} />;
}

/** Where the dishes go, as the room calls it. */
function targetLabel(card: OpenBillCard): string {
  if (card.arenaSesiId) return card.mejaArena ?? 'Meja Arena';
  return card.meja.length > 0 ? `Meja ${card.meja.join(', ')}` : billDisplayName(card);
}

function WhereTo({
  source,
  onChoose,
  onClose,
}: {
  source: OpenBillCard;
  onChoose: (card: OpenBillCard) => void;
  onClose: () => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data: cards } = useQuery(openBillsQuery(outletId, { semuaNota: true }));
  const [search, setSearch] = useState('');
  const candidates = cards?.filter(
    (card) =>
      card.kunci !== source.kunci &&
      !card.orderIds.some((id) => source.orderIds.includes(id)) &&
      (card.meja.length > 0 || card.arenaSesiId || tampilDiOpenBill(card)),
  );
  const found = candidates?.filter((card) => matchesBillSearch(card, normalizeBillSearch(search)));
  return (
    <BottomSheet
      title={`Gabung ${billDisplayName(source)}`}
      subtitle="Ke bill mana?"
      closeLabel="Batal"
      onClose={onClose}
    >
      {candidates && candidates.length > 5 && (
        <div className="pb-3">
          <SearchField placeholder="Cari meja, nama atau nomor" value={search} onChange={setSearch} />
        </div>
      )}
      {!found && <p className="text-tinta-2">Memuat bill…</p>}
      {found?.length === 0 && <p className="text-tinta-2">Belum ada bill lain yang belum dibayar.</p>}
      {found && found.length > 0 && (
        <Panel flush>
          {found.map((card) => (
            <ListRow
              key={card.kunci}
              title={targetLabel(card)}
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

function WhatToMove({
  source,
  target,
  onBack,
  onClose,
}: {
  source: OpenBillCard;
  target: OpenBillCard;
  onBack: () => void;
  onClose: () => void;
}) {
  const [way, setWay] = useState<'semua' | 'sebagian'>('semua');
  const [prepared, setPrepared] = useState<{ orderId: string; lines: SplitLine[] } | null>(null);
  const [picked, setPicked] = useState<PickedQuantities>(new Map());
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [from, to] = [billDisplayName(source), targetLabel(target)];

  const attempt = async (task: () => Promise<void>) => {
    setBusy(true);
    setError(null);
    try {
      await task();
    } catch (failure) {
      setError(messageOf(failure));
      setWay('semua');
    } finally {
      setBusy(false);
    }
  };
  const choose = (chosen: 'semua' | 'sebagian') => {
    setWay(chosen);
    if (chosen === 'semua' || prepared) return;
    void attempt(async () => {
      const [{ satukanTagihan }, { bacaBarisPisah }] = await Promise.all([
        import('@/services/bills/bill-orders'),
        import('@/services/bills/split-lines'),
      ]);
      const orderId = await satukanTagihan(source.orderIds[0]!, currentUserId());
      setPrepared({ orderId, lines: await bacaBarisPisah(orderId) });
    });
  };
  const merge = () =>
    attempt(async () => {
      const { joinBill } = await import('@/services/bills/merge-bills');
      const pilihan = [...picked].map(([id, jumlah]) => ({ id, jumlah }));
      const choice = { kartu: source, cara: way, asalId: prepared?.orderId ?? null, pilihan };
      await joinBill(target, choice, currentUserId());
      const isWhole =
        way === 'semua' || prepared?.lines.every(({ id, quantity }) => picked.get(id) === quantity);
      showToast(
        isWhole ? `Bill ${from} masuk ke ${to}.` : `${picked.size} menu dari ${from} masuk ke ${to}.`,
      );
      onClose();
    });
  const lines = prepared?.lines ?? [];
  const amount = lines.reduce(
    (sum, line) => sum + Math.round((line.subtotal * (picked.get(line.id) ?? 0)) / line.quantity),
    0,
  );
  return (
    <BottomSheet
      title={`${from} ke ${to}`}
      subtitle="Pilih yang dipindah"
      onClose={onClose}
      onBack={onBack}
      busy={busy}
      footer={
        <div className="flex items-center justify-between gap-4">
          <span className="text-label text-tinta-2">
            Masuk ke {to}
            <span className="block text-tinta">
              <Amount value={way === 'semua' ? source.total : amount} />
            </span>
          </span>
          <Button
            kind="aksi"
            busy={busy && 'Memproses…'}
            disabled={way === 'sebagian' && picked.size === 0}
            onClick={() => void merge()}
          >
            Gabungkan
          </Button>
        </div>
      }
    >
      <div className="flex flex-col gap-4">
        <SegmentedChoice
          label="Yang dipindah"
          value={way}
          onChange={choose}
          disabled={busy}
          options={[
            { id: 'semua', label: 'Semua' },
            { id: 'sebagian', label: 'Pilih sebagian' },
          ]}
        />
        <ResultLine error={error} />
        {way === 'semua' ? (
          <p>{`Semua pesanan ${from} masuk ke bill ${to}, lalu bill ${from} ditutup.`}</p>
        ) : prepared ? (
          <>
            <ItemPickList
              lines={lines}
              picked={picked}
              verb="Pindahkan"
              rent={{ isAllowed: false, hint: 'Sewa meja hanya ikut lewat Semua' }}
              onPick={setPicked}
            />
            <p className="text-label text-tinta-2">Yang tidak dipilih tetap di bill {from}.</p>
          </>
        ) : (
          <p className="text-tinta-2">Memuat menu…</p>
        )}
      </div>
    </BottomSheet>
  );
}
