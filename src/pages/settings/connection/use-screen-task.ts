import { useState } from 'react';
import { useSave } from '@/components/use-save';

interface Task {
  work: () => Promise<string | void>;
}

/**
 * What the buttons of this screen do, one thing at a time, and what to say of the last: its result stays until
 * the next one, as it often names the next step.
 */
export function useScreenTask() {
  const [name, setName] = useState('');
  const { save, busy, result, error, forget } = useSave<Task, string | void>(({ work }) => work(), {
    fallback: 'Belum berhasil. Coba lagi.',
  });
  return {
    run: (work: () => Promise<string | void>, called = '') => {
      setName(called);
      save({ work });
    },
    busy,
    isRunning: (called: string) => busy && name === called,
    success: result || null,
    error,
    forget,
  };
}

export type ScreenTask = ReturnType<typeof useScreenTask>;
