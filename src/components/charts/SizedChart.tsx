import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';

interface Size {
  width: number;
  height: number;
}

/** Draws a chart for exactly the room that it has, and anew when that changes. */
export function SizedChart({ children }: { children: (size: Size) => ReactNode }) {
  const frame = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState<Size | null>(null);
  useLayoutEffect(() => {
    const { current } = frame;
    const measure = () => setSize({ width: current!.clientWidth, height: current!.clientHeight });
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current!);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={frame} className="size-full overflow-hidden">
      {size && size.width > 0 && children(size)}
    </div>
  );
}
