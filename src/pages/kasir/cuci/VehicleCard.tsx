import { TriangleAlert } from 'lucide-react';
import { Fragment, memo, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import {
  formatWaitMinutes,
  readyWhatsAppLink,
  vehicleKindLabel,
  type CarWashConfig,
  type CarWashVehicle,
} from '@/lib/arena/car-wash';
import { openExternalLink } from '@/lib/web/external-link';
import { PlateChip } from './PlateChip';
import type { TakeStep, VehicleNotice, VehicleStep } from './use-vehicle-steps';
import { VehiclePicture } from './VehiclePicture';

interface VehicleCardProps {
  vehicle: CarWashVehicle;
  /** Its place stays empty for a while. */
  isGone: boolean;
  /** How long it has been so, and since when that counts. */
  minutes: number | null;
  since: string;
  washers: CarWashConfig['pencuci'];
  business: string;
  /** Runs now with this vehicle. */
  running: VehicleStep | undefined;
  /** Something runs with any of them. */
  disabled: boolean;
  notice: VehicleNotice | null;
  onStep: TakeStep;
}

/** A vehicle with all that is to know of it, and its next step at the bottom right. */
export const VehicleCard = memo(function VehicleCard(props: VehicleCardProps) {
  const { vehicle, isGone, minutes, since, notice } = props;
  const { nomor, plat, jenis, layanan, catatan, status } = vehicle;
  return (
    <li
      className={`flex flex-col gap-2 rounded-kartu bg-kertas p-3 shadow-kartu ${isGone ? 'invisible' : ''}`}
    >
      <div className="grid grid-cols-[50px_minmax(0,1fr)] gap-x-3">
        <VehiclePicture kind={jenis} status={status} number={nomor} />
        <div className="flex min-w-0 flex-col gap-1">
          <div className="flex flex-wrap items-start justify-between gap-x-2 gap-y-1">
            <h3 className="flex">
              <span className="sr-only">Nomor {nomor} </span>
              <PlateChip plate={plat} />
            </h3>
            <Waited minutes={minutes} since={since} />
          </div>
          <p className="text-label font-tegas">
            {vehicleKindLabel(jenis)} · {layanan.join(' + ')}
          </p>
          <div className="flex flex-wrap items-center gap-x-2 gap-y-1 text-kecil text-tinta-2">
            <p>
              {labelsOf(vehicle).map((label, place, { length }) => (
                <Fragment key={label}>
                  <span className="inline-block">
                    {label}
                    {place < length - 1 && ' ·'}
                  </span>{' '}
                </Fragment>
              ))}
            </p>
            {catatan && (
              <p className="flex gap-1 rounded-tanda bg-awas-muda px-2 py-0.5 font-tebal text-awas">
                <TriangleAlert className="mt-px size-4 shrink-0" strokeWidth={2.5} aria-hidden />
                <span className="min-w-0 wrap-anywhere">{catatan}</span>
              </p>
            )}
          </div>
        </div>
      </div>
      <Steps {...props} />
      {notice && <ResultLine {...(notice.failed ? { error: notice.text } : { success: notice.text })} />}
    </li>
  );
});

function Steps({ vehicle, washers, business, running, disabled, onStep }: VehicleCardProps) {
  const [washerId, setWasherId] = useState(vehicle.pencuci_id ?? null);
  const step = (one: VehicleStep) => ({
    size: 'sedang' as const,
    disabled,
    busy: running === one && 'Memproses…',
    onClick: () => onStep(vehicle, one, washerId),
  });
  if (vehicle.status === 'antre') {
    return (
      <div className="flex flex-wrap gap-2">
        {washers.length > 0 && <WasherChoice washers={washers} value={washerId} onChange={setWasherId} />}
        <Button kind="lanjut" className="min-w-36 flex-1 px-2!" {...step('mulai')}>
          Mulai cuci
        </Button>
      </div>
    );
  }
  if (vehicle.status === 'dicuci') {
    return (
      <Button kind="lanjut" {...step('selesai')}>
        Selesai
      </Button>
    );
  }
  const message = readyWhatsAppLink(vehicle.hp, vehicle, business);
  return (
    <div className="grid grid-cols-2 gap-2 lebar:grid-cols-[minmax(0,1fr)_auto_auto]">
      <Button
        className={`px-1! ${message ? '' : 'max-lebar:col-span-2 lebar:col-span-2'}`}
        {...step('panggil')}
      >
        Panggil
      </Button>
      {message && (
        <Button size="sedang" className="px-2!" onClick={() => openExternalLink(message)}>
          Kabari WA
        </Button>
      )}
      <Button
        kind="lanjut"
        className="px-2! max-lebar:col-span-2 lebar:min-w-36"
        {...step(vehicle.lunas ? 'diambil' : 'tagih')}
      >
        {vehicle.lunas ? 'Sudah diambil' : vehicle.kafe_menu > 0 ? 'Tagih cuci + kafe' : 'Tagih'}
      </Button>
    </div>
  );
}

/** Who washes it; nobody need be named. */
function WasherChoice({
  washers,
  value,
  onChange,
}: {
  washers: CarWashConfig['pencuci'];
  value: string | null;
  onChange: (id: string | null) => void;
}) {
  return (
    <div
      role="group"
      aria-label="Siapa yang mencuci?"
      className="flex grow-9 flex-wrap rounded-tombol bg-baki inset-ring inset-ring-garis"
    >
      {washers.map(({ id, nama }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === value}
          onClick={() => onChange(id === value ? null : id)}
          className="min-h-12 flex-1 rounded-tombol px-2 text-label font-tegas aria-pressed:bg-pilih aria-pressed:font-tebal aria-pressed:text-pada-pilih"
        >
          {nama}
        </button>
      ))}
    </div>
  );
}

function Waited({ minutes, since }: { minutes: number | null; since: string }) {
  return (
    <p className="text-right text-kecil leading-3.5 text-tinta-2 tegak:max-lebar:text-left">
      <b className="text-layar leading-6.5 font-tebal tracking-tight text-tinta">
        {minutes !== null &&
          formatWaitMinutes(minutes)
            .split(' ')
            .map((part, place) =>
              place % 2 === 0 ? (
                part
              ) : (
                <small key={part} className="mr-1 ml-0.5 text-label font-tegas tracking-normal last:mr-0">
                  {part}
                </small>
              ),
            )}
      </b>{' '}
      <span className="block tegak:max-lebar:inline">{since}</span>
    </p>
  );
}

function labelsOf({ nama, pencuci_nama, kafe_menu, lunas, tagihan_kode }: CarWashVehicle): string[] {
  return [
    nama,
    pencuci_nama && `Pencuci ${pencuci_nama}`,
    lunas ? 'Lunas' : 'Belum bayar',
    kafe_menu > 0 && `Kafe ${kafe_menu} menu`,
    tagihan_kode,
  ].filter((label) => typeof label === 'string' && label !== '') as string[];
}
