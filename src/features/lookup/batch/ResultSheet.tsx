import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';

import {
  Badge,
  Button,
  colors,
  hues,
  ListCard,
  PageSheet,
  ProgressBar,
  Screen,
  ScreenHeader,
  space,
  Text,
} from '@/ui';

import type { CompanyInfo } from '../companyInfo';
import type { BatchResultRow, Progress } from './BatchSearch';

type Fill = (leadId: string, info: CompanyInfo) => unknown;

type ResultSheetProps = {
  rows: BatchResultRow[];
  progress: Progress | null;
  onFill: Fill;
  onClose: () => void;
};

export function ResultSheet({ rows, progress, onFill, onClose }: ResultSheetProps) {
  return (
    <PageSheet label="查询结果" onClose={onClose}>
      <Screen>
        <ScreenHeader title="查询结果" onBack={onClose} />
        {progress && (
          <View style={styles.progress}>
            <View style={styles.grow}>
              <ProgressBar value={progress.current / progress.total} label="查询进度" />
            </View>
            <Text variant="small" color={colors.textSecondary}>
              {progress.current}/{progress.total}
            </Text>
          </View>
        )}
        <ScrollView contentContainerStyle={styles.cards}>
          {rows.map((row) => (
            <RowCard key={row.customerId} row={row} onFill={onFill} />
          ))}
        </ScrollView>
      </Screen>
    </PageSheet>
  );
}

function RowCard({ row, onFill }: { row: BatchResultRow; onFill: Fill }) {
  const { customerId, customerName, loading, info, error } = row;
  const { tint, strong } = info ? hues.success : hues.danger;
  return (
    <ListCard>
      <View style={styles.head}>
        <Text variant="emphasis" numberOfLines={1} style={styles.grow}>
          {customerName}
        </Text>
        {loading ? (
          <ActivityIndicator color={hues.primary.bright} />
        ) : (
          <Badge label={info ? '已查到' : '未查到'} bg={tint} text={strong} />
        )}
      </View>
      {info ? (
        <>
          <View>
            {/* The user must notice when it is another company with a similar name. */}
            <Text>企业：{info.companyName}</Text>
            {!!info.legalRepresentative && <Text>法人：{info.legalRepresentative}</Text>}
            {!!info.contactPhone && <Text>电话：{info.contactPhone}</Text>}
            {!!info.registeredAddress && <Text numberOfLines={1}>地址：{info.registeredAddress}</Text>}
          </View>
          <Button label="一键填写" icon="pen" kind="soft" small onPress={() => onFill(customerId, info)} />
        </>
      ) : (
        <Text variant="small" color={colors.textMuted}>
          {loading ? '正在查询...' : error || '未查询到结果'}
        </Text>
      )}
    </ListCard>
  );
}

const styles = StyleSheet.create({
  progress: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    paddingHorizontal: space.l,
    paddingTop: space.m,
  },
  cards: { gap: space.m, padding: space.l },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  grow: { flex: 1 },
});
