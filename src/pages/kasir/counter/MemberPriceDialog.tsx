import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { FormSheet } from '@/components/ui/FormSheet';
import { TextField } from '@/components/ui/TextField';
import { useIsOpen } from '@/components/use-is-open';
import { messageOf } from '@/lib/message-of';
import { findMemberByPhoneOrNik } from '@/services/customers/loyalty-members';
import { findBalanceMember } from '@/services/payment/member-balance';
import type { CartPriceMember } from '@/stores/cart.store';

const MIN_LENGTH = 6;

/** A price level for members: their phone number opens it, or else a superior's PIN. */
export function MemberPriceDialog({
  outletId,
  levelNama,
  onCancel,
  onUsePin,
  onAttach,
}: {
  outletId: string;
  levelNama: string;
  onCancel: () => void;
  onUsePin: () => void;
  onAttach: (member: CartPriceMember) => void;
}) {
  const [typed, setTyped] = useState('');
  const [isSearching, setSearching] = useState(false);
  const [error, setError] = useState('');
  const isOpen = useIsOpen();
  const search = async () => {
    const text = typed.trim();
    if (isSearching || !text) return;
    setSearching(true);
    setError('');
    try {
      const member = await findMemberByPhoneOrNik(outletId, text);
      // Who plays here may be a member of the games alone, whom only the server knows.
      const player = member ? null : await findBalanceMember(text).catch(() => null);
      if (!isOpen()) return;
      // Refused only at payment, when nobody can approve any more, it would be too late.
      if (member?.is_active === 0) setError(`Member ${member.name} sudah nonaktif. Pakai PIN atasan.`);
      else if (member) {
        onAttach({ jenis: 'loyalty', id: member.id, nama: member.name, hp: member.phone || text });
      } else if (player) onAttach({ jenis: 'arena', id: player.id, nama: player.nama, hp: text });
      else setError('Nomor ini belum terdaftar sebagai member. Daftarkan dulu atau pakai PIN atasan.');
    } catch (failure) {
      setError(messageOf(failure));
    }
    setSearching(false);
  };
  return (
    <FormSheet
      size="small"
      title={levelNama}
      subtitle="Harga member berlaku untuk member terdaftar. Ketik nomor HP member."
      saveLabel="Pasang Member"
      busyLabel="Mencari..."
      disabled={typed.trim().length < MIN_LENGTH}
      saving={{ save: () => void search(), busy: isSearching, error }}
      mayCancel
      onClose={onCancel}
    >
      <TextField
        label="Nomor HP member"
        hideLabel
        placeholder="Nomor HP member"
        type="tel"
        autoFocus
        autoComplete="off"
        value={typed}
        onChange={setTyped}
        onKeyDown={(event) => {
          // A short number may be a whole one, too: only the button waits for more digits.
          if (event.key !== 'Enter') return;
          event.preventDefault();
          void search();
        }}
      />
      <Button kind="polos" size="sedang" onClick={onUsePin}>
        Pakai PIN atasan
      </Button>
    </FormSheet>
  );
}
