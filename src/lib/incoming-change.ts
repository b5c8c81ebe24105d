type Listener = () => void;

const listeners = new Set<Listener>();

/** Something has come from outside: orders, guests' payments, reservations. Whoever lists them reads anew. */
export function notifyIncomingChange(): void {
  for (const listener of listeners) {
    try {
      listener();
    } catch (error) {
      console.warn('[masuk] sebuah daftar gagal dimuat ulang', error);
    }
  }
}

/** Returns the way to stop listening. */
export function onIncomingChange(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
