import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Badge, colors, hues, space, Text, textStyles } from '@/ui';

import type { CompanyField, CompanyInfo } from './companyInfo';

const IN_BUSINESS = ['存续', '在业'];

/** Green for a company in business, red for any other status. Renders nothing without a status. */
function RegistrationBadge({ status }: { status: string }) {
  if (!status) return null;
  const { tint, strong } = IN_BUSINESS.includes(status) ? hues.success : hues.danger;
  return (
    <View style={styles.badge}>
      <Badge label={status} bg={tint} text={strong} />
    </View>
  );
}

/** Heading of a company's card. */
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
  look?: {
    /** Overrides the `lines` of all rows; 0 shows the whole value. */ lines?: number;
    strong?: boolean;
  },
];

type CompanyRowsProps = {
  info: CompanyInfo;
  /** In display order. Rows without a value are left out. */
  rows: readonly CompanyRow[];
  /** Maximum lines of a value; unlimited by default. */
  lines?: number;
  /** Places labels above their values, which leaves more room for long values beside the buttons. */
  stacked?: boolean;
  /** Renders buttons at the right end of a row, each 44 wide. */
  actions?: (row: { label: string; field: CompanyField; value: string }) => ReactNode;
};

/** The facts of a registry record with their labels. */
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

/** In characters. If no label is longer, the values get more room. */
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
