/** Those who follow something. None of them can hold up the others, or make whoever tells them fail. */
export interface Listeners<News> {
  /** Returns the way to stop. */
  add: (listener: (news: News) => void) => () => void;
  tell: (news: News) => void;
}

export function createListeners<News = void>(failureText: string): Listeners<News> {
  const listeners = new Set<(news: News) => void>();
  return {
    add(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    tell(news) {
      for (const listener of listeners) {
        try {
          listener(news);
        } catch (error) {
          console.error(failureText, error);
        }
      }
    },
  };
}
