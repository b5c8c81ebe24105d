import { create } from 'zustand';

const SHOWN_MS = 3500;

interface Toast {
  id: number;
  text: string;
  failed: boolean;
}

const useToast = create<{ toast: Toast | null }>()(() => ({ toast: null }));
let timer: ReturnType<typeof setTimeout> | undefined;
let lastId = 0;

/** Says in passing what has just happened. The newest replaces the one before. */
export function showToast(text: string, { failed = false, ms = SHOWN_MS } = {}): void {
  clearTimeout(timer);
  lastId += 1;
  useToast.setState({ toast: { id: lastId, text, failed } });
  timer = setTimeout(hide, ms);
}

export function ToastHost() {
  const toast = useToast((state) => state.toast);
  return (
    <div
      aria-live="polite"
      className="pointer-events-none fixed inset-x-4 bottom-[calc(var(--bilah-owner)+16px)] z-110 flex justify-center"
    >
      {toast && (
        <button
          key={toast.id}
          type="button"
          onClick={hide}
          className={`pointer-events-auto rounded-bulat px-5 py-3 text-label font-tegas shadow-melayang ${toast.failed ? 'bg-bahaya text-pada-bahaya' : 'bg-tinta text-kertas'}`}
        >
          {toast.text}
        </button>
      )}
    </div>
  );
}

function hide(): void {
  useToast.setState({ toast: null });
}
