import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { PushNotificationSection } from '@/components/PushNotificationSection';
import { QueryView } from '@/components/QueryView';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Notice } from '@/components/ui/Notice';
import { NumberField } from '@/components/ui/NumberField';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { Screen } from '@/components/ui/Screen';
import { TextField } from '@/components/ui/TextField';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { parseDecimal } from '@/lib/money/quantity';
import {
  CANVASSER_EXPLAINED,
  ORDER_MODES,
  parseOrderModes,
  resolveDefaultOrderMode,
  type OrderMode,
} from '@/lib/shell/business-types';
import { AUTO_LOCK_HELP_TEXT } from '@/lib/people/kunci-otomatis';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import {
  saveDeviceSettings,
  type DeviceRules,
  type SharedRules,
} from '@/services/settings/device-settings.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { SaveBar } from '@/components/ui/SaveBar';
import { useSettingsSave } from './use-settings-save';

/** How this device works and, where no dashboard sets it, how all devices of the business do. */
export function DeviceSettingsPage() {
  const read = useQuery(serverConnectedQuery);
  const { data: linked, isPending } = read;
  const [rules, setRules] = useState(storedRules);
  const [stored, setStored] = useState(rules);
  const { device, shared } = rules;
  const change = (changes: Partial<DeviceRules>) =>
    setRules((before) => ({ ...before, device: { ...before.device, ...changes } }));
  const problems = rangeProblems(device, shared);
  // While that is unknown, rules that nobody would store aren't asked for either.
  const setsShared = linked === false;
  const problem = problems.autoLock ?? (setsShared ? problems.discount : null);
  const saving = useSettingsSave(async () => {
    const user = useAuthStore.getState().currentUser;
    const { outlet, hydrateFromDb } = useAppStore.getState();
    if (!user || !outlet) throw new Error('Outlet tidak ditemukan.');
    await saveDeviceSettings(
      { ...device, autoLockMinutes: asStored(device.autoLockMinutes) },
      setsShared ? { ...shared, discountPercent: asStored(shared.discountPercent) } : null,
      outlet.id,
      user,
    );
    await hydrateFromDb();
    setStored(rules);
  });
  if (isPending) return null;

  return (
    <Screen
      footer={
        <SaveBar
          label="Simpan Pengaturan"
          {...saving}
          error={problem ?? saving.error}
          unsaved={JSON.stringify(rules) !== JSON.stringify(stored)}
          save={() => problem === null && saving.save()}
        />
      }
    >
      <QueryView query={read} loading={null} />
      {linked && (
        <Notice>
          Setelan di sini hanya berlaku untuk HP atau tablet yang sedang Anda pakai: mode pesanan bawaan, nama
          perangkat dan kunci layar otomatis. Setelan untuk semua perangkat, seperti mode pesanan yang
          tersedia, wajib shift, batas diskon dan batas belanja, diatur di Kelola usaha, menu Pengaturan.
        </Notice>
      )}
      <Panel title="Mode Order">
        <div className="flex flex-col gap-4">
          {setsShared && (
            <ActiveModes
              modes={shared.modes}
              onChange={(modes) =>
                setRules({
                  shared: { ...shared, modes },
                  device: { ...device, defaultMode: resolveDefaultOrderMode(device.defaultMode, modes) },
                })
              }
            />
          )}
          <div>
            <p className="mb-1 text-label text-tinta-2">Mode Order Default</p>
            <div
              role="radiogroup"
              aria-label="Mode Order Default"
              className="grid grid-cols-2 gap-2 lebar:grid-cols-4"
            >
              {ORDER_MODES.filter(({ mode }) => shared.modes.includes(mode)).map(({ mode, label }) => (
                <ChoiceRow
                  key={mode}
                  kind="radio"
                  checked={mode === device.defaultMode}
                  onSelect={() => change({ defaultMode: mode })}
                >
                  {label}
                </ChoiceRow>
              ))}
            </div>
          </div>
        </div>
      </Panel>
      <Panel title="Perangkat">
        <div className="grid gap-4 tegak:grid-cols-2">
          <TextField
            label="Nama Perangkat"
            example="Kasir 1, Kasir Bar"
            value={device.deviceName}
            onChange={(deviceName) => change({ deviceName })}
          />
          <TextField
            label="Kode Perangkat (read-only)"
            lockedBy="Diberikan oleh sistem."
            value={useAppStore.getState().getSetting('device_code') || '—'}
            onChange={() => undefined}
          />
        </div>
      </Panel>
      {linked && <PushNotificationSection />}
      <Panel title="Keamanan">
        <div className="flex flex-col gap-2">
          {setsShared && (
            <ToggleSwitch
              label="Wajib Shift"
              description="POS membutuhkan shift aktif untuk transaksi"
              checked={shared.shiftRequired}
              onChange={(shiftRequired) => setRules({ device, shared: { ...shared, shiftRequired } })}
            />
          )}
          <NumberField
            label="Auto-Lock (menit, 0 = off)"
            example="10"
            error={problems.autoLock}
            hint={AUTO_LOCK_HELP_TEXT}
            value={device.autoLockMinutes}
            onChange={(autoLockMinutes) => change({ autoLockMinutes })}
          />
        </div>
      </Panel>
      {setsShared && (
        <ApprovalLimits
          shared={shared}
          problem={problems.discount}
          onChange={(next) => setRules({ device, shared: next })}
        />
      )}
    </Screen>
  );
}

function ActiveModes({ modes, onChange }: { modes: OrderMode[]; onChange: (modes: OrderMode[]) => void }) {
  const toggle = (mode: OrderMode) => {
    if (!modes.includes(mode)) return onChange([...modes, mode]);
    if (modes.length > 1) onChange(modes.filter((other) => other !== mode));
  };
  return (
    <div>
      <p className="mb-2 text-label text-tinta-2">
        Aktifkan mode yang tersedia di POS. Minimal 1 mode harus aktif. {CANVASSER_EXPLAINED}
      </p>
      <div className="grid grid-cols-2 gap-2 lebar:grid-cols-4">
        {ORDER_MODES.map(({ mode, label }) => (
          <ChoiceRow key={mode} kind="checkbox" checked={modes.includes(mode)} onSelect={() => toggle(mode)}>
            {label}
          </ChoiceRow>
        ))}
      </div>
    </div>
  );
}

function ApprovalLimits({
  shared,
  problem,
  onChange,
}: {
  shared: SharedRules;
  problem: string | null;
  onChange: (shared: SharedRules) => void;
}) {
  return (
    <>
      <Panel title="Threshold Approval Diskon">
        <p className="mb-3 text-label text-tinta-2">
          Diskon manual yang lebih besar dari batas ini memerlukan PIN owner atau manajer. Isi 0 bila tidak
          dibatasi.
        </p>
        <div className="grid gap-4 tegak:grid-cols-2">
          <NumberField
            label="Batas Diskon (%)"
            example="20"
            error={problem}
            value={shared.discountPercent}
            onChange={(discountPercent) => onChange({ ...shared, discountPercent })}
          />
          <RupiahInput
            label="Batas Diskon (Rp)"
            example="100.000"
            value={shared.discountAmount}
            onChange={(discountAmount) => onChange({ ...shared, discountAmount })}
          />
        </div>
      </Panel>
      <Panel title="Batas Belanja Kasir">
        <p className="mb-3 text-label text-tinta-2">
          Kasir boleh mencatat belanja untuk usaha dari laci. Bila total belanja seorang kasir dalam satu hari
          melewati batas ini, belanja berikutnya memerlukan PIN owner atau manajer. Isi 0 bila tidak dibatasi.
        </p>
        <RupiahInput
          className="tegak:max-w-1/2"
          label="Batas Belanja (Rp)"
          example="1.000.000"
          value={shared.purchaseLimit}
          onChange={(purchaseLimit) => onChange({ ...shared, purchaseLimit })}
        />
      </Panel>
    </>
  );
}

function rangeProblems(device: DeviceRules, shared: SharedRules) {
  const minutes = Number(asStored(device.autoLockMinutes));
  const percent = Number(asStored(shared.discountPercent));
  return {
    autoLock: minutes >= 0 ? null : 'Auto-Lock harus 0 menit atau lebih.',
    discount: percent >= 0 && percent <= 100 ? null : 'Batas diskon harus berupa angka 0–100%.',
  };
}

/** People write "7,5". An empty field stays one. */
function asStored(typed: string): string {
  return String(parseDecimal(typed) ?? typed);
}

function storedRules(): { device: DeviceRules; shared: SharedRules } {
  const { getSetting } = useAppStore.getState();
  const modes = parseOrderModes(getSetting('mode_order_active'));
  return {
    device: {
      defaultMode: resolveDefaultOrderMode(getSetting('mode_order_default', 'dine_in'), modes),
      deviceName: getSetting('device_name'),
      autoLockMinutes: getSetting('auto_lock_minutes', '10'),
    },
    shared: {
      modes,
      shiftRequired: getSetting('shift_required', '1') === '1',
      discountPercent: getSetting('discount_approval_threshold_pct'),
      discountAmount: getSetting('discount_approval_threshold_amount'),
      purchaseLimit: getSetting('belanja_kasir_batas', '1000000'),
    },
  };
}
