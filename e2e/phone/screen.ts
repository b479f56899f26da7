import type { View } from './engine/View';

/** A whole text, or a pattern. */
export type Name = string | RegExp;

export const fits = (name: Name, text: unknown): boolean =>
  typeof text === 'string' && (typeof name === 'string' ? text.trim() === name : name.test(text));

/** A view on the screen with its ancestors, outermost first. */
export interface Shown {
  view: View;
  around: View[];
}

const isHidden = ({ props }: View) =>
  props.display === 'none' ||
  props.activityState === 0 ||
  props.importantForAccessibility === 'no-hide-descendants';

/** Returns the visible views in drawing order. Of a stack of screens, only the top one is visible. */
export function shownViews(views: View[], around: View[] = []): Shown[] {
  return views
    .filter((view) => !isHidden(view))
    .flatMap((view) => {
      const inner = view.name === 'RNSScreenStack' ? view.children.slice(-1) : view.children;
      return [{ view, around }, ...shownViews(inner, [...around, view])];
    });
}

export const isInput = (view: View): boolean => view.name === 'AndroidTextInput';

/** Removes icons, which are characters from Unicode's private use areas. */
const withoutIcons = (text: string) => text.replace(/\p{Co}/gu, '').trim();

/** Returns the text of a text or input; empty for other views. */
export function writingOf(view: View): string {
  if (isInput(view)) return view.props.text || view.props.placeholder || '';
  return view.name === 'RCTText' ? withoutIcons(view.text) : '';
}

export const isNamed = (view: View, name: Name): boolean =>
  [
    view.isText ? withoutIcons(view.text) : writingOf(view),
    view.props.accessibilityLabel,
    view.props.placeholder,
    view.props.testID,
  ].some((text) => text && fits(name, text));

/** Returns the views that can be touched: not those below a dialog, disabled, or transparent to touches. */
export function reachable(shown: Shown[]): Shown[] {
  const dialog = shown.findLastIndex(
    ({ view }) => view.givenProps['aria-modal'] || view.givenProps.accessibilityViewIsModal,
  );
  const isOff = ({ props }: View) => props.pointerEvents === 'none' || props.editable === false;
  return shown.slice(Math.max(0, dialog)).filter(({ view, around }) => ![...around, view].some(isOff));
}

/** Returns whether a touch on the view has a handler that isn't disabled. */
export function takesTouches({ view, around }: Shown): boolean {
  if (view.name === 'AndroidSwitch') return view.props.enabled !== false;
  const taker = [...around, view].findLast(
    ({ name, givenProps }) => givenProps.onResponderGrant && !name.endsWith('ScrollView'),
  );
  return taker !== undefined && !taker.props.accessibilityState?.disabled;
}
