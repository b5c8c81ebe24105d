import { useEffect, useState, type ReactNode } from 'react';

/** Once the next picture stands on the screen: for what may wait until a touch has been answered. */
export function afterNextFrame(act: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(act);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** Draws its children a frame later than the rest, in the room that the given classes keep for them. */
export function NextFrame({ room, children }: { room: string; children: ReactNode }) {
  const [isTurn, setTurn] = useState(false);
  useEffect(() => afterNextFrame(() => setTurn(true)), []);
  return isTurn ? children : <div className={room} />;
}
