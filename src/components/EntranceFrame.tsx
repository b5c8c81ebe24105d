import type { ReactNode } from 'react';
import { AppLogo } from './AppLogo';
import { Drawing, TiledFloor } from './ui/Drawing';

/** The café's floor beside what brings a person in: above it on a phone, at its left on a wide screen. */
export function EntranceFrame({ children }: { children: ReactNode }) {
  return (
    <div className="group/pintu flex h-full flex-col overflow-y-auto lebar:flex-row lebar:overflow-hidden">
      {/* On a small phone the floor gives its height to the keys below; on one lying down the logo does, too. */}
      <div className="flex min-h-17 flex-col-reverse tegak:max-lebar:ceper:group-has-data-pin/pintu:hidden lebar:w-120 lebar:shrink-0 lebar:flex-col">
        <AppLogo className="mx-auto w-full max-w-120 shrink-0 px-4 pt-5 lebar:bg-kertas lebar:px-8 lebar:py-6" />
        <div className="relative h-24 overflow-hidden tegak:h-80 lebar:h-auto lebar:flex-1" aria-hidden>
          <TiledFloor className="absolute inset-0 size-full" />
          <div className="absolute top-10 left-1/2 hidden w-140 -translate-x-1/2 tegak:block lebar:top-25 lebar:left-14 lebar:translate-x-0">
            <Drawing name="bundar" className="w-full" />
            <Drawing name="cappuccino" className="absolute top-[19%] left-[13%] w-[31%]" />
            <Drawing
              name="klepon"
              className="absolute top-[8%] left-[50%] w-[34%] lebar:top-[40%] lebar:left-[41%]"
            />
            <Drawing name="kopi-pandan" className="absolute top-[61%] left-[19%] w-[28%]" />
          </div>
        </div>
      </div>
      <div className="flex flex-1 shrink-0 flex-col px-4 py-5 tegak:max-lebar:pendek:py-2 lebar:overflow-y-auto lebar:py-3">
        <div className="mx-auto flex w-full max-w-112 flex-1 flex-col gap-4 tegak:flex-none lebar:my-auto">
          {children}
        </div>
      </div>
    </div>
  );
}
