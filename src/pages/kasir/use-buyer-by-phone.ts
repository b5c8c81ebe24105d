import { useEffect, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useBuyerLookup, type BuyerLookup } from '@/components/use-buyer-lookup';
import { useCartStore } from '@/stores/cart.store';

/** Fills an empty name in with that of a returning buyer whose phone is typed here. */
export function useBuyerByPhone(): {
  lookup: BuyerLookup;
  /** The name in the cart is that of the phone's owner. */
  isNameKnown: boolean;
  typePhone: (phone: string) => void;
} {
  const { customerName, customerPhone, customerId, isResumed, setCustomer } = useCartBuyer();
  const [typedPhone, setTypedPhone] = useState<string | null>(null);
  const lookup = useBuyerLookup(customerPhone);
  const foundName = lookup.st === 'lama' ? lookup.p.nama : '';
  const isNameKnown = foundName !== '' && customerName === foundName;
  const isTypedHere = customerPhone === typedPhone;
  const fills = foundName !== '' && customerName === '' && isTypedHere;
  useEffect(() => {
    if (fills) setCustomer({ customerName: foundName });
  }, [fills, foundName, setCustomer]);
  return {
    lookup,
    isNameKnown,
    typePhone: (phone) => {
      setTypedPhone(phone);
      // Another phone is another buyer; a picked customer and the name of a saved bill stay.
      const wasFilledIn = isNameKnown && !customerId && (isTypedHere || !isResumed);
      setCustomer({ customerPhone: phone, ...(wasFilledIn ? { customerName: '' } : {}) });
    },
  };
}

/** The buyer's part of the cart, which taps on the menu leave alone. */
export function useCartBuyer() {
  return useCartStore(
    useShallow(
      ({ orderType, customerName, customerPhone, customerAddress, customerId, isResumed, setCustomer }) => ({
        orderType,
        customerName,
        customerPhone,
        customerAddress,
        customerId,
        isResumed,
        setCustomer,
      }),
    ),
  );
}
