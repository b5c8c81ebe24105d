/*
 * Joins the query for an outlet's QRIS code with the upload of a new picture. If the upload yields
 * a truthy result, the app store is read again from the database; otherwise the mutation ends
 * there without an error.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { outletQrisQuery } from '@/services/payment/qris-code.queries';
import { uploadQrisImage } from '@/services/settings/qris-picture.service';
import { useAppStore } from '@/stores/app.store';
import type { Outlet, QrisPicture } from './outlet-form';

/** The outlet's QRIS picture: what it says, and a way to choose another. */
export function useOutletQris(outlet: Outlet) {
  const { data = null, isFetching } = useQuery(outletQrisQuery(outlet));
  const upload = useMutation({
    mutationFn: async () => {
      if (await uploadQrisImage(outlet.id)) await useAppStore.getState().hydrateFromDb();
    },
  });
  return {
    found: data,
    isBusy: isFetching || upload.isPending,
    // Uses mutate and not mutateAsync, so a failure reaches the caller as uploadFailed and not as
    // a rejected promise.
    upload: () => upload.mutate(),
    uploadFailed: upload.isError,
  } satisfies QrisPicture & Record<string, unknown>;
}
