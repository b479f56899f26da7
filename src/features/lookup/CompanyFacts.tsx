import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Badge, colors, hues, space, Text, TOUCH } from '@/ui';

import type { CompanyField, CompanyInfo } from './companyInfo';

const IN_BUSINESS = ['存续', '在业'];

/** Green for a company that is in business, red for any other status, nothing without one. */
export function RegistrationBadge({ status }: { status: string }) {
  if (!status) return null;
  const { tint, strong } = IN_BUSINESS.includes(status) ? hues.success : hues.danger;
  return (
    <View style={styles.badge}>
      <Badge label={status} bg={tint} text={strong} />
    </View>
  );
}

export type CompanyRow = readonly [
  label: string,
  field: CompanyField,
  look?: { /** In place of the rows' own number; 0 shows all. */ lines?: number; strong?: boolean },
];

export type CompanyRowsProps = {
  info: CompanyInfo;
  /** In the order shown. A row whose value is blank is left out. */
  rows: readonly CompanyRow[];
  /** How many lines a value may take; all when not given. */
  lines?: number;
  /** Buttons of 44 at the right end of a row. */
  actions?: (row: { label: string; field: CompanyField; value: string }) => ReactNode;
};

/** The facts of a registry record, each beside its label. */
export function CompanyRows({ info, rows, lines, actions }: CompanyRowsProps) {
  const shown = rows.filter(([, field]) => info[field].trim());
  const labelWidth = rows.some(([label]) => label.length > SHORT_LABEL) ? styles.label : styles.shortLabel;
  return (
    <View>
      {shown.map(([label, field, look]) => (
        <View key={field} style={styles.row}>
          <View style={[styles.fact, actions && styles.besideButtons]}>
            <Text variant="small" color={colors.textMuted} style={[styles.labelText, labelWidth]}>
              {label}
            </Text>
            <Text
              strong={look?.strong}
              numberOfLines={(look?.lines ?? lines) || undefined}
              style={styles.value}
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
const LINE_HEIGHT = 22;

const styles = StyleSheet.create({
  badge: { maxWidth: '50%', overflow: 'hidden' },
  row: { flexDirection: 'row', alignItems: 'flex-start' },
  fact: { flex: 1, flexDirection: 'row', gap: space.s, paddingVertical: space.xs },
  besideButtons: { paddingVertical: (TOUCH - LINE_HEIGHT) / 2 },
  labelText: { lineHeight: LINE_HEIGHT },
  label: { width: 68 },
  shortLabel: { width: 56 },
  value: { flex: 1 },
  actions: { flexDirection: 'row', marginRight: -space.m },
});
