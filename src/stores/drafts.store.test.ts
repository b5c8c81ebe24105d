import { expect, onTestFinished, test, vi } from 'vitest';
import { todayWib } from '@/lib/time';
import { stored } from '#test/local-storage';

test('of what came back with the app, only lasting forms outlive a power cut: the others may be saved by then', async () => {
  const kept = (isLasting: boolean) => ({ draft: { amount: 50_000 }, day: todayWib(), isLasting });
  stored.set('sorvena-isian', JSON.stringify({ 'ibu:kas': kept(false), 'ibu:belanja': kept(true) }));
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }));
  onTestFinished(() => void vi.unstubAllGlobals());
  const { keepDrafts } = await import('./drafts.store');
  onTestFinished(keepDrafts());
  expect(JSON.parse(stored.get('sorvena-isian')!)).toEqual({ 'ibu:belanja': kept(true) });
});
