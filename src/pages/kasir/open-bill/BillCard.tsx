import { ChevronDown, QrCode } from 'lucide-react';
import { memo } from 'react';
import type { ActionMenuItem } from '@/components/ui/ActionMenu';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { MoreMenu } from '@/components/ui/MoreMenu';
import { StateTag } from '@/components/ui/StateTag';
import { billDisplayName, billPlaceLabels } from '@/lib/order/bill-search';
import { billNumberLabel, type OpenBillCard } from '@/lib/order/open-bill';
import { unmadeText } from '@/lib/order/unpaid-orders';
import { bisaQrTambahPesanan } from '@/services/bills/guest-bill';
import { PESAN_TANPA_HAK_BATAL } from '@/lib/people/hak-akses';
import type { OpenBillPurpose } from './use-open-bill';
import { BillContents } from './BillContents';

/** What can be done with a bill. */
export type BillAction = OpenBillPurpose | 'lihat' | 'qr' | 'cetak' | 'pindah' | 'gabung' | 'batal';

/** One bill: where its guests are, who pays, how much, and the way on. Drawn anew only when it changes. */
export const BillCard = memo(function BillCard({
  card,
  playsAt,
  age,
  isOpen,
  isBusy,
  mayCancel,
  maySettle,
  onAct,
}: {
  card: OpenBillCard;
  /** The table where the same guest has a game running. */
  playsAt: string | null;
  /** Since the last order. */
  age: string;
  isOpen: boolean;
  isBusy: boolean;
  mayCancel: boolean;
  /** Whoever takes no money only adds to the bill. */
  maySettle: boolean;
  onAct: (card: OpenBillCard, action: BillAction) => void;
}) {
  const { nama, kode, nomor, hp, kodePribadi, jumlahMenu, belumDibuat, hanyaDibuat } = card;
  const name = billDisplayName(card);
  const isEmpty = jumlahMenu === 0;
  return (
    <article
      aria-label={name}
      className="flex flex-col gap-3 rounded-kartu bg-kertas p-4 inset-ring inset-ring-garis [contain-intrinsic-size:auto_220px] [content-visibility:auto]"
    >
      <header className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <h2 className="truncate text-judul font-tebal">{name}</h2>
          <p className="truncate text-label text-tinta-2">
            {[nama && kode, billNumberLabel(card)].filter(Boolean).join(' · ')}
          </p>
        </div>
        <Amount value={card.total} size="judul" />
        <MoreMenu
          label={`Pilihan lain untuk ${name}`}
          groups={menuOf(card, { isOpen, mayCancel, maySettle }, (action) => onAct(card, action))}
        />
      </header>
      {hanyaDibuat && belumDibuat > 0 && (
        <p className="-mt-3 pr-15 text-right text-label text-tinta-2">
          {unmadeText({ total_semua: card.totalSemua, belum: belumDibuat })}
        </p>
      )}
      <div className="flex flex-wrap items-center gap-2">
        {billPlaceLabels(card).map((place) => (
          <StateTag key={place} state={card.arenaSesiId ? 'pilih' : 'info'} sign={false}>
            {place}
          </StateTag>
        ))}
        {playsAt && <StateTag state="awas">Punya bill Arena di {playsAt}</StateTag>}
        {!hanyaDibuat && belumDibuat > 0 && <StateTag state="awas">{belumDibuat} menu belum dibuat</StateTag>}
      </div>
      {kodePribadi && (
        <p className="text-label text-tinta-2">
          {[hp, `Kode pribadi ${kodePribadi}`].filter(Boolean).join(' · ')}
        </p>
      )}
      <button
        type="button"
        aria-expanded={isOpen}
        disabled={isEmpty}
        onClick={() => onAct(card, 'lihat')}
        className="-my-1 flex min-h-12 items-center gap-2 text-left text-label"
      >
        <span className="min-w-0 flex-1">
          {nomor.length > 1 && `${nomor.length} pesanan · `}
          {isEmpty ? 'Belum ada menu' : `${jumlahMenu} menu`} · {age}
        </span>
        {!isEmpty && (
          <span className="flex items-center gap-1 font-tebal">
            {isOpen ? 'Tutup' : 'Lihat'}
            <ChevronDown className={`size-5 ${isOpen ? 'rotate-180' : ''}`} aria-hidden />
          </span>
        )}
      </button>
      {isOpen && <BillContents card={card} />}
      <footer className="mt-auto flex gap-2">
        {bisaQrTambahPesanan(card) && (
          <IconButton
            label={`QR tambah pesanan untuk ${name}`}
            icon={<QrCode />}
            disabled={isBusy}
            className="inset-ring inset-ring-garis-kuat"
            onClick={() => onAct(card, 'qr')}
          />
        )}
        <Button size="sedang" className="flex-1" disabled={isBusy} onClick={() => onAct(card, 'tambah')}>
          Tambah pesanan
        </Button>
        {maySettle && (
          <Button
            kind="lanjut"
            size="sedang"
            className="min-w-24"
            busy={isBusy && '…'}
            onClick={() => onAct(card, 'bayar')}
          >
            Bayar
          </Button>
        )}
      </footer>
    </article>
  );
});

function menuOf(
  card: OpenBillCard,
  { isOpen, mayCancel, maySettle }: { isOpen: boolean; mayCancel: boolean; maySettle: boolean },
  act: (action: BillAction) => void,
): ActionMenuItem[][] {
  const item = (id: BillAction, label: string) => ({ id, label, onSelect: () => act(id) });
  // The guests have it on their phones.
  const isOnPhones = card.kode !== null && !card.adaNotaKasir;
  const isSingle = card.orderIds.length === 1 && (!card.kode || card.jumlahSemua === 0);
  return [
    [
      ...(card.jumlahMenu > 0 ? [item('lihat', isOpen ? 'Tutup daftar pesanan' : 'Lihat pesanan')] : []),
      ...(bisaQrTambahPesanan(card) ? [item('qr', 'QR tambah pesanan')] : []),
      ...(isOnPhones ? [] : [item('cetak', 'Cetak tagihan')]),
    ],
    maySettle ? [item('split', 'Bagi rata…'), item('sebagian', 'Bayar per menu…')] : [],
    [
      ...(card.meja.length > 0 || card.arenaSesiId ? [item('pindah', 'Pindah meja…')] : []),
      item('gabung', 'Gabung ke bill lain…'),
    ],
    isSingle
      ? [
          {
            ...item('batal', 'Batalkan'),
            danger: true,
            disabled: !mayCancel,
            description: mayCancel ? undefined : PESAN_TANPA_HAK_BATAL,
          },
        ]
      : [],
  ];
}
