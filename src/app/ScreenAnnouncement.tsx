import { useEffect } from 'react';
import { useScreenTitle } from '@/components/use-screen-title';

/** Tells the browser's tab, and whoever can't see the screen, that a new one is there. */
export function ScreenAnnouncement() {
  const title = useScreenTitle();
  useEffect(() => {
    document.title = title ? `${title} · Sorvena` : 'Sorvena';
  }, [title]);
  return (
    <p role="status" className="sr-only">
      {title}
    </p>
  );
}
