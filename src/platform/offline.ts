/**
 * Lets the browser keep all of the app's files, so that the next start and screens not opened yet need
 * no network. A native shell brings the files along.
 */
export async function keepAppOffline(): Promise<void> {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return;
  try {
    const kept = await navigator.serviceWorker.register(`${import.meta.env.BASE_URL}service-worker.js`);
    // A version that arrived while the app was in use takes over now, before anybody works.
    if (kept.waiting) return takeOver(kept.waiting);
    let isTouched = false;
    for (const touch of ['pointerdown', 'keydown']) {
      addEventListener(touch, () => (isTouched = true), { capture: true, once: true });
    }
    kept.addEventListener('updatefound', () => {
      const newcomer = kept.installing;
      newcomer?.addEventListener('statechange', () => {
        // One that arrives right after the start needn't wait for the next while nobody has touched the app.
        const isUpdate = newcomer.state === 'installed' && navigator.serviceWorker.controller;
        if (isUpdate && !isTouched) takeOver(newcomer);
      });
    });
  } catch (error) {
    console.warn('Aplikasi belum tersimpan untuk dipakai tanpa internet.', error);
  }
}

function takeOver(version: ServiceWorker): void {
  navigator.serviceWorker.addEventListener('controllerchange', () => location.reload(), { once: true });
  version.postMessage('ambil alih');
}
