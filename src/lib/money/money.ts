const rupiah = new Intl.NumberFormat('id-ID', {
  style: 'currency',
  currency: 'IDR',
  maximumFractionDigits: 0,
});

/** Money on the screen, whole rupiah: "Rp 12.500" with a no-break space. */
export function formatRupiah(value: unknown): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 'Rp 0';
  // Halves go up; adding 0 turns the negative zero of a negated discount into 0.
  return rupiah.format(Math.round(value) + 0);
}
