/*
 * Draws the cashier's side panel for adding dishes to a bill that is already stored. The cart
 * store holds the saved and the new lines together; the panel lists and totals just the new ones
 * and tells of the saved ones by their count. Each row changes the store directly, and that change
 * brings back a fresh list, unit count and subtotal. Sending and leaving belong to the parent, and
 * while it stores, the whole section is inert, so the lines can't change under the request.
 */
import { X } from 'lucide-react';
import { useBillsMadeItemsOnly, useKitchenName } from '@/components/use-kitchen';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { EmptyState } from '@/components/ui/StateMessage';
import { ToastPlace } from '@/components/ui/Toast';
import { countNewCartUnits, isSavedLine, unsavedCartLines, unsavedSubtotal } from '@/lib/order/cart-line';
import { formatQty } from '@/lib/money/quantity';
import { useCartStore } from '@/stores/cart.store';
import { CartLineRow } from './CartLineRow';
import { JustAdded } from './JustAdded';
import { useOpenLine } from './use-open-line';

/** Extra items for a saved bill: only what is new, and the button that sends it. */
export function AddToBillPanel({
  isAlone,
  isStoring,
  onSend,
  onLeave,
}: {
  /** No menu stands beside it, which would show the toasts. */
  isAlone: boolean;
  isStoring: boolean;
  onSend: () => void;
  onLeave: () => void;
}) {
  // Read without a selector, so a change anywhere in the cart draws this panel again. The store's
  // own removeItem and updateQty go to the rows as they are, because the rows below are drawn from
  // the unsaved lines alone.
  const { items, modeTambah, removeItem, updateQty } = useCartStore();
  // A single id is kept, so at most one row is open, and opening another closes the first.
  const [openLine, toggleLine] = useOpenLine();
  const kitchen = useKitchenName();
  const isMadeOnly = useBillsMadeItemsOnly();
  // Worked out anew on each draw and not kept in state, so it can't fall behind the cart.
  const added = unsavedCartLines(items);
  // Units and not lines decide whether there is something to send: at 0 the send button is
  // disabled.
  const units = countNewCartUnits(items);
  return (
    <section aria-label="Tambahan" className="flex h-full min-h-0 flex-col bg-kertas" inert={isStoring}>
      <header className="flex shrink-0 items-start gap-2 py-2 pr-1 pl-4">
        <div className="min-w-0 flex-1">
          <p className="text-label text-tinta-2">Menambah ke bill</p>
          <h2 className="truncate text-judul font-tebal">{modeTambah?.nama || 'Bill'}</h2>
          <p className="text-label text-tinta-2">
            <JustAdded isLine>Sudah dipesan {items.filter(isSavedLine).length} menu</JustAdded>
          </p>
        </div>
        <IconButton label="Keluar dari menambah pesanan" icon={<X />} onClick={onLeave} />
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
        {added.length === 0 && (
          <EmptyState message="Pilih menu yang ditambahkan. Jumlahnya bisa diatur langsung di kartu menu." />
        )}
        <ul>
          {added.map((line) => (
            <CartLineRow
              key={line.line_id}
              line={line}
              isLocked={false}
              isOpen={openLine === line.line_id}
              onToggle={toggleLine}
              onRemove={removeItem}
              onUpdateQty={updateQty}
            />
          ))}
        </ul>
      </div>
      {isAlone && <ToastPlace />}
      <footer className="flex shrink-0 flex-col gap-2 border-t border-garis px-4 py-3 group-data-mengetik/kasir:hidden">
        <div className="flex items-center justify-between gap-2">
          <span className="text-judul font-tebal">{formatQty(units)} menu baru</span>
          <Amount value={unsavedSubtotal(items)} size="uang" />
        </div>
        <Button kind="aksi" disabled={units === 0} busy={isStoring && 'Mengirim…'} onClick={onSend}>
          Kirim ke {kitchen}
        </Button>
        <p className="text-center text-label text-tinta-2">
          {isMadeOnly ? `Masuk ke bill sesudah diterima di ${kitchen}.` : 'Langsung masuk ke bill.'}
        </p>
      </footer>
    </section>
  );
}
