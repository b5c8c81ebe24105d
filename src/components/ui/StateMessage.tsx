import type { ReactNode } from 'react';
import { Drawing, type DrawingName } from './Drawing';

/** A picture, one sentence, and a way on when there is one. */
function StateMessage({
  drawing,
  title,
  message,
  action,
  alert,
}: {
  drawing: DrawingName;
  title?: string;
  message: string;
  action?: ReactNode;
  alert?: boolean;
}) {
  return (
    <div
      role={alert ? 'alert' : undefined}
      className="mx-auto flex max-w-110 flex-1 flex-col items-center justify-center gap-3 p-6 text-center text-balance"
    >
      <Drawing name={drawing} className="mb-3 w-38" />
      {title && <h2 className="text-judul font-tebal">{title}</h2>}
      <p className="text-tinta-2">{message}</p>
      {action && <div className="mt-3">{action}</div>}
    </div>
  );
}

interface StateProps {
  title?: string;
  message: string;
  action?: ReactNode;
  drawing?: DrawingName;
}

export function EmptyState({ drawing = 'kosong', ...props }: StateProps) {
  return <StateMessage drawing={drawing} {...props} />;
}

export function ErrorState({ drawing = 'tumpah', ...props }: StateProps) {
  return <StateMessage drawing={drawing} alert {...props} />;
}
