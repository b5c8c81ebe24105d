/*
 * Lists the orders with a deposit under two tabs and opens the tapped one in a detail panel. The
 * lists and the current tab come from the parent through useDepositOrders, while the open order
 * and the one being cancelled are kept here by id. Both the details and the cancel dialog are
 * drawn from the order found in the current list.
 */
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Panel } from '@/components/ui/Panel';
import { TabBar } from '@/components/ui/TabBar';
import { showToast } from '@/components/ui/Toast';
import { wayOn } from '@/components/ui/WayOn';
import { useBusinessDate } from '@/components/use-business-date';
import { CancelReservationDialog } from './CancelReservationDialog';
import { DepositOrderDetails } from './DepositOrderDetails';
import { DepositOrderRow } from './DepositOrderRow';
import { useDepositOrderActions } from './use-deposit-order-actions';
import type { useDepositOrders } from './use-deposit-orders';

/**
 * Shown as text and also handed to wayOn, so both work from the same sentence.
 */
const HOW_TO_ADD = 'Pesanan baru dicatat dari keranjang kasir lewat tombol Pesanan DP.';

/** What was ordered with a deposit: still to be fetched, or over. */
export function DepositOrdersPanel({
  boleh: mayManage,
  orders,
  view,
  setView,
  listed,
}: { boleh: boolean } & ReturnType<typeof useDepositOrders>) {
  const today = useBusinessDate();
  const actions = useDepositOrderActions();
  const [openId, setOpenId] = useState<string | null>(null);
  // Somebody else may call it off meanwhile: the question isn't about the next one.
  const [cancelledId, setCancelledId] = useState<string | null>(null);
  // Looked up again on each render, so the details show the order as the list now has it and
  // disappear once it is no longer listed. The id itself stays until onClose, so the details come
  // back if the order does.
  const open = listed?.find(({ id }) => id === openId);
  return (
    <>
      <TabBar
        look="garis"
        label="Pesanan"
        value={view}
        onChange={setView}
        tabs={[
          { id: 'aktif', label: 'Aktif' },
          { id: 'riwayat', label: 'Riwayat' },
        ]}
      />
      <QueryView
        query={orders}
        shown={listed}
        empty={
          view === 'aktif' ? 'Tidak ada pesanan yang menunggu.' : 'Belum ada pesanan yang selesai atau batal.'
        }
      >
        {(shown) => (
          <Panel flush>
            {shown.map((order) => (
              <DepositOrderRow
                key={order.id}
                order={order}
                today={today}
                isOpen={order.id === openId}
                onOpen={() => setOpenId(order.id)}
              />
            ))}
          </Panel>
        )}
      </QueryView>
      <div className="flex items-center justify-between gap-3 text-label text-tinta-2">
        <p>{HOW_TO_ADD}</p>
        {wayOn(HOW_TO_ADD)}
      </div>
      {open && (
        <DepositOrderDetails
          order={open}
          today={today}
          mayCancel={mayManage}
          actions={actions}
          onCancel={() => setCancelledId(open.id)}
          onClose={() => setOpenId(null)}
        />
      )}
      {open && open.id === cancelledId && (
        <CancelReservationDialog
          pesanan={open}
          onCancel={() => setCancelledId(null)}
          onDone={() => {
            // Both ids are cleared: with only the question gone, the details of the cancelled
            // order would stay open for as long as it is listed.
            setCancelledId(null);
            setOpenId(null);
            showToast('Pesanan dibatalkan.');
          }}
        />
      )}
      {actions.question}
    </>
  );
}
