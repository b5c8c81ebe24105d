import { ArrowLeftRight, Pause, Play, Timer, X } from 'lucide-react';
import { useState, type ReactNode } from 'react';
import type * as Games from '@/arena/games';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { TextField } from '@/components/ui/TextField';
import { formatPlayDuration } from '@/lib/arena/play-time';
import type { ArenaUnit } from '@/lib/arena/records';
import { currentUserId } from '@/stores/auth.store';
import type { SessionProps } from './SessionScreen';
import { useArenaCommand } from './use-arena-command';

type Choice = 'tambah' | 'pindah' | 'batal';

/** Pause, more time, another table, or an end without a bill. */
export function SessionCommands({
  session,
  map,
  noun,
  openBill,
  onClose,
  isPaidAhead,
}: SessionProps & { isPaidAhead: boolean }) {
  const [opened, setOpened] = useState<Choice | null>(null);
  const [reason, setReason] = useState('');
  const { save, busy, error } = useArenaCommand(
    async (command: (games: typeof Games) => Promise<unknown>) => {
      await command(await import('@/arena/games'));
    },
  );
  const toggle = (choice: Choice) => setOpened(opened === choice ? null : choice);
  const packages = map.paket.filter(({ sepuasnya }) => !sepuasnya);
  const free = map.unit.filter(({ sesi, laga, menunggu_bayar }) => !sesi && !laga && !menunggu_bayar);
  const isPaused = session.dijeda === true;
  const { id } = session;

  const pause = () => save((games) => games.setArenaSessionPaused(id, !isPaused, currentUserId()));
  const addTime = (packageId: string) =>
    save(async (games) => {
      const { order_id } = await games.addArenaSessionTime(session, packageId, currentUserId());
      setOpened(null);
      const refusal = order_id ? await openBill(order_id) : null;
      if (refusal) throw new Error(refusal);
    });
  const move = ({ id: unitId, nama }: ArenaUnit['unit']) =>
    save(async (games) => {
      await games.moveArenaSession(id, unitId, currentUserId(), nama);
      setOpened(null);
    });
  const cancel = () =>
    save(async (games) => {
      await games.cancelArenaSession(id, reason.trim(), currentUserId());
      onClose();
    });
  const command = (choice: Choice) => ({ isOpen: opened === choice, onClick: () => toggle(choice) });
  return (
    <div className="flex flex-col gap-3">
      <div className="grid grid-cols-4 gap-2">
        <div data-lawan className="grid">
          <Command icon={isPaused ? <Play /> : <Pause />} disabled={busy} onClick={pause}>
            {isPaused ? 'Lanjutkan' : 'Jeda'}
          </Command>
        </div>
        <Command
          icon={<Timer />}
          disabled={session.cara !== 'paket' || packages.length === 0}
          {...command('tambah')}
        >
          Tambah Waktu
        </Command>
        <Command icon={<ArrowLeftRight />} disabled={free.length === 0} {...command('pindah')}>
          Pindah
        </Command>
        <Command icon={<X />} look="text-bahaya" {...command('batal')}>
          Batalkan
        </Command>
      </div>
      {opened === 'tambah' && (
        <Panel className="flex flex-col gap-2">
          {packages.map(({ id: packageId, nama, menit, harga }) => (
            <Button
              key={packageId}
              size="sedang"
              className="justify-between!"
              disabled={busy}
              onClick={() => addTime(packageId)}
            >
              <span>
                {nama} · {formatPlayDuration(menit)}
              </span>
              <Amount size="baris" value={harga} />
            </Button>
          ))}
        </Panel>
      )}
      {opened === 'pindah' && (
        <Panel className="grid grid-cols-2 gap-2 tegak:grid-cols-3">
          {free.map(({ unit }) => (
            <Button key={unit.id} size="sedang" disabled={busy} onClick={() => move(unit)}>
              {unit.nama}
            </Button>
          ))}
        </Panel>
      )}
      {opened === 'batal' && (
        <Panel className="flex flex-col gap-2">
          <TextField
            label="Alasan batal"
            placeholder={`Alasan, misalnya salah pilih ${noun}`}
            maxLength={160}
            autoFocus
            value={reason}
            onChange={setReason}
          />
          {isPaidAhead && (
            <Notice tone="awas">
              Batal tidak mengembalikan uang paket yang sudah dibayar. Bila hanya salah pilih {noun}, pakai
              Pindah. Bila tidak jadi main, kembalikan uangnya lewat Riwayat Transaksi.
            </Notice>
          )}
          <p className="text-kecil text-tinta-2">
            Lewat 5 menit hanya owner atau manajer lewat dashboard. Akhiri dengan Selesai supaya sewa
            tertagih.
          </p>
          <Button
            kind="hapus"
            size="sedang"
            disabled={reason.trim() === ''}
            busy={busy && 'Membatalkan…'}
            onClick={cancel}
          >
            Batalkan Sesi
          </Button>
        </Panel>
      )}
      <ResultLine error={error} />
    </div>
  );
}

function Command({
  icon,
  look = '',
  isOpen,
  disabled,
  onClick,
  children,
}: {
  icon: ReactNode;
  look?: string;
  isOpen?: boolean;
  disabled?: boolean;
  onClick: () => void;
  children: string;
}) {
  return (
    <Button
      size="sedang"
      aria-expanded={isOpen}
      disabled={disabled}
      onClick={onClick}
      className={`min-h-16! flex-col gap-0.5! px-1! leading-4 max-tegak:text-kecil [&_svg]:size-5.5 ${isOpen ? 'bg-pilih-muda!' : ''} ${disabled ? '' : look}`}
    >
      {icon}
      {children}
    </Button>
  );
}
