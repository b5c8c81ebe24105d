import { useQuery } from '@tanstack/react-query';
import { X } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Panel } from '@/components/ui/Panel';
import { DateField } from '@/components/ui/DateField';
import { TextField } from '@/components/ui/TextField';
import { NO_TIER_COLOR } from '@/lib/people/loyalty-form';
import { pointsFor } from '@/lib/people/loyalty-rules';
import { loyaltyProgramQuery } from '@/services/customers/loyalty.queries';
import type { MemberBenefits } from '@/services/customers/member-benefits';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { MoneyRow } from '@/pages/kasir/Money';
import type { CheckoutMember, SignUpValues } from './use-checkout-member';

/** Finds the buyer's membership, or starts one. Without settings of its own, spend and visits still count. */
export function MemberPanel({ amount, member }: { amount: number; member: CheckoutMember }) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data: program } = useQuery(loyaltyProgramQuery(outletId));
  const benefits = useCartStore((cart) => cart.loyaltyInfo);
  const discount = useCartStore((cart) => cart.loyaltyDiscountAmount);
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  if (program === undefined || isLocked) return null;
  return (
    <Panel title="Member & Poin" className="flex flex-col gap-3">
      {benefits ? (
        <MemberCard
          {...benefits}
          discount={discount}
          points={pointsFor(amount - discount, program?.points_per_rupiah ?? 0)}
          onRelease={member.release}
        />
      ) : discount > 0 ? (
        <div className="flex items-center gap-2">
          <dl className="flex-1 text-label">
            <MoneyRow label="Diskon member dari pesanan" value={-discount} />
          </dl>
          <IconButton label="Lepas member" icon={<X />} onClick={member.release} />
        </div>
      ) : (
        <form
          className="flex items-start gap-2"
          onSubmit={(event) => {
            event.preventDefault();
            if (member.phone.trim()) member.lookUp();
          }}
        >
          <TextField
            className="flex-1"
            label="Nomor HP atau NIK member"
            hideLabel
            placeholder="Nomor HP atau NIK member..."
            inputMode="numeric"
            autoComplete="off"
            value={member.phone}
            onChange={member.setPhone}
          />
          <Button type="submit" size="sedang" disabled={member.isBusy || !member.phone.trim()}>
            Cek
          </Button>
        </form>
      )}
      {member.error && (
        <p role="alert" className="text-label text-bahaya">
          {member.error}
        </p>
      )}
      {member.isUnknown && !benefits && (
        <SignUpForm
          isBusy={member.isBusy}
          hasPhone={member.phone.trim() !== ''}
          onSkip={member.skipSignUp}
          onSignUp={member.signUp}
        />
      )}
    </Panel>
  );
}

function MemberCard({
  member,
  tier,
  isActiveMember,
  isBirthday,
  activeDiscountPct,
  discount,
  points,
  onRelease,
}: MemberBenefits & { discount: number; points: number; onRelease: () => void }) {
  const percent = activeDiscountPct.toLocaleString('id-ID');
  return (
    <>
      <div className="flex items-center gap-3">
        <span
          aria-hidden
          className="grid size-12 shrink-0 place-items-center rounded-bulat border-4 text-judul font-tebal"
          style={{ borderColor: tier?.color ?? NO_TIER_COLOR }}
        >
          {member.name.charAt(0).toUpperCase()}
        </span>
        <p className="min-w-0 flex-1 text-label text-tinta-2">
          <b className="block truncate text-isi font-tebal text-tinta">{member.name}</b>
          {tier?.name ?? '—'} · {member.total_points.toLocaleString('id-ID')} poin
          {member.pelanggan_kode && (
            <>
              {' · '}
              <span className="whitespace-nowrap">Kode pribadi {member.pelanggan_kode}</span>
            </>
          )}
        </p>
        <IconButton label="Lepas member" icon={<X />} onClick={onRelease} />
      </div>
      {isActiveMember && discount > 0 && (
        <dl className="text-label">
          <MoneyRow label={`${isBirthday ? 'Birthday ' : ''}Diskon ${percent}%`} value={-discount} />
        </dl>
      )}
      {!isActiveMember && (
        <p className="text-label text-awas">Member tidak aktif (sudah lama tidak transaksi)</p>
      )}
      <p className="text-label font-tegas text-baik">
        +{points.toLocaleString('id-ID')} poin dari transaksi ini
      </p>
    </>
  );
}

function SignUpForm({
  isBusy,
  hasPhone,
  onSkip,
  onSignUp,
}: {
  isBusy: boolean;
  hasPhone: boolean;
  onSkip: () => void;
  onSignUp: (values: SignUpValues) => void;
}) {
  const [values, setValues] = useState<SignUpValues>({ name: '', nik: '', birthDate: '' });
  return (
    <form
      className="grid gap-3 border-t border-garis pt-3 tegak:max-lebar:grid-cols-2"
      onSubmit={(event) => {
        event.preventDefault();
        onSignUp(values);
      }}
    >
      <p className="col-span-full font-tebal">Daftarkan sebagai member baru</p>
      <TextField
        label="Nama pelanggan *"
        autoComplete="off"
        value={values.name}
        onChange={(name) => setValues({ ...values, name })}
      />
      <TextField
        label="NIK (opsional)"
        inputMode="numeric"
        autoComplete="off"
        value={values.nik}
        onChange={(nik) => setValues({ ...values, nik })}
      />
      <DateField
        className="col-span-full"
        label="Tanggal lahir (opsional)"
        value={values.birthDate}
        onChange={(birthDate) => setValues({ ...values, birthDate })}
        hint="NIK dan tanggal lahir boleh dikosongkan. NIK berguna kalau pelanggan berganti nomor HP; tanggal lahir untuk diskon ulang tahun."
      />
      <div className="col-span-full grid grid-cols-[auto_1fr] gap-2">
        <Button kind="polos" size="sedang" onClick={onSkip}>
          Lewati
        </Button>
        <Button
          type="submit"
          size="sedang"
          busy={isBusy && 'Mendaftarkan…'}
          disabled={!hasPhone || !values.name.trim()}
        >
          Daftar & pakai sekarang
        </Button>
      </div>
    </form>
  );
}
