/*
 * Shows what the last task of the screen has to say, in a notice that sticks to the top until it
 * is closed through forget.
 */
import { X } from 'lucide-react';
import { IconButton } from '@/components/ui/IconButton';
import { Notice } from '@/components/ui/Notice';
import type { ScreenTask } from './use-screen-task';

/** Stays in sight wherever its button stands. */
export function TaskResult({ task: { success, error, forget } }: { task: ScreenTask }) {
  // An error goes before a success, and the tone below follows the same choice.
  const text = error || success;
  if (!text) return null;
  return (
    <div className="sticky top-0 z-10">
      <Notice
        tone={error ? 'bahaya' : 'baik'}
        action={<IconButton label="Tutup pesan" icon={<X />} className="-my-2 -mr-2" onClick={forget} />}
      >
        {text}
      </Notice>
    </div>
  );
}
