import { Button } from '@/components/ui/Button';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Panel } from '@/components/ui/Panel';
import { useAct } from '@/components/use-act';
import { useAppStore, type ConnectionMode } from '@/stores/app.store';

const MODES = [
  {
    mode: 'offline',
    title: 'Offline',
    description: 'Data tersimpan di perangkat ini saja, tidak ada sinkronisasi',
  },
  {
    mode: 'online',
    title: 'Online',
    description: 'Sinkronisasi data master dari server. Transaksi dikirim ke server.',
  },
] as const;

const TERMS = [
  'Data master (menu, harga, stok) disinkronkan dari Server Sorvena ke tablet ini.',
  'Data transaksi (order, shift) dikirim dari tablet ke server.',
  'Koneksi internet diperlukan untuk sinkronisasi.',
  'Token akses disimpan di perangkat ini.',
  'Konflik data diselesaikan dengan aturan merge yang telah ditetapkan.',
];

export function ModePanel({ isBusy, askForOnline }: { isBusy: boolean; askForOnline: () => void }) {
  const { mode: current, setMode } = useAppStore();
  const { act, busy } = useAct();
  const choose = (mode: ConnectionMode) => {
    if (mode === 'online' && current !== 'online') return askForOnline();
    act(() => setMode(mode));
  };
  return (
    <Panel title="Mode Operasi">
      <div role="radiogroup" aria-label="Mode Operasi" className="flex flex-col gap-2">
        {MODES.map(({ mode, title, description }) => (
          <ChoiceRow
            key={mode}
            kind="radio"
            checked={mode === current}
            disabled={isBusy || busy}
            onSelect={() => choose(mode)}
          >
            {title}
            <span className="block text-label font-biasa text-tinta-2">{description}</span>
          </ChoiceRow>
        ))}
      </div>
    </Panel>
  );
}

/** What people agree to before anything leaves the tablet. */
export function OnlineTermsDialog({ onAccept }: { onAccept: () => void }) {
  return (
    <ModalDialog
      role="dialog"
      title="Syarat & Ketentuan Mode Online"
      message="Dengan mengaktifkan mode Online, Anda menyetujui:"
      footer={
        <Button kind="aksi" onClick={onAccept}>
          Saya Setuju, Lanjutkan
        </Button>
      }
    >
      <ul className="flex list-disc flex-col gap-2 pl-5">
        {TERMS.map((term) => (
          <li key={term}>{term}</li>
        ))}
      </ul>
    </ModalDialog>
  );
}
