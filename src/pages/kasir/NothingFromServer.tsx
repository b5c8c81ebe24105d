import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { Screen } from '@/components/ui/Screen';
import { ErrorState } from '@/components/ui/StateMessage';
import { wayOn } from '@/components/ui/WayOn';
import { messageOf } from '@/lib/message-of';
import { pathOf } from '@/lib/shell/screens';

/** For screens of which the central server alone knows the truth: until it has told it, or when it can't. */
export function NothingFromServer({
  title,
  error,
  message,
  onAgain,
  children,
}: {
  title: string;
  /** Null as long as the answer may still come. */
  error: unknown;
  /** Why it takes the server, and what works without it. */
  message: string;
  onAgain: () => void;
  /** The shape of what comes. */
  children: ReactNode;
}) {
  const navigate = useNavigate();
  const why = messageOf(error) || `${title} tidak bisa dimuat.`;
  const counter = <Button onClick={() => void navigate(pathOf('cashier'))}>Buka kasir</Button>;
  return (
    <Screen wide title={title}>
      {error ? (
        <ErrorState
          title={why}
          message={message}
          action={
            <div className="flex gap-3">
              {counter}
              {wayOn(why) ?? (
                <Button kind="aksi" onClick={onAgain}>
                  Coba lagi
                </Button>
              )}
            </div>
          }
        />
      ) : (
        <>
          <div className="flex items-center justify-between gap-3">
            <p role="status" className="text-tinta-2">
              Memuat {title}…
            </p>
            {counter}
          </div>
          {children}
        </>
      )}
    </Screen>
  );
}
