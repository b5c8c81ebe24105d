import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import { BottomSheet } from './ui/BottomSheet';
import { Button } from './ui/Button';

/** The code for the cashier to read out. */
export function PersonalCodeSheet({
  buyer: { nama, hp, kode },
  onClose,
}: {
  buyer: Pick<PelangganPusat, 'nama' | 'hp' | 'kode'>;
  onClose: () => void;
}) {
  return (
    <BottomSheet
      title="Kode pribadi pembeli"
      subtitle={nama || 'Pembeli'}
      onClose={onClose}
      footer={
        <Button kind="aksi" className="w-full" onClick={onClose}>
          Sudah disebutkan
        </Button>
      }
    >
      <div className="flex flex-col items-center gap-3 text-center text-balance">
        <p className="text-tinta-2">Sebutkan kode ini ke pembeli</p>
        <p className="rounded-kartu bg-pilih-muda py-4 pr-6 pl-[calc(24px+0.2em)] text-uang-besar font-tebal tracking-[0.2em]">
          {kode}
        </p>
        {hp && <p className="font-tegas">{hp}</p>}
        <p className="text-label text-tinta-2">
          Dengan nomor HP dan kode ini, pembeli bisa melihat tagihannya dari HP lewat QR di meja. Kode ini
          juga tercetak di struk dan tampil di kartu bill Open Bill bila pembeli lupa.
        </p>
      </div>
    </BottomSheet>
  );
}
