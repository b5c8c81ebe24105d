import { logAction } from '@/db/audit';
import { writeChecked, type CheckedChange, type Obstacle } from '@/db/checked-change';
import type { BatchStatement, Query } from '@/db/database';
import { insertRow, updateQuietly, updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { findActiveCustomer } from '@/services/customers/customer.service';
import { withApprovals } from '@/services/order/price/discount-approvals';
import { prepareCostSnapshots } from '@/services/order/price/cost-snapshots';
import { newLinesStatements } from './new-lines';
import {
  guestsStatements,
  newOrderColumns,
  newOrderObstacles,
  priceLevelAuditStatement,
  readNewOrder,
  type NewOrderFacts,
  type NewOrderInput,
} from './new-order';
import { discountStatements } from './discount-statements';
import { readSale, type SaleFacts } from '@/services/order/ground/sale-facts';
import {
  assertDeliveryPartnerRules,
  periksaLevelHargaNota,
  periksaPecahanKeranjang,
} from '@/services/order/price/sale-rules';
import type { LockedTariff } from '@/services/order/price/tariff';

export interface OpenOrderRequest extends NewOrderInput {
  deliveryPartnerId: string | null;
  deliveryFee?: number;
  /** The game whose players have ordered it. */
  arena?: { sesiId: string; meja: string };
  /** The tariff of a pre-order with a deposit, which locks the bill's prices. */
  kunciPesanan?: Omit<LockedTariff, 'orderId'>;
  /** Where it follows from what the bill is made of. */
  orderId?: string;
  /** What whoever asks has ruled out before. */
  obstacles?: readonly Obstacle[];
}

export interface KeptOrder {
  orderId: string;
  localOrderNumber: string;
}

/** Stores the cart before it is paid, so that the kitchen can start. */
export async function saveOrderOpen(request: OpenOrderRequest): Promise<KeptOrder> {
  const { userId, tableId, items, orderId = newId() } = request;
  const kept = await writeChecked(
    (read) => readKeptOrder(read, request, orderId),
    (facts) => keepOrder(facts, request, orderId),
  );
  committed({ kind: 'saved', orderId, userId });
  void logAction({
    category: 'order',
    action: 'create_open',
    userId,
    targetType: 'order',
    targetId: orderId,
    detail: { orderNumber: kept.localOrderNumber, tableId, itemCount: items.length },
  });
  return kept;
}

async function readKeptOrder(
  read: Query,
  request: OpenOrderRequest,
  orderId: string,
): Promise<SaleFacts & NewOrderFacts> {
  const [facts, order] = await Promise.all([
    readSale(read, {
      ...request,
      people: [request.userId, request.priceLevelApprovedBy],
      partners: [request.deliveryPartnerId],
      customers: [request.customerId],
      members: [request.memberHarga?.id],
    }),
    readNewOrder(read, request, orderId),
  ]);
  return { ...facts, ...order };
}

function keepOrder(
  facts: SaleFacts & NewOrderFacts,
  request: OpenOrderRequest,
  orderId: string,
): CheckedChange<KeptOrder> {
  const { outletId, orderType, kunciPesanan, tableId, arena } = request;
  const { menu, localOrderNumber, deposit } = facts;
  if (request.items.length === 0) throw new Error('Cart kosong.');
  // What was ordered and priced before is handed over, however it is sold now.
  const ordered = kunciPesanan ? request.items.map(({ line_id }) => line_id) : [];
  periksaPecahanKeranjang(request.items, menu, new Set(ordered));
  const partnerId = orderType === 'delivery' ? request.deliveryPartnerId : null;
  assertDeliveryPartnerRules(facts, { ...request, partnerId, atPayment: false });
  const level = kunciPesanan
    ? null
    : periksaLevelHargaNota(facts, {
        ...request,
        approvedBy: request.priceLevelApprovedBy,
        member: request.memberHarga,
        partnerId,
      });
  if (kunciPesanan && !deposit.reservationId) throw new Error('Pesanan untuk nota ini tidak ditemukan.');
  const { items, orderDiscount } = withApprovals(facts, null, request);
  const now = nowIso();
  const costs = prepareCostSnapshots(menu);
  const lines = newLinesStatements({ orderId, items, costs, final: false, now });
  return {
    obstacles: [...newOrderObstacles(facts, orderId), ...(request.obstacles ?? [])],
    statements: [
      ...(level ? [priceLevelAuditStatement(level, request, orderId, localOrderNumber)] : []),
      insertRow('orders', {
        ...newOrderColumns(request, facts, { id: orderId, now }),
        status: 'open',
        delivery_partner_id: partnerId,
        delivery_fee: request.deliveryFee ?? 0,
        arena_sesi_id: arena?.sesiId ?? null,
        arena_meja: arena?.meja ?? null,
        customer_id: findActiveCustomer(facts.customers, request.customerId, outletId)?.id ?? null,
      }),
      ...guestsStatements(facts, request, orderId),
      ...(kunciPesanan ? priceLockStatements(orderId, deposit.reservationId, kunciPesanan) : []),
      ...lines.statements,
      ...discountStatements(orderId, orderDiscount, 'discount_order'),
      ...(tableId
        ? // The server reads a table's state from its bills.
          [updateQuietly('dining_tables', tableId, { status: 'occupied', current_order_id: orderId })]
        : []),
      ...lines.components,
    ],
    result: { orderId, localOrderNumber },
  };
}

function priceLockStatements(
  orderId: string,
  reservationId: string | null,
  tariff: Omit<LockedTariff, 'orderId'>,
): BatchStatement[] {
  return [
    updateRow('orders', orderId, {
      harga_terkunci: 1,
      tax_type_snapshot: tariff.tax_type,
      tax_rate_snapshot: tariff.tax_rate,
      service_charge_rate_snapshot: tariff.service_charge_rate,
      price_mode_snapshot: tariff.price_mode,
      rounding_mode_snapshot: tariff.rounding_mode,
      rounding_to_snapshot: tariff.rounding_to,
    }),
    {
      statement: `UPDATE dining_reservations SET status = 'seated', order_id = ?, updated_at = ?, is_dirty = 1
        WHERE id = ? AND jenis = 'pesanan' AND status IN ('confirmed', 'seated')`,
      values: [orderId, serverNowIso(), reservationId],
    },
  ];
}
