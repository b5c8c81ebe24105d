import type { ReactNode } from 'react';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import { ActivateCodeButton } from './ActivateCodeButton';
import { MemberStatusLines } from './MemberStatusLines';
import type { BuyerLookup } from './use-buyer-lookup';

/** Under a phone field: who the number belongs to, and the memberships of its owner. */
export function BuyerLookupStatus({ lookup, isShort = false }: { lookup: BuyerLookup; isShort?: boolean }) {
  if (lookup.st === 'kosong') return null;
  return (
    <div
      role="status"
      className={`flex flex-col gap-2 text-tinta-2 ${isShort ? 'text-kecil' : 'text-label'}`}
    >
      <LookupText lookup={lookup} isShort={isShort} />
      {lookup.st !== 'mencari' && <MemberStatusLines member={lookup.member} />}
      {lookup.st === 'lama' && <ActivateCodeButton key={lookup.p.hp} buyer={lookup.p} />}
    </div>
  );
}

function LookupText({ lookup, isShort }: { lookup: BuyerLookup; isShort: boolean }): ReactNode {
  switch (lookup.st) {
    case 'kosong':
      return null;
    case 'mencari':
      return <p>Mencari pelanggan…</p>;
    case 'lama':
      return isShort ? <KnownBuyerLine {...lookup.p} /> : <KnownBuyerBox {...lookup.p} />;
    case 'baru':
      return <p>{NEW_BUYER[lookup.member ? 'member' : 'unknown'][isShort ? 'short' : 'full']}</p>;
    case 'tanpa-koneksi':
      return (
        <div>
          <p>Tidak ada koneksi. Pelanggan disambungkan saat sinkron.</p>
          {lookup.lokal && (
            <p>
              Data tablet: {lookup.lokal.nama || UNNAMED} · Kode pribadi {lookup.lokal.kode}
            </p>
          )}
        </div>
      );
  }
}

const UNNAMED = 'Belum bernama';

const NEW_BUYER = {
  member: {
    short: 'Member terdaftar. Kode pribadi dibuat saat Bayar Nanti.',
    full: 'Member terdaftar. Kode pribadi dibuat saat disimpan dan tercetak di struk.',
  },
  unknown: {
    short: 'Nomor baru. Didaftarkan saat Bayar Nanti.',
    full: 'Nomor baru. Didaftarkan saat disimpan, kodenya tercetak di struk.',
  },
} as const;

function KnownBuyerLine({ nama, kode }: PelangganPusat) {
  return (
    <p>
      <b className="font-tebal text-tinta">Pelanggan lama</b> · {nama || UNNAMED} · Kode pribadi{' '}
      <b className="font-tebal text-tinta">{kode}</b>
    </p>
  );
}

function KnownBuyerBox({ nama, kode }: PelangganPusat) {
  return (
    <div className="flex items-center justify-between gap-3 rounded-tombol bg-baik-muda px-4 py-3 text-baik">
      <p className="min-w-0">
        Pelanggan lama
        <b className="block truncate text-isi font-tebal">{nama || UNNAMED}</b>
      </p>
      <p className="shrink-0 text-right">
        Kode pribadi
        <b className="block text-judul font-tebal tracking-widest">{kode}</b>
      </p>
    </div>
  );
}
