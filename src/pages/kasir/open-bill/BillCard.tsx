import { ChevronDown, QrCode } from 'lucide-react';
import { memo } from 'react';
import { BillNumber } from '@/components/BillNumber';
import type { ActionMenuItem } from '@/components/ui/ActionMenu';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { MoreMenu } from '@/components/ui/MoreMenu';
import { StateTag } from '@/components/ui/StateTag';
import { billDisplayName, billPlaceLabels } from '@/lib/order/bill-search';
import { billNumberLabel, canCancelBill, type OpenBillCard } from '@/lib/order/open-bill';
import { dueOfBill, unmadeText } from '@/lib/order/unpaid-orders';
import { bisaQrTambahPesanan } from '@/services/bills/guest-bill';
import { useFeatureFlags } from '@/stores/feature-flags';
import { PESAN_TANPA_HAK_BATAL } from '@/lib/people/hak-akses';
import type { OpenBillPurpose } from './use-open-bill';
import { BillContents } from './BillContents';

/** What can be done with a bill. */
export type BillAction = OpenBillPurpose | 'lihat' | 'qr' | 'cetak' | 'pindah' | 'gabung' | 'batal';

/** One bill: where its guests are, who pays, how much, and the way on. Drawn anew only when it changes. */
export const BillCard = memo(function BillCard({
  card,
  isGone,
  playsAt,
  age,
  isOpen,
  isBusy,
  mayCancel,
  maySettle,
  onAct,
}: {
  card: OpenBillCard;
  /** Its place stays empty for a while. */
  isGone: boolean;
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
  const { table } = useFeatureFlags().labels;
  const isEmpty = jumlahMenu === 0;
  return (
    <article
      aria-label={name}
      className={`flex flex-col gap-2 rounded-kartu bg-kertas px-4 py-2.5 inset-ring inset-ring-garis ${isGone ? 'invisible' : ''}`}
    >
      <button
        type="button"
        aria-expanded={isOpen}
        disabled={isEmpty}
        onClick={() => onAct(card, 'lihat')}
        className="flex min-h-12 flex-col gap-1 text-left"
      >
        <span className="flex w-full flex-wrap items-baseline justify-end gap-x-3 tegak:flex-nowrap">
          {nama || kode ? (
            <b className="line-clamp-2 max-w-full min-w-min flex-1 text-judul font-tebal wrap-break-word tegak:line-clamp-1 tegak:min-w-0">
              {name}
            </b>
          ) : (
            <span className="min-w-min flex-1 tegak:min-w-0">
              <BillNumber number={nomor[0]!} />
            </span>
          )}
          <Amount value={card.total} size="judul" />
        </span>
        <span className="flex w-full items-center gap-2 text-label text-tinta-2">
          {billPlaceLabels(card, table).map((place) => (
            <StateTag key={place} state={card.arenaSesiId ? 'pilih' : 'info'} sign={false}>
              {place}
            </StateTag>
          ))}
          <span className="min-w-0 flex-1 tegak:truncate">
            {[
              nama && kode,
              nomor.length > 1 && `${nomor.length} pesanan`,
              isEmpty ? 'Belum ada menu' : `${jumlahMenu} menu`,
              age,
            ]
              .filter(Boolean)
              .join(' · ')}
          </span>
          {!isEmpty && (
            <ChevronDown className={`size-5 shrink-0 ${isOpen ? 'rotate-180' : ''}`} aria-hidden />
          )}
        </span>
      </button>
      <p className="-mt-1 text-right text-label text-tinta-2 empty:hidden">{unmadeText(dueOfBill(card))}</p>
      <div className="flex flex-wrap items-center gap-2 empty:hidden">
        {playsAt && <StateTag state="awas">Punya bill Arena di {playsAt}</StateTag>}
        {!hanyaDibuat && belumDibuat > 0 && <StateTag state="awas">{belumDibuat} menu belum dibuat</StateTag>}
      </div>
      {isOpen && (
        <p className="text-label text-tinta-2">
          {[billNumberLabel(card), hp, kodePribadi && `Kode pribadi ${kodePribadi}`]
            .filter(Boolean)
            .join(' · ')}
        </p>
      )}
      {isOpen && <BillContents card={card} />}
      <footer className="mt-auto flex gap-2">
        <div className="-mr-1 -ml-3">
          <MoreMenu
            label={`Pilihan lain untuk ${name}`}
            groups={menuOf(card, { isOpen, mayCancel, maySettle }, (action) => onAct(card, action))}
          />
        </div>
        {bisaQrTambahPesanan(card) && (
          <IconButton
            label={`QR tambah pesanan untuk ${name}`}
            icon={<QrCode />}
            disabled={isBusy}
            // A phone has it in the menu.
            className="inset-ring inset-ring-garis-kuat max-tegak:hidden"
            onClick={() => onAct(card, 'qr')}
          />
        )}
        <Button
          size="sedang"
          className="flex-1 px-1!"
          disabled={isBusy}
          onClick={() => onAct(card, 'tambah')}
        >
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
    canCancelBill(card)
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
