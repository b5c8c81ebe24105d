import { useQuery } from '@tanstack/react-query';
import { ShieldCheck, Tags } from 'lucide-react';
import { useState } from 'react';
import { useWithApproval } from '@/components/use-with-approval';
import { showToast } from '@/components/ui/Toast';
import { preOrderPrices } from '@/lib/floor/pre-order';
import { defaultPriceLevel, isMemberOnlyLevel, priceLevelNeedsApproval } from '@/lib/menu/price-levels';
import type { Approval } from '@/lib/people/approval';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { priceLevelsQuery } from '@/services/menu/price-level.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { priceLevelApprover } from '@/services/order/bill/cart-content';
import { useCartStore } from '@/stores/cart.store';
import { HEADER_CONTROL, HeaderSelect } from './HeaderSelect';
import { MemberPriceDialog } from './MemberPriceDialog';
import { useSalePartner } from '@/pages/kasir/checkout/use-sale-partner';
import { useMayManageReservations } from '@/pages/kasir/reservations/use-may-manage-reservations';

/** At which prices this sale is made. Other prices than the outlet's own need a superior. */
export function PriceLevelControl() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const user = useAuthStore((state) => state.currentUser);
  const { data: levels = [] } = useQuery(priceLevelsQuery(outletId));
  const { partnerLevelId } = useSalePartner();
  const levelId = useCartStore((cart) => cart.priceLevelId);
  const hasLines = useCartStore((cart) => cart.items.length > 0);
  const isResumed = useCartStore((cart) => cart.isResumed);
  const hasMember = useCartStore((cart) => cart.memberHarga !== null);
  const approver = useCartStore((cart) => priceLevelApprover(cart, user?.id));
  const mayPreOrder = useMayManageReservations();
  const { askSuperior, pinPad } = useWithApproval();
  const [askingMember, setAskingMember] = useState<string | null>(null);
  // Bills that arose at the server name none.
  if (levels.length === 0 || (isResumed && !levelId)) return null;

  const maySetAny = isOwnerOrManager(user?.role ?? '');
  const needsApproval = (id: string | null, partnerLevel: string | null, memberApplies: boolean) =>
    !maySetAny && priceLevelNeedsApproval(levels, outletId, id, partnerLevel, memberApplies);
  const own = defaultPriceLevel(levels, outletId);
  const sellAt = (id: string | null, approvedBy?: Approval) => {
    useCartStore.getState().setPriceLevel(id, approvedBy, user?.id);
    // Once the dishes are chosen, the level is fixed. Whoever buys at a member's prices takes them along at once.
    const mayBeForLater = own && id !== own.id && !isMemberOnlyLevel(levels, id);
    if (mayPreOrder && !hasLines && mayBeForLater) showToast(preOrderPrices(own.name));
  };
  /** Lines may stand at base prices, which are no level. */
  const setApproved = async (id: string | null) => {
    const approvedBy = await askSuperior(
      'Level harga selain level bawaan mengubah harga seluruh nota dan memerlukan PIN manager atau owner.',
      {
        title: 'Persetujuan Level Harga',
        details: levels.flatMap((level) => (level.id === id ? [['Harga khusus', level.name] as const] : [])),
      },
    );
    if (approvedBy) sellAt(id, approvedBy);
  };
  const choose = (id: string) => {
    const isForMembers = isMemberOnlyLevel(levels, id);
    if (!isForMembers) useCartStore.getState().setMemberHarga(null);
    if (!needsApproval(id, null, hasMember && isForMembers)) sellAt(id);
    else if (isForMembers) setAskingMember(id);
    else void setApproved(id);
  };
  const isUnapproved =
    hasLines && !isResumed && !approver && needsApproval(levelId, partnerLevelId, hasMember);
  return (
    <>
      <HeaderSelect
        label="Harga khusus"
        Icon={Tags}
        value={levelId ?? ''}
        options={levels.map(({ id, name }) => ({ value: id, label: name }))}
        lockedBy={
          partnerLevelId
            ? 'Level harga mengikuti mitra antar yang dipilih.'
            : isResumed || hasLines
              ? 'Level harga hanya bisa diganti saat keranjang kosong.'
              : null
        }
        onChange={choose}
      />
      {isUnapproved && (
        <button
          type="button"
          className={`${HEADER_CONTROL} bg-awas-muda! text-awas`}
          onClick={() => void setApproved(levelId)}
        >
          <ShieldCheck aria-hidden />
          Setujui level
        </button>
      )}
      {askingMember && (
        <MemberPriceDialog
          outletId={outletId}
          levelNama={levels.find(({ id }) => id === askingMember)?.name || 'Harga member'}
          onCancel={() => setAskingMember(null)}
          onUsePin={() => {
            setAskingMember(null);
            void setApproved(askingMember);
          }}
          onAttach={(member) => {
            const { customerName, setCustomer, setMemberHarga } = useCartStore.getState();
            setMemberHarga(member);
            sellAt(askingMember);
            if (!customerName.trim()) setCustomer({ customerName: member.nama, customerPhone: member.hp });
            setAskingMember(null);
          }}
        />
      )}
      {pinPad}
    </>
  );
}
