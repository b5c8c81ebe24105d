import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { wayOn } from '@/components/ui/WayOn';
import {
  describeOutletResetNotice,
  isResetFromDialog,
  onOutletDataCleared,
  type OutletClearedEvent,
} from '@/services/device/outlet-cleared';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';

/** Whoever sells when the outlet is emptied learns why his sales are gone, and sells nothing that is. */
export function OutletResetNoticeHost() {
  const cache = useQueryClient();
  const [cleared, setCleared] = useState<OutletClearedEvent | null>(null);
  useEffect(
    () =>
      onOutletDataCleared((event) => {
        useCartStore.getState().clearCart();
        void useAppStore.getState().hydrateFromDb();
        void cache.invalidateQueries();
        if (event.asal === 'pusat' && !isResetFromDialog()) setCleared(event);
      }),
    [cache],
  );
  if (!cleared) return null;
  const { title, text } = describeOutletResetNotice(cleared);
  const close = () => setCleared(null);
  return (
    <ModalDialog
      aboveSheets
      title={title}
      message={text}
      footer={
        <Button kind="aksi" onClick={close}>
          Mengerti
        </Button>
      }
    >
      {wayOn(text, '', close)}
    </ModalDialog>
  );
}
