/*
 * Opens one price level from the id in the address, where it can be renamed, made the default,
 * have its product prices edited or have them reset. The outer component deals with loading and
 * with a level that isn't found; OpenLevel is mounted once there is a row, so its hooks can count
 * on one. OpenLevel runs useOverridePrices and gives the result to the price list, while using the
 * same result for the reset. That sharing matters, because a reset has to stop saves that are
 * still waiting in the list.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useNavigate, useParams } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { FormSheet } from '@/components/ui/FormSheet';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { TextField } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import { pathOf } from '@/lib/shell/screens';
import {
  PESAN_HARGA_DI_PUSAT,
  priceLevelQuery,
  updatePriceLevel,
  type PriceLevelRow,
} from '@/services/menu/price-level.service';
import { useAuthStore } from '@/stores/auth.store';
import { OverridePrices } from './OverridePrices';
import { useOverridePrices } from './use-override-prices';

const LIST = pathOf('priceLevels');

/** One price level with the price of every product under it. */
export function PriceLevelDetailPage() {
  const { id = '' } = useParams();
  const navigate = useNavigate();
  const level = useQuery(priceLevelQuery(id));
  // Tests the data and not the query's status, so a later reload that fails doesn't take the
  // screen away while somebody is typing. The key makes another id mount a new OpenLevel; without
  // it, text typed for one level would be carried over to the next.
  if (level.data) return <OpenLevel key={id} level={level.data} />;
  return (
    <Screen back={LIST}>
      <QueryView
        query={level}
        empty={
          <EmptyState
            message="Harga khusus tidak ditemukan."
            action={<Button onClick={() => void navigate(LIST)}>Kembali</Button>}
          />
        }
      />
    </Screen>
  );
}

function OpenLevel({ level }: { level: PriceLevelRow }) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const prices = useOverridePrices(level.id);
  const { act, busy } = useAct();
  // One value for both dialogs, so they can't be open together.
  const [open, setOpen] = useState<'nama' | 'reset' | null>(null);
  const close = () => setOpen(null);
  const isDefault = level.is_default === 1;
  // An override_id marks an item with its own price under this level. While the items are loading
  // the list is empty, and so are the counts taken from it.
  const special = prices.items.data?.filter(({ override_id }) => override_id !== null) ?? [];
  // How many of those special prices carry di_pusat; the dialog text leaves them out of the number
  // that will go back.
  const central = special.filter(({ di_pusat }) => di_pusat).length;
  const askReset = () => {
    // If every special price is di_pusat, a reset has nothing to offer and a message replaces the
    // dialog. With 5 of 5 the toast appears; with 2 of 5 the dialog opens and speaks of 3 items.
    // The test for more than zero is needed because a level without special prices would otherwise
    // pass as 0 === 0.
    if (central > 0 && central === special.length) showToast(PESAN_HARGA_DI_PUSAT, { failed: true });
    else setOpen('reset');
  };
  return (
    <Screen
      wide
      ownerDecides
      back={LIST}
      title={
        <span className="flex flex-wrap items-center gap-x-3">
          <span className="min-w-0 wrap-anywhere">{level.name}</span>
          {isDefault && <StateTag state="pilih">Default</StateTag>}
        </span>
      }
      aside={
        <Button size="sedang" onClick={() => setOpen('nama')}>
          Edit Nama
        </Button>
      }
    >
      <Panel className="flex flex-col gap-x-8 gap-y-2 tegak:flex-row tegak:items-center">
        <div className="flex-1">
          <ToggleSwitch
            label="Jadikan Default"
            description="Penjualan baru dimulai dengan harga ini."
            checked={isDefault}
            disabled={busy}
            onChange={(checked) =>
              act(() => updatePriceLevel(level.id, { is_default: checked ? 1 : 0 }, userId))
            }
          />
        </div>
        <Button size="sedang" className="text-bahaya" onClick={askReset}>
          Reset Semua Override
        </Button>
      </Panel>
      <OverridePrices prices={prices} />
      {open === 'nama' && <NameDialog level={level} userId={userId} onClose={close} />}
      {open === 'reset' && (
        <ConfirmDialog
          danger
          title="Reset semua override?"
          message={
            central > 0
              ? `${special.length - central} item akan kembali ke harga default. ${PESAN_HARGA_DI_PUSAT}`
              : 'Semua item akan kembali ke harga default.'
          }
          confirmLabel="Ya, reset"
          onConfirm={() => {
            // The dialog goes first, so it can't be confirmed a second time while the reset runs.
            close();
            // Goes through the hook and not straight to the service: the hook clears its timers
            // first, or a price typed just before could be written after the reset.
            act(() => prices.reset(userId));
          }}
          onCancel={close}
        />
      )}
    </Screen>
  );
}

function NameDialog({
  level,
  userId,
  onClose,
}: {
  level: PriceLevelRow;
  userId: string;
  onClose: () => void;
}) {
  // Copied when the dialog is mounted, so reopening starts from the level's current name and not
  // from an abandoned edit.
  const [name, setName] = useState(level.name);
  const saving = useSave(
    async () => {
      // Thrown before the write, so a name of nothing but spaces doesn't reach updatePriceLevel.
      if (!name.trim()) throw new Error('Nama level wajib diisi.');
      // Passes the name alone, trimmed: "  VIP " is sent as "VIP". The default flag has its own
      // call in OpenLevel.
      await updatePriceLevel(level.id, { name: name.trim() }, userId);
    },
    { onDone: onClose },
  );
  return (
    <FormSheet size="small" title="Edit Nama" saving={saving} onClose={onClose}>
      <TextField label="Nama level" autoFocus autoComplete="off" value={name} onChange={setName} />
    </FormSheet>
  );
}
