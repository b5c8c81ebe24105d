import { useQueryClient } from '@tanstack/react-query';
import { useState, type ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { PayLaterNameSheet } from '@/components/PayLaterNameSheet';
import { PersonalCodeSheet } from '@/components/PersonalCodeSheet';
import { useBillsMadeItemsOnly, useKitchenSendLabel } from '@/components/use-kitchen';
import { showToast } from '@/components/ui/Toast';
import { countNewCartUnits } from '@/lib/cart-line';
import { messageOf } from '@/lib/message-of';
import { calculateOrderTotals } from '@/lib/order-totals';
import { isPhoneEmptyOrValid, kabarKodeMenyusul, rapikanHP } from '@/lib/phone-field';
import { formatQty } from '@/lib/quantity';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import { catatPelangganDiNota } from '@/services/customers/pelanggan.service';
import type { ItemCancellation } from '@/services/order/item-cancellation';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { priceLevelApprover, useCartStore } from '@/stores/cart.store';
import { whileStoringCart } from '@/stores/cart-storing';
import { findBillCustomer } from './bill-customer';
import { CancelSavedItemsDialog, type ReducedLine } from './CancelSavedItemsDialog';

interface BuyerOverride {
  nama: string;
  hp: string;
  /** As the central server knows the buyer. */
  pusat: PelangganPusat | null;
}

type Question =
  | { about: 'nama'; cancellation?: ItemCancellation }
  | { about: 'barang'; lines: readonly ReducedLine[]; orderId: string }
  | { about: 'kode'; nama: string; hp: string; kode: string };

const BANNER_MS = 4500;

/** "Bayar Nanti": keeps the cart as an open bill, or saves its changes to the bill it came from. */
export function useSaveBill({ onKept }: { onKept: () => void }): { saveBill: () => void; dialog: ReactNode } {
  const queries = useQueryClient();
  const navigate = useNavigate();
  const destination = useKitchenSendLabel().replace('Kirim ke ', '');
  const isMadeOnly = useBillsMadeItemsOnly();
  const [question, setQuestion] = useState<Question | null>(null);

  const save = async (cancellation?: ItemCancellation, buyer?: BuyerOverride) => {
    const asked = await attempt(cancellation, buyer);
    if (asked) return setQuestion(asked.question);
  };

  const attempt = async (cancellation?: ItemCancellation, buyer?: BuyerOverride) => {
    let asked: { question: Question } | null = null;
    await whileStoringCart(async () => {
      try {
        asked = await storeBill(cancellation, buyer);
      } catch (error) {
        const { PerluPembatalanBarang } = await import('@/services/order/order.service');
        const orderId = useCartStore.getState().currentOrderId;
        if (error instanceof PerluPembatalanBarang && orderId) {
          asked = { question: { about: 'barang', lines: error.barang, orderId } };
        } else {
          showToast(messageOf(error), { failed: true });
        }
      }
    });
    return asked as { question: Question } | null;
  };

  const storeBill = async (
    cancellation?: ItemCancellation,
    buyer?: BuyerOverride,
  ): Promise<{ question: Question } | null> => {
    const cart = useCartStore.getState();
    const outlet = useAppStore.getState().outlet;
    const user = useAuthStore.getState().currentUser;
    if (cart.items.length === 0 || !outlet || !user) return null;
    const billId = cart.isResumed ? cart.currentOrderId : null;
    const name = (buyer?.nama ?? cart.customerName).trim();
    const phone = (buyer?.hp || cart.customerPhone).trim();
    const hasTable = cart.orderType === 'dine_in' && cart.tableId !== null;
    // A bill must be found again: by its table, or by a name.
    if (!name && !billId && !cart.modeTambah && !hasTable) {
      return { question: { about: 'nama', cancellation } };
    }
    if (!isPhoneEmptyOrValid(phone)) throw new Error('Nomor HP belum benar. Kosongkan bila tidak ada.');

    const orders = await import('@/services/order/order.service');
    if (billId && !cancellation) {
      const lines = await orders.barangTersimpanYangDikurangi(billId, cart.items);
      if (lines.length > 0) return { question: { about: 'barang', lines, orderId: billId } };
    }
    const { items, orderDiscount, orderType, tableId } = cart;
    const tariff = cart.kunciHarga ?? cart.tarifTersimpan ?? outlet;
    const totals = calculateOrderTotals(items, tariff, orderDiscount ? [orderDiscount] : []);
    const { hp, sah } = rapikanHP(phone);
    const customerPhone = sah ? hp : phone;
    const customer = buyer ? buyer.pusat : await findBillCustomer(queries, phone, name);
    let orderId = billId;
    if (billId) {
      const { sesuaikanMejaNota } = await import('@/services/tables/tables.service');
      await sesuaikanMejaNota(billId, orderType, tableId, user.id);
      await orders.updateOpenOrder(billId, items, totals, orderDiscount, {
        userId: user.id,
        pembatalan: cancellation,
        potonganDimuat: cart.potonganDimuat,
        customerId: cart.customerId,
        customerName: name,
        customerPhone,
        notes: cart.notes,
        ...(orderType === 'delivery' ? { customerAddress: cart.customerAddress } : {}),
      });
    } else {
      const saved = await orders.saveOrderOpen({
        outletId: outlet.id,
        userId: user.id,
        deviceCode: await orders.getDeviceCodeUntukOrder(),
        shiftId: useActiveShiftStore.getState().activeShift?.id ?? null,
        orderType,
        tableId,
        priceLevelId: cart.priceLevelId,
        priceLevelApprovedBy: priceLevelApprover(cart, user.id),
        memberHarga: cart.memberHarga,
        customerName: name,
        customerPhone,
        customerAddress: cart.customerAddress,
        customerId: cart.customerId,
        notes: cart.notes,
        items,
        totals,
        orderDiscount,
        reservationId: cart.reservationId,
        waiterId: user.role === 'waiter' ? user.id : null,
        deliveryPartnerId: orderType === 'delivery' ? cart.deliveryPartnerId : null,
      });
      orderId = saved.orderId;
    }
    // The bill is kept already: without its code it is found by name.
    if (orderId && customer) await catatPelangganDiNota(orderId, customer).catch(() => undefined);
    const code =
      billId || !customer?.kode
        ? null
        : { nama: customer.nama || name, hp: customer.hp || customerPhone, kode: customer.kode };
    const codeNote = billId || customer ? '' : kabarKodeMenyusul(phone);
    // TODO(printing): print for the kitchen what is new
    // TODO(sync): send the bill at once
    // TODO(guest): offer the guest's own code and the bill's QR
    // TODO(arena): join a table's first extra order to its session
    // TODO(floor): lead on to the floor plan after saving for a table
    const units = countNewCartUnits(items);
    const { modeTambah } = cart;
    cart.clearCart();
    await queries.invalidateQueries({ queryKey: ['pesanan-terbuka'] });
    const sent = `${formatQty(units)} menu`;
    if (modeTambah) {
      const wait = isMadeOnly ? ' Masuk ke bill sesudah diterima.' : '';
      const codeText = code ? ` Kode pribadi ${code.nama}: ${code.kode}.` : codeNote;
      const kabar = `${sent} untuk ${modeTambah.nama} masuk ${destination}.${wait}${codeText}`;
      void navigate(modeTambah.kembali, { state: { kabar } });
      return null;
    }
    onKept();
    const named = name ? ` atas nama ${name}` : '';
    const kept =
      units === 0
        ? `Bill${named} diperbarui di Open Bill.`
        : isMadeOnly
          ? `Pesanan${named} tersimpan. ${sent} masuk ${destination} dan tampil di Open Bill sesudah dibuat.`
          : `Pesanan${named} tersimpan di Open Bill. ${sent} masuk ${destination}.`;
    showToast(kept + codeNote, { ms: BANNER_MS });
    return code && { question: { about: 'kode', ...code } };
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
            useCartStore.getState().setCustomer({ customerName: nama, ...(hp ? { customerPhone: hp } : {}) });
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
        <PersonalCodeSheet {...question} onTutup={close} />
      ) : null,
  };
}
