import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { useShowBills } from '@/components/show-bills';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { formatRupiah } from '@/lib/money/money';
import { billPlaceLabels } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { otherBillsQuery } from '@/services/bills/open-bills.queries';
import { useFeatureFlags } from '@/stores/feature-flags';

/** Such bills can't join. */
const PAID_APART = 'Tagih juga sebelum pembeli pulang, sesudah bill ini lunas.';

/** The guest would leave without having paid everything. */
export function OtherUnpaidBillsWarning({
  orderId,
  advice,
  onMerge,
}: {
  orderId: string;
  /** What to do about it. */
  advice: string;
  /** Where the other bills can join this one. */
  onMerge?: () => void;
}) {
  const read = useQuery(otherBillsQuery(orderId));
  return (
    <QueryView query={read} loading={null} empty={null}>
      {(bills) => <UnpaidBills bills={bills} advice={advice} onMerge={onMerge} />}
    </QueryView>
  );
}

function UnpaidBills({
  bills,
  advice,
  onMerge,
}: {
  bills: readonly OpenBillCard[];
  advice: string;
  onMerge?: () => void;
}) {
  const areAll = (kind: OpenBillCard['cocok']) => bills.every(({ cocok }) => cocok === kind);
  const found = areAll('bill')
    ? 'Bill ini masih punya nota lain yang dibayar terpisah'
    : areAll('nama')
      ? 'Ada bill lain dengan nama yang sama'
      : 'Pembeli ini masih punya bill lain';
  const { table } = useFeatureFlags().labels;
  const showBills = useShowBills();
  const total = bills.reduce((sum, bill) => sum + bill.total, 0);
  return (
    <Notice
      tone="awas"
      action={
        onMerge ? (
          !areAll('bill') && (
            <Button size="sedang" className="text-tinta" onClick={onMerge}>
              Gabungkan ke bill ini
            </Button>
          )
        ) : (
          <Button
            size="sedang"
            className="text-tinta"
            onClick={() => showBills(bills[0]!.arenaSesiId ? 'arena' : 'kafe')}
          >
            Buka Open Bill
          </Button>
        )
      }
    >
      <p className="font-tebal">
        {found} yang belum dibayar, total {formatRupiah(total)}.
      </p>
      <ul className="max-h-30 overflow-y-auto font-biasa ceper:hidden">
        {bills.map((bill) => (
          <li key={bill.kunci}>{describe(bill, table)}</li>
        ))}
      </ul>
      <p className="font-biasa">{onMerge && areAll('bill') ? PAID_APART : advice}</p>
    </Notice>
  );
}

function describe(bill: OpenBillCard, table: string): string {
  const { cocok, kode, nama, nomor, total } = bill;
  const isSamePhone = cocok === 'hp';
  const which =
    cocok === 'bill'
      ? ['Nota satu bill, dari shift sebelumnya atau terkunci']
      : [kode, isSamePhone && nama, ...billPlaceLabels(bill, table), isSamePhone && 'nomor HP sama'];
  return [...which, `#${nomor.join(', #')}`, formatRupiah(total)].filter(Boolean).join(' · ');
}
