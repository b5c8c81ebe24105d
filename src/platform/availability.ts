/** A device service that this platform doesn't have. Callers test `tersedia` before they offer it. */
export class GalatTidakTersedia extends Error {
  override readonly name = 'GalatTidakTersedia';
}
