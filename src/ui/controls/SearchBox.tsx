import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, TextInput, View } from 'react-native';

import { dismissKeyboard, onKeyboard } from '@/platform/keyboard';

import { Icon } from '../basics/Icon';
import { Text } from '../basics/Text';
import {
  colors,
  hues,
  inputTextStyle,
  MAX_FONT_SCALE,
  MIN_TOUCH_SIZE,
  radius,
  shadow,
  space,
} from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { IconButton } from './Button';
import { usePlaceholderFit } from './usePlaceholderFit';
import { useTypedText } from './useTypedText';

type SearchBoxProps = {
  value: string;
  /** Called on every keystroke. Without `onSubmit` this filters the list. */
  onChange: (text: string) => void;
  /** Called by the keyboard's search key, the button or a history entry, even during a search. */
  onSubmit?: (text: string) => unknown;
  placeholder?: string;
  /** Text of the button at the right: "搜索". */
  button?: string;
  /** Disables the button; `busy` also shows a spinner. The keyboard's search key still works. */
  buttonState?: 'disabled' | 'busy';
  /** A small spinner in the field, while suggestions are on their way. */
  loading?: boolean;
  /** Called after the user has cleared the field. */
  onClear?: () => void;
  /** Turns off the keyboard's auto-correction and capitalisation. */
  verbatim?: boolean;
  history?: {
    entries: string[];
    onClear?: () => void;
    /** Called instead of `onSubmit` when a history entry is chosen. */
    onChoose?: (entry: string) => unknown;
  };
  /** Adds a shadow, for a search box over a map. */
  floating?: boolean;
  /** Draws only a bottom border, for a search box that is the first row of a list. */
  inList?: boolean;
  autoFocus?: boolean;
  onFocus?: () => void;
  onBlur?: () => void;
};

/** Pressing a history entry blurs the field first, so the history has to stay open a little longer. */
const BLUR_GRACE_MS = 200;

export function SearchBox({
  value,
  onChange,
  onSubmit,
  placeholder = '搜索',
  button,
  buttonState,
  loading,
  onClear,
  verbatim,
  history,
  floating,
  inList,
  autoFocus,
  onFocus,
  onBlur,
}: SearchBoxProps) {
  const [focused, setFocused] = useState(false);
  const fit = usePlaceholderFit(placeholder, value, space.s);
  const typed = useTypedText(value, onChange);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  const leave = (after = 0) => {
    clearTimeout(leaving.current);
    leaving.current = setTimeout(() => setFocused(false), after);
  };
  useEffect(() => {
    // The back button takes the keyboard away and leaves the field its focus.
    const stop = onKeyboard(({ visible }) => !visible && leave(BLUR_GRACE_MS));
    return () => {
      stop();
      clearTimeout(leaving.current);
    };
  }, []);
  const submit = (text: string, search = onSubmit) => {
    dismissKeyboard();
    leave();
    return search?.(text);
  };
  const choose = (entry: string) => {
    onChange(entry);
    void submit(entry, history?.onChoose);
  };
  const isBusy = buttonState === 'busy';
  const entries = history?.entries ?? [];
  return (
    <View style={styles.wrapper}>
      <View
        style={[styles.box, focused && styles.focused, floating && styles.floating, inList && styles.inList]}
      >
        <Icon name="magnifying-glass" color={colors.textMuted} />
        <TextInput
          {...typed}
          onSubmitEditing={({ nativeEvent }) => void submit(nativeEvent.text)}
          onFocus={() => {
            clearTimeout(leaving.current);
            setFocused(true);
            onFocus?.();
          }}
          onBlur={() => {
            leave(BLUR_GRACE_MS);
            onBlur?.();
          }}
          placeholder={placeholder}
          placeholderTextColor={colors.textMuted}
          aria-label={placeholder}
          role="searchbox"
          returnKeyType="search"
          maxFontSizeMultiplier={MAX_FONT_SCALE}
          autoFocus={autoFocus}
          autoCorrect={verbatim ? false : undefined}
          autoCapitalize={verbatim ? 'none' : undefined}
          onLayout={fit.onLayout}
          style={[styles.input, fit.style]}
        />
        {loading && <ActivityIndicator color={hues.primary.bright} />}
        {!!value && (
          <IconButton
            icon="circle-xmark"
            label="清空"
            color={colors.disabled}
            size={18}
            onPress={() => {
              onChange('');
              onClear?.();
            }}
          />
        )}
        {!!button && (
          <Touchable
            onPress={() => submit(value)}
            repeat
            disabled={!!buttonState}
            aria-busy={isBusy}
            style={styles.button}
          >
            <Text
              variant="emphasis"
              color={buttonState ? colors.disabled : hues.primary.strong}
              style={isBusy && styles.away}
            >
              {button}
            </Text>
            {isBusy && <ActivityIndicator color={hues.primary.strong} style={StyleSheet.absoluteFill} />}
          </Touchable>
        )}
      </View>
      {history && focused && !!entries.length && (
        <HistoryList entries={entries} onChoose={choose} onClear={history.onClear} />
      )}
    </View>
  );
}

type HistoryListProps = { entries: string[]; onChoose: (entry: string) => void; onClear?: () => void };

function HistoryList({ entries, onChoose, onClear }: HistoryListProps) {
  return (
    <View style={styles.list}>
      <View style={styles.listHead}>
        <Text variant="small" color={colors.textMuted}>
          搜索历史
        </Text>
        {onClear && (
          <Touchable onPress={onClear} aria-label="清空搜索历史" style={styles.clear}>
            <Text variant="small" color={hues.primary.strong}>
              清空
            </Text>
          </Touchable>
        )}
      </View>
      {entries.map((entry) => (
        <Touchable key={entry} onPress={() => onChoose(entry)} style={styles.entry}>
          <Icon name="clock-rotate-left" size={14} color={colors.disabled} />
          <Text numberOfLines={1} style={styles.entryText}>
            {entry}
          </Text>
        </Touchable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  wrapper: { gap: space.s, zIndex: 1 },
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    // Keeps the height the same when the clear button appears.
    height: MIN_TOUCH_SIZE,
    paddingLeft: space.m,
    backgroundColor: colors.surface,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.field,
  },
  focused: { borderColor: hues.primary.bright },
  floating: { borderColor: colors.surface, ...shadow.float },
  inList: { borderRadius: 0, borderColor: colors.surface, borderBottomColor: colors.border },
  input: {
    ...inputTextStyle,
    flex: 1,
    minWidth: 0,
    minHeight: MIN_TOUCH_SIZE - 2,
    paddingHorizontal: space.s,
    paddingVertical: 0,
  },
  button: {
    minHeight: MIN_TOUCH_SIZE - 2,
    paddingHorizontal: space.m,
    justifyContent: 'center',
    borderLeftWidth: 1,
    borderLeftColor: colors.border,
  },
  away: { opacity: 0 },
  list: {
    position: 'absolute',
    top: MIN_TOUCH_SIZE + space.xs,
    left: 0,
    right: 0,
    paddingVertical: space.xs,
    backgroundColor: colors.surface,
    borderRadius: radius.field,
    ...shadow.float,
  },
  listHead: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingLeft: space.m,
  },
  clear: {
    minHeight: MIN_TOUCH_SIZE,
    minWidth: MIN_TOUCH_SIZE,
    paddingHorizontal: space.m,
    justifyContent: 'center',
  },
  entry: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.m,
  },
  entryText: { flex: 1 },
});
