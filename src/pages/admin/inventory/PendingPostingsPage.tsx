import { useQuery } from '@tanstack/react-query';
import { RefreshCw } from 'lucide-react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { showToast } from '@/components/ui/Toast';
import { useAct } from '@/components/use-act';
import { pathOf } from '@/lib/shell/screens';
import { formatDateTime } from '@/lib/time';
import {
  outstandingPostingsQuery,
  postingKindLabel,
  retryPendingPostings,
  type OutstandingPosting,
} from '@/services/stock/postings';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

const RESULT_SHOWN_MS = 4000;

/** Sales whose goods are still counted as being there. */
export function PendingPostingsPage() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const postings = useQuery(outstandingPostingsQuery(outletId));
  const { act, busy } = useAct({ fallback: 'Gagal mencoba ulang.' });
  const retry = async () => {
    const { ok, gagal } = await retryPendingPostings(userId, outletId);
    const text = gagal
      ? `${ok} berhasil, ${gagal} masih gagal. Periksa pesan kesalahannya.`
      : `${ok} pemotongan stok berhasil diselesaikan.`;
    showToast(text, { failed: gagal > 0, ms: RESULT_SHOWN_MS });
  };
  return (
    <Screen
      wide
      subtitle="Pemotongan stok yang belum selesai diproses"
      back={pathOf('stock')}
      footer={
        postings.data &&
        postings.data.length > 0 && (
          <Button
            kind="aksi"
            className="max-tegak:w-full"
            busy={busy && 'Memproses…'}
            icon={<RefreshCw className="size-5" aria-hidden />}
            onClick={() => act(retry)}
          >
            Coba proses ulang semua
          </Button>
        )
      }
    >
      <QueryView
        query={postings}
        empty={
          <EmptyState
            title="Tidak ada pekerjaan tertunda"
            message="Semua penjualan sudah memotong stok sebagaimana mestinya. Stok di layar sama dengan stok yang seharusnya."
          />
        }
      >
        {(rows) => (
          <>
            <Notice tone="awas">
              <p className="font-tebal">
                {rows.length} pemotongan stok belum selesai{failedText(rows)}
              </p>
              <p className="font-biasa">
                Penjualannya sendiri sudah tercatat benar dan uangnya aman. Yang tertunda hanya pengurangan
                stok bahan, jadi angka stok saat ini lebih besar daripada yang sebenarnya.
              </p>
            </Notice>
            {rows.map((posting) => (
              <PostingCard key={posting.id} posting={posting} />
            ))}
          </>
        )}
      </QueryView>
    </Screen>
  );
}

function failedText(postings: readonly OutstandingPosting[]): string {
  const failed = postings.filter(({ status }) => status === 'failed').length;
  return failed > 0 ? ` (${failed} gagal)` : '';
}

function PostingCard({ posting }: { posting: OutstandingPosting }) {
  const { order_id, local_order_number, kind, created_at, status, last_error, attempts } = posting;
  const isFailed = status === 'failed';
  return (
    <Panel>
      <div className="flex items-start justify-between gap-3">
        <div className="min-w-0">
          <p className="font-tebal">{local_order_number ?? order_id.slice(0, 8)}</p>
          <p className="text-label text-tinta-2">
            {postingKindLabel(kind)} · <span className="whitespace-nowrap">{formatDateTime(created_at)}</span>
          </p>
        </div>
        <StateTag state={isFailed ? 'bahaya' : 'awas'}>{isFailed ? 'Gagal' : 'Menunggu'}</StateTag>
      </div>
      {last_error && (
        <p className="mt-3 rounded-tombol bg-baki px-3 py-2 text-label wrap-anywhere">{last_error}</p>
      )}
      {attempts > 0 && <p className="mt-2 text-label text-tinta-2">Sudah dicoba {attempts}×</p>}
    </Panel>
  );
}
