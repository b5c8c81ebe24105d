import { standIn } from './stand-in';

/** What the device's preferences hold: Node has no local storage of its own. */
export const stored = new Map<string, string>();

standIn('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => stored.set(key, value),
  removeItem: (key: string) => stored.delete(key),
});
