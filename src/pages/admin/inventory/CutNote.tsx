/** A list of the newest: what is older is found by its date. */
export function CutNote({ shown, most, what }: { shown: number; most: number; what: string }) {
  if (shown < most) return null;
  return (
    <p className="text-label text-tinta-2">
      Menampilkan {most} {what} terbaru. Persempit tanggalnya untuk melihat sisanya.
    </p>
  );
}
