import { ArrowRight, RefreshCw, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { APP_VERSION } from '@/lib/web/app-version';
import { openExternalLink } from '@/lib/web/external-link';
import { formatVersionLabel, updateDialogMessage, updateDialogTitle } from '@/lib/shell/update-notice';
import type { LatestVersion } from '@/services/settings/update.service';

/** What the newer version brings, and the way to it. */
export default function UpdateNotice({
  latest,
  onClose,
}: {
  latest: LatestVersion;
  onClose: () => void;
}): ReactNode {
  const Sign = latest.wajib ? TriangleAlert : RefreshCw;
  return (
    <ModalDialog
      aboveSheets
      title={
        <span className="flex items-center gap-3">
          <Sign className={`size-6 shrink-0 ${latest.wajib ? 'text-awas' : 'text-info'}`} aria-hidden />
          {updateDialogTitle(latest.wajib)}
        </span>
      }
      message={updateDialogMessage(latest.wajib)}
      closeLabel="Nanti saja"
      onClose={latest.wajib ? undefined : onClose}
      footer={
        <Button
          kind="aksi"
          onClick={() => {
            openExternalLink(latest.download_url);
            onClose();
          }}
        >
          Update Sekarang
        </Button>
      }
    >
      <div className="grid grid-cols-[1fr_auto_1fr] items-center gap-3">
        <VersionBox label="Versi saat ini" name={APP_VERSION.nama} />
        <ArrowRight className="size-5.5 text-tinta-2" aria-hidden />
        <VersionBox label="Versi terbaru" name={latest.version_name} strong />
      </div>
      {latest.catatan && (
        <div className="rounded-tombol bg-baki px-4 py-3">
          <p className="text-label font-tebal">Yang baru</p>
          {/* The dialog opens at its buttons, so long notes would push its title out of sight.
              Half a line shows that they go on. */}
          <p className="max-h-62.5 overflow-y-auto text-label whitespace-pre-line">{latest.catatan}</p>
        </div>
      )}
      <p className="text-label text-tinta-2">
        Berkasnya diunduh lewat peramban. Sesudah selesai, ketuk berkasnya untuk memasang. Data di perangkat
        ini tidak terhapus.
      </p>
    </ModalDialog>
  );
}

function VersionBox({ label, name, strong }: { label: string; name: string; strong?: boolean }) {
  return (
    <div className="rounded-tombol px-3 py-2 text-center inset-ring inset-ring-garis">
      <p className="text-kecil text-tinta-2">{label}</p>
      <p className={strong ? 'font-tebal' : 'font-tegas'}>{formatVersionLabel(name)}</p>
    </div>
  );
}
