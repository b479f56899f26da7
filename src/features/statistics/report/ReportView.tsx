import type { ReactNode } from 'react';
import { StyleSheet, Text, type TextStyle, View } from 'react-native';

import { systemFont } from '@/platform/fonts';
import { Icon } from '@/ui';

import type { ExportTemplateTheme } from '../settings/templateThemes';
import type { DetailRow, HeadlineFigure, Report, ReportCard, ReportFigure } from './report';

export const REPORT_WIDTH = 375;

type Themed = { theme: ExportTemplateTheme };

/**
 * The report image that users share. Its sizes and colours are fixed, so that it looks the same on every phone.
 */
export function ReportView({ report: { theme, people, header, stats, cards, footer } }: { report: Report }) {
  return (
    <View style={[styles.page, { backgroundColor: theme.bodyBg }]}>
      {people !== '' && (
        <View style={[styles.people, { backgroundColor: theme.headerBg }]}>
          <Words size={10} color={theme.headerSubText}>
            {`人员：${people}`}
          </Words>
        </View>
      )}
      {header && (
        <View style={[styles.header, { backgroundColor: theme.headerBg }]}>
          <Words size={16} color={theme.headerText} bold style={styles.centred}>
            {header.title}
          </Words>
          <Words size={10} color={theme.headerSubText} style={styles.centred}>
            {header.dateLine}
          </Words>
        </View>
      )}
      {stats && (
        <View style={styles.block}>
          <Tiles figures={stats.headline} theme={theme} />
          <SecondRow figures={stats.headline} theme={theme} />
          <Tiles figures={stats.statuses} theme={theme} wrap />
        </View>
      )}
      {cards && (
        <View style={styles.block}>
          <View style={styles.line}>
            <View style={[styles.marker, { backgroundColor: theme.accentColor }]} />
            <Words size={13} color={theme.primaryText} bold>
              客户拜访详情
            </Words>
          </View>
          {cards.map((card) => (
            <Card key={card.id} card={card} theme={theme} />
          ))}
        </View>
      )}
      {footer !== null && (
        <View style={styles.block}>
          <Words size={8} color={theme.footerText} style={styles.centred}>
            {footer}
          </Words>
        </View>
      )}
    </View>
  );
}

type WordsProps = { size: number; color: string; bold?: boolean; style?: TextStyle; children: ReactNode };

function Words({ size, color, bold, style, children }: WordsProps) {
  if (children === '') return null;
  const font = { ...systemFont, fontSize: size, lineHeight: Math.round(size * 1.5), color };
  return (
    <Text allowFontScaling={false} style={[font, bold && styles.bold, style]}>
      {children}
    </Text>
  );
}

function Tiles({ figures, theme, wrap }: Themed & { figures: ReportFigure[]; wrap?: boolean }) {
  if (figures.length === 0) return null;
  return (
    <View style={[styles.tiles, wrap && styles.wrap]}>
      {figures.map(({ label, icon, color, value }) => (
        <View key={label} style={[styles.tile, wrap && styles.wrapped, { backgroundColor: theme.statsBg }]}>
          <Icon name={icon} size={12} color={color} />
          <Words size={12} color={color} bold>
            {value}
          </Words>
          <Words size={9} color={theme.secondaryText}>
            {label}
          </Words>
        </View>
      ))}
    </View>
  );
}

/** Repeats the headline figures in the theme's layout. The `card` layout has no second row. */
function SecondRow({ figures, theme }: Themed & { figures: HeadlineFigure[] }) {
  if (theme.statsLayout === 'card' || figures.length === 0) return null;
  const isInline = theme.statsLayout === 'inline';
  const cells = figures.map(({ shortLabel, icon, color, value, isThemed }, index) => {
    const accent = isThemed ? theme.accentColor : color;
    const framed = [styles.tile, styles.framed, { backgroundColor: theme.cardBg, borderColor: accent }];
    return [
      isInline && index > 0 && (
        <View key={index} style={[styles.divider, { backgroundColor: theme.borderColor }]} />
      ),
      <View key={shortLabel} style={isInline ? [styles.line, styles.cell] : framed}>
        {isInline && <Icon name={icon} size={12} color={accent} />}
        <Words size={isInline ? 14 : 16} color={isThemed ? theme.statValueColor : color} bold>
          {value}
        </Words>
        <Words size={9} color={theme.secondaryText}>
          {shortLabel}
        </Words>
      </View>,
    ];
  });
  return (
    <View style={isInline ? [styles.bar, { backgroundColor: theme.cardBg }] : styles.tiles}>{cells}</View>
  );
}

function Card({ card: { head, details, contract }, theme }: Themed & { card: ReportCard }) {
  const rows = (list: DetailRow[]) => list.map((row) => <Detail key={row.label} row={row} theme={theme} />);
  const divided = { borderColor: theme.sectionDivider };
  return (
    <View style={[styles.card, { backgroundColor: theme.cardBg }]}>
      {head && (
        <View style={[styles.line, styles.head, divided]}>
          <Words size={13} color={theme.primaryText} bold style={styles.value}>
            {head.name}
          </Words>
          {head.badge && (
            <View style={[styles.line, styles.badge, { backgroundColor: head.badge.bg }]}>
              <Icon name={head.badge.icon} size={8} color={head.badge.color} />
              <Words size={9} color={head.badge.color}>
                {head.badge.label}
              </Words>
            </View>
          )}
        </View>
      )}
      {rows(details)}
      {contract && <View style={[styles.contract, divided]}>{rows(contract)}</View>}
    </View>
  );
}

function Detail({ row: { label, value, mark }, theme }: Themed & { row: DetailRow }) {
  return (
    <View style={[styles.detail, mark && styles.marked]}>
      <Words size={10} color={theme.secondaryText} style={styles.label}>
        {label}
      </Words>
      {mark && (
        <View style={styles.mark}>
          <Icon name={mark.icon} size={9} color={mark.color} />
        </View>
      )}
      <Words size={10} color={theme.primaryText} style={styles.value}>
        {value}
      </Words>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { width: REPORT_WIDTH, paddingBottom: 12 },
  people: { paddingHorizontal: 14, paddingTop: 8, paddingBottom: 4 },
  header: { gap: 2, padding: 14, borderBottomLeftRadius: 16, borderBottomRightRadius: 16 },
  block: { gap: 6, paddingHorizontal: 12, paddingTop: 10 },
  centred: { textAlign: 'center' },
  bold: { fontWeight: 'bold' },
  line: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  marker: { width: 3, height: 12, borderRadius: 2 },
  tiles: { flexDirection: 'row', gap: 6 },
  wrap: { flexWrap: 'wrap' },
  tile: { flexGrow: 1, flexBasis: 0, alignItems: 'center', paddingVertical: 6, borderRadius: 8 },
  wrapped: { flexBasis: '30%', minWidth: 60 },
  framed: { borderWidth: 1 },
  bar: { flexDirection: 'row', alignItems: 'center', paddingVertical: 8, borderRadius: 8 },
  cell: { flex: 1, justifyContent: 'center' },
  divider: { width: 1, height: 20 },
  /** The bottom border replaces a shadow, which browsers would draw on top of the card in the image. */
  card: { gap: 1, padding: 8, borderRadius: 8, borderBottomWidth: 1, borderColor: 'rgba(0, 0, 0, 0.08)' },
  head: { paddingBottom: 4, marginBottom: 3, borderBottomWidth: 1 },
  badge: { paddingHorizontal: 6, paddingVertical: 1, borderRadius: 8 },
  contract: { gap: 1, marginTop: 3, paddingTop: 4, borderTopWidth: 1 },
  detail: { flexDirection: 'row' },
  marked: { alignItems: 'center' },
  mark: { marginRight: 4 },
  label: { width: 60 },
  value: { flex: 1 },
});
