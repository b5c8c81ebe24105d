import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { ResultLine } from '@/components/ui/ResultLine';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { StateTag } from '@/components/ui/StateTag';
import { useKitchenName } from '@/components/use-kitchen';
import { useTask } from '@/components/use-task';
import {
  billDisplayName,
  billPlaceLabels,
  matchesBillSearch,
  normalizeBillSearch,
} from '@/lib/order/bill-search';
import { tampilDiOpenBill, type OpenBillCard } from '@/lib/order/open-bill';
import { normalNama } from '@/lib/people/buyer-name';
import { BillAmount } from '@/pages/kasir/BillAmount';
import { ItemPickList } from '@/pages/kasir/ItemPickList';
import { useAllBills } from '@/pages/kasir/open-bill/BillPicker';
import { BillSearchField } from '@/pages/kasir/open-bill/BillSearchField';
import { chooseFromBill, type DishesOfBill } from '@/pages/kasir/open-bill/choose-from-bill';
import type { BillMergeChoice } from '@/services/bills/merge-bills';
import { useFeatureFlags } from '@/stores/feature-flags';

const FEW = 3;

/** Which unpaid bill, or which dishes of it, will join a game's. It only chooses: joining is for later. */
export function CafeBillPicker({
  value,
  onChange,
  guest,
  sessionId,
  compact,
}: {
  value: BillMergeChoice | null;
  onChange: (choice: BillMergeChoice | null) => void;
  /** Bills of the same name come first. */
  guest: string;
  /** A game that runs already can take other games' bills along, too. */
  sessionId?: string;
  compact?: boolean;
}) {
  const choose = (kartu: OpenBillCard) => onChange({ kartu, cara: 'semua', asalId: null, pilihan: [] });
  return value ? (
    <ChosenBill value={value} onChange={onChange} />
  ) : (
    <BillList guest={normalNama(guest)} sessionId={sessionId} compact={compact} onChoose={choose} />
  );
}

function BillList({
  guest,
  sessionId,
  compact,
  onChoose,
}: {
  guest: string;
  sessionId?: string;
  compact?: boolean;
  onChoose: (card: OpenBillCard) => void;
}) {
  const [search, setSearch] = useState('');
  const bills = useAllBills();
  const { table } = useFeatureFlags().labels;
  const kitchen = useKitchenName();
  const key = normalizeBillSearch(search);
  const offered = bills.data?.filter(
    ({ arenaSesiId }) => !arenaSesiId || (sessionId !== undefined && arenaSesiId !== sessionId),
  );
  const isTheirs = ({ nama }: OpenBillCard) => guest !== '' && normalNama(nama) === guest;
  const shown = offered
    ?.filter((card) => tampilDiOpenBill(card) && matchesBillSearch(card, key))
    .toSorted((a, b) => Number(isTheirs(b)) - Number(isTheirs(a)));
  const unmade = key ? 0 : (offered ?? []).filter((card) => !tampilDiOpenBill(card)).length;
  return (
    <div className="flex flex-col gap-2">
      <BillSearchField value={search} onChange={setSearch} />
      <QueryView
        query={bills}
        shown={shown}
        rows={3}
        empty={
          <p className="text-label text-tinta-2">
            {key ? 'Tidak ada bill yang cocok.' : 'Tidak ada bill lain yang belum dibayar.'}
          </p>
        }
      >
        {(cards) => (
          <>
            <p className="text-label text-tinta-2">
              {cards.length} bill belum dibayar
              {compact && cards.length > FEW && ', geser untuk melihat semua'}
            </p>
            <div
              className={`rounded-tombol inset-ring inset-ring-garis-kuat ${compact ? 'max-h-52 overflow-y-auto' : ''}`}
            >
              {cards.map((card) => (
                <ListRow
                  key={card.kunci}
                  title={billTitle(card)}
                  tag={
                    isTheirs(card) && (
                      <StateTag state="baik" sign={false}>
                        Nama sama
                      </StateTag>
                    )
                  }
                  detail={detailOf(card, table)}
                  amount={<BillAmount bill={card} />}
                  onClick={() => onChoose(card)}
                />
              ))}
            </div>
          </>
        )}
      </QueryView>
      {unmade > 0 && (
        <p className="text-kecil text-tinta-2">
          {unmade} bill lain belum tampil karena menunya belum dibuat. Bill itu muncul di sini sesudah menunya
          dibuat di {kitchen}.
        </p>
      )}
    </div>
  );
}

function ChosenBill({
  value,
  onChange,
}: {
  value: BillMergeChoice;
  onChange: (choice: BillMergeChoice | null) => void;
}) {
  const { kartu: card, cara: way, pilihan } = value;
  const { table } = useFeatureFlags().labels;
  const [dishes, setDishes] = useState<DishesOfBill | null>(null);
  const {
    run: chooseDishes,
    busy,
    error,
  } = useTask(async () => {
    const found = await chooseFromBill(card);
    setDishes(found);
    onChange({ kartu: card, cara: 'sebagian', asalId: found.orderId, pilihan: [] });
  });
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center gap-3 rounded-tombol bg-baki py-1 pl-3">
        <div className="min-w-0 flex-1">
          <p className="font-tebal wrap-anywhere">{billTitle(card)}</p>
          <p className="text-label text-tinta-2">{billPlaceLabels(card, table).join(' · ')}</p>
        </div>
        <BillAmount bill={card} />
        <Button kind="polos" size="sedang" disabled={busy} onClick={() => onChange(null)}>
          Ganti
        </Button>
      </div>
      <SegmentedChoice
        label="Yang digabung"
        value={way}
        disabled={busy}
        onChange={(chosen) => {
          if (chosen === 'sebagian') return chooseDishes();
          setDishes(null);
          onChange({ ...value, cara: 'semua', pilihan: [] });
        }}
        options={[
          { id: 'semua', label: 'Semua pesanan' },
          { id: 'sebagian', label: 'Pilih sebagian' },
        ]}
      />
      <ResultLine error={error} />
      {way === 'semua' ? (
        <p className="text-label text-tinta-2">
          {card.arenaSesiId
            ? `Semua isi bill ${card.mejaArena ?? 'meja itu'} masuk ke bill meja ini dan dibayar sekali. Bila meja itu masih main, sewanya ditagih saat mainnya selesai.`
            : 'Semua pesanan bill ini masuk ke bill Arena dan dibayar bersama sewa meja.'}
        </p>
      ) : (
        dishes && (
          <>
            <p className="text-label text-tinta-2">
              Pilih menu yang ikut bill Arena, boleh sebagian jumlahnya. Yang tidak dipilih tetap di bill
              kafe.
            </p>
            <ItemPickList
              lines={dishes.lines}
              picked={new Map(pilihan.map(({ id, jumlah }) => [id, jumlah]))}
              verb="Gabungkan"
              rent={{ isAllowed: false, hint: 'Sewa meja tidak ikut digabung' }}
              onPick={(picked) =>
                onChange({ ...value, pilihan: [...picked].map(([id, jumlah]) => ({ id, jumlah })) })
              }
            />
          </>
        )
      )}
    </div>
  );
}

/** Whether enough is chosen to go on. */
export function isChoiceComplete(choice: BillMergeChoice | null): choice is BillMergeChoice {
  return choice !== null && (choice.cara === 'semua' || choice.pilihan.length > 0);
}

function billTitle(card: OpenBillCard): string {
  const name = billDisplayName(card);
  return card.kode && card.kode !== name ? `${card.kode} · ${name}` : name;
}

function detailOf(card: OpenBillCard, table: string): string {
  return [
    `#${card.nomor.join(', #')}`,
    ...billPlaceLabels(card, table),
    `${card.jumlahMenu} menu`,
    !card.hanyaDibuat && card.belumDibuat > 0 && `${card.belumDibuat} menunggu dibuat`,
  ]
    .filter(Boolean)
    .join(' · ');
}
