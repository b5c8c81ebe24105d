import { Amount } from '@/components/ui/Amount';
import type { PaymentKind } from '@/lib/money/payment-methods';

const DUE_LABELS = {
  qris: 'Tagih lewat QRIS',
  edc: 'Tagih lewat kartu',
  transfer: 'Tagih lewat transfer',
  credit: 'Dicatat sebagai bon',
  saldo: 'Potong saldo member',
} as const satisfies Record<Exclude<PaymentKind, 'cash'>, string>;

/** The one number that matters beside "LUNAS", always in the same place: cash to give back, or what is charged. */
export function AmountAtFoot({
  method,
  cash,
  due,
}: {
  method: PaymentKind;
  cash: { enough: boolean; change: number };
  due: number;
}) {
  const isCash = method === 'cash';
  const isKnown = !isCash || cash.enough;
  const value = isCash ? cash.change : due;
  return (
    <div
      role="status"
      className={`@container flex h-full min-h-22 flex-wrap items-center justify-between gap-x-2 rounded-tombol px-4 max-tegak:py-2 max-tegak:padat:min-h-16 pendek:min-h-16 lebar:padat:flex-col lebar:padat:flex-nowrap lebar:padat:items-stretch lebar:padat:justify-center ${toneOf(isCash, cash.enough)}`}
    >
      <span className="text-judul font-tebal lebar:padat:text-label">
        {isCash ? 'Kembalian' : DUE_LABELS[method]}
      </span>
      {isKnown ? (
        <Amount
          value={value}
          size={value < 1_000_000 ? 'besar' : 'uang'}
          className={`ml-auto lebar:pendek:text-layar ${isCash ? 'max-tegak:text-uang' : ''} lebar:padat:not-pendek:@max-[250px]:text-uang`}
        />
      ) : (
        <span>Belum cukup</span>
      )}
    </div>
  );
}

function toneOf(isCash: boolean, isEnough: boolean): string {
  if (!isCash) return 'bg-baki';
  return isEnough ? 'bg-baik-muda text-baik' : 'bg-baki text-tinta-2';
}
