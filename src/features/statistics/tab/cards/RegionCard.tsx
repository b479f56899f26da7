import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import type { StatsRegion } from '@/records/vocabulary/places';
import {
  Badge,
  Button,
  colors,
  hues,
  Icon,
  MIN_TOUCH_SIZE,
  radius,
  Section,
  space,
  Text,
  Touchable,
} from '@/ui';

import { leadingRegions, type RegionDistribution } from '../../counting/regions';

interface RegionCardProps {
  regions: RegionDistribution;
  onPlace: (place: string) => unknown;
}

/** Customers by region. A tap on a region shows its places. */
export function RegionCard({ regions, onPlace }: RegionCardProps) {
  const [selected, select] = useState<StatsRegion | null>(null);
  const handleRegionClick = (region: StatsRegion) => select(region);
  const regionTile = (region: StatsRegion) => (
    <View key={region} style={[styles.cell, styles.half]}>
      <Touchable
        aria-label={`${region} ${regions[region].count}`}
        onPress={() => handleRegionClick(region)}
        style={[styles.tile, styles.region]}
      >
        <Icon name="location-dot" size={14} color={hues.primary.bright} />
        <Text numberOfLines={2} style={styles.name}>
          {region}
        </Text>
        <View>
          <Badge label={String(regions[region].count)} bg={hues.primary.tint} text={hues.primary.strong} />
        </View>
      </Touchable>
    </View>
  );
  const placeTile = ([place, count]: [string, number]) => (
    <View key={place} style={[styles.cell, styles.third]}>
      <Touchable aria-label={`${place} ${count}`} onPress={() => onPlace(place)} style={styles.tile}>
        <Text variant="caption" align="center" numberOfLines={2}>
          {place}
        </Text>
        <Text strong color={hues.primary.strong}>
          {count}
        </Text>
      </Touchable>
    </View>
  );
  const tiles = selected
    ? [...regions[selected].children].map(placeTile)
    : leadingRegions(regions).map(regionTile);
  const back = selected && (
    <Button label="返回地区列表" icon="chevron-left" kind="text" small onPress={() => select(null)} />
  );
  return (
    <Section title="地区分布" icon="map-location-dot" right={back}>
      {tiles.length > 0 && <View style={styles.tiles}>{tiles}</View>}
    </Section>
  );
}

const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -space.xs, paddingBottom: space.xs },
  cell: { padding: space.xs },
  half: { width: '50%' },
  third: { width: '33.33%' },
  tile: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: MIN_TOUCH_SIZE,
    paddingVertical: space.s,
    backgroundColor: colors.pressed,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.field,
  },
  region: { flexDirection: 'row', gap: space.xs, paddingHorizontal: space.s },
  name: { flex: 1 },
});
