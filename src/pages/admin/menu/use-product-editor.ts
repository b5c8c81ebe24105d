/*
 * Joins three queries (product, linked modifier groups, goods stock) with a draft of edits into
 * the form that the product editor shows. The draft holds only edits and is laid over the stored
 * values at each render, so fields nobody touched follow fresh data. Saving checks the form, adds
 * the pending recipe line, works out the differences and then changes or adds the product. Once
 * that succeeds, the draft is dropped and the caller is told.
 */
import { useQuery } from '@tanstack/react-query';
import { useRef } from 'react';
import { useSave } from '@/components/use-save';
import { isSuperior } from '@/lib/people/hak-akses';
import { waitsForOwner } from '@/services/central/owner-decides';
import { menuItemQuery } from '@/services/menu/menu.queries';
import type { MenuItemInput } from '@/services/menu/menu.service';
import { itemModifiersQuery } from '@/services/menu/sale-menu.queries';
import { addProduct, changeProduct } from '@/services/product/product.service';
import { goodsStockQuery } from '@/services/stock/barang.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useDraft } from '@/stores/drafts.store';
import {
  changedFields,
  goodsChange,
  hasEdits,
  productProblem,
  storedForm,
  withEdit,
  type ProductEdits,
  type ProductForm,
} from './product-form';
import type { PendingLine } from './use-pending-line';

export type ProductEditor = NonNullable<ReturnType<typeof useProductEditor>['editor']>;

/** One product in the editor: as it is stored, what was changed since, and the one save for both. */
export function useProductEditor(
  productId: string | null,
  categoryId: string,
  /** Tells, too, whether the owner has yet to agree. */
  onSaved: (form: ProductForm, waits: boolean) => void,
) {
  // An empty id stands for a new product: it disables the three queries and selects the draft
  // 'produk:baru'.
  const id = productId ?? '';
  const outlet = useAppStore((state) => state.outlet);
  const user = useAuthStore((state) => state.currentUser);
  const stored = useQuery({ ...menuItemQuery(id), enabled: id !== '' });
  const linked = useQuery({ ...itemModifiersQuery(id), enabled: id !== '' });
  const goods = useQuery({ ...goodsStockQuery(id, outlet?.id ?? ''), enabled: id !== '' });
  const [draft = {}, setDraft] = useDraft<ProductEdits>(`produk:${id || 'baru'}`);

  const item = stored.data ?? null;
  const status = goods.data ?? null;
  // The category handed in belongs to the starting values of a new product, so by itself it
  // doesn't count as an edit.
  const before = item ? storedForm(item) : { ...storedForm(null), categoryId };
  const form = { ...before, ...draft };
  const known = linked.data?.map((group) => group.id) ?? [];
  // Linked groups stay unless they were unticked, then newly ticked ones follow. With a and b
  // linked, and edits { b: false, c: true }, the result is a, c.
  const chosen = [
    ...known.filter((group) => form.modifiers[group] !== false),
    ...Object.keys(form.modifiers).filter((group) => form.modifiers[group] && !known.includes(group)),
  ];
  const rules = { hasCodes: outlet?.fitur_barcode === 1, countsStock: isSuperior(user, null) };

  const pendingLine: PendingLine = useRef(null);
  const saving = useSave(
    async () => {
      const problem = productProblem(form);
      if (problem) throw new Error(problem);
      if (!user || !outlet) return false;
      // Runs before the product is written, and a line that lacks something throws here, which
      // leaves the product unsaved.
      await pendingLine.current?.();
      const actor = { userId: user.id, outletId: outlet.id };
      const fields = changedFields(form, item, rules);
      const change = goodsChange(form, before, status, rules);
      const modifierIds = form.kind === 'paket' ? [] : chosen;
      if (item) {
        await changeProduct(
          { id: item.id, name: form.name.trim(), hpp: Number(form.hpp), isBundle: form.kind === 'paket' },
          { item: fields, modifierIds, knownModifierIds: known, goods: change },
          actor,
        );
      } else {
        await addProduct(
          {
            item: fields as MenuItemInput,
            modifierIds,
            photos: form.photos,
            goods: change === 'stop' ? null : change,
          },
          actor,
        );
      }
      // If only a recipe line was added, there are no edits and the owner's decision isn't looked
      // up.
      return hasEdits(before, draft) && waitsForOwner('menu_items', item?.id);
    },
    {
      // The form passed on is the one that was saved, since this closure still holds it after the
      // draft is cleared.
      onDone: (waits) => {
        setDraft(() => undefined);
        onSaved(form, waits);
      },
    },
  );

  // Editing waits for all three answers. Without the linked groups, for example, 'known' would be
  // empty and the form would show none as chosen.
  const isComplete = !id || (stored.isSuccess && linked.isSuccess && goods.isSuccess);
  return {
    read: [stored, linked, goods] as const,
    editor:
      !isComplete || stored.data === null
        ? null
        : {
            item,
            form,
            status,
            chosen,
            rules,
            outlet,
            user,
            saving,
            pendingLine,
            isChanged: hasEdits(before, draft),
            // Works on the newest draft, so two edits in quick succession don't overwrite each
            // other.
            edit: (edit: ProductEdits) => setDraft((edits = {}) => withEdit(before, edits, edit)),
            /** Whether it is a bundle is stored by itself, and decides anew what the product costs. */
            forgetKind: () =>
              setDraft((edits = {}) => {
                // Without these two keys the form falls back to the stored kind and cost, while
                // the other edits remain.
                const { kind: _, hpp: __, ...others } = edits;
                return others;
              }),
            forget: () => setDraft(() => undefined),
          },
  };
}
