import { EllipsisVertical } from 'lucide-react';
import { useState } from 'react';
import { ActionMenu, type ActionMenuItem } from './ActionMenu';
import { IconButton } from './IconButton';

/** What else can be done with a row, behind one button. */
export function MoreMenu({ label, groups }: { label: string; groups: ActionMenuItem[][] }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return (
    <>
      <IconButton
        label={label}
        icon={<EllipsisVertical />}
        aria-haspopup="menu"
        onClick={(event) => setAnchor(event.currentTarget)}
      />
      {anchor && <ActionMenu label={label} anchor={anchor} groups={groups} onClose={() => setAnchor(null)} />}
    </>
  );
}
