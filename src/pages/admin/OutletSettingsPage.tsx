import { useQuery } from '@tanstack/react-query';
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { leaveScreen } from '@/components/leave-screen';
import { QueryView, type Reading } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextArea, TextField } from '@/components/ui/TextField';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { hasChanges } from '@/lib/changed-fields';
import { roundingExampleText } from '@/lib/money/order-totals';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import { PESAN_OUTLET_DARI_DASHBOARD, saveOutletInfo } from '@/services/settings/outlet-settings.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { SaveBar } from '@/components/ui/SaveBar';
import { pathOf } from '@/lib/shell/screens';
import { useSettingsSave } from '@/pages/settings/use-settings-save';
import {
  fieldProblems,
  outletChanges,
  outletFormProblem,
  storedOutletForm,
  TAX_RATES,
  type Outlet,
  type OutletForm,
  type OutletSectionProps,
  type QrisPicture,
} from './outlet-form';
import { OutletPayments } from './OutletPayments';
import { OutletPolicies } from './OutletPolicies';
import { useOutletQris } from './use-outlet-qris';

const TAX_TYPES = [
  { id: 'pb1', label: 'PB1' },
  { id: 'ppn', label: 'PPN' },
  { id: 'custom', label: 'CUSTOM' },
] as const;
const PRICE_MODES = [
  { id: 'exclude', label: 'Exclude (harga + pajak)' },
  { id: 'include', label: 'Include (harga sudah termasuk)' },
] as const;
const ROUNDING_STEPS = [
  { id: '0', label: 'Tidak' },
  { id: '100', label: '100' },
  { id: '500', label: '500' },
  { id: '1000', label: '1000' },
] as const;
const ROUNDING_MODES = [
  { id: 'up', label: 'Ke atas' },
  { id: 'down', label: 'Ke bawah' },
  { id: 'nearest', label: 'Terdekat' },
] as const;

/** What an outlet is called, charges and accepts. */
export function OutletSettingsPage() {
  const outlet = useAppStore((state) => state.outlet);
  const link = useQuery(serverConnectedQuery);
  if (!outlet || link.isPending) return null;
  return <OutletSettings outlet={outlet} link={link} />;
}

function OutletSettings({ outlet, link }: { outlet: Outlet; link: Reading<boolean | undefined> }) {
  const linked = link.data;
  const qris = useOutletQris(outlet);
  const { form, isChanged, change, saving, asking, ask, cancel } = useOutletForm(outlet, qris);
  const editable = linked === false;
  const section = { form, change, lockedBy: editable ? undefined : 'Diatur di dashboard.' };
  return (
    <Screen
      footer={
        <SaveBar label="Simpan Pengaturan" {...saving} save={ask} unsaved={isChanged} disabled={!editable} />
      }
    >
      <QueryView query={link} loading={null} />
      {linked && <Notice>{PESAN_OUTLET_DARI_DASHBOARD}</Notice>}
      <Info {...section} />
      <Tax {...section} />
      <Rounding {...section} />
      <OutletPolicies editable={editable} linked={linked === true} />
      <OutletPayments {...section} outlet={outlet} qris={qris} />
      <Receipt {...section} />
      <LinkPanel title="Printer" link="Atur Printer" to={pathOf('printers')}>
        <p className="text-label text-tinta-2">
          Konfigurasi printer kasir, dapur, dan bar di halaman Pengaturan Printer.
        </p>
      </LinkPanel>
      {asking && (
        <ConfirmDialog
          title="Simpan pengaturan outlet?"
          message="Perubahan pajak dan service charge akan langsung berlaku di POS."
          confirmLabel="Ya, simpan"
          onConfirm={() => {
            cancel();
            saving.save();
          }}
          onCancel={cancel}
        />
      )}
    </Screen>
  );
}

function Info({ form, lockedBy, change }: OutletSectionProps) {
  return (
    <Panel title="Info Outlet">
      <div className="grid gap-x-4 gap-y-3 tegak:grid-cols-2">
        <TextField
          label="Nama Outlet *"
          lockedBy={lockedBy}
          error={fieldProblems(form).name}
          value={form.name}
          onChange={(name) => change({ name })}
        />
        <TextField
          label="No. HP / WhatsApp"
          type="tel"
          lockedBy={lockedBy}
          value={form.phone}
          onChange={(phone) => change({ phone })}
        />
        <TextArea
          className="tegak:col-span-2"
          label="Alamat"
          rows={2}
          lockedBy={lockedBy}
          value={form.address}
          onChange={(address) => change({ address })}
        />
      </div>
    </Panel>
  );
}

function Tax({ form, lockedBy, change }: OutletSectionProps) {
  const problems = fieldProblems(form);
  const fixedRate = TAX_RATES[form.taxType];
  const fixedRateReason =
    fixedRate && `${form.taxType.toUpperCase()} selalu ${fixedRate}%. Pilih CUSTOM untuk mengisi sendiri.`;
  return (
    <Panel title="Pajak & Service">
      <div className="grid gap-4 tegak:grid-cols-2">
        <div className="tegak:col-span-2">
          <p className="mb-1 text-label text-tinta-2">Tipe Pajak</p>
          <SegmentedChoice
            label="Tipe Pajak"
            options={TAX_TYPES}
            value={form.taxType}
            disabled={Boolean(lockedBy)}
            onChange={(taxType) => change({ taxType, taxRate: TAX_RATES[taxType] ?? form.taxRate })}
          />
          <p className="mt-1 text-label text-tinta-2">
            PB1 adalah pajak restoran untuk daerah, PPN pajak pertambahan nilai.
          </p>
        </div>
        <TextField
          label="Rate Pajak (%)"
          inputMode="decimal"
          lockedBy={lockedBy ?? fixedRateReason}
          error={problems.taxRate}
          value={form.taxRate}
          onChange={(taxRate) => change({ taxRate })}
        />
        <TextField
          label="Service Charge (%)"
          inputMode="decimal"
          lockedBy={lockedBy}
          error={problems.serviceRate}
          value={form.serviceRate}
          onChange={(serviceRate) => change({ serviceRate })}
        />
        <div className="tegak:col-span-2">
          <p className="mb-1 text-label text-tinta-2">Mode Harga</p>
          <SegmentedChoice
            label="Mode Harga"
            options={PRICE_MODES}
            value={form.priceMode}
            disabled={Boolean(lockedBy)}
            onChange={(priceMode) => change({ priceMode })}
          />
        </div>
      </div>
    </Panel>
  );
}

function Rounding({ form, lockedBy, change }: OutletSectionProps) {
  return (
    <Panel title="Pembulatan">
      <div className="flex flex-col gap-4">
        <div>
          <p className="mb-1 text-label text-tinta-2">Bulatkan ke</p>
          <SegmentedChoice
            label="Bulatkan ke"
            options={ROUNDING_STEPS}
            value={String(form.roundingStep) as '0'}
            disabled={Boolean(lockedBy)}
            onChange={(step) => change({ roundingStep: Number(step) })}
          />
        </div>
        {form.roundingStep > 0 && (
          <div>
            <p className="mb-1 text-label text-tinta-2">Mode Pembulatan</p>
            <SegmentedChoice
              label="Mode Pembulatan"
              options={ROUNDING_MODES}
              value={form.roundingMode as 'up'}
              disabled={Boolean(lockedBy)}
              onChange={(roundingMode) => change({ roundingMode })}
            />
          </div>
        )}
        <p className="font-tegas">{roundingExampleText(form.roundingMode, form.roundingStep)}</p>
        <p className="text-label text-tinta-2">
          Pembulatan dipakai supaya total bisa dibayar pas dengan uang tunai. Pembulatan berlaku untuk semua
          cara bayar dan tercetak di struk sebagai baris Pembulatan. Kasir dan tamu melihat angka yang sama.
          Pilihan yang paling aman bagi tamu adalah Ke bawah: tamu tidak pernah membayar lebih dari harga
          sebenarnya. Selisihnya tersimpan di tiap nota.
        </p>
      </div>
    </Panel>
  );
}

function Receipt({ form, lockedBy, change }: OutletSectionProps) {
  return (
    <LinkPanel title="Struk" link="Atur Tampilan Struk" to={pathOf('receiptLook')}>
      <ToggleSwitch
        label="Tampilkan Service Charge"
        checked={form.showService}
        disabled={Boolean(lockedBy)}
        onChange={(showService) => change({ showService })}
      />
      <ToggleSwitch
        label="Tampilkan Pajak"
        checked={form.showTax}
        disabled={Boolean(lockedBy)}
        onChange={(showTax) => change({ showTax })}
      />
      <ToggleSwitch
        label="Tampilkan Pembulatan"
        checked={form.showRounding}
        disabled={Boolean(lockedBy)}
        onChange={(showRounding) => change({ showRounding })}
      />
    </LinkPanel>
  );
}

function LinkPanel({
  title,
  link,
  to,
  children,
}: {
  title: string;
  link: string;
  to: string;
  children: React.ReactNode;
}) {
  const navigate = useNavigate();
  return (
    <Panel
      title={title}
      aside={
        <Button kind="polos" size="sedang" onClick={() => leaveScreen(() => void navigate(to))}>
          {link}
          <ChevronRight className="size-5" aria-hidden />
        </Button>
      }
    >
      {children}
    </Panel>
  );
}

/** Holds only what the user changed, so that a sync or an upload meanwhile takes nothing away. */
function useOutletForm(outlet: Outlet, qris: QrisPicture) {
  const [changes, setChanges] = useState<Partial<OutletForm>>({});
  const [asking, setAsking] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  const stored = storedOutletForm(outlet);
  const form = { ...stored, ...changes };
  const saving = useSettingsSave(async () => {
    const user = useAuthStore.getState().currentUser;
    if (!user) return;
    await saveOutletInfo(outlet.id, outletChanges(form, outlet, qris), outlet, user);
    await useAppStore.getState().hydrateFromDb();
    setChanges({});
  });
  return {
    form,
    isChanged: hasChanges(stored, form),
    saving: { ...saving, error: problem ?? saving.error },
    asking,
    change: (next: Partial<OutletForm>) => {
      setProblem(null);
      setChanges((before) => ({ ...before, ...next }));
    },
    ask: () => {
      const found = outletFormProblem(form, outlet, qris);
      setProblem(found);
      setAsking(found === null);
    },
    cancel: () => setAsking(false),
  };
}
