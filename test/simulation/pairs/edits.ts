import type { App } from '#test/simulation/program';
import type { Matter, Person } from './matters';

type Act = (person: Person) => Promise<unknown>;

/** Two people each change something else of one person or booking: both changes stay. */
export const EDITS: Readonly<Record<string, Matter>> = {
  'a customer gets a phone number, and an address': {
    ...ofCustomer(changeCustomer({ phone: '0812000999' }), changeCustomer({ address: 'Jalan Mawar 2' })),
    look: 'SELECT phone, address FROM customers WHERE id = ?',
    right: ['0812000999', 'Jalan Mawar 2'],
  },
  'a customer gets another name, and is switched off': {
    ...ofCustomer(changeCustomer({ name: 'Bu Tini' }), changeCustomer({ aktif: false })),
    look: 'SELECT name, is_active FROM customers WHERE id = ?',
    right: ['Bu Tini', 0],
  },
  'a member gets another name, and a birthday': {
    ...ofMember(changeMember({ name: 'Bu Tini' }), changeMember({ birthDate: '1990-05-17' })),
    look: 'SELECT name, birth_date FROM loyalty_members WHERE id = ?',
    right: ['Bu Tini', '1990-05-17'],
  },
  'a member gets another phone number, and another name': {
    ...ofMember(changeMember({ phone: '081200099988' }), changeMember({ name: 'Bu Tini' })),
    look: 'SELECT phone, name FROM loyalty_members WHERE id = ?',
    right: ['081200099988', 'Bu Tini'],
  },
  'guests are seated, and their notes change': {
    ...ofGuests(setStatus('seated'), changeBooking({ notes: 'Kursi bayi' })),
    look: 'SELECT status, notes FROM dining_reservations WHERE id = ?',
    right: ['seated', 'Kursi bayi'],
  },
  'guests call off, and their phone number changes': {
    ...ofGuests(setStatus('cancelled'), changeBooking({ customerPhone: '0812000999' })),
    look: 'SELECT status, customer_phone FROM dining_reservations WHERE id = ?',
    right: ['cancelled', '0812000999'],
  },
  'guests come later, and are more': {
    ...ofGuests(changeBooking({ arrivalTime: '19:30' }), changeBooking({ partySize: 7 })),
    look: 'SELECT arrival_time, party_size FROM dining_reservations WHERE id = ?',
    right: ['19:30', 7],
  },
  'guests pay a deposit, and their notes change': {
    ...ofGuests(
      changeBooking({ depositAmount: 40_000, depositMethod: 'cash' }),
      changeBooking({ notes: 'Kursi bayi' }),
    ),
    look: 'SELECT deposit_amount, deposit_method, notes FROM dining_reservations WHERE id = ?',
    right: [40_000, 'cash', 'Kursi bayi'],
  },
  'the same deposit is received on both': {
    ...ofGuests(
      changeBooking({ depositAmount: 40_000, depositMethod: 'cash' }),
      changeBooking({ depositAmount: 40_000, depositMethod: 'cash' }),
    ),
    look: `SELECT (SELECT SUM(amount) FROM cash_mutations WHERE type = 'cash_in') = deposit_amount
      FROM dining_reservations WHERE id = ?`,
    right: [1],
    isTold: true,
  },
  'a customer gets one name, and another': {
    ...ofCustomer(changeCustomer({ name: 'Bu Tini' }), changeCustomer({ name: 'Bu Wati' })),
    look: 'SELECT name FROM customers WHERE id = ?',
    right: 'the same on both',
  },
  'a member gets one name, and another': {
    ...ofMember(changeMember({ name: 'Bu Tini' }), changeMember({ name: 'Bu Wati' })),
    look: 'SELECT name FROM loyalty_members WHERE id = ?',
    right: 'the same on both',
  },
  'guests are seated, and called off': {
    ...ofGuests(setStatus('seated'), setStatus('cancelled')),
    look: 'SELECT status FROM dining_reservations WHERE id = ?',
    right: 'the same on both',
  },
};

function ofCustomer(...acts: [Act, Act]): Pick<Matter, 'begin' | 'acts'> {
  const begin: Matter['begin'] = ({ app, counter: { outlet, owner: userId } }) =>
    app.saveCustomer({ id: null, outletId: outlet.id, name: 'Bu Sri', userId });
  return { begin, acts };
}

function changeCustomer(changes: Partial<Parameters<App['saveCustomer']>[0]>): Act {
  return ({ app, counter: { outlet, owner: userId }, about: id }) =>
    app.saveCustomer({ id, outletId: outlet.id, userId, ...changes });
}

function ofMember(...acts: [Act, Act]): Pick<Matter, 'begin' | 'acts'> {
  const member = { name: 'Bu Sri', phone: '081200011122' };
  const begin: Matter['begin'] = async ({ app, counter: { outlet, owner } }) =>
    (await app.createLoyaltyMember(outlet.id, member, owner)).id;
  return { begin, acts };
}

function changeMember(changes: Parameters<App['updateLoyaltyMember']>[1]): Act {
  return ({ app, counter, about }) => app.updateLoyaltyMember(about, changes, counter.owner);
}

function ofGuests(...acts: [Act, Act]): Pick<Matter, 'begin' | 'acts'> {
  const booking = { depositAmount: 0, depositMethod: null };
  return { begin: ({ app, counter }) => app.reserveTable(counter, booking), acts };
}

function changeBooking(changes: Parameters<App['updateTableReservation']>[1]): Act {
  return ({ app, counter, about }) => app.updateTableReservation(about, changes, counter.owner);
}

function setStatus(status: 'seated' | 'cancelled'): Act {
  return ({ app, counter, about }) => app.setReservationStatus(about, status, counter.owner);
}
