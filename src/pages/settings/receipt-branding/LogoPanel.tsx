/*
 * Shows the outlet's receipt logo and uploads another. useLogoPicture turns the stored print bytes
 * back into a picture, so the screen shows what the printer gets, and the receipt preview shares
 * the same cached result. After an upload the store is read again, and a changed path or time then
 * gives the query a new key and so a new picture.
 */
import { useQuery } from '@tanstack/react-query';
import { ImagePlus } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { showToast } from '@/components/ui/Toast';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useSave } from '@/components/use-save';
import { loadLogoBytes } from '@/services/printing/receipt-print.service';
import { uploadReceiptLogo } from '@/services/settings/receipt-logo.service';
import { useAppStore } from '@/stores/app.store';
import type { Outlet } from './receipt-look';

/** The logo as receipts print it. Another one takes the same path, but not the same time. */
export function useLogoPicture({ receipt_logo_bitmap_path: path, updated_at: changed }: Outlet) {
  // The picture never goes stale by itself, so a new key is what replaces it. Without the time in
  // the key, a new logo under the old path would keep showing the old picture.
  return useQuery({
    queryKey: ['logo-struk', path, changed],
    queryFn: async () => {
      // Asked for as enabled whatever the outlet has set, so the logo can be seen here even while
      // receipts leave it out.
      const bytes = await loadLogoBytes({ receipt_logo_enabled: 1, receipt_logo_bitmap_path: path });
      const { bitmapCommandToPicture } = await import('@/printing/logo-converter');
      // Without bytes there is no picture, and the panel falls back to naming the stored path, if
      // there is one.
      return bytes && bitmapCommandToPicture(bytes);
    },
    staleTime: Number.POSITIVE_INFINITY,
  });
}

export function LogoPanel({
  outlet,
  isLinked,
  isShown,
  onShow,
}: {
  outlet: Outlet;
  /**
   * The page passes its lock here, so this is also true while the link is unknown. It disables the
   * switch but not the upload.
   */
  isLinked: boolean;
  isShown: boolean;
  onShow: (on: boolean) => void;
}) {
  const { data: picture } = useLogoPicture(outlet);
  const path = outlet.receipt_logo_path;
  const uploading = useSave(async () => {
    // A falsy answer ends the run quietly, with no refresh and no toast; only a thrown error
    // reaches the error line.
    if (!(await uploadReceiptLogo(outlet.id, isLinked))) return;
    // The outlet comes from the store, so the page can't show the new logo until the store has
    // been read again.
    await useAppStore.getState().hydrateFromDb();
    showToast('Logo berhasil diupload dan dikonversi.');
  });
  return (
    <Panel title="Logo Usaha">
      <div className="flex flex-wrap items-center gap-4">
        {picture && (
          <img
            src={picture}
            alt="Logo usaha"
            className="h-24 max-w-60 rounded-tombol bg-alas-kode object-contain p-2 inset-ring inset-ring-garis"
          />
        )}
        {path && !picture && <p className="text-label text-tinta-2">Logo tersimpan: {path}</p>}
        <Button
          size="sedang"
          icon={<ImagePlus className="size-5 shrink-0" aria-hidden />}
          busy={uploading.busy && 'Mengunggah...'}
          onClick={() => uploading.save()}
        >
          {path ? 'Ganti Logo' : '+ Pilih Logo (PNG/JPG)'}
        </Button>
        <ResultLine error={uploading.error && `Gagal upload logo: ${uploading.error}`} />
      </div>
      <ToggleSwitch label="Tampilkan logo di struk" checked={isShown} disabled={isLinked} onChange={onShow} />
    </Panel>
  );
}
