import { StateTag } from '@/components/ui/StateTag';
import type { BatchStatus } from '@/services/stock/production-history';

/** Tells what is unusual about a batch. Without a server nothing waits for it. */
export function BatchStatusChip({ status, connected }: { status?: BatchStatus; connected: boolean }) {
  if (status === 'batal') return <StateTag state="batal">Dibatalkan</StateTag>;
  if (!connected) return null;
  if (status === 'tertahan') {
    return (
      <StateTag state="awas">
        Tertahan<span className="max-tegak:hidden">, belum sampai ke pusat</span>
      </StateTag>
    );
  }
  if (status === 'antre') return <StateTag state="kosong">Belum terkirim</StateTag>;
  return null;
}
