/*
 * Shows either the table reservations of one day or the orders with a deposit, and lets the
 * cashier switch between the two. The tab and the chosen day are local state: the day goes down to
 * ReservationDay, and the result of useDepositOrders is spread into DepositOrdersPanel. The
 * permission from useMayManageReservations decides whether another day can be looked at and
 * whether a reservation can be added. One actions object serves the footer's button and the day's
 * list, and its dialog is rendered once, below both tabs.
 */
import { useState } from 'react';
import { useNavigate, useSearchParams } from 'react-router';
import { AddButton } from '@/components/ui/AddButton';
import { Button } from '@/components/ui/Button';
import { CalendarButton } from '@/components/ui/CalendarButton';
import { DateField } from '@/components/ui/DateField';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { EmptyState } from '@/components/ui/StateMessage';
import { useBusinessDate } from '@/components/use-business-date';
import { useViewport } from '@/components/use-viewport';
import { formatDay } from '@/lib/time';
import { pathOf } from '@/lib/shell/screens';
import { useMenuModel } from '@/stores/menu-model';
import { DepositHoldList } from '@/pages/kasir/floor/DepositHoldList';
import { DepositOrdersPanel } from './DepositOrdersPanel';
import { ReservationDay } from './ReservationDay';
import { useDayReservations } from './use-day-reservations';
import { useDepositOrders } from './use-deposit-orders';
import { useMayManageReservations } from './use-may-manage-reservations';
import { useReservationActions } from './use-reservation-actions';

type Tab = 'meja' | 'pesanan';

/**
 * Height up to which the head has no room for the choices: at exactly 640 they still stand in the
 * body, from 641 in the head, and on a phone in the body at any height.
 */
const LOW = 640;

/** Who comes today and to which table, and what was ordered for later. */
export function CashierReservationsPage() {
  const today = useBusinessDate();
  const mayManage = useMayManageReservations();
  const { menu } = useMenuModel();
  const navigate = useNavigate();
  const actions = useReservationActions();
  const [search] = useSearchParams();
  // The address counts for the first render only: `?tab=pesanan` opens the orders, any other value
  // or none opens the tables. Switching later changes this state and leaves the address alone.
  const [tab, setTab] = useState<Tab>(search.get('tab') === 'pesanan' ? 'pesanan' : 'meja');
  // Null means today. Today's date isn't stored, so the page follows when useBusinessDate returns
  // a new day.
  const [chosen, setChosen] = useState<string | null>(null);
  // Without the right to manage, a chosen day is ignored and today is shown, even if the right is
  // lost after choosing.
  const date = (mayManage && chosen) || today;
  const { isPhone, height } = useViewport();
  // In low windows the actions stand in the title's row.
  const isInHead = !isPhone && height > LOW;
  const isTables = tab === 'meja';
  const reservations = useDayReservations(date).data;
  // Called here and not in the panel, because the page itself needs the listed orders to know
  // whether the list is empty.
  const depositOrders = useDepositOrders();
  // A list that hasn't arrived is undefined, and `undefined === 0` is false, so the hint beside
  // the list goes only once the list is known to be empty.
  const isEmpty = (isTables ? reservations : depositOrders.listed)?.length === 0;
  const dayTitle = date === today ? 'Reservasi Hari Ini' : 'Reservasi';
  const kinds = (
    <SegmentedChoice
      label="Jenis pesanan"
      value={tab}
      onChange={setTab}
      options={[
        { id: 'meja', label: 'Reservasi Meja' },
        { id: 'pesanan', label: 'Pesanan DP' },
      ]}
    />
  );
  // An empty day becomes null and so leads back to today.
  const choose = (day: string) => setChosen(day || null);
  const mayChoose = isTables && mayManage;
  // False on today itself, where the button would lead nowhere.
  const backToToday = date !== today && (
    <Button size="sedang" onClick={() => setChosen(null)}>
      Hari ini
    </Button>
  );
  // On a phone this is false, and the aside offers a CalendarButton with the same value and
  // handler instead.
  const day = mayChoose && !isPhone && (
    <div className="flex items-end gap-2">
      <DateField label="Tanggal reservasi" hideLabel className="w-[9.5em]" value={date} onChange={choose} />
      {backToToday}
    </div>
  );
  // ReservationDay is keyed by the date, so another day mounts it afresh and no state of the day
  // before carries over. The subtitle spells out the date just where the date field is absent: on
  // a phone or without the right to manage.
  return (
    <Screen
      wide
      // Its room stays: the date above would move away from whoever looks through the days.
      beside={
        isEmpty ? null : (
          <EmptyState
            message={`Ketuk satu ${isTables ? 'reservasi' : 'pesanan'} untuk melihat rinciannya.`}
          />
        )
      }
      aside={
        isInHead ? (
          <>
            {day}
            {kinds}
          </>
        ) : (
          isPhone &&
          mayChoose && (
            <>
              {backToToday}
              <CalendarButton
                className="rounded-tombol bg-kertas inset-ring inset-ring-garis-kuat inset-shadow-tuts"
                value={date}
                onChange={choose}
              />
            </>
          )
        )
      }
      title={isTables ? dayTitle : 'Pesanan ber-DP'}
      subtitle={isTables ? (isPhone || !mayManage) && formatDay(date) : 'Dipesan sekarang, diambil nanti'}
      back={pathOf('floorPlan')}
      news={isTables && <DepositHoldList />}
      footer={
        isTables && (
          <>
            {menu?.reservasiAdmin && (
              <Button
                kind="polos"
                className="mr-auto max-tegak:px-0!"
                onClick={() => void navigate(pathOf('allReservations'))}
              >
                Semua reservasi
              </Button>
            )}
            {mayManage && <AddButton label="Reservasi Baru" isQuiet onClick={actions.create} />}
          </>
        )
      }
    >
      {!isInHead && (
        <div className="flex flex-col gap-3 tegak:flex-row tegak:items-center tegak:*:flex-1">
          {kinds}
          {day}
        </div>
      )}
      {!mayManage && (
        <p className="text-label text-tinta-2">
          {isTables
            ? 'Menambah, mengubah dan membatalkan reservasi dilayani owner atau manajer.'
            : 'Mencatat dan membatalkan pesanan dilayani owner atau manajer.'}
        </p>
      )}
      {isTables ? (
        <ReservationDay
          key={date}
          date={date}
          isToday={date === today}
          mayManage={mayManage}
          actions={actions}
        />
      ) : (
        <DepositOrdersPanel boleh={mayManage} {...depositOrders} />
      )}
      {actions.dialog}
    </Screen>
  );
}
