/*
 * Shows the QR of one unit, with instructions that depend on whether a game runs and whether the
 * outlet takes orders by phone. The picture needs the server's address first, so a query makes it
 * while the text is there at once. The access code ties the parts together: it is in the query's
 * key, decides the instructions and fills the box below them.
 */
import { useQuery } from '@tanstack/react-query';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { QrPlace } from '@/components/ui/QrPlace';
import type { ArenaUnit } from '@/lib/arena/records';
import { nounAtSentenceStart, nounInSentence } from '@/lib/arena/unit-names';
import { unitQrUrl } from '@/lib/arena/unit-state';
import { drawQr } from '@/lib/money/gambar-qris';
import { alamatServerSah } from '@/services/central/server-address';

/** A unit's code, for guests to scan from the tablet: to begin a game, or to order to the one that runs. */
export function UnitQrSheet({
  unit,
  noun,
  mayOrder,
  onClose,
}: {
  unit: ArenaUnit;
  noun: string;
  /** The outlet lets players order by phone. */
  mayOrder: boolean;
  onClose: () => void;
}) {
  const { kode_qr, kode_akses, sesi } = unit;
  const isInUse = Boolean(sesi);
  // Only a unit in use, at an outlet with phone orders, has a code here; without one the box below
  // is left out.
  const code = isInUse && mayOrder ? kode_akses : undefined;
  // The code is part of the key, so a new one brings a new picture. Nothing is retried, and
  // nothing is kept after closing, so opening the sheet again makes a fresh attempt, as the
  // message asks.
  const { data: picture, isPending } = useQuery({
    queryKey: ['qr-unit', kode_qr, code ?? ''],
    queryFn: async () => {
      const address = unitQrUrl(await alamatServerSah(), unit, mayOrder);
      return address && drawQr(address);
    },
    retry: false,
    gcTime: 0,
  });
  // Where there is no noun, `meja` stands in.
  const it = nounInSentence(noun) || 'meja';
  // Three cases: a code to order with, a game without phone orders, and a free unit.
  const about = code
    ? `Minta tamu ${it} ini memindai QR dengan kamera HP-nya. Kode ${it} terisi sendiri. Tamu tinggal mengisi nama dan nomor HP untuk memesan ke ${it} ini.`
    : isInUse
      ? `${nounAtSentenceStart(noun) || 'Meja'} ini sedang dipakai. Pesan makanan dari QR ${it} belum aktif di outlet ini, jadi pesanan dicatat lewat kasir.`
      : `Minta tamu memindai QR ini dengan kamera HP-nya untuk mulai main atau memesan dari ${it} ini.`;
  return (
    <BottomSheet
      title={`QR ${unit.unit.nama}`}
      subtitle={isInUse ? 'Sedang dipakai' : 'Tersedia'}
      onClose={onClose}
    >
      {/* In low windows the code stands beside what is said of it. */}
      <div className="flex flex-col items-center gap-4 text-center text-balance tegak:pendek:flex-row tegak:pendek:text-left">
        <QrPlace picture={picture} alt={`QR ${unit.unit.nama}`}>
          {isPending ? 'Menyiapkan QR…' : 'QR belum bisa dibuat. Periksa koneksi ke pusat lalu buka lagi.'}
        </QrPlace>
        <div className="flex flex-col gap-4">
          <p>{about}</p>
          {code && (
            <div className="rounded-kartu bg-baki px-4 py-3 text-label text-tinta-2">
              Kode {it}
              <b className="block py-1 font-mono text-uang tracking-[0.2em] text-tinta">{code}</b>
              Tamu yang memindai QR cetak di {it} mengetik kode ini untuk ikut memesan. HP lain hanya bisa
              melihat pesanan {it} ini.
            </div>
          )}
        </div>
      </div>
    </BottomSheet>
  );
}
