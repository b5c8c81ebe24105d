import type { ReactNode } from 'react';
import { Drawing } from './Drawing';
import type { DrawingName } from './drawing-pictures';
import { wayOn } from './WayOn';

/** A picture, one sentence, and a way on when there is one. */
function StateMessage({
  drawing,
  title,
  message,
  action = wayOn(`${title ?? ''} ${message}`),
  alert,
  isScreen,
}: {
  drawing: DrawingName;
  title?: string;
  message: string;
  action?: ReactNode;
  alert?: boolean;
  isScreen?: boolean;
}) {
  const Title = isScreen ? 'h1' : 'h2';
  return (
    <div
      role={alert ? 'alert' : undefined}
      className="mx-auto flex max-w-110 flex-1 flex-col items-center justify-center gap-3 p-6 text-center text-balance ceper:max-w-160 ceper:flex-row ceper:gap-6 ceper:py-2 ceper:text-left"
    >
      <Drawing name={drawing} className="mb-3 w-38 ceper:mb-0 ceper:w-24 ceper:shrink-0" />
      <div className="contents ceper:flex ceper:min-w-0 ceper:flex-col ceper:items-start ceper:gap-1">
        {title && <Title className="text-judul font-tebal">{title}</Title>}
        <p className="whitespace-pre-line text-tinta-2">{message}</p>
        {action && <div className="mt-3 empty:hidden ceper:mt-1">{action}</div>}
      </div>
    </div>
  );
}

interface StateProps {
  title?: string;
  message: string;
  action?: ReactNode;
  drawing?: DrawingName;
  /** The message is all that the screen shows. */
  isScreen?: boolean;
}

export function EmptyState({ drawing = 'kosong', ...props }: StateProps) {
  return <StateMessage drawing={drawing} {...props} />;
}

export function ErrorState({ drawing = 'tumpah', ...props }: StateProps) {
  return <StateMessage drawing={drawing} alert {...props} />;
}
