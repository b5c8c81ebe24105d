import { useEffect, useRef, useState, type CSSProperties, type ReactNode } from 'react';

const NEARBY = '600px 0px';

/**
 * A stretch of a long list that scrolls in the nearest `data-gulir`. Far from what can be seen, a gap of
 * its height stands for it: after much scrolling, a tap costs no more than at the top.
 */
export function ListStretch({
  className,
  style,
  children,
}: {
  className: string;
  style?: CSSProperties;
  children: ReactNode;
}) {
  const box = useRef<HTMLDivElement>(null);
  const [gap, setGap] = useState<number | null>(null);
  useEffect(() => {
    const element = box.current!;
    const observer = new IntersectionObserver(
      (entries) => {
        const isNear = entries.at(-1)!.isIntersecting;
        setGap((height) => (isNear ? null : (height ?? element.offsetHeight)));
      },
      { root: element.closest('[data-gulir]'), rootMargin: NEARBY },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  const isDrawn = gap === null;
  return (
    // Those that come leave it as it was laid out and painted.
    <div
      ref={box}
      className={isDrawn ? `contain-layout ${className}` : undefined}
      style={isDrawn ? style : { height: gap }}
    >
      {isDrawn && children}
    </div>
  );
}
