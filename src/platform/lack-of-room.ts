const NAME = 'QuotaExceededError';

/** As the browser says it itself, for where it is silent. */
export function lackOfRoom(): DOMException {
  return new DOMException('disk is full', NAME);
}

/** Also one that a worker has passed on. */
export function isLackOfRoom(error: unknown): boolean {
  return error instanceof Error && error.name === NAME;
}
