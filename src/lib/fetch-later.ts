const AGAIN_AFTER_MS = 3000;

/**
 * Code that the app can do without for a moment. What the network holds up comes once it is back: a failure would take
 * the whole app away.
 */
export async function fetchLater<Code>(fetchCode: () => Promise<Code>): Promise<Code> {
  for (;;) {
    try {
      return await fetchCode();
    } catch {
      await new Promise((resolve) => setTimeout(resolve, AGAIN_AFTER_MS));
    }
  }
}
