import { ImagePlus, LoaderCircle, X } from 'lucide-react';

export interface PickedPhoto {
  id: string;
  /** The picture's address; null when its file is gone. */
  src: string | null;
  isMain?: boolean;
}

/** Photos as tiles, with one more that adds the next. Choosing and keeping them is the caller's. */
export function PhotoPicker({
  label,
  photos,
  max = 1,
  busy,
  disabled,
  onAdd,
  onRemove,
  onMakeMain,
}: {
  label: string;
  photos: readonly PickedPhoto[];
  max?: number;
  busy?: boolean;
  disabled?: boolean;
  onAdd: () => void;
  onRemove: (id: string) => void;
  /** Where one of several stands for all. */
  onMakeMain?: (id: string) => void;
}) {
  const tile = 'relative aspect-4/3 overflow-hidden rounded-tombol bg-baki';
  return (
    <div role="group" aria-label={label}>
      <p className="mb-1 flex justify-between text-label text-tinta-2">
        {label}
        {max > 1 && (
          <span>
            {photos.length}/{max}
          </span>
        )}
      </p>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(136px,1fr))] gap-3">
        {photos.map(({ id, src, isMain }, place) => (
          <figure key={id} className="flex flex-col gap-1">
            <div className={tile}>
              {src ? (
                <img src={src} alt={`Foto ${place + 1}`} className="size-full object-cover" />
              ) : (
                <p className="flex size-full items-end p-2 text-kecil text-tinta-2">
                  Foto tidak ada di perangkat ini
                </p>
              )}
              <button
                type="button"
                aria-label={`Hapus foto ${place + 1}`}
                disabled={disabled || busy}
                onClick={() => onRemove(id)}
                className="absolute top-0 right-0 grid size-12 place-items-center"
              >
                <span className="grid size-8 place-items-center rounded-bulat bg-tinta text-kertas">
                  <X className="size-4.5" />
                </span>
              </button>
            </div>
            {onMakeMain &&
              (isMain ? (
                <figcaption className="grid min-h-12 place-items-center text-label font-tebal text-baik">
                  UTAMA
                </figcaption>
              ) : (
                <button
                  type="button"
                  disabled={disabled || busy}
                  onClick={() => onMakeMain(id)}
                  className="min-h-12 rounded-tombol text-label font-tegas active:bg-baki"
                >
                  Jadikan Utama
                </button>
              ))}
          </figure>
        ))}
        {photos.length < max && (
          <button
            type="button"
            disabled={disabled || busy}
            onClick={onAdd}
            className={`${tile} flex flex-col items-center justify-center gap-1 text-label font-tegas outline-2 -outline-offset-2 outline-garis-kuat outline-dashed active:bg-pilih-muda disabled:text-tinta-2`}
          >
            {busy ? (
              <LoaderCircle className="size-6 animate-spin" aria-hidden />
            ) : (
              <ImagePlus className="size-6" aria-hidden />
            )}
            {busy ? 'Menyiapkan…' : 'Tambah foto'}
          </button>
        )}
      </div>
    </div>
  );
}
