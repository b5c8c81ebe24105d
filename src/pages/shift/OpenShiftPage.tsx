/*
 * Shows the screen on which a cashier names a shift, states the cash in the drawer and opens it.
 * useOpenShiftForm holds the entries and the opening itself; the page lays them out and passes
 * events back. The main footer button follows the form: while something is missing it leads to
 * that field, otherwise it submits. Around the entries stand warnings about money and bills that
 * touch the new shift: drawers still open on this tablet, unpaid orders, the cash left behind, and
 * the cashier's own shift on another device.
 */
import { useState } from 'react';
import { Navigate, useNavigate } from 'react-router';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { SyncButton } from '@/components/SyncButton';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { Button } from '@/components/ui/Button';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { leadToField } from '@/components/ui/lead-to-field';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextArea, TextField } from '@/components/ui/TextField';
import { UnpaidOrdersList } from '@/components/UnpaidOrders';
import { useActiveShift } from '@/components/use-active-shift';
import { formatRupiah } from '@/lib/money/money';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { formatClockOrDay, formatDateTime } from '@/lib/time';
import type { LeftoverCash } from '@/services/cash/leftover-cash';
import type { DrawerHere } from '@/services/cash/open-drawers.service';
import {
  drawerDeviceLabel,
  drawerOpenedText,
  type OtherDeviceDrawer,
} from '@/services/cash/other-device-drawer';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { SHIFT_NAMES, useOpenShiftForm, type ShiftNameChoice } from './open-shift-form';

/**
 * The id doubles as the label, so the words on the button are also the value kept in form.choice.
 * 'Custom' is the one that reveals the text field for a free name.
 */
const NAME_CHOICES = [...SHIFT_NAMES, 'Custom' as const].map((id) => ({ id, label: id }));

/** The cashier states what lies in the drawer, and may sell from then on. */
export function OpenShiftPage() {
  const navigate = useNavigate();
  const userName = useAuthStore((state) => state.currentUser?.name);
  const outletName = useAppStore((state) => state.outlet?.name);
  const { activeShift } = useActiveShift();
  // The footer stands outside the form element, so its submit button reaches the form through the
  // id 'buka-shift'; the two must stay equal. While form.mustCount is set, the cash field says
  // 'Belum diisi' where the formatted amount would stand, so an untouched field isn't read as a
  // count of zero.
  const form = useOpenShiftForm();
  // The initial function runs once, so the subtitle keeps the time at which the screen was opened
  // and doesn't move on later renders. It is for display only and isn't handed to the form.
  const [openedAt] = useState(() => formatDateTime(new Date()));

  // This stands below the hooks because React needs the same hooks on every render. As soon as a
  // shift is active the cashier goes on to the sales screen, and replace keeps this page from
  // being the one the back button returns to.
  if (activeShift) return <Navigate to={pathOf('cashier')} replace />;
  return (
    <Screen
      subtitle={`${outletName ?? '—'} · ${userName ?? '—'} · ${openedAt}`}
      back={pathOf('home')}
      news={
        <>
          {form.wrongDate && (
            <Notice tone="bahaya">
              {form.wrongDate.teks} Periksa dulu di setelan tablet, supaya shift dan penjualannya tidak masuk
              ke hari lain.
            </Notice>
          )}
          <KitchenPrintAlerts brief />
        </>
      }
      footer={
        <div className="flex w-full flex-col gap-2 tegak:flex-row-reverse tegak:justify-between">
          {form.missing ? (
            <Button
              kind="aksi"
              size="utama"
              className="tegak:min-w-80 tegak:pendek:min-h-12 tegak:pendek:min-w-0"
              onClick={() => leadToField(form.missing!.field)}
            >
              {form.missing.say}
            </Button>
          ) : (
            <Button
              kind="aksi"
              size="utama"
              className="tegak:min-w-80 tegak:pendek:min-h-12 tegak:pendek:min-w-0"
              disabled={!form.canOpen}
              busy={form.isBusy && 'Membuka...'}
              type="submit"
              form="buka-shift"
            >
              Buka Shift
            </Button>
          )}
          {/* Above a phone's keyboard, the arrow is enough. */}
          <Button
            kind="polos"
            className="max-tegak:ceper:hidden"
            onClick={() => void navigate(pathOf('home'))}
          >
            Nanti saja, kembali ke beranda
          </Button>
        </div>
      }
    >
      {/* Before the bills, whose list may be longer than the screen. */}
      {form.openDrawers.map((drawer) => (
        <OpenDrawerNotice key={drawer.id} drawer={drawer} />
      ))}
      {form.orders.length > 0 && <WaitingOrders form={form} />}
      <form
        id="buka-shift"
        onSubmit={(event) => {
          // Without this the browser would submit the form by itself and load the page anew,
          // losing what was typed.
          event.preventDefault();
          // Nothing is passed along, as the hook already has the entries from the fields'
          // onChange.
          form.openShift();
        }}
      >
        <Panel className="flex flex-col gap-5">
          <div className="flex flex-col gap-2">
            <p className="text-label text-tinta-2">Nama Shift</p>
            <SegmentedChoice<ShiftNameChoice>
              label="Nama Shift"
              options={NAME_CHOICES}
              value={form.choice}
              onChange={form.setChoice}
            />
            {form.choice === 'Custom' && (
              <TextField
                data-kolom="nama"
                label="Nama shift custom"
                hideLabel
                placeholder="Nama shift custom"
                value={form.customName}
                onChange={form.setCustomName}
              />
            )}
          </div>
          <div>
            <RupiahInput
              large
              data-kolom="modal"
              label="Modal Awal (uang di laci)"
              value={form.openingCash}
              onChange={form.setOpeningCash}
              placeholder={form.mustCount ? '' : undefined}
              hint={form.mustCount ? 'Belum diisi' : formatRupiah(Number(form.openingCash))}
            />
            {form.leftover && (
              <LeftoverLine leftover={form.leftover} openingCash={Number(form.openingCash)} />
            )}
          </div>
          <TextArea label="Catatan (opsional)" rows={2} value={form.notes} onChange={form.setNotes} />
        </Panel>
      </form>
      {form.error && (
        <div ref={bringIntoView}>
          <Notice tone="bahaya">{form.error}</Notice>
        </div>
      )}
      {form.otherDrawer && (
        <OtherDrawerAlert
          drawer={form.otherDrawer}
          disabled={!form.canOpen || form.isBusy}
          onAsk={form.openWithSuperior}
        />
      )}
      {form.pinPad}
    </Screen>
  );
}

/**
 * Lists the unpaid orders before the shift is opened. The declaration appears only when
 * inheritedCount is above zero, and its number may be smaller than the list: with three orders and
 * an inheritedCount of 2, three are listed and two are accepted. The tick is kept in the form and
 * not here, so the form can take it into account.
 */
function WaitingOrders({ form }: { form: ReturnType<typeof useOpenShiftForm> }) {
  return (
    <section className="flex flex-col gap-3 rounded-kartu bg-awas-muda p-4">
      <div className="text-awas">
        <h2 className="text-judul font-tebal">Ada pesanan yang belum dibayar</h2>
        <p className="mt-1 text-label">
          Pesanan ini menunggu pembayaran. Tagih tamunya di shift ini. Pembayarannya masuk ke laci yang
          menerima uangnya.
        </p>
      </div>
      <UnpaidOrdersList orders={form.orders} />
      {form.inheritedCount > 0 && (
        <div data-kolom="warisan" className="rounded-tombol bg-kertas">
          <ChoiceRow
            kind="checkbox"
            checked={form.hasAccepted}
            onSelect={() => form.setAccepted(!form.hasAccepted)}
          >
            Saya sudah menerima daftar {form.inheritedCount} pesanan dari shift sebelumnya dan akan
            menagihnya. Pernyataan ini tercatat atas nama saya.
          </ChoiceRow>
        </div>
      )}
    </section>
  );
}

/** Its money lies where the next shift's would, and nobody could tell them apart. */
function OpenDrawerNotice({ drawer: { id, cashier, opened_at: opened } }: { drawer: DrawerHere }) {
  const navigate = useNavigate();
  // Only an owner or manager gets the button; others read in the notice whom to ask. The button
  // leads to the summary of that shift and closes nothing by itself.
  const maySeeIt = useAuthStore(({ currentUser }) => isOwnerOrManager(currentUser?.role));
  // The name is used on the button and twice in the text, so a drawer without a known cashier
  // reads as 'kasir lain' in each place.
  const name = cashier ?? 'kasir lain';
  return (
    <Notice
      tone="awas"
      action={
        maySeeIt && (
          <Button size="sedang" onClick={() => void navigate(pathOf('shiftSummary', id))}>
            Tutup laci {name}
          </Button>
        )
      }
    >
      Laci {name} masih terbuka di tablet ini sejak {formatClockOrDay(opened)}. Sebaiknya {name} atau owner
      menghitung dan menutupnya dulu, supaya uangnya tidak tercampur.
    </Notice>
  );
}

/**
 * Tells what the previous drawer left behind and warns when the opening cash is another amount. It
 * only informs: a difference changes the colour and adds a sentence, but this component blocks
 * nothing.
 */
function LeftoverLine({ leftover, openingCash }: { leftover: LeftoverCash; openingCash: number }) {
  // The caller turns the typed text into a number first, and an empty field counts as 0. With
  // 150,000 left behind, the warning therefore stands until 150,000 has been entered; with 0 left
  // behind, an empty field gives no warning.
  const differs = openingCash !== leftover.jumlah;
  return (
    <p className={`mt-1 text-label ${differs ? 'font-tegas text-awas' : 'text-tinta-2'}`}>
      Laci {leftover.nama ? `shift ${leftover.nama}` : 'sebelumnya'} di perangkat ini meninggalkan{' '}
      {formatRupiah(leftover.jumlah)}.
      {differs && ' Modal awal yang berbeda akan tampil di laporan shift owner.'}
    </p>
  );
}

/**
 * Offers two ways on when the cashier still has a shift on another device: close it there and
 * sync, or have an owner or manager approve the new one. The approval button is disabled while
 * form.canOpen is false or an opening is under way, so approval can't be asked for a form that
 * couldn't be opened in the ordinary way.
 */
function OtherDrawerAlert({
  drawer,
  disabled,
  onAsk,
}: {
  drawer: OtherDeviceDrawer;
  disabled: boolean;
  onAsk: () => void;
}) {
  // The text may be empty. The sentence then drops its middle part and still reads as a whole:
  // 'Shift itu belum ditutup.'
  const opened = drawerOpenedText(drawer);
  // As a ref, bringIntoView gets the section when it appears. The alert stands below the form,
  // where a cashier pressing the footer button might not see it.
  return (
    <section
      role="alert"
      ref={bringIntoView}
      className="flex flex-col gap-3 rounded-kartu bg-bahaya-muda p-4"
    >
      <h2 className="text-judul font-tebal text-bahaya">
        Shift Anda masih terbuka di {drawerDeviceLabel(drawer)}
      </h2>
      <div className="flex flex-wrap items-center justify-end gap-3">
        <p className="min-w-0 flex-1 basis-60">
          Shift itu{opened && ` dibuka ${opened} dan`} belum ditutup. Satu kasir hanya memegang satu shift.
          Tutup dulu shift itu di tempatnya. Bila baru saja ditutup, tekan Sync lalu coba lagi.
        </p>
        <SyncButton inSentence label="Sync" />
      </div>
      <p>
        Tidak bisa menutupnya, misalnya karena perangkatnya rusak? Owner atau manajer bisa menyetujui shift
        baru dengan PIN.
      </p>
      <Button disabled={disabled} onClick={onAsk}>
        Minta persetujuan owner atau manajer
      </Button>
    </section>
  );
}
