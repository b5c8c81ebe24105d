import { beforeEach, expect, test, vi } from 'vitest';
import { stored } from '#test/local-storage';
import {
  clearEntryMode,
  entryModeVersion,
  readEntryMode,
  saveEntryMode,
  subscribeEntryMode,
} from './pintu-masuk';

beforeEach(() => stored.clear());

test('the kitchen door is remembered for the person who took it, never for superiors', async () => {
  await saveEntryMode('dapur', 'ani');
  expect(await readEntryMode('ani', 'cashier')).toBe('dapur');
  expect(await readEntryMode('budi', 'cashier')).toBeNull();
  expect(await readEntryMode('ani', 'manager')).toBeNull();
  stored.delete('pintu_masuk_pengguna');
  expect(await readEntryMode('budi', 'cashier')).toBe('dapur');
});

test('screens hear of every change, also of one that could not be stored', async () => {
  const heard = vi.fn();
  const before = entryModeVersion();
  const stop = subscribeEntryMode(heard);
  vi.spyOn(stored, 'set').mockImplementationOnce(() => {
    throw new Error('penuh');
  });
  await saveEntryMode('kasir');
  await clearEntryMode();
  stop();
  await clearEntryMode();
  expect(heard).toHaveBeenCalledTimes(2);
  expect(entryModeVersion()).toBe(before + 3);
});
