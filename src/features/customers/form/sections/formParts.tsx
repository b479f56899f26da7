import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { DateField, type DateFieldProps, TimeField } from '@/core/fields/DateField';
import {
  colors,
  CustomDropdown,
  type CustomDropdownProps,
  FieldLabel,
  hues,
  type IconName,
  Section,
  space,
  Text,
  TextField,
  type TextFieldProps,
  textStyles,
} from '@/ui';

import type { CustomerForm, FormChanges } from '../customerFormState';
import { useField, useFormFields, useFormView, useProblem } from '../FormContext';

/** The controls of the customer form, each bound to its field by name. */

type TextName = {
  [Name in keyof CustomerForm]: CustomerForm[Name] extends string ? Name : never;
}[keyof CustomerForm];

interface Bound {
  name: TextName;
  /** Returns the changes that an entry makes; by default, only to this field. */
  enter?: (value: string, form: CustomerForm) => FormChanges;
}

function useBound({ name, enter }: Bound) {
  const fields = useFormFields();
  const value = useField(name);
  const error = useProblem(name);
  const change = (text: string) => fields.change((form) => (enter ? enter(text, form) : { [name]: text }));
  return { value, error, change };
}

/** Registers where a field is drawn, so that the form can scroll to it. */
export function FieldPlace({
  name,
  style,
  children,
}: {
  name: keyof CustomerForm;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}) {
  const view = useFormView();
  return (
    <View ref={(place) => view.setPlace(name, place)} collapsable={false} style={style}>
      {children}
    </View>
  );
}

type FormTextProps = Bound &
  Omit<TextFieldProps, 'value' | 'onChangeText' | 'error'> & {
    /** The field that the keyboard's "next" key moves to. */
    next?: TextName;
    /** For inputs side by side: they show their placeholder in a smaller font. */
    narrow?: boolean;
  };

export function FormText({ name, enter, next, narrow, wrapperStyle, ...field }: FormTextProps) {
  const view = useFormView();
  const { value, error, change } = useBound({ name, enter });
  const goOn = next && {
    returnKeyType: 'next' as const,
    submitBehavior: 'submit' as const,
    onSubmitEditing: () => view.focus(next),
  };
  return (
    <FieldPlace name={name} style={wrapperStyle}>
      <TextField
        {...field}
        {...goOn}
        ref={(input) => view.setInput(name, input)}
        style={[field.style, narrow && styles.narrow, narrow && !value && styles.narrowHint]}
        value={value}
        error={error}
        onChangeText={change}
      />
    </FieldPlace>
  );
}

export type FormChoiceProps = Bound &
  Pick<CustomDropdownProps, 'label' | 'required' | 'options' | 'placeholder'> & {
    /** Replaces `enter` when a choice does more than change fields. */
    choose?: (value: string) => void;
  };

export function FormChoice({ name, enter, choose, ...field }: FormChoiceProps) {
  const { value, error, change } = useBound({ name, enter });
  return (
    <FieldPlace name={name}>
      <CustomDropdown
        {...field}
        value={value || null}
        // Keeps a chosen value from being highlighted, as it would be in a filter.
        defaultValue={value}
        // Tapping the current status again must not reset a contract that the user has just renewed.
        onValueChange={(chosen) => chosen !== value && (choose ?? change)(chosen)}
        containerStyle={styles.dropdown}
        triggerStyle={error ? styles.wrong : undefined}
      />
      {!!error && (
        <Text variant="small" color={hues.danger.strong} role="alert" style={styles.error}>
          {error}
        </Text>
      )}
    </FieldPlace>
  );
}

export type FormDateProps = Bound &
  Pick<DateFieldProps, 'label' | 'required' | 'placeholder' | 'locked' | 'tight' | 'minimum' | 'restMs'> & {
    grow?: number;
  };

export function FormDate({ name, enter, grow, ...field }: FormDateProps) {
  const { value, error, change } = useBound({ name, enter });
  return (
    <FieldPlace name={name} style={{ flex: grow }}>
      <DateField {...field} plain value={value} error={error} onChange={change} />
    </FieldPlace>
  );
}

export function FormTime({ name, enter, grow, ...field }: FormDateProps) {
  const { value, error, change } = useBound({ name, enter });
  return (
    <FieldPlace name={name} style={{ flex: grow }}>
      <TimeField {...field} value={value} error={error} onChange={change} />
    </FieldPlace>
  );
}

/** A label over controls of any kind. */
export function FormField({
  label,
  required,
  children,
}: {
  label: string;
  required?: boolean;
  children: ReactNode;
}) {
  return (
    <View style={styles.field}>
      <FieldLabel label={label} required={required} />
      {children}
    </View>
  );
}

export function FormSection({
  title,
  icon,
  children,
}: {
  title: string;
  icon: IconName;
  children: ReactNode;
}) {
  return (
    <Section title={title} icon={icon}>
      <View style={styles.section}>{children}</View>
    </Section>
  );
}

/** Begins a group of fields within a section. */
export function GroupHeading({ children }: { children: string }) {
  return (
    <View style={styles.heading}>
      <Text variant="emphasis" role="heading">
        {children}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  dropdown: { marginBottom: 0 },
  wrong: { borderColor: hues.danger.bright },
  error: { marginTop: 6 },
  field: { gap: 6 },
  narrow: { paddingHorizontal: space.s },
  narrowHint: { fontSize: textStyles.small.fontSize },
  section: { gap: space.l, paddingTop: space.xs, paddingBottom: space.s },
  heading: { paddingTop: space.l, borderTopWidth: 1, borderTopColor: colors.border },
});
