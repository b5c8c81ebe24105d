import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { wayOn } from '@/components/ui/WayOn';
import type { ArenaMap } from '@/lib/arena/records';
import { pathOf } from '@/lib/shell/screens';
import { useAuthStore } from '@/stores/auth.store';

/** What staff must know before they trust the board. */
export function BoardNotices({
  map,
  isStale,
  onAgain,
  problem,
  onProblemSeen,
  news,
  onNewsSeen,
}: {
  map: ArenaMap;
  isStale: boolean;
  onAgain: () => void;
  problem: string | null;
  onProblemSeen: () => void;
  news: string | null;
  onNewsSeen: () => void;
}) {
  const off =
    map.arena_aktif === false
      ? 'Arena belum aktif di outlet ini. Owner mengaktifkannya di Pengaturan Arena.'
      : map.sewa_aktif === false
        ? 'Sewa per waktu belum aktif di outlet ini. Owner mengaktifkannya di Pengaturan Arena, bagian Tarif per jam.'
        : null;
  return (
    <>
      {isStale && (
        <Notice tone="putus" action={<Small onClick={onAgain}>Coba lagi</Small>}>
          Gagal memperbarui dari pusat. Waktu dan tagihan di layar mungkin belum yang terbaru.
        </Notice>
      )}
      {off && (
        <Notice tone="awas" action={<ToSettings />}>
          {off}
        </Notice>
      )}
      {problem && (
        <Notice
          tone="bahaya"
          action={
            <>
              {wayOn(problem)}
              <Small onClick={onProblemSeen}>Tutup</Small>
            </>
          }
        >
          {problem}
        </Notice>
      )}
      {news && (
        <Notice tone="baik" action={<Small onClick={onNewsSeen}>Tutup</Small>}>
          {news}
        </Notice>
      )}
    </>
  );
}

function ToSettings() {
  const navigate = useNavigate();
  const isOwner = useAuthStore((state) => state.currentUser?.role === 'owner');
  return (
    isOwner && <Small onClick={() => void navigate(pathOf('arenaSettings'))}>Buka Pengaturan Arena</Small>
  );
}

function Small({ onClick, children }: { onClick: () => void; children: string }) {
  return (
    <Button size="sedang" className="text-tinta" onClick={onClick}>
      {children}
    </Button>
  );
}
