import { type DimensionValue, StyleSheet, View } from 'react-native';

import { colors, Dot, hues, Icon, iconSize, radius, space, Text, Touchable } from '@/ui';

import { type ExportTemplateTheme, TEMPLATE_THEMES, type TemplateKey } from '../templateThemes';

const KEYS = Object.keys(TEMPLATE_THEMES) as TemplateKey[];

export function TemplateCards({
  value,
  onChange,
}: {
  value: TemplateKey;
  onChange: (key: TemplateKey) => void;
}) {
  return (
    <View style={styles.cards}>
      {KEYS.map((key) => {
        const theme = TEMPLATE_THEMES[key];
        const isChosen = key === value;
        return (
          <Touchable
            key={key}
            role="radio"
            aria-checked={isChosen}
            aria-label={theme.name}
            repeat
            onPress={() => onChange(key)}
            style={[styles.card, isChosen && styles.chosen]}
          >
            <Miniature theme={theme} />
            <Text strong align="center" color={isChosen ? hues.primary.strong : colors.text}>
              {theme.name}
            </Text>
            <Text variant="caption" align="center" color={colors.textMuted}>
              {theme.description}
            </Text>
            {isChosen && (
              <View style={styles.mark}>
                <Icon name="circle-check" size={iconSize.button} color={hues.primary.strong} />
              </View>
            )}
          </Touchable>
        );
      })}
    </View>
  );
}

function Miniature({ theme }: { theme: ExportTemplateTheme }) {
  const { borderColor } = theme;
  return (
    <View style={[styles.miniature, { backgroundColor: theme.bodyBg, borderColor }]}>
      <View style={[styles.bars, { backgroundColor: theme.headerBg }]}>
        <Bar width="50%" color={theme.headerText} />
        <Bar width="30%" color={theme.headerSubText} />
      </View>
      <View style={[styles.dots, { backgroundColor: theme.statsBg }]}>
        {[0, 1, 2].map((place) => (
          <Dot key={place} color={theme.statValueColor} />
        ))}
      </View>
      <View style={[styles.bars, styles.customer, { backgroundColor: theme.cardBg, borderColor }]}>
        <Bar width="70%" color={theme.primaryText} />
        <Bar width="45%" color={theme.secondaryText} />
      </View>
    </View>
  );
}

const Bar = ({ width, color }: { width: DimensionValue; color: string }) => (
  <View style={[styles.bar, { width, backgroundColor: color }]} />
);

const styles = StyleSheet.create({
  cards: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    rowGap: space.m,
    paddingVertical: space.s,
  },
  card: {
    width: '48%',
    padding: space.s,
    borderWidth: 2,
    borderColor: colors.border,
    borderRadius: radius.card,
  },
  chosen: { borderColor: hues.primary.bright, backgroundColor: hues.primary.tint },
  mark: {
    position: 'absolute',
    top: space.xs,
    right: space.xs,
    backgroundColor: colors.surface,
    borderRadius: radius.pill,
  },
  miniature: { marginBottom: space.s, borderWidth: 1, borderRadius: radius.badge, overflow: 'hidden' },
  bars: { gap: space.xs, padding: space.s },
  bar: { height: space.xs, borderRadius: radius.pill },
  dots: { flexDirection: 'row', justifyContent: 'space-evenly', padding: space.s },
  customer: { margin: space.xs, borderWidth: 1, borderRadius: radius.badge },
});
