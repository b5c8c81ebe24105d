import { useState } from 'react';
import { dishDrawing } from './dish-drawing';
import { DISH_GROUNDS, dishPicture } from './dish-picture';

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
  const shownPhoto = photo !== unreadable && photo;
  return (
    <span
      aria-hidden
      className={`grid size-12 shrink-0 place-items-center rounded-tombol bg-size-[2.5rem] text-[0.75rem] ${DISH_GROUNDS[ground]} ${shownPhoto ? '' : dishDrawing(drawing)}`}
    >
      {shownPhoto ? (
        <img
          src={shownPhoto}
          alt=""
          decoding="async"
          // Its own corners cost less than a ground that cuts whatever lies on it.
          className="size-full rounded-[inherit] object-cover"
          onError={() => setUnreadable(shownPhoto)}
        />
      ) : (
        letters
      )}
    </span>
  );
}
