import { GalatTidakTersedia } from './availability';

/** What the person chose, null when the choice was closed. */
export function pickFile(accept: string): Promise<File | null> {
  return pick({ accept });
}

/** A picture from the gallery, or from the camera where the device has one. */
export function pickPicture(source: 'gallery' | 'camera' = 'gallery'): Promise<File | null> {
  return pick({ accept: 'image/*', ...(source === 'camera' && { capture: 'environment' }) });
}

function pick(attributes: { accept: string; capture?: string }): Promise<File | null> {
  // Some seconds after a touch the browser opens nothing any more, and tells nobody.
  if (!navigator.userActivation.isActive) {
    const what = attributes.capture ? 'Kamera' : 'Pilihan berkas';
    return Promise.reject(new GalatTidakTersedia(`${what} belum terbuka. Ketuk sekali lagi.`));
  }
  return new Promise((resolve) => {
    const input = document.createElement('input');
    for (const [name, value] of Object.entries({ type: 'file', ...attributes }))
      input.setAttribute(name, value);
    const finish = () => {
      input.remove();
      resolve(input.files?.[0] ?? null);
    };
    input.addEventListener('change', finish);
    input.addEventListener('cancel', finish);
    // Outside the page it could be cleared away while the person is still choosing.
    input.hidden = true;
    document.body.append(input);
    input.click();
  });
}
