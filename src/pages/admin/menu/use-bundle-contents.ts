import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { messageOf } from '@/lib/message-of';
import { formatQty, parseDecimal } from '@/lib/money/quantity';
import { createSequences } from '@/lib/one-at-a-time';
import {
  clearBundle,
  saveBundleComponents,
  type BundleComponent,
  type BundleComponentInput,
} from '@/services/menu/bundles';
import { bundleComponentsQuery } from '@/services/menu/menu.queries';

const inSequence = createSequences();

export type BundleContents = ReturnType<typeof useBundleContents>;

/**
 * A bundle's contents are stored as one list. Changes wait for the one that is being stored, and then take the
 * newest list along.
 */
export function useBundleContents(bundleId: string, userId: string) {
  const cache = useQueryClient();
  const stored = bundleComponentsQuery(bundleId);
  const { data: components } = useQuery(stored);
  const [typed, setTyped] = useState<Readonly<Record<string, string | undefined>>>({});
  const [error, setError] = useState<string | null>(null);
  const [waiting, setWaiting] = useState(0);

  /** The next change, made on what the one before it has left. A refusal is shown here, and told to who waits. */
  const run = (task: (listed: readonly BundleComponent[]) => Promise<void>, onDone?: () => void) => {
    setWaiting((count) => count + 1);
    setError(null);
    const change = inSequence([bundleId], async () =>
      task(await cache.fetchQuery({ ...stored, staleTime: 0 })),
    );
    change
      .then(onDone)
      .catch((failure: unknown) => setError(messageOf(failure) || 'Gagal menyimpan isi paket.'))
      .finally(() => setWaiting((count) => count - 1));
    return change;
  };
  /** What was typed gives way to what is stored. */
  const forget = (id: string) => setTyped((before) => ({ ...before, [id]: undefined }));
  const save = (list: readonly BundleComponentInput[]) => saveBundleComponents(bundleId, list, userId);

  return {
    components,
    error,
    busy: waiting > 0,
    typedQuantity: (component: BundleComponent) =>
      typed[component.child_item_id] ?? formatQty(component.quantity),
    changeQuantity(id: string, text: string) {
      setTyped((before) => ({ ...before, [id]: text }));
      const quantity = parseDecimal(text);
      if (!quantity) return;
      void run((listed) =>
        save(listed.map((one) => (one.child_item_id === id ? { ...one, quantity } : one))),
      );
    },
    /** Once the field is left, and the last change is stored or refused. */
    leave(id: string) {
      void inSequence([bundleId], () => cache.fetchQuery({ ...stored, staleTime: 0 }))
        .catch(() => undefined)
        .then(() => forget(id));
    },
    add(read: () => BundleComponentInput, onDone: () => void) {
      return run(async (listed) => {
        const added = read();
        // The second of two quick taps finds it there already.
        if (!listed.some((one) => one.child_item_id === added.child_item_id)) await save([...listed, added]);
      }, onDone);
    },
    remove(id: string) {
      void run(
        (listed) => save(listed.filter((one) => one.child_item_id !== id)),
        () => forget(id),
      );
    },
    end() {
      void run(() => clearBundle(bundleId, userId));
    },
  };
}
