import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { formatDayWithWeekDay } from '@/core/lib/dateText';
import { copyText } from '@/platform/clipboard';
import { formatOperatorForDisplay, type UserIdNames } from '@/records/base/operatorNames';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import {
  type ActionItem,
  ActionSheet,
  Badge,
  Button,
  colors,
  hues,
  Icon,
  Loading,
  MIN_TOUCH_SIZE,
  Section,
  showConfirm,
  space,
  SyncBadge,
  Text,
  Touchable,
  useAlert,
} from '@/ui';

import { getStatusColor } from './detailView';
import type { CustomerDetailVisit } from './visitRows';

type VisitHistoryProps = {
  /** Null while unknown. */
  visits: readonly CustomerDetailVisit[] | null;
  /** Whether the visits could be read. If not, `visits` has only those waiting to be uploaded. */
  areRead: boolean;
  isLoading: boolean;
  /** The customer has a remark, so no hint is shown when there are no visits. */
  hasNotes: boolean;
  operators: UserIdNames;
  onRetry: () => unknown;
  onAdd: () => void;
  onOpen: (visit: CustomerDetailVisit) => void;
  onEdit: (visit: CustomerDetailVisit) => void;
  onDelete: (visit: CustomerDetailVisit) => Promise<void>;
};

const ACTIONS = [
  { key: 'copy', label: '复制内容', icon: 'copy' },
  { key: 'edit', label: '编辑记录', icon: 'pen' },
  { key: 'delete', label: '删除记录', icon: 'trash-can', danger: true },
] as const satisfies readonly ActionItem[];

/** Lists the visits, oldest first, with the status change of each. */
export function VisitHistory({
  visits,
  areRead,
  isLoading,
  hasNotes,
  operators,
  onRetry,
  onAdd,
  onOpen,
  onEdit,
  onDelete,
}: VisitHistoryProps) {
  const alert = useAlert();
  const [pressed, setPressed] = useState<CustomerDetailVisit | null>(null);

  const isFirstLoad = isLoading && !(areRead && visits?.length);
  const counted = visits?.filter(({ isRefused }) => !isRefused);

  const copy = (visit: CustomerDetailVisit) =>
    copyText(visit.content ?? '').then(
      () => alert.showInfo('已复制跟进内容'),
      () => alert.showWarning('复制失败'),
    );
  const act = (visit: CustomerDetailVisit, key: (typeof ACTIONS)[number]['key']) => {
    if (key === 'copy') return copy(visit);
    if (key === 'edit') return onEdit(visit);
    showConfirm('删除确认', '确定要删除这条跟进记录吗？', () => void onDelete(visit), { danger: true });
  };

  return (
    <Section>
      <Touchable onPress={onAdd} aria-label="跟进记录" style={styles.header}>
        <Icon name="clipboard-list" color={hues.primary.bright} />
        <Text variant="emphasis" role="heading" style={styles.fill}>
          跟进记录
        </Text>
        <View>{areRead && counted && !isFirstLoad && <Badge label={`${counted.length}条`} />}</View>
        <Icon name="chevron-right" size={14} color={colors.disabled} />
      </Touchable>
      {visits?.map((visit, index) => (
        <VisitRow
          key={visit.id}
          visit={visit}
          isFirst={areRead && index === 0}
          operator={formatOperatorForDisplay(visit.created_by, operators)}
          onPress={() => onOpen(visit)}
          onLongPress={() => setPressed(visit)}
        />
      ))}
      {isFirstLoad && <Loading size="small" text="" />}
      {!isLoading && !areRead && <LoadFailure onRetry={onRetry} />}
      {!isLoading && areRead && visits?.length === 0 && !hasNotes && (
        <View style={styles.empty}>
          <Text strong color={colors.textSecondary}>
            暂无跟进记录
          </Text>
          <Text variant="small" color={colors.textMuted}>
            点击下方按钮添加首次拜访
          </Text>
          <Button label="添加首次拜访" icon="plus" kind="soft" small onPress={onAdd} />
        </View>
      )}
      <ActionSheet
        visible={pressed !== null}
        title="跟进记录操作"
        items={ACTIONS}
        onSelect={(key) => pressed && act(pressed, key)}
        onClose={() => setPressed(null)}
      />
    </Section>
  );
}

const TYPES = {
  实地拜访: { icon: 'location-dot', hue: hues.success },
  电话拜访: { icon: 'phone', hue: hues.primary },
} as const;
const OTHER_TYPE = { icon: 'pen', hue: hues.primary } as const;

type VisitRowProps = {
  visit: CustomerDetailVisit;
  isFirst: boolean;
  operator: string;
  onPress: () => void;
  onLongPress: () => void;
};

function VisitRow({ visit, isFirst, operator, onPress, onLongPress }: VisitRowProps) {
  const { type, previous_status, customer_status, market_status, next_visit_date } = visit;
  const { icon, hue } = type in TYPES ? TYPES[type as keyof typeof TYPES] : OTHER_TYPE;
  return (
    <Touchable
      onPress={onPress}
      onLongPress={onLongPress}
      role="article"
      style={styles.visit}
      pressedStyle={styles.pressed}
    >
      <View style={styles.line}>
        <Badge label={type} icon={icon} bg={hue.tint} text={hue.strong} />
        {isFirst && <Badge label="首次" bg={hues.purple.tint} text={hues.purple.strong} />}
        <SyncBadge {...visit} />
        <Text variant="small" color={colors.textMuted} align="right" style={styles.fill}>
          {formatDayWithWeekDay(visit.created_at)}
        </Text>
      </View>
      <View style={styles.line}>
        <Text variant="small" color={colors.textMuted}>
          状态
        </Text>
        {previous_status && (
          <>
            <StatusBadge status={previous_status} />
            <Icon name="arrow-right" size={11} color={colors.disabled} />
          </>
        )}
        {customer_status ? (
          <StatusBadge status={customer_status} />
        ) : (
          <Text variant="small" color={colors.textMuted}>
            未记录
          </Text>
        )}
        {market_status && (
          <Badge label={`入市：${market_status}`} bg={hues.orange.tint} text={hues.orange.strong} />
        )}
      </View>
      {visit.content && <Text numberOfLines={3}>{visit.content}</Text>}
      {(next_visit_date || operator) && (
        <View style={styles.line}>
          {next_visit_date && (
            <Text variant="small" color={colors.textMuted}>{`下次跟进：${next_visit_date}`}</Text>
          )}
          {operator && <Text variant="small" color={colors.textMuted}>{`录入人：${operator}`}</Text>}
        </View>
      )}
    </Touchable>
  );
}

const StatusBadge = ({ status }: { status: string }) => <Badge label={status} {...getStatusColor(status)} />;

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: MIN_TOUCH_SIZE },
  fill: { flex: 1 },
  empty: { alignItems: 'center', gap: space.s, paddingVertical: space.l },
  visit: {
    gap: space.s,
    paddingVertical: space.m,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
  pressed: { backgroundColor: colors.pressed },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.s },
});
