import { useState } from 'react';
import { PinField } from '@/components/PinField';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { SearchField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { formatRupiah } from '@/lib/money/money';
import type { BalanceChoice } from '@/services/payment/balance-payment';
import { findBalanceMember, type BalanceMember } from '@/services/payment/member-balance';

const MIN_SEARCH = 3;
const PIN_LENGTHS = [4, 6];

/** Finds the member at the central server, who then types a PIN to pay the bill. */
export function MemberBalancePaySheet({
  tagihan,
  saving,
  error,
  onCancel,
  onConfirm,
}: {
  tagihan: number;
  saving: boolean;
  /** Why the payment wasn't taken just now. */
  error: string;
  onCancel: () => void;
  onConfirm: (choice: BalanceChoice) => void;
}) {
  const [text, setText] = useState('');
  const [pin, setPin] = useState('');
  const search = useSave(findBalanceMember, { fallback: 'Member tidak bisa dicari.' });
  const member = search.result;
  const isEnough = member ? member.saldo >= tagihan : false;
  const canPay = isEnough && PIN_LENGTHS.includes(pin.length);
  const find = () => {
    if (text.trim().length < MIN_SEARCH) return;
    setPin('');
    search.save(text);
  };
  const pay = () => {
    if (!member || !canPay) return;
    onConfirm({ memberId: member.id, foundBy: text, pin });
    // Whoever pays types it anew for another try.
    setPin('');
  };
  return (
    <FormSheet
      title="Bayar dengan Saldo Member"
      subtitle={`Tagihan ${formatRupiah(tagihan)}. Butuh internet, saldo dipotong di pusat.`}
      saveLabel={`Bayar ${formatRupiah(tagihan)}`}
      busyLabel="Memproses..."
      disabled={!canPay}
      saving={{ save: pay, busy: saving, error: error || search.error }}
      onClose={onCancel}
    >
      <div className="flex items-start gap-2">
        <SearchField
          className="flex-1"
          label="Nomor HP atau kode member"
          placeholder="Nomor HP atau kode member"
          autoFocus
          value={text}
          readOnly={search.busy}
          onChange={(typed) => {
            setText(typed);
            setPin('');
            search.forget();
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return;
            // Of the whole form, it would pay.
            event.preventDefault();
            find();
          }}
        />
        <Button
          size="sedang"
          disabled={text.trim().length < MIN_SEARCH}
          busy={search.busy && '...'}
          onClick={find}
        >
          Cari
        </Button>
      </div>
      {search.done && !member && <p className="text-label text-tinta-2">Member tidak ditemukan.</p>}
      {member && <MemberCard {...member} isEnough={isEnough} />}
      {isEnough && (
        <PinField
          label="PIN member atau kode pribadi, diketik member sendiri"
          value={pin}
          disabled={saving}
          onChange={setPin}
        />
      )}
    </FormSheet>
  );
}

function MemberCard({ nama, nomor, saldo, punya_pin, isEnough }: BalanceMember & { isEnough: boolean }) {
  return (
    <>
      <div className="flex items-center justify-between gap-4 rounded-tombol bg-baki px-4 py-3">
        <p className="min-w-0">
          <b className="block truncate font-tebal">{nama}</b>
          <span className="text-label text-tinta-2">{nomor}</span>
        </p>
        <p className={`shrink-0 text-right ${isEnough ? 'text-baik' : 'text-bahaya'}`}>
          <span className="block text-label">Saldo</span>
          <Amount value={saldo} size="judul" />
        </p>
      </div>
      {!isEnough && <Notice tone="awas">Saldo tidak cukup. Isi saldo dulu atau pilih metode lain.</Notice>}
      {isEnough && !punya_pin && (
        <Notice>Member ini belum punya PIN. Pakai kode pribadi 4 angka nomor HP-nya.</Notice>
      )}
    </>
  );
}
