import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, fixed, hues, iconSize, MIN_TOUCH_SIZE, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { IconButton } from '../controls/Button';
import { useBarStyle } from './Screen';

export type HeaderAction = {
  /** Shown as a text action unless there is an icon; read out in any case. */
  label: string;
  icon?: IconName;
  /** The label stands beside the icon. */
  withLabel?: boolean;
  onPress: () => unknown;
  disabled?: boolean;
  busy?: boolean;
  color?: string;
};

export type ScreenHeaderProps = {
  title: string;
  subtitle?: string;
  /** Badges after the title. */
  beside?: ReactNode;
  onBack?: () => void;
  /** Ends the selection of rows. If given, a cross replaces the back arrow. */
  onCancel?: () => void;
  /** A word in place of the arrow: "取消". */
  backLabel?: string;
  /** Icons, or a text such as "保存"; more than four stand in a row of their own, with their labels. */
  actions?: HeaderAction[];
  /** Small grey text where the actions would be, for example "只读". */
  note?: string;
  tone?: 'white' | 'blue';
};

const HEIGHT = 52;
const MOST_BESIDE = 4;
/** With more buttons than this, their widths follow the length of their labels. */
const MOST_EQUAL = 5;
const EDGE = space.xs;

/** Header bar of a screen that was opened from another one. */
export function ScreenHeader({
  title,
  subtitle,
  beside,
  onBack,
  onCancel,
  backLabel,
  actions = [],
  note,
  tone = 'white',
}: ScreenHeaderProps) {
  const barStyle = useBarStyle('top');
  const blue = tone === 'blue';
  const text = blue ? colors.onStrong : colors.text;
  const below = actions.length > MOST_BESIDE;
  const centred = below || actions.length < 2;
  return (
    <View style={[styles.bar, blue && styles.blue, barStyle]}>
      <View style={styles.row}>
        <View style={centred && styles.side}>
          {onCancel ? (
            <IconButton icon="xmark" label="取消选择" onPress={onCancel} color={text} />
          ) : onBack && backLabel ? (
            <HeaderButton action={{ label: backLabel, onPress: onBack }} />
          ) : (
            onBack && <IconButton icon="chevron-left" label="返回" onPress={onBack} color={text} />
          )}
        </View>
        <View style={[styles.middle, centred ? styles.centred : !onBack && styles.first]}>
          <View style={styles.titleRow}>
            <Text variant="title" color={text} numberOfLines={1} role="heading" style={styles.title}>
              {title}
            </Text>
            {!!beside && <View style={styles.beside}>{beside}</View>}
          </View>
          {!!subtitle && (
            <Text variant="caption" color={blue ? text : colors.textMuted} numberOfLines={1}>
              {subtitle}
            </Text>
          )}
        </View>
        <View style={[styles.actions, centred && styles.side]}>
          {!!note && (
            <Text variant="small" color={colors.textMuted} style={styles.note}>
              {note}
            </Text>
          )}
          {!below &&
            actions.map((action) => (
              <HeaderButton key={action.label} action={action} color={blue ? text : undefined} />
            ))}
        </View>
      </View>
      {below && <ToolRow actions={actions} color={blue ? text : undefined} />}
    </View>
  );
}

/** Equal buttons in one row, each an icon over its label. Many with large type take a second row. */
export function ToolRow({
  actions,
  color = colors.textSecondary,
}: {
  actions: HeaderAction[];
  color?: string;
}) {
  return (
    <View style={[styles.row, styles.tools, actions.length > MOST_EQUAL && styles.wrapped]}>
      {actions.map((action) => (
        <LabelledButton
          key={action.label}
          action={action}
          color={color}
          isCrowded={actions.length > MOST_EQUAL}
        />
      ))}
    </View>
  );
}

function HeaderButton({ action, color }: { action: HeaderAction; color?: string }) {
  const { label, icon, onPress, disabled, busy } = action;
  const tint = action.color ?? color;
  if (!icon || action.withLabel) {
    const ink = disabled ? colors.disabled : (tint ?? hues.primary.strong);
    return (
      <Touchable
        onPress={onPress}
        disabled={disabled || busy}
        aria-busy={busy}
        aria-label={label}
        style={styles.textAction}
      >
        {icon && <Icon name={icon} color={ink} />}
        <Text variant="emphasis" color={ink} style={busy && styles.away}>
          {label}
        </Text>
        {busy && <ActivityIndicator color={ink} style={StyleSheet.absoluteFill} />}
      </Touchable>
    );
  }
  return (
    <IconButton
      icon={icon}
      label={label}
      onPress={onPress}
      disabled={disabled}
      busy={busy}
      color={tint}
      size={iconSize.button}
    />
  );
}

function LabelledButton({
  action,
  color,
  isCrowded,
}: {
  action: HeaderAction;
  color: string;
  isCrowded: boolean;
}) {
  const { label, icon, onPress, disabled, busy } = action;
  const tint = disabled || busy ? colors.disabled : (action.color ?? color);
  return (
    <Touchable
      onPress={onPress}
      disabled={disabled || busy}
      aria-busy={busy}
      aria-label={label}
      style={[styles.labelled, isCrowded ? styles.byLabel : styles.equal]}
    >
      {icon && <Icon name={icon} size={iconSize.button} color={tint} />}
      <Text variant="small" color={tint} align="center" textBreakStrategy="balanced">
        {label}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  bar: { backgroundColor: colors.surface, borderBottomWidth: 1, borderBottomColor: colors.border },
  blue: { backgroundColor: fixed.blue, borderBottomColor: fixed.blue },
  row: { flexDirection: 'row', alignItems: 'center', minHeight: HEIGHT, paddingHorizontal: EDGE },
  side: { minWidth: MIN_TOUCH_SIZE + space.s },
  middle: { flex: 1 },
  centred: { alignItems: 'center' },
  first: { paddingLeft: space.m },
  titleRow: { flexDirection: 'row', alignItems: 'baseline', gap: space.s, maxWidth: '100%' },
  title: { flexShrink: 1 },
  beside: { flexDirection: 'row', alignItems: 'center', alignSelf: 'center', gap: space.xs },
  actions: { flexDirection: 'row', justifyContent: 'flex-end' },
  note: { alignSelf: 'center', paddingRight: space.m },
  away: { opacity: 0 },
  textAction: {
    flexDirection: 'row',
    gap: space.xs,
    minHeight: MIN_TOUCH_SIZE,
    minWidth: MIN_TOUCH_SIZE,
    paddingHorizontal: space.s,
    alignItems: 'center',
    justifyContent: 'center',
  },
  tools: { paddingHorizontal: space.s },
  wrapped: { flexWrap: 'wrap', columnGap: space.xs },
  equal: { flex: 1 },
  byLabel: { flexGrow: 1, minWidth: MIN_TOUCH_SIZE },
  labelled: { minHeight: HEIGHT, alignItems: 'center', justifyContent: 'center', gap: 2 },
});
