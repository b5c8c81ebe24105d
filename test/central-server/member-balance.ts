import type { Routes } from './server';
import { asTablet } from './tablets';

/** A member who has paid in beforehand. */
export interface ServerMember {
  id: string;
  nama: string;
  nomor: string;
  hp: string;
  saldo: number;
  pin: string;
}

/** What was taken from a balance for a bill, until it is given back. */
export interface BalanceCharge {
  orderId: string;
  memberId: string;
  amount: number;
}

const PATH = '/api/v1/mobile/sync/arena/member';

export const memberBalanceRoutes: Routes = {
  [`GET ${PATH}/cari`]: asTablet(({ query }, { members }) => {
    const wanted = query.get('kunci');
    const found = members.find(({ hp, nomor }) => hp === wanted || nomor === wanted);
    if (!found) return { body: { data: null } };
    const { id, nama, nomor, saldo, pin } = found;
    return { body: { data: { id, nama, nomor, saldo, punya_pin: pin !== '' } } };
  }),

  /** Charges as often as it is asked: that nobody pays twice is up to the tablets. */
  [`POST ${PATH}/potong`]: asTablet(({ body }, { members, balanceCharges, sync }) => {
    const member = members.find(({ id }) => id === body.member_id);
    const amount = Number(body.jumlah);
    if (!member || !sync.records.find('orders', body.order_id)) {
      return { status: 404, body: { error: 'Nota atau member tidak ditemukan.' } };
    }
    // The number's last digits are the personal code.
    if (body.pin !== (member.pin || member.hp.slice(-4))) {
      return { status: 422, body: { message: 'PIN salah.' } };
    }
    if (member.saldo < amount) return { status: 422, body: { message: 'Saldo tidak cukup.' } };
    member.saldo -= amount;
    balanceCharges.push({ orderId: String(body.order_id), memberId: member.id, amount });
    return { body: { data: null } };
  }),

  [`POST ${PATH}/batal-potong`]: asTablet(({ body }, business) => {
    const isOfBill = ({ orderId }: BalanceCharge) => orderId === body.order_id;
    const charges = business.balanceCharges.filter(isOfBill);
    if (charges.length === 0) {
      return {
        status: business.habits.nothingToGiveBack,
        body: { error: 'Tidak ada potongan untuk nota ini.' },
      };
    }
    for (const { memberId, amount } of charges) {
      business.members.find(({ id }) => id === memberId)!.saldo += amount;
    }
    business.balanceCharges = business.balanceCharges.filter((charge) => !isOfBill(charge));
    return { body: { data: null } };
  }),
};
