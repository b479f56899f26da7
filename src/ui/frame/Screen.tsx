import { Children, type ComponentType, createContext, createElement, type ReactNode, use } from 'react';
import {
  FlatList,
  Modal,
  ScrollView,
  type ScrollViewProps,
  SectionList,
  StatusBar,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import {
  KeyboardAwareFlatList,
  KeyboardAwareScrollView,
  KeyboardAwareSectionList,
} from '@/platform/keyboard';

import { colors } from '../basics/theme';
import { useBottomInset } from '../basics/useBottomInset';
import { useScreenFocus } from '../basics/useScreenFocus';
import { stylesOf, type UtilityClass } from '../basics/utilityStyles';
import { KeyboardAwareList, List } from '../lists/List';
import { BottomSheet } from '../overlay/BottomSheet';
import { CardDialog } from '../overlay/CardDialog';
import { Overlay } from '../overlay/Overlay';
import { hasVerticalScroller, isVerticalScroller } from './screenContent';

type Edge = 'top' | 'left' | 'right' | 'bottom';

type ScreenProps = {
  children?: ReactNode;
  backgroundColor?: string;
  /** Colour of the status bar's icons: dark for a light background, light for a dark one. */
  statusBarStyle?: 'dark' | 'light';
  statusBarColor?: string;
  /** Where the content keeps clear of the system's bars and cut-outs. */
  safeAreaEdges?: readonly Edge[];
  /** Keeps the content from scrolling as a whole, for example a map. */
  still?: boolean;
  style?: StyleProp<ViewStyle>;
  classes?: readonly UtilityClass[];
};

const ALL_EDGES: readonly Edge[] = ['top', 'left', 'right', 'bottom'];

const keyboardAware = new Map<unknown, ComponentType<never>>([
  [ScrollView, KeyboardAwareScrollView],
  [FlatList, KeyboardAwareFlatList],
  [List, KeyboardAwareList],
  [SectionList, KeyboardAwareSectionList],
  [KeyboardAwareScrollView, KeyboardAwareScrollView],
  [KeyboardAwareFlatList, KeyboardAwareFlatList],
  [KeyboardAwareList, KeyboardAwareList],
  [KeyboardAwareSectionList, KeyboardAwareSectionList],
]);
const kinds = {
  scrollers: new Set(keyboardAware.keys()),
  modals: new Set<unknown>([Modal, Overlay, BottomSheet, CardDialog]),
};

/**
 * Frame of every screen: avoids the system bars and scrolls the focused field above the keyboard. Content
 * without a vertical list or scroll view scrolls as a whole; lists that are direct children scroll by
 * themselves.
 */
export function Screen({
  children,
  backgroundColor = colors.page,
  statusBarStyle = 'dark',
  statusBarColor = 'transparent',
  safeAreaEdges = ALL_EDGES,
  still = false,
  style,
  classes,
}: ScreenProps) {
  const insets = useSafeAreaInsets();
  const focused = useScreenFocus();
  const bottomInset = useBottomInset();
  const bottom = safeAreaEdges.includes('bottom') ? bottomInset : 0;
  const [top, left, right] = (['top', 'left', 'right'] as const).map((edge) =>
    safeAreaEdges.includes(edge) ? insets[edge] : 0,
  );
  const ownScroll = still || hasVerticalScroller(children, kinds);
  const bars = {
    top: barReach(insets.top, safeAreaEdges.includes('top'), ownScroll),
    bottom: barReach(bottomInset, safeAreaEdges.includes('bottom'), ownScroll),
  };
  const contentStyle = [style, stylesOf(classes)];

  return (
    <View
      style={[
        styles.fill,
        { backgroundColor, paddingTop: top, paddingLeft: left, paddingRight: right },
        ownScroll && { paddingBottom: bottom },
      ]}
    >
      {focused && (
        <StatusBar barStyle={`${statusBarStyle}-content`} translucent backgroundColor="transparent" />
      )}
      <BarContext value={bars}>
        {ownScroll ? (
          <View style={[styles.fill, contentStyle]}>
            {Children.map(children, (child) => clearOfKeyboard(child, bottom))}
          </View>
        ) : (
          <KeyboardAwareScrollView
            contentContainerStyle={[styles.grow, { paddingBottom: bottom }]}
            keyboardShouldPersistTaps="handled"
            keyboardDismissMode="on-drag"
            showsVerticalScrollIndicator={false}
          >
            <View style={[styles.grow, contentStyle]}>{children}</View>
          </KeyboardAwareScrollView>
        )}
      </BarContext>
      {statusBarColor !== 'transparent' && (
        <View style={[styles.statusBar, { height: insets.top, backgroundColor: statusBarColor }]} />
      )}
    </View>
  );
}

function clearOfKeyboard(child: ReactNode, bottom: number): ReactNode {
  if (!isVerticalScroller(child, kinds)) return child;
  const props = child.props as ScrollViewProps;
  const own = StyleSheet.flatten(props.contentContainerStyle) ?? {};
  const ownBottom = own.paddingBottom ?? own.paddingVertical ?? own.padding;
  return createElement(
    keyboardAware.get(child.type) as ComponentType<ScrollViewProps>,
    {
      keyboardShouldPersistTaps: 'handled',
      keyboardDismissMode: 'on-drag',
      ...props,
      key: child.key,
      contentContainerStyle: {
        ...own,
        paddingBottom: (typeof ownBottom === 'number' ? ownBottom : 0) + bottom,
      },
    } as ScrollViewProps,
  );
}

/**
 * `outside`: how far a bar at the screen's edge extends its background beneath the system bar. `inside`: how
 * far it keeps its own content away from the edge.
 */
type BarReach = { outside: number; inside: number };

function barReach(inset: number, keptClear: boolean, ownScroll: boolean): BarReach {
  if (!keptClear) return { outside: 0, inside: inset };
  return ownScroll ? { outside: inset, inside: inset } : { outside: 0, inside: 0 };
}

const BarContext = createContext<Record<'top' | 'bottom', BarReach> | null>(null);

/** Returns the spacing for a header or bar at the top or bottom edge of the screen. */
export function useBarStyle(edge: 'top' | 'bottom', padding = 0): ViewStyle {
  const reach = use(BarContext)?.[edge] ?? { outside: 0, inside: 0 };
  return edge === 'top'
    ? { marginTop: -reach.outside, paddingTop: padding + reach.inside }
    : { marginBottom: -reach.outside, paddingBottom: padding + reach.inside };
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  grow: { flexGrow: 1 },
  statusBar: { position: 'absolute', top: 0, left: 0, right: 0 },
});
