/*
 * Leads the owner through emptying an outlet, drawing one view for each step that `useOutletReset`
 * reports. On a tablet without a server link the steps go from loading to the final confirmation;
 * on a linked one the owner first signs in to the dashboard, and without a connection the dialog
 * stops at a notice. The hook holds the step, route, counts and error, while the views here keep
 * just what is being typed. `ResetFrame` gives the views a common title and place for errors, so a
 * failure shows at whichever step the hook returns to.
 */
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { PasswordField, TextField } from '@/components/ui/TextField';
import { canSignInWithGoogle } from '@/services/device/connect-tablet';
import { useOutletReset } from './use-outlet-reset';

/** What is deleted, in the words of the house. Other rows are counted, but say nothing to people. */
const RESET_TABLE_LABELS: Record<string, string> = {
  orders: 'nota',
  refunds: 'retur',
  receivables: 'bon pelanggan',
  receivable_payments: 'cicilan bon',
  dining_reservations: 'reservasi',
  shifts: 'shift',
  cash_mutations: 'kas masuk dan keluar',
  expenses: 'biaya',
  stock_mutations: 'mutasi stok',
  productions: 'produksi',
  purchase_orders: 'pembelian',
  supplier_payments: 'bayar pemasok',
  purchase_returns: 'retur pembelian',
  attendances: 'absensi',
};

/**
 * Taken from the hook's return value, so the views follow it when its shape changes.
 */
type Reset = ReturnType<typeof useOutletReset>;

export function OutletResetDialog({
  outletId,
  outletName,
  onClose,
}: {
  outletId: string;
  outletName: string;
  onClose: () => void;
}) {
  const reset = useOutletReset(outletId);
  const { step, route } = reset;
  const dialog = { outletName, reset, onClose };
  // The sign-in is for the server route. The same step on the route that needs a connection falls
  // through to the notice at the bottom.
  if (step === 'masuk' && route === 'pusat') return <OwnerSignIn {...dialog} />;
  if (step === 'yakin') return <SureStep {...dialog} />;
  // The frame gets no close handler here, so leaving goes through the footer button, which calls
  // the real `onClose`.
  if (step === 'selesai') {
    return (
      <ResetFrame
        {...dialog}
        onClose={undefined}
        footer={
          <Button kind="aksi" onClick={onClose}>
            Selesai
          </Button>
        }
      >
        <Notice tone="baik">{reset.result}</Notice>
      </ResetFrame>
    );
  }
  // Covers loading, the missing connection and the work itself. While the work runs no close
  // handler is passed, because closing would hide an outcome that the owner has to see. When
  // loading fails, the frame shows the error in place of the checking text and can still be
  // closed.
  return (
    <ResetFrame {...dialog} onClose={step === 'kerja' ? undefined : onClose}>
      {step === 'masuk' && (
        <Notice tone="awas">
          Tablet ini tersambung ke pusat. Nyalakan mode online dan pastikan ada internet lalu ulangi, supaya
          dasbor dan tablet lain ikut bersih.
        </Notice>
      )}
      {step === 'muat' && !reset.error && <p>Memeriksa...</p>}
      {step === 'kerja' && <p role="status">Mengosongkan data outlet...</p>}
    </ResetFrame>
  );
}

function ResetFrame({
  outletName,
  reset,
  onClose,
  footer,
  children,
}: {
  outletName: string;
  reset: Reset;
  /**
   * Undefined where the dialog must not be dismissed from its frame. It is a required prop, so
   * each caller has to decide this openly.
   */
  onClose: (() => void) | undefined;
  footer?: React.ReactNode;
  children: React.ReactNode;
}) {
  return (
    <ModalDialog
      title="Kosongkan Data Outlet"
      message={outletName}
      closeLabel="Tutup"
      onClose={onClose}
      footer={footer}
    >
      {reset.error && <Notice tone="awas">{reset.error}</Notice>}
      {children}
    </ModalDialog>
  );
}

interface StepProps {
  outletName: string;
  reset: Reset;
  onClose: () => void;
}

/**
 * Both ways of proving ownership end in the hook's preview, which brings the counts and moves on
 * to the confirmation. Until then email and password live in this component and disappear with it.
 */
function OwnerSignIn({ reset, ...dialog }: StepProps) {
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  // Wraps a setter so that typing also removes the last error, which spoke of the earlier input.
  const typing = (change: (value: string) => void) => (value: string) => {
    reset.forgetError();
    change(value);
  };
  return (
    <ResetFrame
      {...dialog}
      reset={reset}
      footer={
        <Button
          kind="aksi"
          busy={reset.isChecking && 'Memeriksa...'}
          disabled={!email.trim() || !password}
          onClick={() => void reset.preview({ email, password })}
        >
          Lanjut
        </Button>
      }
    >
      <p>
        Masuk dengan akun owner di dasbor. Pusat menghapus transaksi outlet ini lalu tablet ini dan tablet
        lain di outlet ini ikut bersih.
      </p>
      <TextField
        label="Email owner"
        type="email"
        autoCapitalize="none"
        autoComplete="off"
        value={email}
        onChange={typing(setEmail)}
      />
      <PasswordField label="Sandi dasbor" value={password} onChange={typing(setPassword)} />
      {canSignInWithGoogle() && (
        <>
          <p className="text-label text-tinta-2">Mendaftar lewat Google dan tidak punya sandi?</p>
          <Button disabled={reset.isChecking} onClick={() => void reset.confirmWithGoogle()}>
            Konfirmasi dengan Google
          </Button>
        </>
      )}
    </ResetFrame>
  );
}

/**
 * Last stop before deletion. The button needs both the tick and the outlet's name, and a PIN pad
 * from the hook can appear in this view on the local route.
 */
function SureStep({ outletName, reset, onClose }: StepProps) {
  const [isUnderstood, setUnderstood] = useState(false);
  const [typed, setTyped] = useState('');
  // The route decides what the button does. Locally the hook still asks for the owner's PIN and
  // gets the known outlet name; through the server the owner has already signed in, and the name
  // goes along as it was typed.
  const { counts, unsent, route } = reset;
  // Case and outer spaces don't count, so " warung SATU" matches "Warung Satu"; a space too many
  // inside the name does. The button also refuses an empty entry, which would otherwise equal a
  // blank outlet name.
  const plain = (name: string) => name.trim().toLocaleLowerCase('id-ID');
  // A table that is absent from the counts is treated as zero. With orders 12, refunds 0 and a
  // count for some table without a label, the list has one entry, "12 nota". The order is that of
  // the labels, not of the counts.
  const listed = Object.entries(RESET_TABLE_LABELS).filter(([table]) => (counts[table] ?? 0) > 0);
  return (
    <ResetFrame
      outletName={outletName}
      reset={reset}
      onClose={onClose}
      footer={
        <Button
          kind="hapus"
          disabled={!isUnderstood || plain(typed) === '' || plain(typed) !== plain(outletName)}
          onClick={() =>
            void (route === 'lokal' ? reset.clearHere(outletName) : reset.orderFromServer(typed))
          }
        >
          Kosongkan Sekarang
        </Button>
      }
    >
      {listed.length === 0 ? (
        <p>Outlet ini belum punya transaksi.</p>
      ) : (
        <div>
          <h3 className="font-tebal">Yang akan dihapus</h3>
          <ul className="columns-2 text-label">
            {listed.map(([table, label]) => (
              <li key={table}>
                {counts[table]!.toLocaleString('id-ID')} {label}
              </li>
            ))}
          </ul>
        </div>
      )}
      <p className="text-label text-tinta-2">
        Saldo stok semua bahan menjadi nol. Menu, bahan, staf, pelanggan dan pengaturan tetap.
      </p>
      {unsent > 0 && (
        <Notice tone="awas">
          {route === 'lokal'
            ? `Ada ${unsent} data yang hanya tersimpan di tablet ini. Tablet mencoba membuat cadangan lebih dulu.`
            : `Ada ${unsent} data di tablet ini yang belum terkirim ke pusat dan akan ikut hilang. Sinkronkan dulu bila masih dibutuhkan.`}
        </Notice>
      )}
      <p className="font-tegas text-bahaya">Langkah ini tidak bisa dibatalkan.</p>
      <ChoiceRow kind="checkbox" checked={isUnderstood} onSelect={() => setUnderstood(!isUnderstood)}>
        Saya paham semua transaksi {outletName} akan dihapus dan tidak bisa dikembalikan.
      </ChoiceRow>
      <TextField
        label={`Ketik nama outlet: ${outletName}`}
        autoComplete="off"
        value={typed}
        onChange={setTyped}
      />
      {reset.pinPad}
    </ResetFrame>
  );
}
