import { useState } from 'react';
import { ActivityIndicator, StyleSheet, TextInput, View } from 'react-native';

import { dismissKeyboard } from '@/platform/keyboard';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, inputTextStyle, MAX_FONT_SCALE, MIN_TOUCH_SIZE, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

type PagerProps = {
  page: number;
  pages: number;
  onGo: (page: number) => void;
  /** Text between the arrows; "2 / 8" by default. */
  text?: string;
  /** Text below the arrows, for example "共 128 条记录". */
  total?: string;
  /** Arrows to the first and the last page. */
  ends?: boolean;
  /** Adds an input for a page number. Invalid input is passed to `onWrong` and stays in the input. */
  jump?: { placeholder: string; label: string; onWrong?: (typed: string, by: 'key' | 'button') => void };
  busy?: boolean;
};

export function Pager({
  page,
  pages,
  onGo,
  text = `${page} / ${pages}`,
  total,
  ends,
  jump,
  busy,
}: PagerProps) {
  const isFirst = page <= 1;
  const isLast = page >= pages;
  return (
    <View style={styles.pager}>
      <View style={styles.row}>
        {ends && <PageButton icon="angles-left" label="第一页" disabled={isFirst} onPress={() => onGo(1)} />}
        <PageButton
          icon="chevron-left"
          label="上一页"
          text
          disabled={isFirst}
          onPress={() => onGo(page - 1)}
        />
        {busy ? (
          <ActivityIndicator color={hues.primary.bright} />
        ) : (
          <Text align="center" style={styles.text}>
            {text}
          </Text>
        )}
        <PageButton
          icon="chevron-right"
          label="下一页"
          text
          disabled={isLast}
          onPress={() => onGo(page + 1)}
        />
        {ends && (
          <PageButton icon="angles-right" label="最后一页" disabled={isLast} onPress={() => onGo(pages)} />
        )}
      </View>
      {(!!total || jump) && (
        <View style={styles.row}>
          {!!total && (
            <Text variant="small" color={colors.textMuted}>
              {total}
            </Text>
          )}
          {jump && <Jump {...jump} pages={pages} onGo={onGo} />}
        </View>
      )}
    </View>
  );
}

type PageButtonProps = {
  icon: IconName;
  label: string;
  text?: boolean;
  disabled: boolean;
  onPress: () => void;
};

function PageButton({ icon, label, text, disabled, onPress }: PageButtonProps) {
  const color = disabled ? colors.disabled : hues.primary.strong;
  return (
    <Touchable onPress={onPress} repeat disabled={disabled} aria-label={label} style={styles.button}>
      {icon === 'chevron-right' && text && <Text color={color}>{label}</Text>}
      <Icon name={icon} size={14} color={color} />
      {icon === 'chevron-left' && text && <Text color={color}>{label}</Text>}
    </Touchable>
  );
}

type JumpProps = NonNullable<PagerProps['jump']> & Pick<PagerProps, 'pages' | 'onGo'>;

function Jump({ placeholder, label, onWrong, pages, onGo }: JumpProps) {
  const [typed, setTyped] = useState('');
  const go = (by: 'key' | 'button') => {
    const page = /^\d+$/.test(typed.trim()) ? Number(typed) : 0;
    if (page < 1 || page > pages) return onWrong?.(typed.trim(), by);
    setTyped('');
    dismissKeyboard();
    onGo(page);
  };
  return (
    <View style={styles.jump}>
      <TextInput
        value={typed}
        onChangeText={setTyped}
        onSubmitEditing={() => go('key')}
        placeholder={placeholder}
        placeholderTextColor={colors.textMuted}
        aria-label={placeholder}
        keyboardType="number-pad"
        maxFontSizeMultiplier={MAX_FONT_SCALE}
        style={styles.box}
      />
      <Touchable onPress={() => go('button')} style={styles.button}>
        <Text color={hues.primary.strong}>{label}</Text>
      </Touchable>
    </View>
  );
}

const styles = StyleSheet.create({
  pager: { alignItems: 'center', paddingVertical: space.s },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    flexWrap: 'wrap',
    columnGap: space.m,
  },
  text: { minWidth: 56 },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minWidth: MIN_TOUCH_SIZE,
    minHeight: MIN_TOUCH_SIZE,
  },
  jump: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  box: {
    ...inputTextStyle,
    width: 56,
    height: 36,
    paddingVertical: 0,
    textAlign: 'center',
    backgroundColor: colors.surface,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.field,
  },
});
