/*
 * Plays the server's part for tables that guests book online with a deposit. bookOnline adds an
 * undecided hold to business.holds, and tablets fetch those of their own outlet. One decision for
 * each hold is taken in, after which it drops out of the lists. Accepting it writes a confirmed
 * reservation into the synced records, unless the hold is marked cek_uang and its table has been
 * taken by then.
 */
import type { DepositHold } from '@/lib/floor/online-deposit';
import { wibDate } from '@/lib/time';
import type { Business } from './business';
import type { Reply, Routes } from './server';
import { outletIdOf } from './sync/outlets';
import { asTablet } from './tablets';

/** A table that a guest has booked on the outlet's page, until somebody has found the deposit. */
export interface ServerHold extends DepositHold {
  outlet_id: string;
  /**
   * Null means undecided. Both the list and the decision route go by this field rather than by
   * status.
   */
  keputusan: 'terima' | 'uang-ada' | 'tolak' | null;
  alasan: string | null;
}

/** The rules of the outlet's booking page. */
export const BOOKING_RULES = {
  aktif: true,
  lama_makan_menit: 90,
  jeda_menit: 15,
  toleransi_telat_menit: 15,
  kode_tautan: 'warung-ibu',
};

const PATH = '/api/v1/mobile/sync';

export const onlineBookingRoutes: Routes = {
  [`GET ${PATH}/reservasi-online`]: asTablet((_call, business, device) => {
    const outletId = outletIdOf(business, device);
    // One reading of the clock serves both sekarang and the choice of today's holds, so they can't
    // fall on different days around midnight.
    const now = business.sync.records.now();
    // Both lists below draw on these, and a hold can be in both: one goes by its status, the other
    // by its day, leaving out those marked cek_uang.
    const holds = business.holds.filter((hold) => hold.keputusan === null && hold.outlet_id === outletId);
    return {
      body: {
        data: {
          setelan: BOOKING_RULES,
          lama_makan_hari_ini: BOOKING_RULES.lama_makan_menit,
          jeda_menit: BOOKING_RULES.jeda_menit,
          sekarang: now,
          menunggu: holds.filter(({ status }) => status === 'menunggu_konfirmasi'),
          tahanan_hari_ini: holds.filter(({ tanggal, cek_uang }) => tanggal === wibDate(now) && !cek_uang),
        },
      },
    };
  }),

  [`POST ${PATH}/reservasi-tahan/:hold/:decision`]: asTablet(({ params, body }, business) => {
    const hold = business.holds.find(({ id }) => id === params.hold);
    if (!hold) return refused(404, 'Reservasi tidak ditemukan.');
    // The first decision stands, whichever tablet it comes from. Without this, accepting twice
    // would write two reservations.
    if (hold.keputusan) return refused(409, 'DP ini sudah diputuskan di tablet lain.');
    // Noted before the table is looked at, so a hold whose table is gone counts as decided too.
    hold.keputusan = params.decision as ServerHold['keputusan'];
    hold.alasan = typeof body.alasan === 'string' ? body.alasan : null;
    // The other decisions are only noted on the hold and make no reservation.
    if (hold.keputusan !== 'terima') return { body: { data: null } };
    // Only holds marked cek_uang are compared with existing reservations; others are reserved
    // straight away. A taken table is still a success for the tablet, with perlu_kembali to say
    // that the money has to go back.
    if (hold.cek_uang && isBooked(business, hold)) {
      const pesan = 'Mejanya sudah dipesan tamu lain. Uangnya masuk daftar DP perlu dikembalikan.';
      return { body: { data: { perlu_kembali: true, pesan } } };
    }
    reserve(business, hold);
    return { body: { data: null } };
  }),
};

/** A guest books a table for today and says that the deposit is paid. */
export function bookOnline(business: Business, hold: Partial<ServerHold> = {}): ServerHold {
  const { records } = business.sync;
  // The caller's fields come last, so a test can replace any of these, such as the day or the
  // status.
  const booked: ServerHold = {
    id: records.newId(),
    outlet_id: business.outlets?.[0]?.id ?? '',
    nama: 'Ratna',
    hp: '081234567890',
    tanggal: wibDate(records.now()),
    jam: '19:30',
    table_id: null,
    table_number: '',
    room_name: '',
    jumlah_orang: 4,
    dp_nominal: 150_140,
    nominal_penyedia: null,
    cek_uang: false,
    catatan: '',
    status: 'menunggu_konfirmasi',
    keputusan: null,
    alasan: null,
    ...hold,
  };
  // The list and the caller share one object, so a test can read keputusan and alasan from what it
  // got back once a tablet has decided.
  business.holds.push(booked);
  return booked;
}

/** It reaches the tablets as any other reservation. */
function reserve({ sync: { records } }: Business, hold: ServerHold): void {
  const now = records.now();
  // The deposit is the provider's amount, or dp_nominal where that is null or 0: by default
  // 150140. An empty phone number or note is stored as null. The deposit counts as paid at the
  // moment of acceptance, not of the booking.
  records.store('dining_reservations', {
    id: records.newId(),
    outlet_id: hold.outlet_id,
    jenis: 'meja',
    table_id: hold.table_id,
    customer_name: hold.nama,
    customer_phone: hold.hp || null,
    party_size: hold.jumlah_orang,
    reservation_date: hold.tanggal,
    arrival_time: hold.jam,
    grace_period_minutes: BOOKING_RULES.toleransi_telat_menit,
    notes: hold.catatan || null,
    deposit_amount: hold.nominal_penyedia || hold.dp_nominal,
    deposit_method: 'qris',
    deposit_paid_at: now,
    status: 'confirmed',
    sumber: 'online',
    created_at: now,
    updated_at: now,
  });
}

/**
 * Compares table and day but not the hour: a confirmed reservation at noon also blocks 19:30.
 * Reservations with another status don't count.
 */
function isBooked({ sync }: Business, { table_id, tanggal }: ServerHold): boolean {
  return sync.records
    .rows('dining_reservations')
    .some(
      (row) => row.table_id === table_id && row.reservation_date === tanggal && row.status === 'confirmed',
    );
}

const refused = (status: number, error: string): Required<Reply> => ({ status, body: { error } });
