import { useNavigate } from 'react-router';
import { pathOf, titleOf, type ScreenId } from '@/lib/shell/screens';
import { Button } from './ui/Button';
import { EmptyState } from './ui/StateMessage';
import { useScreenFacts } from './use-screen-facts';

/** What a route shows whose screen is still to come. */
export function NotBuiltYet({ screen }: { screen: ScreenId }) {
  const navigate = useNavigate();
  const facts = useScreenFacts();
  if (!facts) return null;
  // The kitchen has no home screen, and its first screen may be this one.
  const [label, way] = facts.menu.stasiunDapur
    ? ['Lihat semua menu', pathOf('allMenus')]
    : ['Kembali ke beranda', pathOf('home')];
  return (
    <div className="flex h-full items-center justify-center p-4">
      <EmptyState
        isScreen
        title={titleOf(screen, facts)}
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
