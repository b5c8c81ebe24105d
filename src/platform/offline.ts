/**
 * Lets the browser keep all of the app's files, so that the next start and screens not opened yet need
 * no network. A native shell brings the files along.
 */
export async function keepAppOffline(): Promise<void> {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return;
  try {
    const { waiting } = await navigator.serviceWorker.register(
      `${import.meta.env.BASE_URL}service-worker.js`,
    );
    if (!waiting) return;
    // A version that arrived while the app was in use takes over now, before anybody works.
    navigator.serviceWorker.addEventListener('controllerchange', () => location.reload(), { once: true });
    waiting.postMessage('ambil alih');
  } catch (error) {
    console.warn('Aplikasi belum tersimpan untuk dipakai tanpa internet.', error);
  }
}
