import { useEffect, useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack } from '@/core/navigation/safeRouter';
import {
  Avatar,
  Button,
  colors,
  hues,
  Icon,
  iconSize,
  ProgressBar,
  radius,
  Screen,
  ScreenHeader,
  Section,
  space,
  Text,
  useAlert,
} from '@/ui';

import type { ExportProgress } from '../archive/packing';
import { type BackupRecord, formatBackupTime } from '../logs/history';
import { type Action, exportActions, IMPORT_ACTIONS } from './actions';
import { DataScreen } from './DataScreen';
import {
  handleClearData,
  handleClearHistory,
  handleDeleteRecord,
  handleReshareRecord,
} from './flows/historyFlows';
import { HistoryRow } from './HistoryRow';

const IN_SHORT = [
  '1. 点击导出ZIP备份所有数据和照片',
  '2. 通过微信、QQ、蓝牙等方式发送文件',
  '3. 在目标设备上点击导入ZIP恢复数据',
];

const STEPS = [
  '在源设备上点击导出数据',
  '通过微信、QQ、蓝牙或其他方式将文件发送到目标设备',
  '在目标设备上点击导入数据，选择接收到的文件',
  '选择导入方式：覆盖导入（替换所有数据）或合并导入（保留最新数据）',
];

/** Backs up what the phone holds, and restores it on this one or another. */
export function WifiSyncScreen() {
  const back = useNetBack('/');
  const alerts = useAlert();
  const [screen] = useState(() => new DataScreen(alerts));
  const { busy, progress, history, lastBackupTime, serverPhotoCount } = useWatched(screen);
  useEffect(() => void screen.load(), [screen]);

  const cardOf = (action: Action) => (
    <ActionCard key={action.button} action={action} isBusy={busy[action.group]} screen={screen} />
  );

  return (
    <Screen>
      <ScreenHeader
        title="数据备份和迁移"
        onBack={back}
        actions={[
          {
            label: '清除所有数据',
            icon: 'trash-can',
            color: hues.danger.strong,
            onPress: () => handleClearData(screen),
          },
        ]}
      />
      <ScrollView contentContainerStyle={styles.content}>
        <Section title="使用说明">
          <View style={styles.last}>
            {IN_SHORT.map((line) => (
              <Text key={line} color={colors.textSecondary}>
                {line}
              </Text>
            ))}
          </View>
        </Section>
        <Section title="备份状态">
          <Status lastBackupTime={lastBackupTime} />
        </Section>
        {history.length > 0 && <History records={history} screen={screen} />}
        <Section title="导出数据">
          {progress && <Progress progress={progress} />}
          {exportActions(serverPhotoCount).map(cardOf)}
        </Section>
        <Section title="导入数据">{IMPORT_ACTIONS.map(cardOf)}</Section>
        <Section title="使用说明">
          {STEPS.map((step, index) => (
            <View key={step} style={styles.step}>
              <Avatar name={String(index + 1)} size={STEP_MARK} />
              <Text color={colors.textSecondary} style={styles.grow}>
                {step}
              </Text>
            </View>
          ))}
        </Section>
      </ScrollView>
    </Screen>
  );
}

function Status({ lastBackupTime }: { lastBackupTime: string | null }) {
  return (
    <View style={[styles.line, styles.last]}>
      <Icon
        name={lastBackupTime ? 'circle-check' : 'circle-exclamation'}
        size={iconSize.tab}
        color={hues[lastBackupTime ? 'success' : 'warning'].bright}
      />
      <View>
        <Text variant="small" color={colors.textMuted}>
          {lastBackupTime ? '上次备份' : '尚未备份'}
        </Text>
        <Text strong>{lastBackupTime ? formatBackupTime(lastBackupTime) : '暂无备份记录'}</Text>
      </View>
    </View>
  );
}

function History({ records, screen }: { records: readonly BackupRecord[]; screen: DataScreen }) {
  return (
    <Section
      title="备份与导入记录"
      right={
        <Button
          label="清空"
          kind="text"
          tone="danger"
          small
          onPress={() => void handleClearHistory(screen)}
        />
      }
    >
      <Text variant="small" color={colors.textMuted}>
        长按记录可重新分享文件
      </Text>
      <ScrollView nestedScrollEnabled style={styles.history} contentContainerStyle={styles.records}>
        {records.map((record) => (
          <HistoryRow
            key={`${record.id} ${record.fileName}`}
            record={record}
            onReshare={() => void handleReshareRecord(record)}
            onDelete={() => void handleDeleteRecord(screen, record)}
          />
        ))}
      </ScrollView>
    </Section>
  );
}

function Progress({ progress: { current, total, stage } }: { progress: ExportProgress }) {
  return (
    <View style={styles.progress}>
      <View style={styles.line}>
        <ActivityIndicator color={hues.primary.strong} />
        <Text color={hues.primary.strong} style={styles.grow}>
          {stage}
        </Text>
      </View>
      <ProgressBar value={current / total} label={stage} />
      <Text variant="small" color={colors.textSecondary} align="right">{`${current}% 完成`}</Text>
    </View>
  );
}

function ActionCard({ action, isBusy, screen }: { action: Action; isBusy?: boolean; screen: DataScreen }) {
  const { label, description, button, icon, tone, run } = action;
  return (
    <View style={styles.action}>
      <Text strong>{label}</Text>
      <Text variant="small" color={colors.textSecondary} style={styles.description}>
        {description}
      </Text>
      <Button label={button} icon={icon} tone={tone} busy={isBusy} onPress={() => void run(screen)} />
    </View>
  );
}

const STEP_MARK = 24;
const HISTORY_HEIGHT = 400;

const styles = StyleSheet.create({
  content: { padding: space.l, gap: space.m },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  last: { paddingBottom: space.s },
  grow: { flex: 1 },
  history: { maxHeight: HISTORY_HEIGHT, marginTop: space.s },
  records: { gap: space.s },
  progress: {
    gap: space.s,
    padding: space.m,
    marginBottom: space.s,
    borderRadius: radius.field,
    backgroundColor: hues.primary.tint,
  },
  action: { gap: space.xs, paddingVertical: space.s },
  description: { marginBottom: space.xs },
  step: { flexDirection: 'row', gap: space.s, paddingVertical: space.xs },
});
