import { StyleSheet, View } from 'react-native';

import { Icon, radius, space, Text } from '@/ui';

import type { ExportTemplateTheme } from '../templateThemes';

/** Colours of the image that are the same in every theme. */
export const ONSITE_GREEN = '#10b981';
const ON_BADGE = '#111827';
export const FAINT_SHADOW = { boxShadow: '0 1px 3px rgba(0, 0, 0, 0.08)' };

const FIGURES = [
  {
    icon: 'building',
    value: 5,
    unit: '个',
    label: '拜访客户',
    color: '#3b82f6',
    tile: '#eff6ff',
    isThemed: true,
  },
  { icon: 'car', value: 3, unit: '次', label: '实地', color: ONSITE_GREEN, tile: '#ecfdf5', isThemed: false },
  { icon: 'phone', value: 2, unit: '次', label: '电话', color: '#8b5cf6', tile: '#f5f3ff', isThemed: false },
] as const;

type Themed = { theme: ExportTemplateTheme };

/** The three headline figures of the preview, as the theme lays them out. */
export function PreviewFigures({ theme }: Themed) {
  if (theme.statsLayout === 'card') return <Cards theme={theme} />;
  return theme.statsLayout === 'inline' ? <Strip theme={theme} /> : <Badges theme={theme} />;
}

function Cards({ theme }: Themed) {
  return (
    <View style={styles.row}>
      {FIGURES.map(({ icon, value, unit, label, color, tile, isThemed }) => (
        <View key={label} style={[styles.card, FAINT_SHADOW, { backgroundColor: theme.cardBg }]}>
          <View style={[styles.tile, { backgroundColor: tile }]}>
            <Icon name={icon} color={color} />
          </View>
          <Text variant="heading" color={isThemed ? theme.accentColor : color}>
            {value}
            <Text variant="caption" color={theme.secondaryText}>
              {unit}
            </Text>
          </Text>
          <Text variant="caption" color={theme.secondaryText}>
            {label}
          </Text>
        </View>
      ))}
    </View>
  );
}

function Strip({ theme }: Themed) {
  return (
    <View style={[styles.strip, { backgroundColor: theme.cardBg }]}>
      {FIGURES.map(({ icon, value, label, color, isThemed }, index) => (
        <View
          key={label}
          style={[styles.part, index > 0 && { borderLeftWidth: 1, borderLeftColor: theme.borderColor }]}
        >
          <Icon name={icon} size={12} color={isThemed ? theme.accentColor : color} />
          <Text variant="emphasis" color={isThemed ? theme.statValueColor : color}>
            {value}
          </Text>
          <Text variant="caption" color={theme.secondaryText} numberOfLines={1}>
            {label}
          </Text>
        </View>
      ))}
    </View>
  );
}

function Badges({ theme }: Themed) {
  return (
    <View style={styles.row}>
      {FIGURES.map(({ icon, value, label }) => (
        <View
          key={label}
          style={[
            styles.card,
            styles.framed,
            { backgroundColor: theme.cardBg, borderColor: theme.accentColor },
          ]}
        >
          <View style={[styles.tile, styles.badge, { backgroundColor: theme.accentColor }]}>
            <Icon name={icon} size={14} color={ON_BADGE} />
          </View>
          <Text variant="figure" color={theme.statValueColor}>
            {value}
          </Text>
          <Text variant="caption" color={theme.secondaryText}>
            {label}
          </Text>
        </View>
      ))}
    </View>
  );
}

const TILE = 32;

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: space.s, margin: space.m },
  card: { flex: 1, alignItems: 'center', gap: space.xs, paddingVertical: space.m, borderRadius: radius.card },
  tile: {
    width: TILE,
    height: TILE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.field,
  },
  strip: { flexDirection: 'row', margin: space.m, paddingVertical: space.m, borderRadius: radius.card },
  part: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.xs },
  framed: { marginTop: TILE / 2, paddingTop: 0, borderWidth: 1 },
  badge: { marginTop: -TILE / 2, borderRadius: radius.pill },
});
