import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Badge, colors, hues, space, Text, textStyles } from '@/ui';

import type { CompanyField, CompanyInfo } from './companyInfo';

const IN_BUSINESS = ['存续', '在业'];

/** Green for a company that is in business, red for any other status, nothing without one. */
function RegistrationBadge({ status }: { status: string }) {
  if (!status) return null;
  const { tint, strong } = IN_BUSINESS.includes(status) ? hues.success : hues.danger;
  return (
    <View style={styles.badge}>
      <Badge label={status} bg={tint} text={strong} />
    </View>
  );
}

/** The head of a company's card. */
export function CompanyTitle({ name, status }: { name: string; status: string }) {
  return (
    <View style={styles.title}>
      <Text variant="emphasis" numberOfLines={2} role="heading" style={styles.grow}>
        {name}
      </Text>
      <RegistrationBadge status={status} />
    </View>
  );
}

export type CompanyRow = readonly [
  label: string,
  field: CompanyField,
  look?: { /** In place of the rows' own number; 0 shows all. */ lines?: number; strong?: boolean },
];

type CompanyRowsProps = {
  info: CompanyInfo;
  /** In the order shown. A row whose value is blank is left out. */
  rows: readonly CompanyRow[];
  /** How many lines a value may take; all when not given. */
  lines?: number;
  /** Each label above its value, which leaves long values their room beside the buttons. */
  stacked?: boolean;
  /** Buttons of 44 at the right end of a row. */
  actions?: (row: { label: string; field: CompanyField; value: string }) => ReactNode;
};

/** The facts of a registry record, each with its label. */
export function CompanyRows({ info, rows, lines, stacked, actions }: CompanyRowsProps) {
  const shown = rows.filter(([, field]) => info[field].trim());
  const labelWidth = rows.some(([label]) => label.length > SHORT_LABEL) ? styles.long : styles.short;
  return (
    <View>
      {shown.map(([label, field, look]) => (
        <View key={field} style={styles.row}>
          <View style={[styles.grow, styles.fact, !stacked && styles.beside]}>
            <Text variant="small" color={colors.textMuted} style={!stacked && [styles.label, labelWidth]}>
              {label}
            </Text>
            <Text
              strong={look?.strong}
              numberOfLines={(look?.lines ?? lines) || undefined}
              style={!stacked && styles.grow}
            >
              {info[field].trim()}
            </Text>
          </View>
          {actions && <View style={styles.actions}>{actions({ label, field, value: info[field] })}</View>}
        </View>
      ))}
    </View>
  );
}

/** Characters; rows with no longer label leave more room to their values. */
const SHORT_LABEL = 4;

const styles = StyleSheet.create({
  badge: { maxWidth: '50%', overflow: 'hidden' },
  title: { flexDirection: 'row', alignItems: 'flex-start', gap: space.s },
  grow: { flex: 1, minWidth: 0 },
  row: { flexDirection: 'row', alignItems: 'center' },
  fact: { paddingVertical: space.xs },
  beside: { flexDirection: 'row', alignItems: 'flex-start', gap: space.s },
  label: { flexShrink: 0, lineHeight: textStyles.body.lineHeight },
  long: { width: 68 },
  short: { width: 56 },
  actions: { flexDirection: 'row', alignSelf: 'flex-start', marginRight: -space.m },
});
