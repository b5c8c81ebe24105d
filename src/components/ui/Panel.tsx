import type { ReactNode } from 'react';

/** Paper on the table: what belongs together. It ends where its content ends. */
export function Panel({
  title,
  aside,
  flush,
  className = '',
  children,
}: {
  title?: ReactNode;
  aside?: ReactNode;
  /** For lists, whose rows bring their own margins. */
  flush?: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <section className={`rounded-kartu bg-kertas ${flush ? 'overflow-hidden' : 'p-4'} ${className}`}>
      {title && (
        <header
          className={`flex flex-wrap items-center justify-between gap-x-3 ${flush ? 'px-4 pt-4' : ''} pb-2`}
        >
          <h2 className="text-judul font-tebal">{title}</h2>
          {aside}
        </header>
      )}
      {children}
    </section>
  );
}
