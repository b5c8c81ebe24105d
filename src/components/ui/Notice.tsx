import { CalendarClock, CircleCheck, CloudOff, Info, TriangleAlert } from 'lucide-react';
import { isValidElement, type ReactNode } from 'react';
import { wayOn } from './WayOn';

export const TONES = {
  baik: { look: 'bg-baik-muda text-baik', Sign: CircleCheck },
  info: { look: 'bg-info-muda text-info', Sign: Info },
  putus: { look: 'bg-info-muda text-info', Sign: CloudOff },
  awas: { look: 'bg-awas-muda text-awas', Sign: TriangleAlert },
  bahaya: { look: 'bg-bahaya-muda text-bahaya', Sign: TriangleAlert },
  dp: { look: 'bg-dp-muda text-dp', Sign: CalendarClock },
} as const;
export type NoticeTone = keyof typeof TONES;

/** Something that lasts and concerns what stands below it. Where it sends people elsewhere, it leads there itself. */
export function Notice({
  tone = 'info',
  children,
  action = wayOn(wordsIn(children)),
}: {
  tone?: NoticeTone;
  children: ReactNode;
  action?: ReactNode;
}) {
  const { look, Sign } = TONES[tone];
  return (
    <div
      role={tone === 'bahaya' ? 'alert' : 'status'}
      // A long action makes way for the words on a phone.
      className={`flex gap-3 rounded-tombol px-4 py-3 text-left text-label font-tegas ceper:py-1.5 ${action ? 'flex-wrap items-center justify-end' : 'items-start'} ${look}`}
    >
      <Sign className="-my-px size-5.5 shrink-0" aria-hidden />
      <div className={`min-w-0 flex-1 wrap-anywhere ${action ? 'basis-44' : ''}`}>{children}</div>
      {action}
    </div>
  );
}

function wordsIn(node: ReactNode): string {
  if (typeof node === 'string') return node;
  if (Array.isArray(node)) return node.map(wordsIn).join('');
  return isValidElement<{ children?: ReactNode }>(node) ? ` ${wordsIn(node.props.children)}` : '';
}
