import { expect, onTestFinished, test, vi } from 'vitest';
import { noteFound, tellMissing } from './missing-articles';
import { isToastShown, withdrawToast } from './ui/Toast';

test('articles that are missing within one frame are said together, without those that are found since', () => {
  vi.stubGlobal('requestAnimationFrame', vi.fn());
  vi.stubGlobal('cancelAnimationFrame', vi.fn());
  const textOf = (codes: string) => `${codes} belum masuk keranjang. Cari barangnya di menu.`;
  onTestFinished(() => {
    withdrawToast(textOf('8992'));
    vi.unstubAllGlobals();
  });
  tellMissing('8991', 'Cari barangnya di menu.');
  tellMissing('8992', 'Cari barangnya di menu.');
  expect(isToastShown(textOf('8991, 8992'))).toBe(true);
  noteFound('8991');
  expect(isToastShown(textOf('8992'))).toBe(true);
});
