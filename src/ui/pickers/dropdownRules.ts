import type { IconName } from '../basics/Icon';

export type DropdownOption = {
  /** The first option commonly stands for all values, or for no choice, and has the empty text. */
  value: string;
  label: string;
  icon?: IconName;
  /** Colour of a small dot. */
  color?: string;
};

/** Filters options by label or value. The option with the empty value always stays. */
export function filterOptions(options: readonly DropdownOption[], search: string): readonly DropdownOption[] {
  const query = search.trim().toLowerCase();
  if (!query) return options;
  return options.filter(
    ({ value, label }) =>
      value === '' || label.toLowerCase().includes(query) || value.toLowerCase().includes(query),
  );
}

/** Position and size of the dropdown's field in the window. */
export type Anchor = { top: number; left: number; width: number; height: number };

type Surroundings = { windowHeight: number; keyboardHeight: number; searchable?: boolean };

const GAP = 4;
const LEAST_WINDOW = 240;
const MARGIN = 20;
const PANEL = { least: 120, most: 260, widest: 400 };
/** With less room below, and more above, the list opens upwards. */
const TIGHT = 150;
const SEARCH_ROW = 44;
const LEAST_LIST = 100;

/** Returns the position of the list, and the maximum height of the list and its options. */
export function placeList(anchor: Anchor, { windowHeight, keyboardHeight, searchable }: Surroundings) {
  const below = anchor.top + anchor.height + GAP;
  const room = Math.max(LEAST_WINDOW, windowHeight - keyboardHeight) - below;
  const height = Math.min(PANEL.most, Math.max(PANEL.least, room - MARGIN));
  const upwards = room < TIGHT && anchor.top > TIGHT;
  return {
    upwards,
    top: upwards ? anchor.top - height - GAP : below,
    left: anchor.left,
    width: Math.min(anchor.width, PANEL.widest),
    height,
    optionsHeight: searchable ? Math.max(LEAST_LIST, height - SEARCH_ROW) : height,
  };
}
