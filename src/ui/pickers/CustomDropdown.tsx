import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Dimensions, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { dismissKeyboard, onKeyboard } from '@/platform/keyboard';

import { Icon, type IconName } from '../basics/Icon';
import { space } from '../basics/theme';
import { FieldLabel } from '../controls/TextField';
import { DropdownList } from './DropdownList';
import { type Anchor, type DropdownOption, placeList } from './dropdownRules';
import { DropdownTrigger } from './DropdownTrigger';
import { closeOtherDropdowns, newDropdownId, registerDropdown } from './openDropdowns';

export type CustomDropdownProps = {
  options: readonly DropdownOption[];
  value?: string | null;
  /** Also called for a tap on the value already chosen. */
  onValueChange: (value: string) => void;
  placeholder?: string;
  label?: string;
  /** Icon before the label. */
  icon?: IconName;
  required?: boolean;
  /** Receives the dropdown's id. */
  onOpen?: (id: string) => void;
  /** Hides the list: another one of the same bar was opened. */
  forceClose?: boolean;
  /** Value that isn't highlighted as a change; the first option's by default. */
  defaultValue?: string;
  triggerStyle?: StyleProp<ViewStyle>;
  containerStyle?: StyleProp<ViewStyle>;
  /** Makes the field smaller, for a bar of filters. */
  compact?: boolean;
  fontSize?: number;
  searchable?: boolean;
  searchPlaceholder?: string;
};

/** Selects one of several values from a list that opens next to the field. */
export function CustomDropdown({
  options,
  value,
  onValueChange,
  placeholder = '请选择',
  label,
  icon,
  required,
  onOpen,
  forceClose,
  defaultValue = options[0]?.value,
  triggerStyle,
  containerStyle,
  compact,
  fontSize,
  searchable,
  searchPlaceholder = '搜索…',
}: CustomDropdownProps) {
  const [id] = useState(newDropdownId);
  const [isOpen, setOpen] = useState(false);
  const [anchor, setAnchor] = useState<Anchor | null>(null);
  const [windowHeight] = useState(() => Dimensions.get('window').height);
  const [keyboardHeight, setKeyboardHeight] = useState(0);
  const trigger = useRef<View>(null);

  const close = () => {
    setOpen(false);
    setAnchor(null);
    setKeyboardHeight(0);
  };
  // Waits for the next frame, since the field may still be moving.
  const measure = () =>
    requestAnimationFrame(() =>
      trigger.current?.measure((_x, _y, width, height, left, top) => setAnchor({ top, left, width, height })),
    );
  const press = () => {
    if (isOpen) return close();
    closeOtherDropdowns(id);
    onOpen?.(id);
    if (!searchable) dismissKeyboard();
    setOpen(true);
    measure();
  };

  const closeFromOutside = useEffectEvent(close);
  useEffect(() => registerDropdown(id, () => closeFromOutside()), [id]);

  const keyboardMoved = useEffectEvent((height: number) => {
    if (searchable) setKeyboardHeight(height);
    if (isOpen) measure();
  });
  useEffect(() => onKeyboard(({ height }) => keyboardMoved(height)), []);

  const selected = options.find((option) => option.value === value);
  const isShown = isOpen && !forceClose;

  return (
    <View style={[styles.container, containerStyle]}>
      {!!label && (
        <View style={styles.label}>
          {icon && <Icon name={icon} size={14} />}
          <FieldLabel label={label} required={required} />
        </View>
      )}
      <View ref={trigger} collapsable={false} onLayout={() => isOpen && measure()}>
        <DropdownTrigger
          text={selected?.label ?? value ?? placeholder}
          label={label}
          isChanged={!!value && value !== defaultValue}
          isEmpty={compact ? !value : !selected && value == null}
          isOpen={isShown}
          onPress={press}
          compact={compact}
          mark={compact ? undefined : (selected ?? options.find((option) => option.value === ''))}
          fontSize={fontSize}
          style={triggerStyle}
        />
      </View>
      {isShown && anchor && (
        <DropdownList
          place={placeList(anchor, { windowHeight, keyboardHeight, searchable })}
          options={options}
          value={value}
          small={compact}
          searchPlaceholder={searchable ? searchPlaceholder : undefined}
          onClose={close}
          onSelect={(chosen) => {
            onValueChange(chosen);
            close();
          }}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  container: { gap: 6, marginBottom: space.l },
  label: { flexDirection: 'row', alignItems: 'center', gap: 6 },
});
