import { useState } from 'react';
import { DISH_GROUNDS, dishPicture } from './dish-picture';
import { Drawing } from './Drawing';

/** A dish in a list: its photo, else the drawing that also stands at the counter. */
export function DishThumbnail({
  name,
  category,
  photo,
}: {
  name: string;
  category?: string | null;
  photo?: string | null;
}) {
  const [unreadable, setUnreadable] = useState<string>();
  const { drawing, letters, ground } = dishPicture(name, category ?? '');
  return (
    <span className={`grid size-12 shrink-0 place-items-center rounded-tombol ${DISH_GROUNDS[ground]}`}>
      {photo && photo !== unreadable ? (
        <img
          src={photo}
          alt=""
          decoding="async"
          // Its own corners cost less than a ground that cuts whatever lies on it.
          className="size-full rounded-[inherit] object-cover"
          onError={() => setUnreadable(photo)}
        />
      ) : (
        <Drawing name={drawing} letters={letters} className="w-10" />
      )}
    </span>
  );
}
