import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useState, type ReactNode } from 'react';
import { PayLaterNameSheet } from '@/components/PayLaterNameSheet';
import { PersonalCodeSheet } from '@/components/PersonalCodeSheet';
import { cachedBuyerLookup, markBuyerReturning } from '@/components/use-buyer-lookup';
import { useBillsMadeItemsOnly, useKitchenName } from '@/components/use-kitchen';
import { noteNextScreen } from '@/components/ui/stray-clicks';
import { showToast } from '@/components/ui/Toast';
import { useScreenFacts } from '@/components/use-screen-facts';
import { useIsOpen } from '@/components/use-is-open';
import { useStepBack } from '@/components/use-step-back';
import { useWithApproval } from '@/components/use-with-approval';
import { countNewCartUnits } from '@/lib/order/cart-line';
import { messageOf } from '@/lib/message-of';
import { asTask, GaveUpWaiting } from '@/lib/server-wait';
import { NobodyAgreed } from '@/lib/people/approval';
import { kabarKodeMenyusul } from '@/lib/people/phone-field';
import { pathOf, titleOf } from '@/lib/shell/screens';
import type { BuyerOverride, SavedBill } from '@/services/bills/save-bill';
import type { ItemCancellation } from '@/services/order/bill/item-cancellation';
import {
  PerluNamaPembeli,
  PerluPembatalanBarang,
  type CancelledLine,
} from '@/services/order/ground/refusals';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { whileStoringCart } from '@/stores/cart-storing';
import { useCartStore, type Cart } from '@/stores/cart.store';
import { GuestBillQrPanel } from '@/pages/kasir/open-bill/GuestBillQrPanel';
import { forgetNotStored, tellNotStored } from '@/pages/kasir/tell-not-stored';
import { guestQrAfterSave } from '@/services/bills/guest-bill';
import { useOffers } from '@/stores/offers.store';
import { CancelSavedItemsDialog } from './CancelSavedItemsDialog';
import { addedToBillText, keptBillText } from './kept-bill-text';
import { setMenuSearch, useMenuSearch } from './menu-search';
import { tellLatePaper } from './tell-late-paper';

/** What must be known before the bill can be kept, or what its buyer is to be told or shown afterwards. */
type Question =
  | { about: 'nama'; cancellation?: ItemCancellation }
  | { about: 'barang'; lines: readonly CancelledLine[]; orderId: string }
  | { about: 'kode'; buyer: Pick<PelangganPusat, 'nama' | 'hp' | 'kode'>; isAtTable: boolean }
  | { about: 'qr'; orderId: string; buyer: Pick<PelangganPusat, 'hp' | 'kode'> | null };

const BANNER_MS = 4500;
/** The counter serves nobody while it waits for the server to hand a bill over. */
const PATIENCE_MS = 10_000;
const loadSaving = () => import('@/services/bills/save-bill');

/** The bill is saved, whether that can be told or not. */
const readPaperDelay = () =>
  import('@/services/kitchen/paper-delay').then(({ findPaperDelay }) => findPaperDelay()).catch(() => null);

/** "Bayar Nanti", with the questions that it may lead to. */
export function useSaveBill({ onKept }: { onKept: () => void }): { saveBill: () => void; dialog: ReactNode } {
  const queries = useQueryClient();
  const stepBack = useStepBack();
  const kitchen = useKitchenName();
  const isMadeOnly = useBillsMadeItemsOnly();
  const facts = useScreenFacts();
  const [question, setQuestion] = useState<Question | null>(null);
  const isOpen = useIsOpen();
  const isBegun = useCartStore((cart) => cart.items.length > 0);
  useEffect(() => {
    // Before anybody waits for it. One that fails is fetched again, and told about, when it is needed.
    if (isBegun) void loadSaving().catch(() => undefined);
  }, [isBegun]);

  const { withApproval, pinPad } = useWithApproval();
  const save = (cancellation?: ItemCancellation, buyer?: BuyerOverride) =>
    whileStoringCart(async () => {
      let cart = useCartStore.getState();
      const { outlet } = useAppStore.getState();
      const user = useAuthStore.getState().currentUser;
      // Whoever signs in while the server is asked about the buyer brings another shift.
      const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
      if (cart.items.length === 0 || !outlet || !user) return;
      forgetNotStored(cart);
      const { typed: searched } = useMenuSearch.getState();
      const known = cachedBuyerLookup(queries, buyer?.hp ?? cart.customerPhone);
      try {
        const { saveBillFromCart } = await loadSaving();
        const bill = await withApproval((approvedBy) => {
          if (approvedBy) cart.approveDiscounts(approvedBy);
          cart = useCartStore.getState();
          return asTask(({ giveUp }) => {
            setTimeout(giveUp, PATIENCE_MS);
            return saveBillFromCart({ cart, outlet, user, shiftId, cancellation, buyer, known });
          });
        });
        if (bill.customer) markBuyerReturning(queries, bill.customer);
        cart.clearCart();
        // The next guest wants something else, unless that is what was typed meanwhile.
        if (useMenuSearch.getState().typed === searched) setMenuSearch('');
        await tell(cart, bill);
      } catch (error) {
        const orderId = cart.currentOrderId;
        if (!isOpen()) tellNotStored(`Pesanan belum disimpan. ${messageOf(error)}`, cart);
        else if (error instanceof PerluNamaPembeli) setQuestion({ about: 'nama', cancellation });
        else if (error instanceof PerluPembatalanBarang && orderId) {
          setQuestion({ about: 'barang', lines: error.barang, orderId });
        } else if (!(error instanceof NobodyAgreed) || error instanceof GaveUpWaiting) {
          showToast(messageOf(error), { failed: true });
        }
      }
    });

  const tell = async (
    { items, currentOrderId, modeTambah: addMode, orderType, tableId }: Cart,
    { orderId, name, phone, customer }: SavedBill,
  ) => {
    const isUpdate = currentOrderId !== null;
    const known = useOffers.getState().items;
    const made = items.filter((line) => known.get(line.menu_item_id)?.jenis_item !== 'jasa');
    const news = {
      toMake: countNewCartUnits(made),
      added: countNewCartUnits(items),
      isMadeOnly,
      kitchen,
      paper: await readPaperDelay(),
    };
    if (news.toMake > 0 && !news.paper) tellLatePaper(orderId, name);
    const code =
      !isUpdate && customer?.kode
        ? { nama: customer.nama || name, hp: customer.hp || phone, kode: customer.kode }
        : null;
    const codeNote = isUpdate || customer ? '' : kabarKodeMenyusul(phone);
    const codeText = code ? ` Kode pribadi ${code.nama}: ${code.kode}.` : codeNote;
    if (addMode) {
      const kabar = addedToBillText(addMode.nama, news) + codeText;
      // Whoever has gone on meanwhile stays there.
      if (!isOpen()) return showToast(kabar, { ms: BANNER_MS });
      noteNextScreen();
      return stepBack(addMode.kembali, { kabar });
    }
    const isAtTable = orderType === 'dine_in' && tableId !== null;
    const qr = isUpdate || isAtTable ? 'tidak' : await guestQrAfterSave();
    onKept();
    noteNextScreen();
    const kept = keptBillText(name, { ...news, plan: isAtTable ? titleOf('floorPlan', facts) : null });
    const qrNote =
      qr === 'tanpa-internet'
        ? ' QR tambah pesanan bisa dibuat dari tombol QR di Open Bill saat internet tersambung.'
        : '';
    // A cashier who has gone on meanwhile sees no question of this screen.
    showToast(kept + (isOpen() ? codeNote : codeText) + qrNote, { ms: BANNER_MS });
    if (qr === 'tampil') setQuestion({ about: 'qr', orderId, buyer: code });
    else if (code) setQuestion({ about: 'kode', buyer: code, isAtTable });
    else if (isAtTable && isOpen()) showTables();
  };

  const showTables = () => stepBack(pathOf('floorPlan'));
  const close = () => setQuestion(null);
  return {
    saveBill: () => void save(),
    dialog:
      pinPad ??
      (question?.about === 'nama' ? (
        <PayLaterNameSheet
          initialName={useCartStore.getState().customerName}
          initialPhone={useCartStore.getState().customerPhone}
          onCancel={close}
          onSave={(nama, hp, pusat) => {
            close();
            noteNextScreen();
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
        <PersonalCodeSheet
          buyer={question.buyer}
          onClose={() => {
            close();
            if (question.isAtTable) showTables();
          }}
        />
      ) : question?.about === 'qr' ? (
        <GuestBillQrPanel
          orderId={question.orderId}
          opensBill
          kept={{ buyer: question.buyer }}
          onClose={close}
        />
      ) : null),
  };
}
