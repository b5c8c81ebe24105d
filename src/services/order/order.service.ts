/**
 * All that may be done with an order. Screens load it on first use, so nothing that the cart is drawn
 * with belongs here.
 */
export { assertItemPricesAuthoritative } from './authoritative-prices';
export { cancelOrder, voidOrder } from './cancel-void';
export { PESAN_DP_BERUBAH, periksaKeuanganNota } from './checkout-checks';
export { PerluPembatalanBarang, barangTersimpanYangDikurangi } from './item-cancellation';
export {
  bagianSaldoNota,
  barangSudahDiretur,
  belumLunas,
  bonSudahDicicil,
  cicilanBon,
  findOpenOrderForTable,
  getOrderOrFail,
  kasirShift,
  metodeUangRetur,
  nilaiRefundPenuh,
  refundButuhShift,
  resolvePaymentShift,
  shiftNotaTerbuka,
  shiftWajib,
  uangDiserahkan,
  uangKembaliVoid,
} from './money-rules';
export { bacaIsiNota, listParkedOrders, resumeOrderToCart, saveOrderOpen } from './open-orders';
export { getDeviceCodeUntukOrder, nextDailySequence, nomorUlangNota } from './order-number';
export { pratinjauReturSebagian, refundOrderItems } from './refund-items';
export { refundOrder } from './refund-order';
export { pernyataanBuangPotonganBasi, pernyataanPotonganDilepas } from './released-discounts';
export { assertDeliveryPartnerRules, periksaLevelHargaNota, periksaPecahanKeranjang } from './sale-rules';
export { saveOrder } from './save-paid';
export { KeranjangNotaBasi } from './stale-cart';
export { bacaTarifBekuNota } from './tariff';
export { jagaDiskonWarisan, promoteOpenOrderToPaid, updateOpenOrder } from './update-and-pay';
