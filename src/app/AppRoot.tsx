import { useEffect, useState } from 'react';
import { useLastScreen } from '@/components/last-screen';
import { ToastHost } from '@/components/ui/Toast';
import { keepDatabaseSafe } from '@/db/safekeeping';
import { fetchLater } from '@/lib/fetch-later';
import { messageOf } from '@/lib/message-of';
import { quietMoment } from '@/lib/quiet-moment';
import { AppRouter } from './AppRouter';
import { AppShell } from './AppShell';
import { BackButtonHandler } from './BackButtonHandler';
import { loginScreen } from './pages';
import { StartFailed, Starting } from './StartScreens';
import { startApp } from './startup';
import { UpdateDialog } from './UpdateDialog';

type StartState = { step: 'initializing' } | { step: 'ready' } | { step: 'error'; message: string };

let started: Promise<void> | undefined;

export function AppRoot() {
  const [state, setState] = useState<StartState>({ step: 'initializing' });
  const lastScreen = useLastScreen(({ screen }) => screen);

  useEffect(() => {
    let shown = true;
    started ??= startApp().then(() => {
      // Fetched ahead: along with the data, the browser may delete its copy of the app.
      const fetched = quietMoment().then(() => fetchLater(() => import('./DataDeleted')));
      keepDatabaseSafe(() => void fetched.then(({ tellOfDeletion }) => tellOfDeletion()));
    });
    // Fetched while the database opens, so that it needn't be waited for afterwards.
    loginScreen.fetch().catch(() => undefined);
    started.then(
      () => shown && setState({ step: 'ready' }),
      (error: unknown) => shown && setState({ step: 'error', message: messageOf(error) }),
    );
    return () => {
      shown = false;
    };
  }, []);

  if (state.step === 'error') return <StartFailed message={state.message} />;
  if (state.step === 'initializing') return <Starting />;
  if (lastScreen) {
    return (
      <>
        {lastScreen}
        <ToastHost />
      </>
    );
  }
  return (
    <AppRouter>
      <BackButtonHandler />
      <AppShell />
      <UpdateDialog />
    </AppRouter>
  );
}
