import { Amount } from '@/components/ui/Amount';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { dueOfBill, unmadeText } from '@/lib/order/unpaid-orders';

/** What a bill in a list comes to now and, below it, what that leaves out. */
export function BillAmount({ bill }: { bill: OpenBillCard }) {
  return (
    <span className="flex shrink-0 flex-col items-end text-right">
      <Amount value={bill.total} />
      <span className="text-kecil font-biasa text-tinta-2 empty:hidden max-tegak:max-w-32">
        {unmadeText(dueOfBill(bill))}
      </span>
    </span>
  );
}
