/** The shape of the list that is coming. */
export function LoadingRows({ rows = 6 }: { rows?: number }) {
  return (
    <div role="status" aria-busy aria-label="Memuat" className="overflow-hidden rounded-kartu bg-kertas">
      {Array.from({ length: rows }, (_, row) => (
        <div
          key={row}
          className="flex min-h-16 items-center gap-4 px-4 not-first:border-t not-first:border-garis"
        >
          <div className="flex-1 space-y-2">
            <div className="h-4 w-2/5 rounded-tanda bg-baki" />
            <div className="h-3 w-3/5 rounded-tanda bg-baki" />
          </div>
          <div className="h-4 w-20 rounded-tanda bg-baki" />
        </div>
      ))}
    </div>
  );
}
