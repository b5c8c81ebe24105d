import { Fragment } from 'react';

/** A sentence in which money changes hands: its amounts are what people look for. */
export function WithAmounts({ children, size = 'text-judul' }: { children: string; size?: string }) {
  return children.split(/(Rp\s[\d.]*\d)/u).map((part, index) =>
    index % 2 === 0 ? (
      <Fragment key={index}>{part}</Fragment>
    ) : (
      <b key={index} className={`font-tebal whitespace-nowrap ${size}`}>
        {part}
      </b>
    ),
  );
}
