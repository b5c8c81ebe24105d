/*
 * Lists the categories and lets them be moved, renamed, switched on or off, deleted and added. The
 * rows come from one query and aren't copied into state; changes go through the service functions,
 * by `act` for the direct ones and by `useSave` for the form. `renamed` and `deleted` each hold
 * the category whose dialog is open, and null closes it. One form serves both adding and renaming.
 */
import { useQuery } from '@tanstack/react-query';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { FormSheet } from '@/components/ui/FormSheet';
import { IconButton } from '@/components/ui/IconButton';
import { MoreMenu } from '@/components/ui/MoreMenu';
import { Panel } from '@/components/ui/Panel';
import { TextField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import {
  CATEGORY_NAME_MAX,
  createMenuCategory,
  deleteMenuCategory,
  reorderMenuCategories,
  updateMenuCategory,
  type MenuCategory,
} from '@/services/menu/categories';
import { allCategoriesQuery } from '@/services/menu/menu.queries';
import { useAuthStore } from '@/stores/auth.store';
import { useCanDeleteMenu } from '@/stores/hak-akses';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';

/** In the order in which the counter shows them. */
export function CategoryTab({ head }: { head: TabHead }) {
  const categories = useQuery(allCategoriesQuery);
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const mayDelete = useCanDeleteMenu();
  // One `busy` for the whole tab: while it is set, the arrows of all rows are disabled, so a
  // second move can't start from an order that is about to change.
  const { act, busy } = useAct();
  const [renamed, setRenamed] = useState<MenuCategory | null>(null);
  const [deleted, setDeleted] = useState<MenuCategory | null>(null);

  // Swaps two rows and sends the ids of the whole list in their new order, not just the pair. With
  // ids a, b, c, moving the last one up calls this with 2 and 1 and sends a, c, b. Both positions
  // must exist in `rows`; the first row's up arrow and the last row's down arrow are disabled for
  // that reason.
  const move = (rows: readonly MenuCategory[], from: number, to: number) => {
    const ids = rows.map(({ id }) => id);
    // `ids` is a fresh array from `map`, so swapping in place leaves the query's rows untouched.
    // The right side is read in full before anything is assigned, which is why no temporary
    // variable is needed.
    [ids[from], ids[to]] = [ids[to]!, ids[from]!];
    act(() => reorderMenuCategories(ids));
  };
  // Builds the menu of one row from its state and the user's rights. "Edit" is there for everyone.
  // Switching a category off takes the same right as deleting, while switching one back on
  // doesn't: without the right, an active category offers only "Edit", an inactive one also
  // "Aktifkan".
  const choicesFor = (category: MenuCategory) => {
    const isActive = category.is_active === 1;
    // The flag is stored as a number, so the opposite is written out: 1 becomes 0, and anything
    // else becomes 1.
    const change = { is_active: isActive ? 0 : 1 };
    return [
      { id: 'ubah', label: 'Edit', onSelect: () => setRenamed(category) },
      ...(!isActive || mayDelete
        ? [
            {
              id: 'status',
              label: isActive ? 'Nonaktifkan' : 'Aktifkan',
              onSelect: () => act(() => updateMenuCategory(category.id, change, userId)),
            },
          ]
        : []),
      ...(mayDelete
        ? [{ id: 'hapus', label: 'Hapus', danger: true, onSelect: () => setDeleted(category) }]
        : []),
    ];
  };

  return (
    <TabScreen
      head={head}
      footer={<AddButton label="Tambah" form={(close) => <CategoryForm userId={userId} onClose={close} />} />}
    >
      <QueryView query={categories} empty="Belum ada kategori.">
        {(rows) => (
          <Panel flush>
            <ul>
              {rows.map((category, at) => (
                <li
                  key={category.id}
                  className="flex min-h-16 items-center gap-1 px-2 not-first:border-t not-first:border-garis"
                >
                  <IconButton
                    label={`Naikkan ${category.name}`}
                    icon={<ChevronUp />}
                    disabled={busy || at === 0}
                    onClick={() => move(rows, at, at - 1)}
                  />
                  <IconButton
                    label={`Turunkan ${category.name}`}
                    icon={<ChevronDown />}
                    disabled={busy || at === rows.length - 1}
                    onClick={() => move(rows, at, at + 1)}
                  />
                  <span
                    className={`min-w-0 flex-1 px-2 font-tegas wrap-anywhere ${category.is_active === 1 ? '' : 'text-tinta-2 line-through'}`}
                  >
                    {category.name}
                  </span>
                  <MoreMenu label={`Pilihan untuk ${category.name}`} groups={[choicesFor(category)]} />
                </li>
              ))}
            </ul>
          </Panel>
        )}
      </QueryView>
      {renamed && <CategoryForm category={renamed} userId={userId} onClose={() => setRenamed(null)} />}
      {deleted && (
        <ConfirmDialog
          danger
          title="Hapus kategori ini?"
          message={deleted.name}
          confirmLabel="Hapus"
          onConfirm={() => {
            // The dialog closes at once, before the deletion has finished. `deleted` on the next
            // line is still the category from this render, since setting the state doesn't change
            // the variable already captured here.
            setDeleted(null);
            act(() => deleteMenuCategory(deleted.id, userId));
          }}
          onCancel={() => setDeleted(null)}
        />
      )}
    </TabScreen>
  );
}

/**
 * Renames when `category` is given and creates otherwise. It is mounted anew at each opening, so
 * its field starts from the name that the category has then.
 */
function CategoryForm({
  category,
  userId,
  onClose,
}: {
  /** None for a new one. */
  category?: MenuCategory;
  userId: string;
  onClose: () => void;
}) {
  const [typed, setName] = useState(category?.name ?? '');
  // The trimmed name is what gets saved and what enables the button, so a name of spaces alone
  // can't be sent. The field itself keeps the raw text; trimming there would swallow the space
  // typed between two words.
  const name = typed.trim();
  // A rename sends only the name, so the active flag isn't part of that change. `onClose` is
  // handed over as `onDone`, not called right after the save is started.
  const saving = useSave<void>(
    () => (category ? updateMenuCategory(category.id, { name }, userId) : createMenuCategory(name, userId)),
    { onDone: onClose },
  );
  return (
    <FormSheet
      size="small"
      title={category ? 'Edit Kategori' : 'Kategori baru'}
      disabled={!name}
      saving={saving}
      onClose={onClose}
    >
      <TextField
        label="Nama kategori"
        autoFocus
        autoComplete="off"
        maxLength={CATEGORY_NAME_MAX}
        value={typed}
        onChange={setName}
      />
    </FormSheet>
  );
}
