/*
 * Two thin bars that tell the cashier which bill the next dish goes to, each with one button to
 * get out of it. Both read the cart store themselves and share the Strip layout; the parent gives
 * only the storing state, which disables the button, and for adding also the way out.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { useCartStore } from '@/stores/cart.store';
import { useNewSale } from './use-new-sale';

/** Above the menu where the cart is out of sight: whose bill the next dish goes to. */
export function OpenBillStrip({ isStoring }: { isStoring: boolean }) {
  // Both are needed: a resumed cart without an order id has no stored bill to name, so no strip is
  // drawn.
  const isBill = useCartStore((cart) => cart.isResumed && cart.currentOrderId !== null);
  // Trimmed in the selector, so a name of spaces alone falls back to "tersimpan".
  const name = useCartStore((cart) => cart.customerName.trim());
  const { begin, question } = useNewSale();
  // Stands after the hooks, since React needs them called in the same order on each draw.
  if (!isBill) return null;
  return (
    <>
      <Strip
        action={
          <Button kind="polos" size="sedang" className="shrink-0 px-2!" disabled={isStoring} onClick={begin}>
            Pembelian baru
          </Button>
        }
      >
        Bill <b className="font-tebal">{name || 'tersimpan'}</b> terbuka
      </Strip>
      {question}
    </>
  );
}

export function AddToBillStrip({ isStoring, onLeave }: { isStoring: boolean; onLeave: () => void }) {
  const name = useCartStore((cart) => cart.modeTambah?.nama);
  return (
    <Strip
      action={
        <IconButton
          label="Keluar dari menambah pesanan"
          icon={<X />}
          disabled={isStoring}
          onClick={onLeave}
        />
      }
    >
      Menambah ke bill <b className="font-tebal">{name}</b>
    </Strip>
  );
}

/**
 * The text shrinks and is cut off with dots, so a long buyer name can't push the action out of the
 * bar.
 */
function Strip({ action, children }: { action: ReactNode; children: ReactNode }) {
  return (
    <div className="flex shrink-0 items-center gap-2 bg-info-muda px-3 text-label text-info tegak:px-4">
      <p className="min-w-0 flex-1 truncate">{children}</p>
      {action}
    </div>
  );
}
