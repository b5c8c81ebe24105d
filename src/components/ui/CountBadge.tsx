/** How many things wait behind a button. */
export function CountBadge({
  count,
  tone = 'info',
  className = '',
}: {
  count: number;
  tone?: 'info' | 'awas' | 'pilih';
  className?: string;
}) {
  if (count <= 0) return null;
  const look = {
    info: 'bg-info text-pada-info',
    awas: 'bg-awas text-pada-awas',
    pilih: 'bg-pilih text-pada-pilih',
  }[tone];
  return (
    <span
      className={`inline-grid h-6 min-w-6 place-items-center rounded-bulat px-1.5 text-kecil leading-none font-tebal ${look} ${className}`}
    >
      {count > 99 ? '99+' : count}
    </span>
  );
}
