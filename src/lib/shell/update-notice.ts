/**
 * Gives the wording of the update dialog and the label for a version.
 */
export function updateDialogTitle(mandatory: boolean): string {
  return mandatory ? 'Pembaruan Diperlukan' : 'Versi Baru Tersedia';
}

export function updateDialogMessage(mandatory: boolean): string {
  return mandatory
    ? 'Versi ini memuat perbaikan penting. Perbarui aplikasi untuk melanjutkan.'
    : 'Perbarui aplikasi untuk mendapat fitur dan perbaikan terbaru.';
}

/**
 * 'V1.2' and ' 1.2 ' both give 'v1.2'; null, blanks or a lone 'v' give 'Tidak diketahui'.
 */
export function formatVersionLabel(name: string | null | undefined): string {
  const bare = (name ?? '').trim().replace(/^v/i, '');
  return bare ? `v${bare}` : 'Tidak diketahui';
}
