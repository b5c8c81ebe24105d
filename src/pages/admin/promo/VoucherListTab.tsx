import { useQuery } from '@tanstack/react-query';
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { LoadingRows } from '@/components/ui/LoadingShape';
import { LongList } from '@/components/ui/LongList';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import { formatDay } from '@/lib/time';
import { allPromotionsQuery, allVouchersQuery } from '@/services/customers/promo.queries';
import { setVoucherActive } from '@/services/customers/promo.service';
import { VoucherGenerator } from './VoucherGenerator';

export function VoucherListTab() {
  const { data: vouchers } = useQuery(allVouchersQuery);
  const { data: promotions = [] } = useQuery(allPromotionsQuery);
  const [isGenerating, setGenerating] = useState(false);
  const { act, busy } = useAct();
  const sources = promotions.filter(({ type }) => type === 'voucher');
  const day = (text: string | null) => (text ? formatDay(text.slice(0, 10)) : '—');
  return (
    <>
      {sources.length === 0 && (
        <Notice>
          Buat dulu promo dengan tipe <b>voucher</b> di tab Promo sebelum generate kode.
        </Notice>
      )}
      <Panel
        title="Daftar Voucher"
        flush
        aside={
          <Button
            size="sedang"
            kind="aksi"
            icon={<Plus className="size-5" />}
            disabled={sources.length === 0}
            onClick={() => setGenerating(true)}
          >
            Generate Voucher
          </Button>
        }
      >
        {!vouchers && <LoadingRows rows={4} />}
        <LongList
          label="Daftar Voucher"
          rows={vouchers ?? []}
          rowKey={({ id }) => id}
          row={(voucher) => (
            <div className="flex items-center pr-4">
              <div className="min-w-0 flex-1">
                <ListRow
                  title={voucher.code}
                  detail={`${promotions.find(({ id }) => id === voucher.promotion_id)?.name ?? '—'} · ${day(voucher.valid_from)} → ${day(voucher.valid_to)}`}
                  amount={`${voucher.used_count ?? 0}/${voucher.max_uses ?? 0}`}
                />
              </div>
              <ToggleSwitch
                hideLabel
                label={`${voucher.code} aktif`}
                checked={voucher.is_active === 1}
                disabled={busy}
                onChange={(on) => act(() => setVoucherActive(voucher.id, on))}
              />
            </div>
          )}
        />
      </Panel>
      {isGenerating && <VoucherGenerator promotions={sources} onClose={() => setGenerating(false)} />}
    </>
  );
}
