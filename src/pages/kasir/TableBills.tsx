import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { formatRupiah } from '@/lib/money/money';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { shortOrderNumber } from '@/lib/order/order-number';
import { dueOfBill, sumOfBills, unmadeText } from '@/lib/order/unpaid-orders';
import { formatClock } from '@/lib/time';
import { BillAmount } from './BillAmount';

/** The bills of guests who share a table, to choose whose it is. */
export function TableBills({
  bills,
  shown,
  disabled,
  onShow,
}: {
  bills: readonly OpenBillCard[];
  shown: OpenBillCard;
  disabled?: boolean;
  onShow: (bill: OpenBillCard) => void;
}) {
  const sum = sumOfBills(bills.map(dueOfBill));
  return (
    <div role="radiogroup" aria-label="Bill di meja ini" className="flex flex-col gap-2">
      <p className="text-label">
        Meja ini punya {bills.length} bill belum dibayar, total {formatRupiah(sum.total)}.
        <span className="block text-tinta-2 empty:hidden">{unmadeText(sum)}</span>
      </p>
      {bills.map((bill) => (
        <ChoiceRow
          key={bill.kunci}
          kind="radio"
          checked={bill.kunci === shown.kunci}
          disabled={disabled}
          detail={<BillAmount bill={bill} />}
          onSelect={() => onShow(bill)}
        >
          {bill.nama ?? bill.kode ?? `Nota ${shortOrderNumber(bill.nomor[0]!)}`}
          <span className="block text-label font-biasa text-tinta-2">Sejak {formatClock(bill.pertama)}</span>
        </ChoiceRow>
      ))}
    </div>
  );
}
