import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import {
  Button,
  ChipRow,
  colors,
  FieldLabel,
  hues,
  ListCard,
  Loading,
  SaveBar,
  Screen,
  ScreenHeader,
  Section,
  space,
  SwitchRow,
  Text,
} from '@/ui';

import { WarningForm } from './WarningForm';

const DAYS = [7, 15, 30, 60, 90].map((days) => ({ value: String(days), label: `${days}天` }));

export function ContractWarningSettings() {
  const router = useSafeRouter();
  const back = useNetBack('/');
  const [form] = useState(() => new WarningForm());
  const { config, isLoaded, isSaving, isJustSaved } = useWatched(form);
  useEffect(() => void form.load(), [form]);

  return (
    <Screen>
      <ScreenHeader
        title="续约与合同到期预警"
        onBack={back}
        actions={[{ label: '恢复默认', disabled: !isLoaded || isSaving, onPress: form.resetConfig }]}
      />
      <ScrollView contentContainerStyle={styles.page}>
        <ListCard tone="primary">
          <Text variant="small" color={hues.primary.strong}>
            {'续约日期：客户需要重新签约的日期，优先关注\n合同到期日期：纸质合同到期的日期'}
          </Text>
        </ListCard>
        {isLoaded ? (
          <>
            <Section>
              <SwitchRow
                title="续约日期预警"
                hint="客户需要重新签约的提醒"
                value={config.renewalEnabled}
                onChange={(renewalEnabled) => form.edit({ renewalEnabled })}
              >
                <DaysAhead days={config.renewalDays} onChange={(renewalDays) => form.edit({ renewalDays })} />
              </SwitchRow>
            </Section>
            <Section>
              <SwitchRow
                title="合同到期预警"
                hint="纸质合同到期的提醒"
                value={config.contractEnabled}
                onChange={(contractEnabled) => form.edit({ contractEnabled })}
              >
                <DaysAhead
                  days={config.contractDays}
                  onChange={(contractDays) => form.edit({ contractDays })}
                />
              </SwitchRow>
            </Section>
            <Section title="通知方式">
              <Text variant="small" color={colors.textMuted}>
                接收预警通知的方式
              </Text>
              <SwitchRow
                title="APP 内通知"
                value={config.notificationEnabled}
                onChange={(notificationEnabled) => form.edit({ notificationEnabled })}
              />
            </Section>
            <Button
              label="查看即将到期客户"
              icon="calendar-xmark"
              kind="outline"
              onPress={() => router.push('/expiring-customers')}
            />
          </>
        ) : (
          <Loading />
        )}
      </ScrollView>
      <SaveBar
        buttons={[
          {
            ...(isJustSaved ? { label: '已保存', icon: 'check', tone: 'success' } : { label: '保存配置' }),
            busy: isSaving,
            disabled: !isLoaded,
            onPress: form.saveConfig,
          },
        ]}
      />
    </Screen>
  );
}

function DaysAhead({ days, onChange }: { days: number; onChange: (days: number) => void }) {
  return (
    <View style={styles.days}>
      <FieldLabel label="提前提醒：" />
      <ChipRow fill options={DAYS} value={String(days)} onChange={(value) => onChange(Number(value))} />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, gap: space.m, padding: space.l },
  days: { gap: space.xs, paddingTop: space.xs },
});
