import { FlatList, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import {
  BottomSheet,
  CardDialog,
  colors,
  EmptyState,
  fixed,
  hues,
  IconButton,
  space,
  Text,
  TextField,
  TimelineItem,
} from '@/ui';

import { type AdHocRoute, NO_ENTRIES } from './AdHocRoute';
import { isLocated, problemOf, type RouteSegment, segmentText, type TempRouteEntry } from './entries';

export function EntrySheet({ route }: { route: AdHocRoute }) {
  const { text, isBusy } = useWatched(route);
  const close = () => route.open(null);
  return (
    <CardDialog
      title="录入名单"
      onClose={close}
      buttons={[
        { label: '取消', onPress: close },
        { label: isBusy ? '保存中…' : '保存并定位', disabled: isBusy, onPress: () => void route.save() },
      ]}
    >
      <Text variant="small" color={colors.textMuted}>
        每行一条：公司名,地址（公司名必填，地址可不填——只有公司名也会按名称搜索定位）
      </Text>
      <TextField
        value={text}
        onChangeText={(typed) => route.type(typed)}
        lines={6}
        aria-label="名单"
        placeholder={'喀什市人民法院\n新疆某某公司,喀什市某某路 1 号'}
      />
    </CardDialog>
  );
}

export function ListSheet({ route }: { route: AdHocRoute }) {
  const { entries, isListed, segments } = useWatched(route);
  return (
    <BottomSheet
      title={isListed ? `名单列表（${entries.length}）` : '名单列表'}
      ownScroll
      onClose={() => route.open(null)}
    >
      <FlatList
        data={entries}
        keyExtractor={({ id }) => String(id)}
        contentContainerStyle={styles.list}
        ListEmptyComponent={
          isListed ? <EmptyState icon="route" title={NO_ENTRIES} /> : <NotLoaded route={route} />
        }
        renderItem={({ item, index }) => (
          <TimelineItem
            number={index + 1}
            color={isLocated(item) ? fixed.route : colors.disabled}
            last={index === entries.length - 1}
            content={
              <Entry
                entry={item}
                segment={segments.find(({ from }) => from === index)}
                onDelete={() => route.askToDelete(item)}
              />
            }
          />
        )}
      />
    </BottomSheet>
  );
}

/** Shown instead of the list or the map if the entries couldn't be loaded. */
export const NotLoaded = ({ route }: { route: AdHocRoute }) => (
  <EmptyState
    icon="triangle-exclamation"
    title="加载失败，请检查网络"
    action={{ label: '重新加载', onPress: () => route.load() }}
  />
);

interface EntryProps {
  entry: TempRouteEntry;
  /** The leg of the drive that begins at this entry. */
  segment?: RouteSegment;
  onDelete: () => void;
}

function Entry({ entry, segment, onDelete }: EntryProps) {
  const problem = problemOf(entry);
  return (
    <View role="listitem">
      <View style={styles.row}>
        <View style={styles.grow}>
          <Text variant="emphasis" numberOfLines={2}>
            {entry.companyName}
          </Text>
          <Text variant="small" color={colors.textMuted} numberOfLines={2}>
            {entry.address || '未填地址'}
          </Text>
        </View>
        <IconButton icon="trash-can" label={`删除${entry.companyName}`} tone="danger" onPress={onDelete} />
      </View>
      {problem !== '' && (
        <Text variant="small" color={hues.warning.strong}>
          {problem}
        </Text>
      )}
      {segment && (
        <Text variant="small" color={hues.primary.strong}>
          {segmentText(segment)}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { padding: space.l, paddingTop: space.s },
  row: { flexDirection: 'row', gap: space.s },
  grow: { flex: 1 },
});
