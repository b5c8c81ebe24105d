/*
 * Lists the price levels for the current outlet and lets the user open, add or delete one. The
 * page holds the draft of the add form, so text typed there isn't lost when the form is closed.
 * Deleting takes two steps: a row names the level to go, and the dialog confirms it before the
 * write starts. A failed deletion is reported above the list, since the dialog has gone by then.
 */
import { useQuery } from '@tanstack/react-query';
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { IconButton } from '@/components/ui/IconButton';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { StateTag } from '@/components/ui/StateTag';
import { TrashSign } from '@/components/ui/TrashSign';
import { useSave } from '@/components/use-save';
import { pathOf } from '@/lib/shell/screens';
import { deletePriceLevel, priceLevelsQuery, type PriceLevelRow } from '@/services/menu/price-level.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { EMPTY_LEVEL, PriceLevelForm } from './PriceLevelForm';

/** Other prices than the menu's own: for members, for one branch, for a delivery partner. */
export function PriceLevelListPage() {
  // Read whole, because the form needs both its id and its name; it may be null.
  const outlet = useAppStore((state) => state.outlet);
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const levels = useQuery(priceLevelsQuery(outlet?.id ?? ''));
  const [draft, setDraft] = useState(EMPTY_LEVEL);
  // Keeps the entire row and not just the id, as the dialog's title needs the name. Null means no
  // dialog.
  const [doomed, setDoomed] = useState<PriceLevelRow | null>(null);
  const deletion = useSave((id: string) => deletePriceLevel(id, userId));
  return (
    <Screen
      wide
      ownerDecides
      footer={
        <AddButton
          label="Tambah Level"
          form={(close) => (
            <PriceLevelForm
              draft={draft}
              onChange={setDraft}
              outlet={outlet}
              userId={userId}
              onClose={() => {
                close();
                // Closing without saving keeps the name and description for the next opening but
                // unticks the outlet choice, so a level isn't tied to one outlet by a tick left
                // from earlier.
                setDraft((before) => ({ ...before, isForOutlet: false }));
              }}
              onSaved={() => {
                close();
                // After a save the whole draft is cleared; otherwise the next level would start
                // with the name of the last one.
                setDraft(EMPTY_LEVEL);
              }}
            />
          )}
        />
      }
    >
      {deletion.error && <Notice tone="bahaya">{deletion.error}</Notice>}
      <QueryView query={levels} rows={3} empty="Belum ada harga khusus.">
        {(rows) => (
          <Panel flush>
            {rows.map((level) => (
              <LevelRow
                key={level.id}
                level={level}
                outletName={outlet?.name}
                onDelete={() => setDoomed(level)}
              />
            ))}
          </Panel>
        )}
      </QueryView>
      {doomed && (
        <ConfirmDialog
          danger
          title={`Hapus harga khusus "${doomed.name}"?`}
          message="Semua harga di dalamnya ikut terhapus."
          confirmLabel="Hapus"
          onConfirm={() => {
            // Closes the dialog before the deletion starts. The next line can still read
            // doomed.id, because setting the state doesn't change the value this render has
            // captured.
            setDoomed(null);
            deletion.save(doomed.id);
          }}
          onCancel={() => setDoomed(null)}
        />
      )}
    </Screen>
  );
}

/**
 * The default for outletName applies when it is undefined, which is what outlet?.name gives
 * without an outlet.
 */
function LevelRow({
  level,
  outletName = 'Cabang ini',
  onDelete,
}: {
  level: PriceLevelRow;
  outletName?: string;
  onDelete: () => void;
}) {
  const navigate = useNavigate();
  // The default level can't be deleted from here: its button is disabled and its label says why.
  const isDefault = level.is_default === 1;
  // Opening and deleting are two buttons side by side, since buttons must not be nested and a
  // press on the bin shouldn't open the level as well. A level with an outlet_id is labelled with
  // the current outlet's name, not one looked up by that id. An empty description is filtered out,
  // so no separator is left over.
  return (
    <div className="flex items-center pr-2 not-first:border-t not-first:border-garis">
      <button
        type="button"
        onClick={() => void navigate(pathOf('priceLevel', level.id))}
        className="flex min-h-18 min-w-0 flex-1 items-center gap-3 py-2 pl-4 text-left active:bg-baki"
      >
        <span className="min-w-0 flex-1">
          <span className="flex flex-wrap items-center gap-x-2">
            <span className="min-w-0 font-tegas wrap-anywhere">{level.name}</span>
            {isDefault && <StateTag state="pilih">Default</StateTag>}
          </span>
          <span className="block text-label text-tinta-2">
            {[level.outlet_id ? outletName : 'Semua cabang', level.description].filter(Boolean).join(' · ')}
          </span>
        </span>
        <span className="flex shrink-0 items-center gap-1 text-label font-tegas">
          Kelola <ChevronRight className="size-5" aria-hidden />
        </span>
      </button>
      <IconButton
        label={isDefault ? 'Tidak bisa hapus level default' : `Hapus ${level.name}`}
        icon={<TrashSign />}
        disabled={isDefault}
        onClick={onDelete}
      />
    </div>
  );
}
