import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { PendingMoneyWarning } from '@/components/PendingMoneyWarning';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { TextField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useAppStore } from '@/stores/app.store';
import { DeviceDataPanel, HistoryPanel } from './HistoryPanel';
import { MaintenancePanel } from './MaintenancePanel';
import { ModePanel, OnlineTermsDialog } from './ModePanel';
import { RegistrationPanel } from './RegistrationPanel';
import { ServerSignIn } from './ServerSignIn';
import { StatusPanel } from './StatusPanel';
import { StuckData } from './StuckData';
import { SyncProgressDialog } from './SyncProgressDialog';
import { TaskResult } from './TaskResult';
import { useRegistration } from './use-registration';
import { useScreenTask } from './use-screen-task';
import { useSyncRun } from './use-sync-run';

/** The tablet's tie to the central server: what waits, what is stuck, and how it is joined to a business. */
export function ConnectionSyncPage() {
  const { mode, settings, outlet, setMode, setSetting } = useAppStore();
  const outletId = outlet?.id ?? settings.outlet_id ?? '';
  const isLinked = settings.sync_server_ready === '1';
  // Nothing changes its place while somebody connects the tablet.
  const [wasLinked] = useState(isLinked);
  const [tabletName, setTabletName] = useState(settings.device_name ?? '');
  const [isAskingTerms, setAskingTerms] = useState(false);
  const task = useScreenTask();
  const { act } = useAct();
  const run = useSyncRun(outletId);
  const askForOnline = () => setAskingTerms(true);
  const registration = useRegistration(task, tabletName, askForOnline);

  const daily = (
    <div key="harian" className="flex min-w-0 flex-col gap-4">
      <StatusPanel outletId={outletId} run={run} />
      <StuckData outletId={outletId} task={task} />
      <HistoryPanel />
      <DeviceDataPanel outletId={outletId} />
    </div>
  );
  const setup = (
    <div key="sambungan" className="flex min-w-0 flex-col gap-4">
      <Panel title="Identitas Perangkat">
        <TextField
          label="Nama Perangkat"
          example="Kasir Depan"
          maxLength={40}
          value={tabletName}
          onChange={setTabletName}
          onBlur={() => void setSetting('device_name', tabletName.trim())}
        />
      </Panel>
      <ModePanel isBusy={task.busy} askForOnline={askForOnline} />
      {mode === 'online' && <ServerSignIn registration={registration} task={task} isLinked={isLinked} />}
      <RegistrationPanel registration={registration} task={task} askForOnline={askForOnline} />
      <MaintenancePanel outletId={outletId} task={task} />
    </div>
  );
  return (
    <Screen
      wide
      subtitle="Atur mode operasi & sinkronisasi ke Server Sorvena."
      footer={
        mode === 'online' && (
          <Button
            kind={isLinked ? 'aksi' : 'garis'}
            className="max-tegak:w-full pendek:min-h-12"
            icon={<RefreshCw className="size-5" aria-hidden />}
            disabled={task.busy}
            busy={(run.isRunning || run.isRunningBehind) && 'Sedang sync...'}
            onClick={() => {
              task.forget();
              void run.start();
            }}
          >
            Sync Sekarang
          </Button>
        )
      }
    >
      <TaskResult task={task} />
      <PendingMoneyWarning otherDevices refusals="none" />
      <div className="grid items-start gap-4 lebar:grid-cols-2">
        {wasLinked ? [daily, setup] : [setup, daily]}
      </div>
      {run.isWatched && <SyncProgressDialog run={run} />}
      {isAskingTerms && (
        <OnlineTermsDialog
          onAccept={() => {
            setAskingTerms(false);
            act(() => setMode('online'));
          }}
        />
      )}
    </Screen>
  );
}
