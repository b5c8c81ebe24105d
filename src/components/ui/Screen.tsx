import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';

/** Title, then filters and content, then the main action under the thumb: the order of every screen. */
export function Screen({
  title,
  subtitle,
  back,
  aside,
  footer,
  wide = false,
  children,
}: {
  title: ReactNode;
  subtitle?: ReactNode;
  /** Where the arrow leads. */
  back?: string;
  aside?: ReactNode;
  footer?: ReactNode;
  /** Lists may use the whole width; forms are easier to read narrower. */
  wide?: boolean;
  children: ReactNode;
}) {
  const width = wide ? '' : 'mx-auto w-full max-w-240';
  return (
    <div className="flex h-full flex-col">
      <header className="shrink-0 px-4 pt-3 pb-2 rendah:hidden">
        <div className={`flex items-center gap-2 ${width}`}>
          {back && <BackButton to={back} />}
          <div className="min-w-0 flex-1">
            <h1 className="truncate text-layar font-tebal tracking-tight">{title}</h1>
            {subtitle && <p className="line-clamp-2 text-label text-tinta-2">{subtitle}</p>}
          </div>
          {aside}
        </div>
      </header>
      <main className="min-h-0 flex-1 overflow-y-auto px-4 pb-6">
        <div className={`flex min-h-full flex-col gap-4 ${width}`}>{children}</div>
      </main>
      {footer && (
        <footer className="shrink-0 border-t border-garis bg-kertas px-4 py-3">
          <div className={`flex items-center justify-end gap-3 ${width}`}>{footer}</div>
        </footer>
      )}
    </div>
  );
}

function BackButton({ to }: { to: string }) {
  const navigate = useNavigate();
  return (
    <button
      type="button"
      aria-label="Kembali"
      onClick={() => void navigate(to)}
      className="-ml-2 grid size-12 shrink-0 place-items-center rounded-tombol active:bg-baki"
    >
      <ArrowLeft className="size-6" />
    </button>
  );
}
