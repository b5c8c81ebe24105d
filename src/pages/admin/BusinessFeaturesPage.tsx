import { useQuery } from '@tanstack/react-query';
import {
  Armchair,
  BadgePercent,
  Barcode,
  CalendarClock,
  ChefHat,
  CupSoda,
  Package,
  ScrollText,
  SlidersHorizontal,
  Sticker,
  Tag,
  type LucideIcon,
} from 'lucide-react';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Drawing } from '@/components/ui/Drawing';
import type { DrawingName } from '@/components/ui/drawing-pictures';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { StateTag } from '@/components/ui/StateTag';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import {
  BUSINESS_TYPES,
  FEATURE_TOGGLES,
  CANVASSER_EXPLAINED,
  ORDER_MODES,
  type BusinessPreset,
  type BusinessType,
  type FeatureKey,
} from '@/lib/shell/business-types';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import { PESAN_ATURAN_DARI_PUSAT } from '@/services/settings/app-settings.service';
import { saveBusinessFeatures, type BusinessFeatures } from '@/services/settings/business-features.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { SaveBar } from '@/components/ui/SaveBar';
import { useSettingsSave } from '@/pages/settings/use-settings-save';
import { storedFeatures, withFlag, withPreset } from './business-features-form';

const DRAWINGS: Record<BusinessType, DrawingName> = {
  fnb_resto: 'nasi-goreng',
  fnb_takeaway: 'kopi-susu',
  retail: 'stok',
  service: 'absensi',
  custom: 'usaha',
};

const ICONS: Record<FeatureKey, LucideIcon> = {
  feature_kitchen_enabled: ChefHat,
  feature_recipe_enabled: ScrollText,
  feature_table_enabled: Armchair,
  feature_modifier_enabled: SlidersHorizontal,
  feature_variant_enabled: CupSoda,
  feature_material_inventory_enabled: Package,
  feature_price_level_enabled: Tag,
  feature_reservation_enabled: CalendarClock,
  feature_promo_enabled: BadgePercent,
};

export function BusinessFeaturesPage() {
  const read = useQuery(serverConnectedQuery);
  const { data: linked, isPending } = read;
  const { form, isChanged, setForm, saving } = useFeaturesForm(linked === false);
  if (isPending) return null;

  const editable = linked === false;
  const preset = BUSINESS_TYPES.find(({ type }) => type === form.type) ?? BUSINESS_TYPES.at(-1)!;
  return (
    <Screen
      subtitle="Pilih preset atau sesuaikan fitur sesuai kebutuhan usaha"
      footer={<SaveBar label="Simpan Pengaturan" {...saving} unsaved={isChanged} disabled={!editable} />}
    >
      <QueryView query={read} loading={null} />
      {linked && <Notice>{PESAN_ATURAN_DARI_PUSAT} Yang tampil di sini adalah nilai dari pusat.</Notice>}
      <Panel title="Preset Jenis Usaha">
        <p className="mb-3 text-label text-tinta-2">
          Pilih preset paling sesuai. Anda tetap bisa mengubah toggle fitur secara manual di bawah.
        </p>
        <div role="radiogroup" aria-label="Preset Jenis Usaha" className="grid gap-2 lebar:grid-cols-5">
          {BUSINESS_TYPES.map((preset) => (
            <BusinessPresetCard
              key={preset.type}
              preset={preset}
              selected={preset.type === form.type}
              disabled={!editable}
              onSelect={() => setForm(withPreset(form, preset))}
            />
          ))}
        </div>
      </Panel>
      <Panel
        title="Fitur Aktif"
        aside={<span className="text-label text-tinta-2">Preset: {preset.name}</span>}
      >
        <div className="grid gap-x-8 tegak:grid-cols-2">
          {FEATURE_TOGGLES.map(({ key, label, description }) => (
            <FeatureToggleRow
              key={key}
              Icon={ICONS[key]}
              label={label}
              description={description}
              checked={form.flags[key]}
              disabled={!editable}
              onChange={(on) => setForm(withFlag(form, key, on))}
            />
          ))}
          <FeatureToggleRow
            Icon={Barcode}
            label="Kode Barang / Barcode"
            description="Isian kode di tiap produk dan pencarian lewat pemindai barcode di kasir. Berlaku untuk semua perangkat outlet ini."
            checked={form.itemCodes}
            disabled={!editable}
            onChange={(itemCodes) => setForm({ ...form, itemCodes })}
          />
          <FeatureToggleRow
            Icon={Sticker}
            label="Cetak Label Kemasan"
            description="Satu label untuk tiap cup atau kemasan, keluar bersamaan dengan kertas dapur. Printer label dan kategorinya diatur di Pengaturan Printer. Berlaku untuk semua perangkat outlet ini."
            checked={form.packageLabels}
            disabled={!editable}
            onChange={(packageLabels) => setForm({ ...form, packageLabels })}
          />
        </div>
      </Panel>
      <OrderModes form={form} />
      <Panel title="Catatan">
        <ul className="flex list-disc flex-col gap-1 pl-5 text-label text-tinta-2">
          <li>Menonaktifkan fitur tidak menghapus data — hanya menyembunyikan menu dan tombol terkait.</li>
          <li>Jika resep dinonaktifkan, stok bahan baku TIDAK akan otomatis berkurang saat penjualan.</li>
          <li>
            Perubahan diterapkan langsung untuk halaman baru. Halaman yang sudah terbuka mungkin perlu reload.
          </li>
        </ul>
      </Panel>
    </Screen>
  );
}

function BusinessPresetCard({
  preset,
  selected,
  disabled,
  onSelect,
}: {
  preset: BusinessPreset;
  selected: boolean;
  disabled: boolean;
  onSelect: () => void;
}) {
  const frame = selected ? 'bg-baki inset-ring-2 inset-ring-pilih' : 'inset-ring inset-ring-garis-kuat';
  return (
    <button
      type="button"
      role="radio"
      aria-checked={selected}
      disabled={disabled}
      onClick={onSelect}
      className={`flex items-center gap-3 rounded-tombol p-3 text-left lebar:flex-col lebar:items-start ${frame}`}
    >
      <Drawing name={DRAWINGS[preset.type]} className="size-14 shrink-0 lebar:size-18" />
      <span className="min-w-0 flex-1">
        <span className="block leading-tight font-tebal">{preset.name}</span>
        <span className="mt-1 block text-kecil text-tinta-2">{preset.description}</span>
      </span>
      <span className={selected ? '' : 'invisible'}>
        <StateTag state="pilih">AKTIF</StateTag>
      </span>
    </button>
  );
}

function FeatureToggleRow({
  Icon,
  ...toggle
}: { Icon: LucideIcon } & React.ComponentProps<typeof ToggleSwitch>) {
  return (
    <div className="flex items-start gap-3 border-t border-garis py-1">
      <Icon className="mt-3 size-5.5 shrink-0" aria-hidden />
      <div className="flex-1">
        <ToggleSwitch {...toggle} />
      </div>
    </div>
  );
}

function OrderModes({ form }: { form: BusinessFeatures }) {
  return (
    <Panel title="Mode Order POS">
      <p className="mb-3 text-label text-tinta-2">
        Mode yang tersedia di dropdown kasir POS. Disesuaikan otomatis saat preset dipilih. Bisa disempurnakan
        lebih lanjut di Pengaturan → Mode Operasional. {CANVASSER_EXPLAINED}
      </p>
      <div className="flex flex-wrap gap-2">
        {ORDER_MODES.map(({ mode, label }) =>
          form.modes.includes(mode) ? (
            <StateTag key={mode} state="pilih" large>
              {label}
              {mode === form.defaultMode && ' ★'}
            </StateTag>
          ) : (
            <StateTag key={mode} state="batal" large sign={false}>
              <s>{label}</s>
            </StateTag>
          ),
        )}
      </div>
    </Panel>
  );
}

/** Starts again from the stored values whenever those change, as after a sync run. Reading them anew changes none. */
function useFeaturesForm(editable: boolean) {
  const settings = useAppStore((state) => state.settings);
  const outlet = useAppStore((state) => state.outlet);
  const stored = storedFeatures(settings, outlet);
  const [edited, setEdited] = useState<{ from: string; form: BusinessFeatures } | null>(null);
  const form = edited?.from === JSON.stringify(stored) ? edited.form : stored;
  const edit = (from: BusinessFeatures, next: BusinessFeatures) =>
    setEdited({ from: JSON.stringify(from), form: next });
  const save = async () => {
    const user = useAuthStore.getState().currentUser;
    if (!user) return;
    if (!editable) throw new Error(PESAN_ATURAN_DARI_PUSAT);
    const { hydrateFromDb } = useAppStore.getState();
    try {
      await saveBusinessFeatures(form, outlet, user);
    } catch (error) {
      // The settings may be stored although the outlet's own rules were refused. What was chosen stays.
      await hydrateFromDb().catch(() => undefined);
      const now = useAppStore.getState();
      edit(storedFeatures(now.settings, now.outlet), form);
      throw error;
    }
    await hydrateFromDb();
    setEdited(null);
  };
  const saved = '✓ Pengaturan tersimpan. Beberapa perubahan mungkin terasa setelah reload halaman.';
  const saving = useSettingsSave(save, saved, 3000);
  return {
    form,
    isChanged: JSON.stringify(form) !== JSON.stringify(stored),
    saving,
    setForm: (next: BusinessFeatures) => edit(stored, next),
  };
}
