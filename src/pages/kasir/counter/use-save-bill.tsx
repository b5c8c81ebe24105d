import { useQueryClient } from '@tanstack/react-query';
import { useState, type ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { PayLaterNameSheet } from '@/components/PayLaterNameSheet';
import { PersonalCodeSheet } from '@/components/PersonalCodeSheet';
import { useBillsMadeItemsOnly, useKitchenName } from '@/components/use-kitchen';
import { showToast } from '@/components/ui/Toast';
import { useIsOpen } from '@/components/use-is-open';
import { messageOf } from '@/lib/message-of';
import { kabarKodeMenyusul } from '@/lib/people/phone-field';
import { formatQty } from '@/lib/money/quantity';
import type { ItemCancellation } from '@/services/order/item-cancellation';
import { whileStoringCart } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { CancelSavedItemsDialog } from './CancelSavedItemsDialog';
import { storeBill, type BillQuestion, type BuyerOverride, type StoredBill } from './store-bill';

/** A returning buyer's own code, which the cashier may read out. */
type Question = BillQuestion | { about: 'kode'; nama: string; hp: string; kode: string };

const BANNER_MS = 4500;

/** "Bayar Nanti", with the questions that it may lead to. */
export function useSaveBill({ onKept }: { onKept: () => void }): { saveBill: () => void; dialog: ReactNode } {
  const queries = useQueryClient();
  const navigate = useNavigate();
  const destination = useKitchenName();
  const isMadeOnly = useBillsMadeItemsOnly();
  const [question, setQuestion] = useState<Question | null>(null);
  const isOpen = useIsOpen();

  const save = (cancellation?: ItemCancellation, buyer?: BuyerOverride) =>
    whileStoringCart(async () => {
      try {
        const result = await storeBill(queries, cancellation, buyer);
        if (result && 'about' in result) setQuestion(result);
        else if (result) tell(result);
      } catch (error) {
        const { PerluPembatalanBarang } = await import('@/services/order/order.service');
        const orderId = useCartStore.getState().currentOrderId;
        if (error instanceof PerluPembatalanBarang && orderId) {
          setQuestion({ about: 'barang', lines: error.barang, orderId });
        } else {
          showToast(messageOf(error), { failed: true });
        }
      }
    });

  const tell = ({ isUpdate, name, phone, customer, newUnits, addMode }: StoredBill) => {
    const sent = `${formatQty(newUnits)} menu`;
    const code =
      !isUpdate && customer?.kode
        ? { nama: customer.nama || name, hp: customer.hp || phone, kode: customer.kode }
        : null;
    const codeNote = isUpdate || customer ? '' : kabarKodeMenyusul(phone);
    const codeText = code ? ` Kode pribadi ${code.nama}: ${code.kode}.` : codeNote;
    if (addMode) {
      const wait = isMadeOnly ? ' Masuk ke bill sesudah diterima.' : '';
      const kabar = `${sent} untuk ${addMode.nama} masuk ${destination}.${wait}${codeText}`;
      return void navigate(addMode.kembali, { state: { kabar } });
    }
    // TODO(guest): offer the bill's QR, with which guests order more
    // TODO(floor): lead on to the floor plan after saving for a table
    onKept();
    const named = name ? ` atas nama ${name}` : '';
    const kept =
      newUnits === 0
        ? `Bill${named} diperbarui di Open Bill.`
        : isMadeOnly
          ? `Pesanan${named} tersimpan. ${sent} masuk ${destination} dan tampil di Open Bill sesudah dibuat.`
          : `Pesanan${named} tersimpan di Open Bill. ${sent} masuk ${destination}.`;
    // A cashier who has gone on meanwhile sees no question of this screen.
    showToast(kept + (isOpen() ? codeNote : codeText), { ms: BANNER_MS });
    if (code) setQuestion({ about: 'kode', ...code });
  };

  const close = () => setQuestion(null);
  return {
    saveBill: () => void save(),
    dialog:
      question?.about === 'nama' ? (
        <PayLaterNameSheet
          namaAwal={useCartStore.getState().customerName}
          hpAwal={useCartStore.getState().customerPhone}
          onBatal={close}
          onSimpan={(nama, hp, pusat) => {
            close();
            useCartStore.getState().setCustomer({ customerName: nama, customerPhone: hp });
            void save(question.cancellation, { nama, hp, pusat });
          }}
        />
      ) : question?.about === 'barang' ? (
        <CancelSavedItemsDialog
          lines={question.lines}
          orderId={question.orderId}
          onBack={close}
          onAgree={(cancellation) => {
            close();
            void save(cancellation);
          }}
        />
      ) : question?.about === 'kode' ? (
        <PersonalCodeSheet {...question} onClose={close} />
      ) : null,
  };
}
