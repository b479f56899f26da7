import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';

import { makePhoneCall } from '@/core/navigation/phoneCall';
import {
  Button,
  colors,
  fixed,
  hues,
  IconButton,
  space,
  Text,
  TimelineItem,
  Touchable,
  useBarStyle,
} from '@/ui';

import { formatDistanceKm } from '../distances';
import { openAmapNavigation } from '../mapLinks';
import { isLocated, type RouteStop } from './stops';
import type { TodayRoute } from './TodayRoute';

/** Fraction of the window's height. */
const MAX_HEIGHT = 0.45;

/** Lists the stops in order, below the map. */
export function StopPanel({ route, stops }: { route: TodayRoute; stops: readonly RouteStop[] }) {
  const { height } = useWindowDimensions();
  return (
    <View style={[styles.panel, { maxHeight: height * MAX_HEIGHT }, useBarStyle('bottom')]}>
      <View style={styles.head}>
        <Text variant="emphasis" role="heading" style={styles.grow}>
          拜访顺序
        </Text>
        <Button label="添加" icon="plus" kind="soft" small onPress={() => route.offerCandidates()} />
        <Button label="一键导航" icon="diamond-turn-right" small onPress={() => route.handleNavigateAll()} />
      </View>
      <FlatList
        data={stops}
        keyExtractor={({ id }) => id}
        contentContainerStyle={styles.list}
        renderItem={({ item, index }) => (
          <TimelineItem
            number={index + 1}
            color={isLocated(item) ? fixed.route : colors.disabled}
            last={index === stops.length - 1}
            content={<Stop stop={item} isFirst={index === 0} onPress={() => route.centreOn(item)} />}
          />
        )}
      />
    </View>
  );
}

function Stop({ stop, isFirst, onPress }: { stop: RouteStop; isFirst: boolean; onPress: () => void }) {
  const { name, address, phone, distance } = stop;
  return (
    <View style={styles.stop} role="listitem">
      <Touchable onPress={onPress} aria-label={name} style={styles.grow}>
        <Text variant="emphasis" numberOfLines={1}>
          {name}
        </Text>
        <Text variant="small" color={colors.textMuted} numberOfLines={1}>
          {address || '暂无地址'}
        </Text>
        {distance !== undefined && (
          <Text variant="small" color={hues.primary.strong}>
            {`${isFirst ? '距您' : '距上站'} ${formatDistanceKm(distance)}`}
          </Text>
        )}
      </Touchable>
      {phone !== '' && (
        <IconButton
          icon="phone"
          label="拨打电话"
          kind="soft"
          tone="primary"
          onPress={() => makePhoneCall(phone)}
        />
      )}
      {isLocated(stop) && (
        <IconButton
          icon="diamond-turn-right"
          label="导航"
          kind="soft"
          tone="success"
          onPress={() => openAmapNavigation(stop)}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { backgroundColor: colors.surface, borderTopWidth: 1, borderTopColor: colors.border },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    paddingHorizontal: space.l,
    paddingVertical: space.m,
  },
  list: { paddingHorizontal: space.l, paddingBottom: space.l },
  stop: { flexDirection: 'row', gap: space.s },
  grow: { flex: 1 },
});
