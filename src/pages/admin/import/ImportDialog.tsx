import { FileSpreadsheet } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { IMPORT_ROW_LIMIT, type ImportKind } from '@/services/import/specs';
import type { ImportErrorContent } from './import-errors';
import { ImportPreview } from './ImportPreview';
import { useImport } from './use-import';

const IMPORT_DIALOG_TEXTS = {
  menu: {
    title: 'Impor Menu',
    label: 'menu',
    columns: 'Nama Menu dan Harga Jual wajib diisi. Kategori, HPP dan Deskripsi boleh kosong.',
  },
  bahan: {
    title: 'Impor Bahan Baku',
    label: 'bahan baku',
    columns: 'Nama Bahan dan Satuan wajib diisi. Harga Beli per Satuan dan Stok Minimum boleh kosong.',
  },
};

type Import = ReturnType<typeof useImport>;

/** Brings many rows in at once. Nothing is stored before people have seen what was found. */
export function ImportDialog({
  kind,
  userId,
  onClose,
}: {
  kind: ImportKind;
  userId: string;
  onClose: () => void;
}) {
  const { title, label, columns } = IMPORT_DIALOG_TEXTS[kind];
  const run = useImport(kind, userId);
  const { result, step, busy } = run;
  if (step === 'selesai' && result) {
    return (
      <ModalDialog
        role="dialog"
        title={title}
        footer={
          <Button kind="aksi" onClick={onClose}>
            Selesai
          </Button>
        }
      >
        <Saved run={run} label={label} />
      </ModalDialog>
    );
  }
  return (
    <>
      <ModalDialog
        role="dialog"
        title={title}
        closeLabel="Tutup"
        onClose={onClose}
        footer={
          step === 'pratinjau' && result ? (
            <Button
              kind="aksi"
              busy={busy === 'simpan' && 'Menyimpan...'}
              disabled={result.galat > 0 || result.siap === 0 || busy !== null}
              onClick={run.save}
            >
              Impor {result.siap} {label}
            </Button>
          ) : (
            <Button
              kind="aksi"
              busy={busy === 'periksa' && 'Memeriksa...'}
              disabled={!run.file || busy !== null}
              onClick={run.check}
            >
              Periksa berkas
            </Button>
          )
        }
      >
        {run.mode === 'lokal' && (
          <Notice>
            Tablet ini tidak tersambung ke pusat. Template diambil dari aplikasi dan data diperiksa lalu
            disimpan langsung di tablet ini.
          </Notice>
        )}
        <TemplateStep run={run} columns={columns} />
        <FileStep run={run} />
        {run.warning && <Notice tone="bahaya">{run.warning}</Notice>}
        {(busy === 'periksa' || busy === 'simpan') && (
          <ProgressBar
            share={null}
            label={busy === 'periksa' ? `Memeriksa ${run.file?.name}` : `Menyimpan ${result?.siap} ${label}`}
          />
        )}
        {step === 'pratinjau' && result && <ImportPreview result={result} />}
      </ModalDialog>
      {run.alert && <ErrorAlert content={run.alert} onClose={run.understood} />}
    </>
  );
}

function TemplateStep({
  run: { busy, download, template, share },
  columns,
}: {
  run: Import;
  columns: string;
}) {
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-tebal">1. Unduh template</h3>
      <p className="text-label">Isi template di Excel, WPS atau Google Sheets. {columns}</p>
      <div className="grid grid-cols-2 gap-3">
        <Button size="sedang" disabled={busy !== null} onClick={() => download('xlsx')}>
          {busy === 'unduh' ? 'Mengunduh...' : 'Template Excel'}
        </Button>
        <Button size="sedang" disabled={busy !== null} onClick={() => download('csv')}>
          Template CSV
        </Button>
      </div>
      <p className="text-kecil text-tinta-2">
        Kalau mengisi di Microsoft Excel pakai Template Excel. Template CSV cocok untuk Google Sheets atau
        aplikasi lain.
      </p>
      {template && (
        <>
          <p className="text-label wrap-anywhere">Tersimpan di {template.lokasi}</p>
          <Button size="sedang" disabled={busy !== null} onClick={share}>
            Bagikan atau buka
          </Button>
        </>
      )}
    </section>
  );
}

function FileStep({ run: { busy, file, pick } }: { run: Import }) {
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-tebal">2. Unggah berkas yang sudah diisi</h3>
      <p className="text-label">
        Berkas .xlsx atau .csv, maksimal {IMPORT_ROW_LIMIT} baris. Diperiksa dulu sebelum ada yang disimpan.
      </p>
      <Button
        size="sedang"
        className="justify-start"
        icon={<FileSpreadsheet className="size-5.5 shrink-0" aria-hidden />}
        disabled={busy !== null}
        onClick={() => void pick()}
      >
        <span className="truncate">{file?.name ?? 'Pilih berkas XLSX atau CSV'}</span>
      </Button>
    </section>
  );
}

function Saved({ run: { result, mode, arrived }, label }: { run: Import; label: string }) {
  const arrival =
    mode === 'lokal'
      ? 'Data baru sudah tersimpan di tablet ini.'
      : arrived === null
        ? 'Data baru sedang ditarik dari pusat ke perangkat ini...'
        : arrived
          ? 'Data baru sudah tampil di perangkat ini.'
          : 'Data sudah tersimpan di pusat dan akan muncul di perangkat ini pada sinkron berikutnya.';
  return (
    <>
      <Notice tone="baik">
        {result!.tersimpan} {label} berhasil ditambahkan.
      </Notice>
      {result!.kategori_baru && <p>Kategori baru: {result!.kategori_baru.join(', ')}.</p>}
      <p>{arrival}</p>
      {result!.catatan.map((note) => (
        <p key={note} className="text-label text-tinta-2">
          {note}
        </p>
      ))}
    </>
  );
}

function ErrorAlert({ content, onClose }: { content: ImportErrorContent; onClose: () => void }) {
  return (
    <ModalDialog
      title={content.judul}
      message={content.pesan}
      footer={
        <Button kind="aksi" onClick={onClose}>
          Mengerti
        </Button>
      }
    >
      {content.daftar.map(({ label, items }) => (
        <section key={label}>
          <h3 className="text-label font-tebal">{label}</h3>
          <ul className="list-disc pl-5 text-label">
            {items.map((item) => (
              <li key={item} className="wrap-anywhere">
                {item}
              </li>
            ))}
          </ul>
        </section>
      ))}
      {content.saran && <Notice>{content.saran}</Notice>}
    </ModalDialog>
  );
}
