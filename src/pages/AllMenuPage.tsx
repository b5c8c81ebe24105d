import { LogOut } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { SCREEN_ICONS } from '@/components/screen-icons';
import { SyncButton } from '@/components/SyncButton';
import { LockButton } from '@/components/LockButton';
import { ThemeModePicker } from '@/components/ThemeModePicker';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { SearchField } from '@/components/ui/TextField';
import { useLowStockCount } from '@/components/use-low-stock-count';
import { useScreenFacts } from '@/components/use-screen-facts';
import { APP_VERSION } from '@/lib/web/app-version';
import { ROLE_LABELS, type Role } from '@/lib/people/hak-akses';
import {
  buildMenuCatalogue,
  filterMenuCatalogue,
  type MenuEntry,
  type MenuGroup,
} from '@/lib/shell/menu-catalogue';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/** Every screen that the person may open, and the way out. */
export function AllMenuPage() {
  const [search, setSearch] = useState('');
  const user = useAuthStore((state) => state.currentUser);
  const outlet = useAppStore((state) => state.outlet?.name);
  const facts = useScreenFacts();
  if (!user || !facts) return null;

  const groups = filterMenuCatalogue(buildMenuCatalogue(facts), search);
  return (
    <Screen
      wide
      subtitle={[user.name, ROLE_LABELS[user.role as Role] ?? 'Staf', outlet].filter(Boolean).join(' · ')}
      aside={<LockButton />}
    >
      <SearchField
        label="Cari menu"
        placeholder="Cari menu, misalnya shift atau printer"
        value={search}
        onChange={setSearch}
      />
      {groups.length === 0 && (
        <EmptyState
          message={`Tidak ada menu yang cocok dengan “${search}”. Coba kata lain, misalnya “stok” atau “laporan”.`}
        />
      )}
      {groups.map((group) => (
        <Group key={group.id} group={group} isSearching={search !== ''} />
      ))}
      <Foot />
    </Screen>
  );
}

function Group({ group, isSearching }: { group: MenuGroup; isSearching: boolean }) {
  const lowStock = useLowStockCount();
  return (
    <section aria-label={group.judul}>
      <div className="flex flex-wrap items-center justify-between gap-2 pt-1 pb-2">
        <h2 className="font-tebal">{group.judul}</h2>
        {group.id === 'perangkat' && !isSearching && <SyncButton withTime onlyLinked />}
      </div>
      <div className="grid grid-cols-2 gap-2 tegak:grid-cols-3 tegak:gap-3 lebar:grid-cols-5">
        {group.butir.map((entry) => (
          <Entry
            key={entry.id}
            entry={entry}
            tag={
              entry.id === 'stok' &&
              lowStock.label && (
                <StateTag state={lowStock.hasEmpty ? 'bahaya' : 'awas'} sign={false}>
                  {lowStock.label}
                </StateTag>
              )
            }
          />
        ))}
      </div>
    </section>
  );
}

function Entry({ entry, tag }: { entry: MenuEntry; tag: React.ReactNode }) {
  const navigate = useNavigate();
  const Icon = SCREEN_ICONS[entry.icon];
  return (
    <button
      type="button"
      onClick={() => void navigate(entry.jalur)}
      className="relative flex min-h-22 min-w-0 flex-col gap-2 rounded-kartu bg-kertas p-3 text-left shadow-kartu active:translate-y-0.5 active:shadow-none tegak:flex-row tegak:gap-3"
    >
      <Icon className="mt-0.5 size-6 shrink-0" aria-hidden />
      <span className="min-w-0">
        <span className="block leading-tight font-tebal">{entry.label}</span>
        <span className="mt-1 block text-kecil text-tinta-2">{entry.ket}</span>
      </span>
      {tag && <span className="absolute top-2 right-2">{tag}</span>}
    </button>
  );
}

function Foot() {
  const [asking, setAsking] = useState(false);
  const shiftOpen = useActiveShiftStore((state) => state.activeShift !== null);
  const logout = () => useAuthStore.getState().logout();
  return (
    <footer className="mt-2 flex flex-col gap-4 border-t border-garis pt-5 lebar:flex-row lebar:items-start lebar:justify-between">
      <ThemeModePicker />
      <div className="flex items-center justify-between gap-4 lebar:pt-6">
        <p className="text-kecil text-tinta-2 lebar:text-right">
          AES-256 · bcrypt · Audit Log
          <br />
          Versi {APP_VERSION.nama}
        </p>
        <Button
          icon={<LogOut className="size-5.5" aria-hidden />}
          onClick={() => (shiftOpen ? setAsking(true) : logout())}
        >
          Keluar
        </Button>
      </div>
      {asking && (
        <ConfirmDialog
          danger
          title="Shift masih terbuka"
          message="Kalau keluar sekarang, shift tetap terbuka dan bisa dilanjutkan saat masuk berikutnya. Lanjut keluar?"
          confirmLabel="Ya, keluar"
          onConfirm={logout}
          onCancel={() => setAsking(false)}
        />
      )}
    </footer>
  );
}
