/** How far something long is. Without a share it only says that it runs. */
export function ProgressBar({
  label,
  share,
  detail,
}: {
  label: string;
  /** From 0 to 1; null while nobody can tell. */
  share: number | null;
  /** What is being done, or what is left. */
  detail?: string;
}) {
  const percent = share === null ? null : Math.round(Math.min(1, Math.max(0, share)) * 100);
  return (
    <div className="flex flex-col gap-1">
      <p className="flex justify-between gap-3 text-label">
        <span className="font-tegas">{label}</span>
        {percent !== null && <span className="text-tinta-2">{percent}%</span>}
      </p>
      <div
        role="progressbar"
        aria-label={label}
        aria-valuenow={percent ?? undefined}
        className="h-2 overflow-hidden rounded-bulat bg-baki inset-ring inset-ring-garis"
      >
        <div
          style={{ width: `${percent ?? 30}%` }}
          className={`h-full rounded-bulat bg-pilih ${percent === null ? 'animate-pulse' : 'transition-[width]'}`}
        />
      </div>
      {detail && <p className="text-kecil text-tinta-2">{detail}</p>}
    </div>
  );
}
