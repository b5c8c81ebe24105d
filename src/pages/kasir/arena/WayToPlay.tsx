/*
 * Lets staff choose how a game is played and when its rent is paid. It keeps no state of its own:
 * each choice goes up through `onChange` as a whole `PlayChoice` with one field replaced, and
 * comes back as `value`. `way` decides what stands below the two cards: a note that free time is
 * paid at the end, or the packages with their time of payment.
 */
import { bringIntoView } from '@/components/ui/bring-into-view';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { describeArenaPackage, formatArenaRupiah, formatRupiahFraction } from '@/lib/arena/rate-texts';
import type { ArenaMap } from '@/lib/arena/records';
import { SectionHead } from './SectionHead';

export interface PlayChoice {
  /** Free time counts up, a package down. */
  way: 'menit' | 'paket';
  /**
   * Kept when `way` turns to `menit`, so turning back finds the same package chosen.
   */
  packageId: string;
  pays: 'sekarang' | 'nanti';
}

/**
 * Only for the summary on the "Paket" card; the list below it shows every package.
 */
const OFFERED_PACKAGES = 3;

/** By the minute or for a package, and when that is paid. */
export function WayToPlay({
  map,
  value,
  onChange,
}: {
  map: ArenaMap;
  value: PlayChoice;
  onChange: (choice: PlayChoice) => void;
}) {
  const { way, packageId, pays } = value;
  // Without a setting, both times of payment are open.
  const { paket: packages, bayar_sewa: when = 'keduanya' } = map;
  const offered = packages
    .slice(0, OFFERED_PACKAGES)
    .map(({ nama, harga }) => `${nama} ${formatArenaRupiah(harga)}`);
  // `keduanya` keeps both. `depan` keeps `sekarang`, where both comparisons are true, and drops
  // `nanti`, where they differ. Any other value keeps only `nanti`.
  const payments = [
    { id: 'sekarang' as const, label: 'Bayar sekarang' },
    { id: 'nanti' as const, label: 'Bayar nanti' },
  ].filter(({ id }) => when === 'keduanya' || (when === 'depan') === (id === 'sekarang'));
  // The package part exists only while `way` is `paket`, so its ref is called when it appears
  // below the cards.
  return (
    <div className="flex flex-col gap-4">
      <section className="flex flex-col gap-2">
        <SectionHead>CARA MAIN</SectionHead>
        <div role="radiogroup" aria-label="Cara main" className="grid gap-2 tegak:grid-cols-2 *:h-full">
          <Card
            title="Bebas waktu"
            detail={`Hitung maju sampai selesai, dibayar saat selesai main. ${unitPrice(map)}`}
            checked={way === 'menit'}
            onSelect={() => onChange({ ...value, way: 'menit' })}
          />
          <Card
            title="Paket"
            detail={`Hitung mundur, lewat batas dikenai biaya lewat waktu. ${offered.join(' · ') || 'Belum ada paket'}`}
            checked={way === 'paket'}
            disabled={packages.length === 0}
            onSelect={() => onChange({ ...value, way: 'paket' })}
          />
        </div>
      </section>
      {way === 'menit' ? (
        <section className="flex flex-col gap-2">
          <SectionHead>PEMBAYARAN SEWA</SectionHead>
          <p className="text-label text-tinta-2">Bebas waktu selalu dibayar saat selesai main.</p>
        </section>
      ) : (
        <div ref={bringIntoView} className="flex scroll-mb-4 flex-col gap-4">
          <div role="radiogroup" aria-label="Paket" className="grid grid-cols-2 gap-2 *:h-full">
            {packages.map((one) => (
              <Card
                key={one.id}
                title={one.nama}
                detail={describeArenaPackage(one)}
                checked={packageId === one.id}
                onSelect={() => onChange({ ...value, packageId: one.id })}
              />
            ))}
          </div>
          <section className="flex flex-col gap-2">
            <SectionHead>PEMBAYARAN SEWA</SectionHead>
            <SegmentedChoice
              label="Pembayaran sewa"
              value={pays}
              onChange={(chosen) => onChange({ ...value, pays: chosen })}
              options={payments}
            />
          </section>
        </div>
      )}
    </div>
  );
}

function Card({
  title,
  detail,
  ...choice
}: {
  title: string;
  detail: string;
  checked: boolean;
  disabled?: boolean;
  onSelect: () => void;
}) {
  return (
    <ChoiceRow kind="radio" {...choice}>
      {title}
      <span className="block text-label font-biasa text-tinta-2">{withWholeAmounts(detail)}</span>
    </ChoiceRow>
  );
}

/** A line never ends between "Rp" and its digits. */
const withWholeAmounts = (text: string) => text.replaceAll('Rp ', 'Rp\u00a0');

function unitPrice({ tarif_saat_ini: perHour, satuan_tarif: unit, aturan }: ArenaMap): string {
  // 45000 an hour come to 750 per minute, 36000 to 10 per second. Any unit but `detik` is told per
  // minute.
  const price =
    unit === 'detik'
      ? `${formatRupiahFraction(perHour / 3600)} per detik`
      : `${formatRupiahFraction(perHour / 60)} per menit`;
  // Missing or zero means no minimum, and then nothing is said of it.
  const minimum = aturan?.minimum_menit ?? 0;
  return minimum > 0 ? `${price} · minimum ${minimum} menit` : price;
}
