import type { ReactNode } from 'react';

/** Identity and tag, details below, the number at the right. */
export function ListRow({
  title,
  tag,
  detail,
  amount,
  before,
  selected,
  whole,
  onClick,
}: {
  title: ReactNode;
  tag?: ReactNode;
  detail?: ReactNode;
  amount?: ReactNode;
  before?: ReactNode;
  selected?: boolean;
  /** Nothing of it stands anywhere else: it takes as many lines as it needs. */
  whole?: boolean;
  onClick?: () => void;
}) {
  // A phone has no room beside the number for what tells rows apart. Where a word doesn't fit there, the number goes
  // below it.
  const length = `min-w-0 ${whole ? 'wrap-break-word' : 'max-tegak:wrap-break-word tegak:truncate'}`;
  const Row = onClick ? 'button' : 'div';
  return (
    <Row
      {...(onClick ? { type: 'button' as const, onClick, 'aria-current': selected || undefined } : {})}
      className={`flex min-h-16 w-full items-center justify-end gap-x-3 px-4 py-2 text-left max-tegak:flex-wrap not-first:border-t not-first:border-garis ${selected ? 'bg-pilih-muda' : onClick ? 'active:bg-baki' : ''}`}
    >
      <span className="flex max-w-full min-w-0 flex-1 items-center gap-3 max-tegak:min-w-min">
        {before}
        <span className="min-w-0 flex-1">
          <span className={`flex items-center gap-x-2 ${whole ? 'flex-wrap' : 'max-tegak:flex-wrap'}`}>
            <span className={`font-tegas ${length}`}>{title}</span>
            {tag}
          </span>
          {detail && <span className={`block text-label text-tinta-2 ${length}`}>{detail}</span>}
        </span>
      </span>
      {amount}
    </Row>
  );
}
