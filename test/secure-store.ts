import { setSecureStore } from '@/platform/secure-store';

/** The device's secrets, readable for the test. */
export const secrets = new Map<string, string>();

setSecureStore({
  get: async (key) => secrets.get(key) ?? null,
  set: async (key, value) => void secrets.set(key, value),
  remove: async (key) => void secrets.delete(key),
});
