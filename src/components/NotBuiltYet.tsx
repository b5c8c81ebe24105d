import { useNavigate } from 'react-router';
import { Button } from './ui/Button';
import { EmptyState } from './ui/StateMessage';

/** What a route shows whose screen is still to come. */
export function NotBuiltYet({ name }: { name: string }) {
  const navigate = useNavigate();
  return (
    <main className="flex h-full items-center justify-center p-4">
      <EmptyState
        title={name}
        message="Layar ini belum tersedia di versi ini."
        action={
          <Button kind="garis" onClick={() => void navigate('/beranda')}>
            Kembali ke beranda
          </Button>
        }
      />
    </main>
  );
}
