/** The sign of the house. Its colours follow the theme. */
export function AppLogo({ withName = true, className = '' }: { withName?: boolean; className?: string }) {
  return (
    <div className={`flex items-center gap-3 ${className}`}>
      <svg viewBox="0 0 48 48" role="img" aria-label="Sorvena" className="size-12 shrink-0">
        <rect className="fill-aksi" width="48" height="48" rx="12" />
        <g className="fill-pada-aksi">
          <path d="M41 7 Q38 24 24 24 Q25 10 41 7Z M7 41 Q10 24 24 24 Q23 38 7 41Z" />
          <path opacity=".45" d="M9 9 Q23 10 24 24 Q10 23 9 9Z M39 39 Q25 38 24 24 Q38 25 39 39Z" />
        </g>
      </svg>
      {withName && (
        <div>
          <div className="text-judul font-tebal">Sorvena</div>
          <div className="text-label text-tinta-2">Sistem Kasir FnB</div>
        </div>
      )}
    </div>
  );
}
