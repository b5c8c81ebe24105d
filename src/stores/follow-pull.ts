import { announceIncomingOrders } from './order-alerts';
import { printOutsideOrders, useKitchenPrintStore } from './kitchen-print.store';

/**
 * After each pull of the sync, also one that failed: settles which tablet prints for the kitchen, prints what
 * came from outside and announces it. Nobody need wait; it never fails.
 */
export async function followPull(outletId: string, pullStart: Date): Promise<void> {
  try {
    const [role, orders] = await Promise.all([
      import('@/services/kitchen/printer-role'),
      import('@/services/kitchen/outside-orders'),
    ]);
    const hasLostRole = await role.reconcileKitchenPrinterHolder(pullStart.getTime()).catch(() => false);
    if (hasLostRole) {
      const { kabarUmum } = useKitchenPrintStore.getState();
      kabarUmum('pencetak-dapur', 'Tablet pencetak dapur diganti', role.PESAN_PENCETAK_DAPUR_DIGANTI);
    }
    const due = await orders.findOutsideOrdersToPrint(outletId, pullStart.toISOString()).catch(() => []);
    void printOutsideOrders(due).catch(() => undefined);
    await announceIncomingOrders(outletId);
  } catch (error) {
    console.warn('[dapur] pesanan dari luar belum diperiksa', error);
  }
}
