import type { Business } from '#test/central-server/business';
import type { Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';
import type { Row } from './records';
import { derived } from './sums';

export const productionRoutes: Routes = {
  /** The same request again, after an answer that got lost, moves nothing a second time. */
  'POST /api/v1/mobile/sync/produksi/:batch/batal': asTablet(({ params, body }, { sync }) => {
    const { records } = sync;
    const batch = records.find('productions', params.batch)?.data;
    if (!batch) return { status: 404, body: { error: 'Batch produksi tidak ditemukan di pusat.' } };
    const moves = records.rows('stock_mutations').filter((move) => move.reference_id === batch.id);
    if (!batch.voided_at) {
      const short = moves.flatMap((move) => shortageAfter(move, sync));
      if (short.length > 0 && !body.paksa) {
        return { status: 409, body: { error: 'Hasil batch sudah terpakai.', data: { stok_minus: short } } };
      }
      const now = records.now();
      for (const move of moves) {
        records.store('stock_mutations', {
          ...move,
          id: records.newId(),
          type: 'production_void',
          quantity: -Number(move.quantity),
          notes: `Batal produksi: ${String(body.alasan)}`,
          created_at: now,
        });
      }
      records.change('productions', batch.id, {
        voided_at: now,
        voided_by: body.user_id,
        void_reason: body.alasan,
        updated_at: now,
      });
    }
    return {
      body: {
        data: {
          produksi: records.find('productions', batch.id)?.data,
          mutasi: records
            .rows('stock_mutations')
            .filter((move) => move.reference_id === batch.id && move.type === 'production_void'),
        },
      },
    };
  }),
};

function shortageAfter({ material_id, outlet_id, quantity }: Row, { records }: Business['sync']): Row[] {
  const stored = records
    .rows('outlet_stocks')
    .find((row) => row.material_id === material_id && row.outlet_id === outlet_id);
  const stock = derived(records, 'outlet_stocks', stored ?? { material_id, outlet_id });
  const stok = Number(stock.quantity);
  const sesudah = stok - Number(quantity);
  if (Number(quantity) <= 0 || sesudah >= 0) return [];
  const { name: nama, unit: satuan } = records.find('inventory_materials', material_id)?.data ?? {};
  return [{ nama, satuan, stok, sesudah }];
}
