import { useSyncExternalStore } from 'react';

export interface Viewport {
  isLargeTablet: boolean;
  isSmallTablet: boolean;
  isPhone: boolean;
  isShortViewport: boolean;
  width: number;
  height: number;
}

let current = measure();

export function useViewport(): Viewport {
  return useSyncExternalStore(subscribe, () => current);
}

function subscribe(listener: () => void): () => void {
  const update = () => {
    current = measure();
    listener();
  };
  if (current.width !== window.innerWidth || current.height !== window.innerHeight) current = measure();
  window.addEventListener('resize', update);
  return () => window.removeEventListener('resize', update);
}

function measure(): Viewport {
  const { innerWidth: width, innerHeight: height } = window;
  return {
    isLargeTablet: width >= 1024,
    isSmallTablet: width < 1024,
    isPhone: width < 640,
    isShortViewport: height < 480,
    width,
    height,
  };
}
