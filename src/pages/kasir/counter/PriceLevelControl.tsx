import { useQuery } from '@tanstack/react-query';
import { ShieldCheck, Tags } from 'lucide-react';
import { useState } from 'react';
import { ManagerApprovalDialog } from '@/components/ManagerApprovalDialog';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { isMemberOnlyLevel, priceLevelNeedsApproval } from '@/lib/menu/price-levels';
import { priceLevelsQuery } from '@/services/menu/price-level.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { priceLevelApprover } from '@/services/order/cart-content';
import { useCartStore } from '@/stores/cart.store';
import { HEADER_CONTROL, HeaderSelect } from './HeaderSelect';
import { MemberPriceDialog } from './MemberPriceDialog';
import { useSalePartner } from '@/pages/kasir/checkout/use-sale-partner';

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
  /** Lines may stand at base prices, which are no level. */
  const [approving, setApproving] = useState<{ id: string | null } | null>(null);
  const [askingMember, setAskingMember] = useState<string | null>(null);
  if (levels.length === 0) return null;

  const maySetAny = isOwnerOrManager(user?.role ?? '');
  const needsApproval = (id: string | null, partnerLevel: string | null, memberApplies: boolean) =>
    !maySetAny && priceLevelNeedsApproval(levels, outletId, id, partnerLevel, memberApplies);
  const choose = (id: string) => {
    const { setMemberHarga, setPriceLevel } = useCartStore.getState();
    const isForMembers = isMemberOnlyLevel(levels, id);
    if (!isForMembers) setMemberHarga(null);
    if (!needsApproval(id, null, hasMember && isForMembers)) setPriceLevel(id);
    else if (isForMembers) setAskingMember(id);
    else setApproving({ id });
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
          onClick={() => setApproving({ id: levelId })}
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
            setApproving({ id: askingMember });
            setAskingMember(null);
          }}
          onAttach={(member) => {
            const { customerName, setCustomer, setMemberHarga, setPriceLevel } = useCartStore.getState();
            setMemberHarga(member);
            setPriceLevel(askingMember);
            if (!customerName.trim()) setCustomer({ customerName: member.nama, customerPhone: member.hp });
            setAskingMember(null);
          }}
        />
      )}
      {approving && (
        <ManagerApprovalDialog
          title="Persetujuan Level Harga"
          message="Level harga selain level bawaan mengubah harga seluruh nota dan memerlukan PIN manager atau owner."
          onCancel={() => setApproving(null)}
          onResult={({ approverUserId }) => {
            useCartStore.getState().setPriceLevel(approving.id, approverUserId, user?.id);
            setApproving(null);
          }}
        />
      )}
    </>
  );
}
