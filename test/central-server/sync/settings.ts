import { textOf } from '@/lib/parse-object';
import type { Business, ServerDevice } from '#test/central-server/business';
import type { Call, Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';
import { isKnownSetting } from './known-columns';
import { outletIdOf } from './outlets';
import type { Row } from './records';

const PATH = '/api/v1/mobile/sync';

export const settingRoutes: Routes = {
  /** Each column with the value that it had before the tablet changed it: the dashboard's own change stays. */
  [`PUT ${PATH}/outlet`]: asTablet(({ body }, business, device) => {
    const { kolom, dasar = {} } = body as { kolom: Row; dasar?: Row };
    const unknown = Object.keys(kolom).filter((column) => !isKnownSetting(column));
    if (unknown.length > 0 && business.habits.refusesUnknownColumns) {
      return { status: 400, body: { error: `Kolom outlets tidak dikenal: ${unknown.join()}` } };
    }
    const { records } = business.sync;
    const outlet = records.find('outlets', outletIdOf(business, device))!.data;
    const isSame = (one: unknown, other: unknown) => textOf(one) === textOf(other);
    const bentrok = Object.keys(kolom).filter(
      (column) =>
        column in dasar && !isSame(outlet[column], dasar[column]) && !isSame(outlet[column], kolom[column]),
    );
    const accepted = Object.entries(kolom).filter(
      ([column]) => isKnownSetting(column) && !bentrok.includes(column),
    );
    records.change('outlets', outlet.id, Object.fromEntries(accepted));
    return { body: { data: { bentrok } } };
  }),

  [`PUT ${PATH}/setelan-tablet`]: asTablet(({ body }, business, device) => {
    business.sync.records.change('outlets', outletIdOf(business, device), body.kolom as Row);
    return { body: { data: null } };
  }),

  /** One tablet for each group of orders. What the call doesn't name stays. */
  [`PUT ${PATH}/pencetak-dapur`]: asTablet(({ body }, business, device) => {
    const { records } = business.sync;
    const outlet = records.find('outlets', outletIdOf(business, device))!.data;
    const holders = { kot_pencetak_pusat: body.pusat, kot_pencetak_tablet: body.tablet };
    const named = Object.entries(holders).map(([column, wish]) => {
      const holder = outlet[column] ?? null;
      if (wish === true) return [column, device.id];
      return [column, wish === false && holder === device.id ? null : holder];
    });
    const data = Object.fromEntries(named) as Row;
    records.change('outlets', outlet.id, data);
    return { body: { data } };
  }),

  [`POST ${PATH}/meja-tablet`]: asTablet(({ body }, business, device) => {
    const { records } = business.sync;
    const { ruang, meja } = body as { ruang: Row[]; meja: Row[] };
    const data = { diterima: [] as unknown[], sudah_ada: [] as unknown[], ditolak: [] as Row[] };
    const outletId = outletIdOf(business, device);
    const take = (table: string, row: Row) => {
      if (records.find(table, row.id)) data.sudah_ada.push(row.id);
      else {
        records.store(table, { ...row, is_active: 1 });
        data.diterima.push(row.id);
      }
    };
    for (const room of ruang) take('dining_rooms', { ...room, outlet_id: outletId });
    for (const table of meja) {
      const isTaken = records
        .rows('dining_tables')
        .some((other) => other.room_id === table.room_id && other.table_number === table.table_number);
      if (isTaken && !records.find('dining_tables', table.id)) {
        data.ditolak.push({ id: table.id, alasan: `Meja ${String(table.table_number)} sudah ada.` });
      } else take('dining_tables', { ...table, status: 'available' });
    }
    return { body: { data } };
  }),

  [`POST ${PATH}/uang-tertunda`]: asTablet((call, business, device) => {
    notePendingMoney(call, business, device);
    return { body: { data: null } };
  }),

  [`PUT ${PATH}/tarikan-ditolak`]: asTablet(({ body }, { sync }, device) => {
    sync.heldRows.set(device.id, body);
    return { body: { data: null } };
  }),
};

/** Every call of a sync tells how much money the tablet still holds back. */
export function notePendingMoney({ headers }: Call, { sync }: Business, device: ServerDevice): void {
  const count = headers['x-uang-tertunda'];
  if (count === undefined) return;
  const since = String(headers['x-uang-tertunda-sejak'] ?? '');
  sync.pendingMoney.set(device.id, { count: Number(count), since, at: sync.records.now() });
}
