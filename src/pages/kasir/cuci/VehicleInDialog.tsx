import { useState, type ReactNode } from 'react';
import type { CarWashActor } from '@/arena/car-wash';
import { IdempotencyKeys } from '@/arena/request-keys';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import {
  CAR_WASH_COLUMNS,
  formatPlate,
  isCarWashFormComplete,
  servicesTotal,
  VEHICLE_KINDS,
  type CarWashConfig,
  type CarWashVehicle,
  type PlateHistory,
  type VehicleForm,
  type VehicleKind,
} from '@/lib/arena/car-wash';
import { EMPTY_ENTRY, recordedBeforeText, withHistory, withPlate } from '@/lib/arena/vehicle-entry';
import { formatRupiah } from '@/lib/money/money';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import { PlateField } from './PlateField';
import { VehiclePicture } from './VehiclePicture';
import { VehicleRegisteredSheet } from './VehicleRegisteredSheet';

const SHORTEST_KNOWN_PLATE = 3;
const LONGEST_NOTE = 200;

/** Records a vehicle that comes in, then shows its number, then takes the next one. */
export function VehicleInDialog({
  config,
  actor,
  business,
  vehicles,
  openBill,
  onRecorded,
  onClose,
}: {
  config: CarWashConfig;
  actor: CarWashActor | null;
  business: string;
  /** Those that are here. */
  vehicles: readonly CarWashVehicle[];
  openBill: OpenCentralBill;
  onRecorded: () => void;
  onClose: () => void;
}) {
  const [keys] = useState(() => new IdempotencyKeys());
  const [entry, setEntry] = useState(EMPTY_ENTRY);
  const { form, known } = entry;
  const change = (part: Partial<VehicleForm>) =>
    setEntry((before) => ({ ...before, form: { ...before.form, ...part } }));
  const saving = useSave(
    async () => {
      const { registerVehicle } = await import('@/arena/car-wash');
      const isRepeat = keys.isOpen(form.plat);
      const ticket = await registerVehicle(form, actor, keys);
      return { ticket, notice: isRepeat && recordedBeforeText(ticket.unit, form, config.layanan) };
    },
    { onDone: onRecorded },
  );
  const lookUp = async () => {
    if (known || form.plat.length < SHORTEST_KNOWN_PLATE) return;
    const { lookupPlate } = await import('@/arena/car-wash');
    // The plate's history only spares some typing.
    const history = await lookupPlate(form.plat, actor).catch(() => null);
    if (history) setEntry((now) => withHistory(now, form, history));
  };

  if (saving.result) {
    return (
      <VehicleRegisteredSheet
        {...saving.result}
        business={business}
        hasCafe={config.pengaturan.kafe_siap}
        paysLater={form.bayarNanti}
        openBill={openBill}
        onClose={onClose}
        onNext={() => {
          setEntry({ ...EMPTY_ENTRY, form: { ...EMPTY_ENTRY.form, jenis: form.jenis } });
          saving.forget();
        }}
      />
    );
  }
  const inQueue = vehicles.find(
    (vehicle) =>
      vehicle.plat === form.plat && CAR_WASH_COLUMNS.some(({ status }) => status === vehicle.status),
  );
  const total = servicesTotal(config.layanan, form.layanan);
  const isComplete = isCarWashFormComplete(form);
  return (
    <FormSheet
      size="wide"
      title="Kendaraan Masuk"
      saveLabel={total > 0 ? `Simpan · ${formatRupiah(total)}` : 'Simpan'}
      busyLabel="Menyimpan…"
      note={<>{!isComplete && 'Isi plat nomor dan pilih paling sedikit satu layanan.'}</>}
      disabled={!isComplete}
      saving={saving}
      onClose={onClose}
    >
      <div className="flex flex-col gap-4 lebar:grid lebar:grid-cols-2 lebar:gap-x-6">
        <div className="flex min-w-0 flex-col gap-4 max-lebar:contents">
          <PlateField
            value={form.plat}
            onChange={(plat) => setEntry((before) => withPlate(before, plat))}
            onLeave={() => void lookUp()}
            hint={known && lastVisit(known.history)}
            warning={inQueue && `Kendaraan ini sudah ada di antrean, nomor ${inQueue.nomor}.`}
          />
          <KindChoice value={form.jenis} onChange={(jenis) => change({ jenis })} />
          <div className="grid grid-cols-2 gap-2 max-lebar:order-1">
            <TextField
              label="Nama (boleh kosong)"
              autoComplete="off"
              value={form.nama}
              onChange={(nama) => change({ nama })}
            />
            <TextField
              label="Nomor HP (boleh kosong)"
              type="tel"
              autoComplete="off"
              value={form.hp}
              onChange={(hp) => change({ hp })}
            />
            <TextField
              className="col-span-2 mt-2"
              label="Catatan kondisi (lecet, kunci dititip, dll.)"
              autoComplete="off"
              maxLength={LONGEST_NOTE}
              value={form.catatan}
              onChange={(catatan) => change({ catatan })}
            />
          </div>
        </div>
        <div className="flex min-w-0 flex-col gap-4 max-lebar:contents">
          <ServiceChoice
            services={config.layanan}
            chosen={form.layanan}
            onChange={(layanan) => change({ layanan })}
          />
          <Group label="Kapan bayar?" role="radiogroup" className="tegak:grid-cols-2 max-lebar:order-2">
            <ChoiceRow kind="radio" checked={form.bayarNanti} onSelect={() => change({ bayarNanti: true })}>
              Bayar Nanti
              <Detail>Saat mengambil kendaraan, sekalian pesanan kafe</Detail>
            </ChoiceRow>
            <ChoiceRow kind="radio" checked={!form.bayarNanti} onSelect={() => change({ bayarNanti: false })}>
              Bayar Sekarang
              <Detail>Langsung ke kasir sesudah disimpan</Detail>
            </ChoiceRow>
          </Group>
        </div>
      </div>
    </FormSheet>
  );
}

function KindChoice({ value, onChange }: { value: VehicleKind; onChange: (kind: VehicleKind) => void }) {
  return (
    <Group label="Jenis kendaraan" role="radiogroup" className="grid-cols-4">
      {VEHICLE_KINDS.map(({ kind, label }) => (
        <button
          key={kind}
          type="button"
          role="radio"
          aria-checked={kind === value}
          onClick={() => onChange(kind)}
          className="flex min-h-25 flex-col items-center gap-1 rounded-tombol px-0.5 py-2 text-center text-kecil leading-4 font-tegas inset-ring inset-ring-garis-kuat aria-checked:bg-baki aria-checked:font-tebal aria-checked:inset-ring-2 aria-checked:inset-ring-pilih"
        >
          <VehiclePicture kind={kind} className="h-15 w-auto lebar:h-18" />
          {label}
        </button>
      ))}
    </Group>
  );
}

function ServiceChoice({
  services,
  chosen,
  onChange,
}: {
  services: CarWashConfig['layanan'];
  chosen: readonly string[];
  onChange: (ids: string[]) => void;
}) {
  if (services.length === 0) {
    return (
      <Notice tone="awas">
        Belum ada layanan. Buat menu seperti Cuci Mobil dan Cuci Motor di menu Menu.
      </Notice>
    );
  }
  return (
    <Group label="Layanan" role="group" className="tegak:grid-cols-2">
      {services.map(({ id, nama, harga }) => {
        const isChosen = chosen.includes(id);
        return (
          <ChoiceRow
            key={id}
            kind="checkbox"
            checked={isChosen}
            onSelect={() => onChange(isChosen ? chosen.filter((one) => one !== id) : [...chosen, id])}
          >
            {nama}
            <Detail>{formatRupiah(harga)}</Detail>
          </ChoiceRow>
        );
      })}
    </Group>
  );
}

function Group({
  label,
  role,
  className,
  children,
}: {
  label: string;
  role: 'group' | 'radiogroup';
  className: string;
  children: ReactNode;
}) {
  return (
    <div role={role} aria-label={label} className={`grid gap-2 ${className}`}>
      <p aria-hidden className="col-span-full -mb-1 text-label text-tinta-2">
        {label}
      </p>
      {children}
    </div>
  );
}

function Detail({ children }: { children: ReactNode }) {
  return <span className="block text-label font-biasa text-tinta-2">{children}</span>;
}

function lastVisit({ plat, nama, layanan }: PlateHistory): string {
  return `Pelanggan lama: ${nama || formatPlate(plat)}, terakhir ${layanan.join(' + ')}.`;
}
