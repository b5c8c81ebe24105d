import { useAppStore } from '@/stores/app.store';
import { useMutation } from '@tanstack/react-query';
import { Panel } from '@/components/ui/Panel';
import { showToast } from '@/components/ui/Toast';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { messageOf } from '@/lib/message-of';
import {
  PESAN_SAKELAR_DARI_DASHBOARD,
  setOutletSwitch,
  type OutletSwitch,
} from '@/services/settings/outlet-settings.service';
import { useAuthStore } from '@/stores/auth.store';

interface Policy {
  column: OutletSwitch;
  /** On as long as nobody has switched it off. */
  onByDefault?: boolean;
  label: string;
  description: string;
}

const SECTIONS: { title: string; policies: Policy[] }[] = [
  {
    title: 'Reservasi',
    policies: [
      {
        column: 'kasir_kelola_reservasi',
        label: 'Kasir boleh mengelola reservasi',
        description:
          'Kasir boleh menambah, mengubah dan membatalkan reservasi untuk tanggal mana pun. Bila tidak aktif, kasir hanya melihat reservasi hari ini lalu mendudukkan tamu atau menandainya tidak datang.',
      },
    ],
  },
  {
    title: 'Pembatalan',
    policies: [
      {
        column: 'batal_wajib_atasan',
        label: 'Pembatalan wajib disetujui owner atau manajer',
        description:
          'Kasir perlu PIN owner atau manajer untuk membatalkan pesanan yang belum dibayar atau barang yang sudah tersimpan di pesanan. Bila tidak aktif, kasir yang punya hak batal bisa membatalkan sendiri dengan alasan.',
      },
    ],
  },
  {
    title: 'Tutup shift',
    policies: [
      {
        column: 'waris_wajib_atasan',
        label: 'Mewariskan pesanan wajib disetujui owner atau manajer',
        description:
          'Bila aktif, pesanan yang belum dibayar saat tutup shift hanya bisa diwariskan ke shift berikutnya dengan PIN owner atau manajer. Bila tidak aktif, kasir boleh mewariskannya dengan menulis alasan. Dalam kedua keadaan daftarnya tercetak di rekap shift dan kasir berikutnya wajib menerimanya.',
      },
      {
        column: 'hitung_buta',
        onByDefault: true,
        label: 'Kasir menghitung laci tanpa melihat angka kas',
        description:
          'Bila aktif, selama laci terbuka kasir tidak melihat penjualan tunai dan kas seharusnya. Laporan dan Riwayat ikut menutup angka laci yang belum ditutup. Hitung ulang perlu PIN owner atau manajer. Bila tidak aktif, kasir melihat semua angka itu dan boleh menghitung ulang sendiri. Setiap hitungan tetap tercatat.',
      },
      {
        column: 'riwayat_per_shift',
        label: 'Kasir hanya melihat transaksi dari shift-nya sendiri',
        description:
          'Bila aktif, Riwayat dan Laporan kasir hanya memuat transaksi dari shift yang ia pegang. Pesanan yang belum dibayar tetap terlihat semua kasir. Owner dan manajer selalu melihat semua transaksi.',
      },
      {
        column: 'laci_buka_otomatis',
        onByDefault: true,
        label: 'Buka laci otomatis saat terima uang tunai',
        description:
          'Berlaku di perangkat yang printer struknya tersambung ke laci uang. Laci terbuka saat Bayar tunai, DP tunai, kas masuk atau keluar, refund tunai dan saat menghitung kas tutup shift. Bila tidak aktif, laci hanya terbuka lewat tombol Buka laci.',
      },
      {
        column: 'laci_manual_wajib_pin',
        onByDefault: true,
        label: 'Buka laci manual wajib PIN atasan',
        description:
          'Bila aktif, kasir perlu PIN owner atau manajer untuk membuka laci lewat tombol Buka laci. Bila tidak aktif, semua kasir boleh membukanya. Setiap pembukaan laci tetap tercatat di log.',
      },
    ],
  },
];

/** What staff may do without a superior. Each switch holds at once, without the save button. */
export function OutletPolicies({ editable, linked }: { editable: boolean; linked: boolean }) {
  const outlet = useAppStore((state) => state.outlet);
  const { mutate, isPending } = useMutation({
    mutationFn: async ({ column, on }: { column: OutletSwitch; on: boolean }) => {
      const user = useAuthStore.getState().currentUser;
      if (outlet && user) await setOutletSwitch(outlet.id, column, on, user.id);
    },
    onError: (error) => showToast(messageOf(error) || 'Gagal menyimpan.', { failed: true }),
  });
  if (!outlet) return null;
  return SECTIONS.map(({ title, policies }) => (
    <Panel key={title} title={title}>
      {policies.map((policy) => (
        <div key={policy.column} className="py-1 not-first:border-t not-first:border-garis">
          <ToggleSwitch
            label={policy.label}
            description={
              linked ? `${policy.description} ${PESAN_SAKELAR_DARI_DASHBOARD}` : policy.description
            }
            checked={policy.onByDefault ? outlet[policy.column] !== 0 : outlet[policy.column] === 1}
            disabled={!editable || isPending}
            onChange={(on) => mutate({ column: policy.column, on })}
          />
        </div>
      ))}
    </Panel>
  ));
}
