import { StyleSheet, View } from 'react-native';

import { type CompanyRow, CompanyRows } from '@/features/lookup/views';
import {
  CheckMark,
  colors,
  hues,
  IconButton,
  ListCard,
  Loading,
  MIN_TOUCH_SIZE,
  space,
  Text,
  Touchable,
} from '@/ui';

import type { LookupEntry } from './CompanySearch';

const ROWS: readonly CompanyRow[] = [
  ['公司全称', 'companyName'],
  ['法人', 'legalRepresentative'],
  ['注册资本', 'registeredCapital'],
  ['成立日期', 'registrationDate'],
  ['经营状态', 'registrationStatus'],
  ['信用代码', 'unifiedSocialCreditCode'],
  ['联系电话', 'contactPhone'],
  ['注册地址', 'registeredAddress', { lines: 4 }],
];

type ResultCardProps = {
  entry: LookupEntry;
  onToggle: (entry: LookupEntry) => void;
  onRemove: (entry: LookupEntry) => void;
};

export function ResultCard({ entry, onToggle, onRemove }: ResultCardProps) {
  const { name, loading, info, error } = entry;
  const isTicked = entry.checked && !!info;
  const title = info?.companyName.trim() || name;
  return (
    <ListCard tone={isTicked ? 'primary' : undefined}>
      <View style={styles.head}>
        <Touchable
          role="checkbox"
          aria-checked={isTicked}
          aria-label={title}
          disabled={!info}
          repeat
          onPress={() => onToggle(entry)}
          style={styles.tick}
        >
          <CheckMark checked={isTicked} />
          <View style={styles.grow}>
            <Text variant="emphasis" numberOfLines={2}>
              {title}
            </Text>
            {title !== name && (
              <Text variant="small" color={colors.textMuted} numberOfLines={1}>
                {`搜索词：${name}`}
              </Text>
            )}
          </View>
        </Touchable>
        <IconButton icon="xmark" label={`移除${name}`} size={16} onPress={() => onRemove(entry)} />
      </View>
      {loading && <Loading size="small" text="正在查询工商信息…" />}
      {!!error && <Text color={hues.danger.strong}>{error}</Text>}
      {info && (
        <CompanyRows info={info} rows={ROWS.filter(([, field]) => info[field].trim() !== '-')} lines={1} />
      )}
      {!!info?.dataSource && (
        <Text variant="caption" color={colors.textMuted}>
          {`来源：${info.dataSource}，仅供参考`}
        </Text>
      )}
    </ListCard>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'flex-start', marginTop: -space.s, marginRight: -space.m },
  tick: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: MIN_TOUCH_SIZE },
  grow: { flex: 1 },
});
