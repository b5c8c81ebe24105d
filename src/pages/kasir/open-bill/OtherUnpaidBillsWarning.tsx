import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { useShowBills } from '@/components/show-bills';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { NoticeButton } from '@/components/ui/NoticeButton';
import { useViewport } from '@/components/use-viewport';
import { formatRupiah } from '@/lib/money/money';
import { billPlaceLabels } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { dueOfBill, unmadeText } from '@/lib/order/unpaid-orders';
import { otherBillsQuery } from '@/services/bills/open-bills.queries';
import { useFeatureFlags } from '@/stores/feature-flags';

const JOINS = 'Tagih juga sebelum pembeli pulang, atau gabungkan ke bill ini.';
/** Such bills can't join. */
const PAID_APART = 'Tagih juga sebelum pembeli pulang, sesudah bill ini lunas.';

/** The guest would leave without having paid everything. */
export function OtherUnpaidBillsWarning({ orderId, onMerge }: { orderId: string; onMerge: () => void }) {
  const read = useQuery(otherBillsQuery(orderId));
  return (
    <QueryView query={read} loading={null} empty={null}>
      {(bills) => <UnpaidBills bills={bills} onMerge={onMerge} />}
    </QueryView>
  );
}

/** The same once this bill is paid. */
export function BillsLeftUnpaid({ orderId }: { orderId: string }) {
  const read = useQuery(otherBillsQuery(orderId));
  const showBills = useShowBills();
  const { table } = useFeatureFlags().labels;
  return (
    <QueryView query={read} loading={null} empty={null}>
      {(bills) => (
        <NoticeButton tone="awas" onClick={() => showBills(billList(bills[0]!), bills[0]!.orderIds[0])}>
          <b className="block font-tebal">
            {foundText(bills)}, belum dibayar {formatRupiah(sumOf(bills))}
          </b>
          {/* A phone lying down shows the change instead. */}
          <span className="block max-h-20 overflow-y-auto text-kecil ceper:hidden">
            {bills.map((bill) => (
              <span key={bill.kunci} className="block">
                {describe(bill, table)}
              </span>
            ))}
          </span>
          Jangan biarkan pembeli pulang sebelum bill itu dibayar.{' '}
          <b className="font-tebal underline">Buka dari Open Bill.</b>
        </NoticeButton>
      )}
    </QueryView>
  );
}

function billList({ arenaSesiId, diDenah }: OpenBillCard) {
  if (arenaSesiId) return 'arena';
  return diDenah ? 'denah' : 'kafe';
}

function UnpaidBills({ bills, onMerge }: { bills: readonly OpenBillCard[]; onMerge: () => void }) {
  const isApart = areAll(bills, 'bill');
  const { isLargeTablet } = useViewport();
  const { table } = useFeatureFlags().labels;
  // Elsewhere it would lie where the money is typed.
  if (!isLargeTablet && !isApart) {
    return (
      <NoticeButton tone="awas" action="Gabungkan" onClick={onMerge}>
        {foundText(bills)}, belum dibayar{' '}
        <b className="font-tebal whitespace-nowrap">{formatRupiah(sumOf(bills))}</b>
      </NoticeButton>
    );
  }
  return (
    <Notice
      tone="awas"
      action={
        !isApart && (
          <Button size="sedang" className="text-tinta" onClick={onMerge}>
            Gabungkan ke bill ini
          </Button>
        )
      }
    >
      <p className="font-tebal">
        {foundText(bills)} yang {isApart && 'dibayar terpisah dan '}belum dibayar, total{' '}
        {formatRupiah(sumOf(bills))}.
      </p>
      <ul className="max-h-30 overflow-y-auto font-biasa max-lebar:hidden">
        {bills.map((bill) => (
          <li key={bill.kunci}>{describe(bill, table)}</li>
        ))}
      </ul>
      <p className="font-biasa">{isApart ? PAID_APART : JOINS}</p>
    </Notice>
  );
}

const areAll = (bills: readonly OpenBillCard[], kind: OpenBillCard['cocok']) =>
  bills.every(({ cocok }) => cocok === kind);

const sumOf = (bills: readonly OpenBillCard[]) => bills.reduce((sum, { total }) => sum + total, 0);

function foundText(bills: readonly OpenBillCard[]): string {
  if (areAll(bills, 'bill')) return 'Bill ini masih punya nota lain';
  return areAll(bills, 'nama') ? 'Ada bill lain dengan nama yang sama' : 'Pembeli ini masih punya bill lain';
}

function describe(bill: OpenBillCard, table: string): string {
  const { cocok, kode, nama, nomor, total } = bill;
  const isSamePhone = cocok === 'hp';
  const which =
    cocok === 'bill'
      ? ['Nota satu bill, dari shift sebelumnya atau terkunci']
      : [kode, isSamePhone && nama, ...billPlaceLabels(bill, table), isSamePhone && 'nomor HP sama'];
  return [...which, `#${nomor.join(', #')}`, formatRupiah(total), unmadeText(dueOfBill(bill))]
    .filter(Boolean)
    .join(' · ');
}
