import { useInRouterContext, useLocation, useNavigate } from 'react-router';
import { leaveScreen } from '@/components/leave-screen';
import { useScreenFacts } from '@/components/use-screen-facts';
import { menuTextOf, screenAt, titleOf, type ScreenId } from '@/lib/shell/screens';
import { mayOpen, pathNamedIn, screensNamedIn } from '@/lib/shell/way-on';
import { Button } from './Button';

/** The button to where a message sends its reader, null for one that names no place. */
export function wayOn(message: string, className = 'text-tinta', onLeave?: () => void) {
  const screens = screensNamedIn(message);
  const way = { message, screens, className, onLeave };
  return screens.length > 0 ? <WayOn {...way} /> : null;
}

interface WayOnProps {
  message: string;
  screens: ScreenId[];
  className: string;
  /** Where the message would otherwise stay above the screen there. */
  onLeave?: () => void;
}

/** While the app starts, or once it has ended, there is nowhere to go. */
function WayOn(way: WayOnProps) {
  return useInRouterContext() ? <ButtonThere {...way} /> : null;
}

/** Leads to the first of these screens that the person may open, by the name that the message gives it. */
function ButtonThere({ message, screens, className, onLeave }: WayOnProps) {
  const facts = useScreenFacts();
  const here = screenAt(useLocation().pathname);
  const navigate = useNavigate();
  const screen = facts && screens.find((id) => mayOpen(id, facts));
  if (!screen || screen === here) return null;
  const title = titleOf(screen, facts);
  const name = message.includes(title) ? title : menuTextOf(screen, facts).label;
  return (
    <Button
      size="sedang"
      className={`shrink-0 ${className}`}
      onClick={() =>
        leaveScreen(() => {
          onLeave?.();
          void navigate(pathNamedIn(message, screen));
        })
      }
    >
      {name.startsWith('Buka ') ? name : `Buka ${name}`}
    </Button>
  );
}
