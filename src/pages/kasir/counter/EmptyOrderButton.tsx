import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { IconButton } from '@/components/ui/IconButton';
import { TrashSign } from '@/components/ui/TrashSign';
import { countCartUnits } from '@/lib/order/cart-line';
import { formatQty } from '@/lib/money/quantity';
import { useCartStore } from '@/stores/cart.store';

/** A phone has no room for it beside the money: there it is a sign next to the cart's tab. */
export function EmptyOrderButton({
  isSign = false,
  disabled = false,
}: {
  isSign?: boolean;
  disabled?: boolean;
}) {
  const { items, isResumed, currentOrderId, clearCart } = useCartStore();
  const [isEmptying, setEmptying] = useState(false);
  const name = 'Kosongkan pesanan';
  const ask = () => setEmptying(true);
  return (
    <>
      {isSign ? (
        <IconButton
          label={name}
          icon={<TrashSign />}
          disabled={disabled || items.length === 0}
          onClick={ask}
        />
      ) : (
        <Button kind="polos" className="px-3!" aria-label={name} onClick={ask}>
          Kosongkan
        </Button>
      )}
      {isEmptying && (
        <ConfirmDialog
          danger
          title="Kosongkan pesanan?"
          message={
            isResumed && currentOrderId
              ? 'Bill ini dilepas dari layar Kasir. Isinya tetap tersimpan di Open Bill.'
              : `${formatQty(countCartUnits(items))} menu dihapus dari pesanan ini. Layar siap untuk pembeli berikutnya.`
          }
          confirmLabel="Ya, kosongkan"
          onCancel={() => setEmptying(false)}
          onConfirm={() => {
            clearCart();
            setEmptying(false);
          }}
        />
      )}
    </>
  );
}
