import { useEffect, useState } from 'react';
import { refusedEntry } from '@/components/ui/refused-entry';
import { useTask } from '@/components/use-task';
import { createLoyaltyMember } from '@/services/customers/loyalty-members';
import { lookupMemberBenefits } from '@/services/customers/member-benefits';
import { kenaliDiTablet } from '@/services/customers/pelanggan.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';

export interface SignUpValues {
  name: string;
  nik: string;
  birthDate: string;
}

interface Attempt {
  task: () => Promise<void>;
  /** For a failure without words. */
  failed: string;
}

export type CheckoutMember = ReturnType<typeof useCheckoutMember>;

/** The member who gets the discount and the points of the sale, reckoned on this amount. */
export function useCheckoutMember(amount: number) {
  const outletId = useAppStore((state) => state.outlet?.id);
  const userId = useAuthStore((state) => state.currentUser?.id);
  const [phone, setPhone] = useKnownPhone();
  const [lookedUp, setLookedUp] = useState('');
  const [isTyped, setTyped] = useState(false);
  /** Whoever buys has read the sum on a phone, of a saved bill or in a partner's app, and may have paid it there. */
  const isSumKnown = useCartStore((cart) => cart.savedBill !== null || cart.deliveryPartnerId !== null);
  /** The number isn't asked for, or has brought what it can. */
  const isSettled = useCartStore(
    (cart) => cart.loyaltyInfo !== null || cart.loyaltyDiscountAmount > 0 || cart.kunciHarga !== null,
  );
  const [error, setError] = useState('');
  const [isUnknown, setUnknown] = useState(false);
  const { run, busy: isBusy } = useTask(({ task }: Attempt) => task(), {
    onFailed: (text, { failed }) => setError(text || failed),
  });

  const attempt = (task: (outlet: string) => Promise<void>, failed: string) => {
    if (!outletId) return;
    setError('');
    setLookedUp(phone);
    run({ task: () => task(outletId), failed });
  };
  const findMember = async (outlet: string) => {
    const found = await lookupMemberBenefits(outlet, phone, amount);
    const { items, setLoyaltyInfo, clearLoyalty } = useCartStore.getState();
    setUnknown(!found);
    if (!found || found.member.is_active === 0) {
      setError(found ? `Member ${found.member.name} sudah nonaktif.` : 'Belum terdaftar sebagai member.');
      clearLoyalty();
    } else if (items.length > 0) {
      // Otherwise the sale was paid meanwhile, and the next one isn't this member's.
      setLoyaltyInfo(found);
    }
  };
  return {
    phone,
    setPhone: (typed: string) => {
      setPhone(typed);
      setTyped(true);
    },
    error,
    isBusy,
    /** A number alone brings its member neither the discount nor the points. */
    isUnchecked: phone.trim() !== '' && phone !== lookedUp && !isSettled && (isTyped || !isSumKnown),
    /** The number belongs to no member, who can sign up now. */
    isUnknown,
    lookUp: () => attempt(findMember, 'Gagal mencari member.'),
    signUp: (values: SignUpValues) => {
      const refused = refusedEntry();
      if (refused) return setError(refused);
      attempt(async (outlet) => {
        if (!userId) return;
        await createLoyaltyMember(outlet, { ...values, phone }, userId);
        await findMember(outlet);
      }, 'Gagal mendaftarkan member.');
    },
    skipSignUp: () => {
      setUnknown(false);
      setError('');
    },
    release: () => {
      useCartStore.getState().clearLoyalty();
      setPhone('');
      setError('');
      setUnknown(false);
    },
  };
}

/** Starts with the phone of a buyer who is known to be a member. */
function useKnownPhone(): [string, (phone: string) => void] {
  const [phone, setPhone] = useState(() => {
    const member = useCartStore.getState().memberHarga;
    return member?.jenis === 'loyalty' ? member.hp : '';
  });
  useEffect(() => {
    const { customerPhone, loyaltyInfo } = useCartStore.getState();
    if (phone || loyaltyInfo || !customerPhone) return;
    kenaliDiTablet(customerPhone).then(
      ({ loyalty }) => setPhone((typed) => typed || (loyalty?.hp ?? '')),
      () => undefined,
    );
    // Only for the phone that the checkout was opened with.
    // eslint-disable-next-line react/exhaustive-deps
  }, []);
  return [phone, setPhone];
}
