import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { toggled } from '@/core/lib/selection';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnNewDay } from '@/core/navigation/focus';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { lookUp } from '@/records/base/fields';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { getFollowupTypeStyle } from '@/records/vocabulary/followupTypes';
import {
  Badge,
  CheckMark,
  ChipRow,
  colors,
  EmptyState,
  type HeaderAction,
  hues,
  IconButton,
  type IconName,
  List,
  ListCard,
  Loading,
  MIN_TOUCH_SIZE,
  radius,
  Screen,
  ScreenHeader,
  showAlert,
  space,
  Text,
  Touchable,
} from '@/ui';

import { copyAndSay } from '../actions/copyAndSay';
import {
  dayHeading,
  type DayRange,
  followupTime,
  inRange,
  loadDatedFollowups,
  selectionCopyLines,
  singleCopyText,
} from './followupDays';
import { KindIcon } from './KindIcon';
import { PhoneOnlyNote } from './PhoneOnlyNote';

const RANGES: readonly { value: DayRange; label: string }[] = [
  { value: 'all', label: '全部' },
  { value: 'today', label: '今日' },
  { value: 'yesterday', label: '昨日' },
  { value: 'week', label: '本周' },
];

/** Icons by the stored type of the follow-up. */
const ICONS: Readonly<Record<string, { icon: IconName; text: string }>> = {
  实地拜访: { icon: 'walking', text: '#16a34a' },
  电话拜访: { icon: 'phone', text: '#2563eb' },
  标签: { icon: 'tags', text: '#7c3aed' },
  备注: { icon: 'sticky-note', text: '#d97706' },
};
const OTHER_ICON = { icon: 'clipboard-list', text: '#6b7280' } as const;

const copy = (text: string, message: string) => copyAndSay(text, message, { quiet: true });

/** All follow-ups written on this phone, by day, to be copied. */
export function OutcallFollowupAllPage() {
  const back = useBackOrCustomerList();
  const { data, running, reload } = useFocusLoad(loadDatedFollowups, (error) =>
    console.error('[FollowupAll] load error:', error),
  );
  useOnNewDay(reload);
  const [range, setRange] = useState<DayRange>('all');
  /** IDs of the selected follow-ups; null unless the user is selecting. */
  const [chosen, setChosen] = useState<ReadonlySet<string> | null>(null);
  const shown = inRange(data ?? [], range);

  const toggle = (id: string) => setChosen((before) => toggled(before, id));
  const copyChosen = async () => {
    if (!chosen?.size) return showAlert('提示', '请先选择要复制的记录');
    const lines = selectionCopyLines(data ?? [], chosen);
    if (await copy(lines.join('\n'), `已复制 ${lines.length} 条跟进记录`)) setChosen(null);
  };
  const action: HeaderAction = chosen
    ? { label: '复制', color: chosen.size ? undefined : colors.disabled, onPress: copyChosen }
    : {
        label: '多选',
        icon: 'check-double',
        color: hues.primary.strong,
        onPress: () => setChosen(new Set()),
      };

  return (
    <Screen>
      <ScreenHeader
        title={chosen ? `已选 ${chosen.size} 条` : '跟进记录'}
        onBack={back}
        onCancel={chosen ? () => setChosen(null) : undefined}
        actions={[action]}
      />
      <PhoneOnlyNote />
      <List
        data={running ? [] : shown}
        extraData={chosen}
        keyExtractor={({ followup }, index) => followup.id || String(index)}
        initialNumToRender={8}
        contentContainerStyle={styles.page}
        ListHeaderComponent={
          <>
            <ChipRow options={RANGES} value={range} onChange={setRange} />
            <Text variant="small" color={colors.textMuted}>
              共 {shown.length} 条跟进记录
            </Text>
          </>
        }
        renderItem={({ item: { followup, day }, index }) => (
          <FollowupRow
            followup={followup}
            heading={day === shown[index - 1]?.day ? '' : dayHeading(day)}
            isChosen={chosen?.has(followup.id)}
            onToggle={toggle}
          />
        )}
        ListEmptyComponent={running ? <Loading /> : <EmptyState icon="clipboard-list" title="暂无跟进记录" />}
      />
    </Screen>
  );
}

type FollowupRowProps = {
  followup: LeadFollowup;
  /** The date, above the first follow-up of each day; otherwise empty. */
  heading: string;
  /** Undefined unless the user is selecting follow-ups. */
  isChosen?: boolean;
  onToggle: (id: string) => void;
};

function FollowupRow({ followup, heading, isChosen, onToggle }: FollowupRowProps) {
  const { id, type, content, tag } = followup;
  const name = followup.customer_name || '未知客户';
  const { bg, text } = getFollowupTypeStyle(type);
  const copyName = () => void copy(name, `客户名"${name}"已复制`);
  const copyContent = () => void copy(content ?? '', '内容已复制');
  return (
    <View style={styles.row}>
      {!!heading && (
        <Text variant="small" strong color={colors.textSecondary} style={styles.day}>
          {heading}
        </Text>
      )}
      <ListCard tone={isChosen ? 'primary' : undefined}>
        <View style={styles.top}>
          {isChosen === undefined ? (
            <KindIcon {...(lookUp(ICONS, type ?? '') ?? OTHER_ICON)} bg={bg} />
          ) : (
            <Touchable
              role="checkbox"
              aria-checked={isChosen}
              aria-label={name}
              repeat
              onPress={() => onToggle(id)}
              style={styles.mark}
            >
              <CheckMark checked={isChosen} />
            </Touchable>
          )}
          <Touchable onPress={copyName} onLongPress={copyName} style={styles.grow}>
            <Text variant="emphasis" numberOfLines={1}>
              {name}
            </Text>
            <Text variant="small" color={colors.textMuted} numberOfLines={1}>
              {`${followupTime(followup)} · ${followup.created_by || '未知'}`}
            </Text>
          </Touchable>
          {!!type && (
            <View>
              <Badge label={type} bg={bg} text={text} />
            </View>
          )}
          {isChosen === undefined && (
            <View style={styles.corner}>
              <IconButton
                icon="copy"
                label="复制这条记录"
                tone="primary"
                size={16}
                onPress={() => copy(singleCopyText(followup), '跟进记录已复制到剪贴板')}
              />
            </View>
          )}
        </View>
        {!!content && (
          <Touchable onPress={copyContent} onLongPress={copyContent}>
            <Text color={colors.textSecondary}>{content}</Text>
          </Touchable>
        )}
        {!!tag && (
          <Text variant="badge" color={hues.purple.strong} style={styles.tag}>
            {`标签: ${tag}`}
          </Text>
        )}
      </ListCard>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, paddingHorizontal: space.l, paddingTop: space.s, paddingBottom: space.l },
  row: { paddingTop: space.m },
  day: { paddingBottom: space.s },
  top: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  mark: {
    width: MIN_TOUCH_SIZE,
    height: MIN_TOUCH_SIZE,
    marginHorizontal: -space.xs,
    alignItems: 'center',
    justifyContent: 'center',
  },
  grow: { flex: 1 },
  corner: { marginLeft: -space.s, marginRight: -space.m },
  tag: {
    alignSelf: 'flex-start',
    paddingHorizontal: space.s,
    paddingVertical: 2,
    borderRadius: radius.badge,
    backgroundColor: hues.purple.tint,
  },
});
