import type { ReactNode } from 'react';
import { TONES, type NoticeTone } from './Notice';

/** What comes up by itself beside work: it takes no more than a button's room, and opens what it tells of. */
export function NoticeButton({
  tone,
  action,
  count,
  children,
  onClick,
}: {
  tone: NoticeTone;
  /** What a touch does, where the words don't say it. */
  action?: string;
  /** Where it stands beside others in low windows: all that is shown there. */
  count?: number;
  children: ReactNode;
  onClick: () => void;
}) {
  const { look, Sign } = TONES[tone];
  const isAlone = count === undefined;
  const inWords = isAlone ? '' : 'tegak:pendek:sr-only';
  return (
    <button
      type="button"
      onClick={onClick}
      className={`flex min-h-12 w-full items-center gap-3 rounded-tombol px-4 py-2 text-left text-label font-tebal inset-shadow-tuts active:inset-shadow-none ${look}`}
    >
      <Sign className="size-5.5 shrink-0" aria-hidden />
      <span className={`min-w-0 flex-1 font-tegas text-tinta ${isAlone ? 'tegak:pendek:truncate' : inWords}`}>
        {children}
      </span>
      {action && <span className={inWords}>{action}</span>}
      {!isAlone && (
        <span className="hidden tegak:pendek:inline" aria-hidden>
          {count}
        </span>
      )}
    </button>
  );
}
