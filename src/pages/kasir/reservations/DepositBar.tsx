/** How much of something ordered is paid already: the solid part. */
export function DepositBar({ paid, total, thin }: { paid: number; total: number; thin?: boolean }) {
  const percent = total > 0 ? Math.min(100, Math.round((paid / total) * 100)) : 0;
  return (
    <div
      role="img"
      aria-label={`DP ${percent}% dari total`}
      className={`overflow-hidden rounded-tanda bg-baki inset-ring inset-ring-garis-kuat ${thin ? 'h-2 w-28' : 'h-3 w-full'}`}
    >
      <div className="h-full bg-baik" style={{ width: `${percent}%` }} />
    </div>
  );
}
