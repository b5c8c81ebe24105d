import { TriangleAlert } from 'lucide-react';
import { useState, type ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';

const MORE = 20;

/** Data that has come to a halt: how much, what it means, and the way out. */
export function TroubleBox<Row>({
  title,
  explanation,
  rows,
  first = 5,
  others = 'lainnya',
  row,
  children,
}: {
  title: string;
  explanation: ReactNode;
  rows: readonly Row[];
  /** How many stand there before somebody asks for more. */
  first?: number;
  /** What the rest are called: "dan 3 nota lain". */
  others?: string;
  row: (row: Row) => ReactNode;
  /** The way out. */
  children?: ReactNode;
}) {
  const [shown, setShown] = useState(first);
  const hidden = rows.length - shown;
  return (
    <Panel
      title={
        <span className="flex items-start gap-2 text-isi">
          <TriangleAlert className="size-5.5 shrink-0 text-awas" aria-hidden />
          {title}
        </span>
      }
    >
      <div className="flex flex-col gap-3">
        <p className="text-label text-tinta-2 empty:hidden">{explanation}</p>
        <ul className="-my-1 empty:hidden">
          {rows.slice(0, shown).map((one, place) => (
            // The lists are short, and come anew as a whole.
            <li
              key={place}
              className="py-2 text-label wrap-anywhere not-first:border-t not-first:border-garis"
            >
              {row(one)}
            </li>
          ))}
        </ul>
        {hidden > 0 && (
          <Button size="sedang" kind="polos" className="self-start" onClick={() => setShown(shown + MORE)}>
            dan {hidden} {others}
          </Button>
        )}
        {children}
      </div>
    </Panel>
  );
}

/** What it is and how much at the top, why and when below. */
export function TroubleRow({
  name,
  aside,
  detail,
}: {
  name: ReactNode;
  aside?: ReactNode;
  detail?: ReactNode;
}) {
  return (
    <>
      <span className="flex justify-between gap-3">
        <span className="font-tegas">{name}</span>
        {aside && <span className="shrink-0 text-right">{aside}</span>}
      </span>
      {detail && <span className="block text-tinta-2">{detail}</span>}
    </>
  );
}
