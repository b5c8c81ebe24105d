/*
 * Turns the screen table into the grouped list behind the menu, and narrows that list by a typed
 * search. buildMenuCatalogue asks entriesOf for the rows of each group, where each row's own test
 * decides whether it is in, then drops groups that end up empty. filterMenuCatalogue works on that
 * result, so a search can't bring up a row that the person wasn't offered.
 */
import {
  MENU_GROUPS,
  SCREENS,
  wordsOf,
  type ScreenDefinition,
  type ScreenFacts,
  type ScreenIcon,
} from './screens';

export interface MenuEntry {
  id: string;
  label: string;
  ket: string;
  jalur: string;
  /** Other words that people look for it by. */
  kata: readonly string[];
  icon: ScreenIcon;
}

export interface MenuGroup {
  id: string;
  judul: string;
  butir: MenuEntry[];
}

/** What somebody who came through the kitchen's door works with. */
const KITCHEN_STATION = ['dapur', 'produksi', 'absensi'];

/** Every screen that the person may open, by area. */
export function buildMenuCatalogue(facts: ScreenFacts): MenuGroup[] {
  const { stasiunDapur, pengaturan } = facts.menu;
  const groups = Object.entries(MENU_GROUPS).map(([id, judul]) => ({
    id,
    judul,
    butir: entriesOf(id, facts),
  }));
  // At the kitchen door the station's rows are gathered from all groups into one called Dapur,
  // followed by the device group. Elsewhere the settings group goes unless menu.pengaturan is
  // true.
  const shown = stasiunDapur
    ? [
        {
          id: 'dapur',
          judul: 'Dapur',
          butir: groups.flatMap(({ butir }) => butir.filter(({ id }) => KITCHEN_STATION.includes(id))),
        },
        ...groups.filter(({ id }) => id === 'perangkat'),
      ]
    : groups.filter(({ id }) => pengaturan || id !== 'pengaturan');
  return shown.filter(({ butir }) => butir.length > 0);
}

/** Entries in which every word of the search occurs, whatever its accents and letter case. */
export function filterMenuCatalogue(catalogue: MenuGroup[], search: string): MenuGroup[] {
  const words = plain(search).split(' ').filter(Boolean);
  if (words.length === 0) return catalogue;
  return catalogue
    .map((group) => ({
      ...group,
      butir: group.butir.filter((entry) => {
        // The group's title counts too, so 'pengaturan usaha' finds the whole settings group, even
        // rows whose own words don't say it.
        const text = plain([entry.label, entry.ket, group.judul, ...entry.kata].join(' '));
        return words.every((word) => text.includes(word));
      }),
    }))
    .filter((group) => group.butir.length > 0);
}

function entriesOf(groupId: string, facts: ScreenFacts): MenuEntry[] {
  // A screen's menu may be one row, several or absent; wrapping and flattening makes a list of
  // each.
  return Object.values<ScreenDefinition>(SCREENS).flatMap(({ path, title, icon: sign, menu = [] }) =>
    [menu]
      .flat()
      .filter(({ group, shown }) => group === groupId && shown(facts))
      .map(({ id, label = title, detail, words = [], query, icon = sign }) => ({
        id,
        label: wordsOf(label, facts),
        ket: wordsOf(detail, facts),
        jalur: query ? `${path}?${query}` : path,
        kata: words,
        icon: icon as ScreenIcon,
      })),
  );
}

/**
 * NFKD splits an accented letter into letter and mark, and the mark is then removed: '  PRÍNTER!'
 * becomes 'printer'. Runs of other signs become single spaces.
 */
function plain(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}
