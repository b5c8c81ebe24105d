import { CircleCheck, CloudOff, Info, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';

const TONES = {
  baik: { look: 'bg-baik-muda text-baik', Sign: CircleCheck },
  info: { look: 'bg-info-muda text-info', Sign: Info },
  putus: { look: 'bg-info-muda text-info', Sign: CloudOff },
  awas: { look: 'bg-awas-muda text-awas', Sign: TriangleAlert },
  bahaya: { look: 'bg-bahaya-muda text-bahaya', Sign: TriangleAlert },
} as const;

/** Something that lasts and concerns what stands below it. */
export function Notice({
  tone = 'info',
  action,
  children,
}: {
  tone?: keyof typeof TONES;
  action?: ReactNode;
  children: ReactNode;
}) {
  const { look, Sign } = TONES[tone];
  return (
    <div
      role={tone === 'bahaya' ? 'alert' : 'status'}
      // A long action makes way for the words on a phone.
      className={`flex gap-3 rounded-tombol px-4 py-3 text-label font-tegas ${action ? 'flex-wrap items-center justify-end' : 'items-start'} ${look}`}
    >
      <Sign className="-my-px size-5.5 shrink-0" aria-hidden />
      <div className={`min-w-0 flex-1 ${action ? 'basis-48' : ''}`}>{children}</div>
      {action}
    </div>
  );
}
