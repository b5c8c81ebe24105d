import { ChevronRight } from 'lucide-react';
import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { arenaUnitNoun } from '@/lib/arena/unit-kinds';
import { nounInSentence } from '@/lib/arena/unit-names';
import { pathOf } from '@/lib/shell/screens';
import { dashboardOpenerRoute } from '@/services/device/dashboard-address';
import { useAppStore } from '@/stores/app.store';
import { ARENA_KIND_KEY } from '@/stores/arena-settings';

const ARENA_DASHBOARD_PATH = '/app/arena';
const ARENA_DASHBOARD_LINKS = [
  {
    path: '/app/arena/qr',
    title: 'QR Main',
    text: 'Cetak kartu QR meja dan aturan bayar dari HP pelanggan',
  },
  {
    path: '/app/arena/member',
    title: 'Saldo Member',
    text: 'Batas saldo, bonus isi saldo dan koreksi saldo',
  },
  { path: '/app/arena/turnamen', title: 'Turnamen', text: 'Buat turnamen, HTM, bagan dan Live TV' },
  {
    path: '/app/arena/skor',
    title: 'Skor Meja',
    text: 'Skor Bola 6-15 pemain di tiap meja, bagikan ke WhatsApp',
  },
  { path: '/app/arena/undian', title: 'Undian', text: 'Kupon dan hadiah undian' },
];

/** Rates, packages and units are the same on every tablet, so they are kept on the business's dashboard. */
export function ArenaSettingsPage() {
  const navigate = useNavigate();
  const noun = arenaUnitNoun(useAppStore((state) => state.settings[ARENA_KIND_KEY]));
  const units = nounInSentence(noun);
  const open = (path: string) => void navigate(dashboardOpenerRoute(path));
  return (
    <Screen back={pathOf('arena')} subtitle="Diatur di dashboard, khusus owner">
      <Panel title={`Tarif, paket dan ${units}`} className="flex flex-col gap-4">
        <p>
          Tarif sewa, paket, daftar {units} dan sakelar Arena diatur di dashboard, supaya sama di semua
          tablet. Dashboard terbuka di dalam aplikasi ini tanpa login lagi.
        </p>
        <Button kind="aksi" className="tegak:self-start" onClick={() => open(ARENA_DASHBOARD_PATH)}>
          Buka Pengaturan Arena
        </Button>
        <p className="text-label text-tinta-2">
          Butuh internet. Layar {noun} dan kasir tetap jalan seperti biasa saat internet mati, dan tablet
          menerima perubahan begitu tersambung lagi.
        </p>
      </Panel>
      <Panel flush title="Lainnya di dashboard">
        <p className="px-4 pb-2 text-label text-tinta-2">Terbuka di dalam aplikasi tanpa login lagi</p>
        {ARENA_DASHBOARD_LINKS.map(({ path, title, text }) => (
          <ListRow
            key={path}
            title={title}
            detail={<span className="whitespace-normal">{text}</span>}
            amount={<ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />}
            onClick={() => open(path)}
          />
        ))}
      </Panel>
    </Screen>
  );
}
