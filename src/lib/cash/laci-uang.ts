/** Why a drawer opens, as the log says it. */
export const DRAWER_OPEN_REASONS = {
  bayar_tunai: 'Bayar tunai',
  dp_tunai: 'DP tunai',
  pelunasan_tunai: 'Pelunasan bon tunai',
  kas_masuk: 'Kas masuk',
  kas_keluar: 'Kas keluar',
  refund_tunai: 'Refund tunai',
  dp_kembali: 'Pengembalian DP tunai',
  tutup_shift: 'Hitung kas tutup shift',
  manual: 'Tombol Buka laci',
  uji: 'Uji buka laci',
} as const;
export type DrawerOpenReason = keyof typeof DRAWER_OPEN_REASONS;
/** Those that open the drawer by themselves. */
export type CashEventReason = Exclude<DrawerOpenReason, 'manual' | 'uji'>;

export const DRAWER_AUDIT_ACTIONS = {
  automatic: 'laci_dibuka',
  manual: 'laci_dibuka_manual',
  test: 'laci_diuji',
  failed: 'laci_gagal_dibuka',
  switched: 'laci_perangkat_diubah',
} as const;

export interface DrawerPolicy {
  /** Cash that comes or goes opens the drawer. */
  otomatis: boolean;
  manualWajibPin: boolean;
}

export type DrawerSkipReason = 'perangkat_mati' | 'tanpa_tunai' | 'kebijakan_mati';

/** Pulses for both ways in which drawers are wired, 50 ms on and 500 ms off. */
export function drawerKickBytes(): Uint8Array<ArrayBuffer> {
  return Uint8Array.of(0x1b, 0x70, 0, 25, 250, 0x1b, 0x70, 1, 25, 250);
}

/** Why the drawer stays closed; null when it opens. */
export function decideDrawerKick(
  isConnected: boolean,
  hasCash: boolean,
  { otomatis }: DrawerPolicy,
): DrawerSkipReason | null {
  if (!isConnected) return 'perangkat_mati';
  if (!hasCash) return 'tanpa_tunai';
  return otomatis ? null : 'kebijakan_mati';
}

/** Without a list it is cash. A part without an amount counts, one of nothing doesn't. */
export function hasCashPayment(parts?: readonly { metode: string; jumlah?: number }[]): boolean {
  return parts?.some(({ metode, jumlah }) => metode === 'cash' && (jumlah ?? 1) > 0) ?? true;
}
