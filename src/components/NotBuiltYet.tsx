import { useNavigate } from 'react-router';
import { useMenuModel } from '@/stores/menu-model';
import { Button } from './ui/Button';
import { EmptyState } from './ui/StateMessage';

/** What a route shows whose screen is still to come. */
export function NotBuiltYet({ name }: { name: string }) {
  const navigate = useNavigate();
  const { menu } = useMenuModel();
  const [label, way] = !menu
    ? ['Kembali ke layar masuk', '/login']
    : // The kitchen has no home screen, and its first screen may be this one.
      menu.stasiunDapur
      ? ['Lihat semua menu', '/semua-menu']
      : ['Kembali ke beranda', '/beranda'];
  return (
    <div className="flex h-full items-center justify-center p-4">
      <EmptyState
        isScreen
        title={name}
        message="Layar ini belum tersedia di versi ini."
        action={
          <Button kind="garis" onClick={() => void navigate(way)}>
            {label}
          </Button>
        }
      />
    </div>
  );
}
