import { StyleSheet, View } from 'react-native';

import { Badge, colors, Icon, radius, space, Text } from '@/ui';

import type { ExportSettings, ExportSwitch } from '../exportSettings';
import { TEMPLATE_THEMES } from '../templateThemes';
import { FAINT_SHADOW, ONSITE_GREEN, PreviewFigures } from './PreviewFigures';

type SampleRow = readonly [field: ExportSwitch, label: string, value: string];

const DETAIL_ROWS: readonly SampleRow[] = [
  ['showContactName', '联系人：', '张三'],
  ['showPhone', '电话：', '138****8888'],
  ['showVisitType', '拜访类型：', '实地拜访'],
  ['showVisitContent', '拜访内容：', '签订年度合同'],
  ['showVisitNote', '备注：', '客户对价格敏感'],
];

const CONTRACT_ROWS: readonly SampleRow[] = [
  ['showContractProcess', '合同进度：', '已签约'],
  ['showContractPrice', '合同价格：', '0.65元/度'],
  ['showCompetitorName', '竞争对手：', 'XX电力'],
];

const SIGNED = { bg: '#dcfce7', text: '#166534' };

/** Preview of the report image with sample content, as wide as the real one if there is room. */
export function PreviewCard({ settings }: { settings: ExportSettings }) {
  const theme = TEMPLATE_THEMES[settings.template];
  return (
    <View style={[styles.picture, { backgroundColor: theme.bodyBg }]}>
      {settings.showHeader && (
        <View style={[styles.header, { backgroundColor: theme.headerBg }]}>
          {settings.showTitle && (
            <Text variant="title" color={theme.headerText}>
              工作统计
            </Text>
          )}
          {settings.showDateRange && (
            <Text variant="caption" color={theme.headerSubText}>
              今日 2026年3月18日 星期三
            </Text>
          )}
        </View>
      )}
      {settings.showStatsSection && <PreviewFigures theme={theme} />}
      {settings.showCustomerDetails && <SampleCustomer settings={settings} />}
      {settings.showFooter && settings.showGeneratedBy && (
        <View style={[styles.footer, { backgroundColor: theme.footerBg, borderTopColor: theme.borderColor }]}>
          <Text variant="caption" align="center" color={theme.footerText}>
            由客户信息管理系统生成
          </Text>
        </View>
      )}
    </View>
  );
}

function SampleCustomer({ settings }: { settings: ExportSettings }) {
  const theme = TEMPLATE_THEMES[settings.template];
  const divider = { borderColor: theme.sectionDivider };
  const rows = (samples: readonly SampleRow[]) =>
    samples
      .filter(([field]) => settings[field])
      .map(([field, label, value]) => (
        <View key={field} style={styles.row}>
          <Text variant="caption" color={theme.secondaryText} style={styles.label}>
            {label}
          </Text>
          {field === 'showVisitType' && <Icon name="car" size={12} color={ONSITE_GREEN} />}
          <Text variant="caption" color={theme.primaryText}>
            {value}
          </Text>
        </View>
      ));
  const contract = rows(CONTRACT_ROWS);

  return (
    <View style={styles.block}>
      <View style={styles.row}>
        <View style={[styles.marker, { backgroundColor: theme.accentColor }]} />
        <Text strong color={theme.primaryText}>
          客户拜访详情
        </Text>
      </View>
      <View style={[styles.customer, FAINT_SHADOW, { backgroundColor: theme.cardBg }]}>
        {settings.showCustomerName && (
          <View style={[styles.row, styles.name, divider]}>
            <Text strong color={theme.primaryText}>
              示例客户
            </Text>
            <Badge label="已签约" icon="circle-check" {...SIGNED} />
          </View>
        )}
        {rows(DETAIL_ROWS)}
        {contract.length > 0 && <View style={[styles.contract, divider]}>{contract}</View>}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  picture: {
    width: '100%',
    maxWidth: 375,
    alignSelf: 'center',
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.card,
    overflow: 'hidden',
  },
  header: { alignItems: 'center', gap: space.xs, padding: space.l },
  block: { gap: space.s, padding: space.m },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  marker: { width: 3, height: 14, borderRadius: radius.pill },
  customer: { gap: space.s, padding: space.m, borderRadius: radius.field },
  name: { paddingBottom: space.s, borderBottomWidth: 1 },
  label: { minWidth: 64 },
  contract: { gap: space.s, paddingTop: space.s, borderTopWidth: 1 },
  footer: { padding: space.m, borderTopWidth: 1 },
});
