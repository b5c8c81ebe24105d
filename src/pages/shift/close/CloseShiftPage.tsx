import { Navigate } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { CashFigures, SalesFigures } from '@/components/ShiftFigures';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { leadToField } from '@/components/ui/lead-to-field';
import { Notice } from '@/components/ui/Notice';
import { Screen } from '@/components/ui/Screen';
import { formatRupiah } from '@/lib/money/money';
import { pathOf } from '@/lib/shell/screens';
import { formatDateTime } from '@/lib/time';
import type { ShiftRow } from '@/services/cash/shift.service';
import { DrawerCounting, toneOf } from './DrawerCounting';
import { HandOnOrders } from './HandOnOrders';
import { useCloseShift, useShiftToClose, type ClosingForm } from './use-close-shift';

/** Whoever holds the drawer counts it, says where the money goes, and ends the shift. */
export function CloseShiftPage() {
  const { shift, isGone, read, onClosing } = useShiftToClose();
  if (isGone) return <Navigate to={pathOf('cashier')} replace />;
  if (!shift) {
    return (
      <Screen back={pathOf('cashier')}>
        <QueryView query={read} rows={4} />
      </Screen>
    );
  }
  return <Closing key={shift.id} shift={shift} onClosing={onClosing} />;
}

function Closing({ shift, onClosing }: { shift: ShiftRow; onClosing: (on: boolean) => void }) {
  const form = useCloseShift(shift, onClosing);
  const isReady = form.read.every(({ data }) => data !== undefined);
  return (
    <Screen
      subtitle={`${shift.name || '(tanpa nama)'} · dibuka ${formatDateTime(shift.opened_at)}`}
      back={pathOf('cashier')}
      footer={isReady && <CloseBar form={form} />}
    >
      <QueryView query={form.read} rows={4}>
        {([summary]) => (
          <>
            {form.orders.length > 0 && <HandOnOrders form={form} />}
            <DrawerCounting form={form} />
            <div className="grid items-start gap-4 tegak:grid-cols-2">
              <CashFigures
                title="Pergerakan Kas"
                summary={summary}
                expectedLabel="Uang seharusnya di laci"
                showEmpty={false}
              >
                {form.isLocked && summary.tips_cash > 0 && (
                  <p className="text-label text-tinta-2">
                    Termasuk tip tunai {formatRupiah(summary.tips_cash)} yang belum dibayarkan ke pelayan.
                    Setelah dibayarkan, catat lewat Mutasi Kas (uang keluar) agar isi laci tetap cocok.
                  </p>
                )}
              </CashFigures>
              <SalesFigures title="Ringkasan Penjualan" totalLabel="Total Penjualan" summary={summary}>
                <LabelValueRow label="Jumlah Transaksi" value={summary.transaction_count} />
              </SalesFigures>
            </div>
          </>
        )}
      </QueryView>
      {form.pinPad}
    </Screen>
  );
}

/** What was counted or is missing stands right above the button that goes on. */
function CloseBar({ form }: { form: ClosingForm }) {
  return (
    <div className="flex w-full flex-col gap-2 tegak:flex-row tegak:flex-wrap tegak:items-center tegak:justify-end tegak:gap-x-6">
      {form.error && <Notice tone="bahaya">{form.error}</Notice>}
      {!form.isLocked && form.mode === 'denom' && (
        <p className="flex items-center justify-between gap-4 font-tebal">
          Total hasil hitung
          <Amount value={form.counted ?? 0} size="judul" />
        </p>
      )}
      {form.isLocked && (
        <p className={`flex items-center justify-between gap-4 font-tebal ${toneOf(form.difference)}`}>
          Selisih
          <Amount value={form.difference} plus={form.difference > 0} size="judul" />
        </p>
      )}
      <NextStep form={form} />
      {form.isLocked && !form.mayClose && (
        <p className="text-center text-label text-tinta-2 tegak:-order-1 tegak:mr-auto">
          Memerlukan persetujuan manager (PIN).
        </p>
      )}
    </div>
  );
}

/** One green button: the drawer is counted, the count is kept, and then the shift can be closed. */
function NextStep({ form }: { form: ClosingForm }) {
  const look = {
    kind: 'aksi',
    size: 'utama',
    className:
      'max-tegak:w-full max-tegak:ceper:min-h-12 max-tegak:ceper:text-label tegak:min-w-80 tegak:pendek:min-h-12 tegak:pendek:min-w-0',
  } as const;
  if (form.isStale) {
    return (
      <Button {...look} onClick={form.startRecount}>
        Hitung ulang laci
      </Button>
    );
  }
  if (form.isLocked) {
    return (
      <Button {...look} busy={form.isBusy && 'Menutup shift...'} onClick={form.close}>
        Tutup Shift
      </Button>
    );
  }
  if (form.counted === null) {
    return (
      <Button {...look} onClick={() => leadToField('hitungan')}>
        Isi uang di laci
      </Button>
    );
  }
  return (
    <Button {...look} busy={form.saving.busy && 'Menyimpan hitungan...'} onClick={() => form.saving.save()}>
      Sudah saya hitung — tampilkan selisih
    </Button>
  );
}
