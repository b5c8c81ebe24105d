import { expect, onTestFinished, test, vi } from 'vitest';
import { enqueuePrint } from '@/printing/print-queue';
import { useAuthStore } from '@/stores/auth.store';
import { whileStoringCart } from '@/stores/cart-storing';
import { recoverLostFiles } from './lost-files';

test('a sale that is still being stored as its cashier locks the tablet ends before the page starts anew', async () => {
  const page = new EventTarget();
  const reload = vi.fn();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('document', { querySelector: () => null });
  vi.stubGlobal('navigator', { serviceWorker: { controller: {} } });
  vi.stubGlobal('location', { reload });
  const stop = recoverLostFiles();
  const session = useAuthStore.getState();
  onTestFinished(() => {
    stop();
    useAuthStore.setState(session);
    vi.unstubAllGlobals();
  });
  page.dispatchEvent(new Event('vite:preloadError'));
  const lock = async () => {
    useAuthStore.setState({ isLocked: false, currentUser: { id: 'kasir' } as never });
    useAuthStore.setState({ isLocked: true });
    await enqueuePrint(async () => {});
  };
  await whileStoringCart(lock);
  expect(reload).not.toHaveBeenCalled();
  await lock();
  expect(reload).toHaveBeenCalledOnce();
});
