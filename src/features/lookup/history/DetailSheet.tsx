import { View } from 'react-native';

import { BottomSheet, colors, Text } from '@/ui';

import { type CompanyRow, CompanyRows } from '../CompanyFacts';
import type { CompanyInfo } from '../companyInfo';

const ROWS: CompanyRow[] = [
  ['企业名称', 'companyName', { strong: true }],
  ['法定代表人', 'legalRepresentative'],
  ['注册资本', 'registeredCapital'],
  ['成立日期', 'registrationDate'],
  ['登记状态', 'registrationStatus'],
  ['信用代码', 'unifiedSocialCreditCode'],
  ['注册地址', 'registeredAddress'],
  ['联系电话', 'contactPhone'],
  ['联系邮箱', 'contactEmail'],
  ['所属行业', 'industry'],
];

/** Shows all facts of a record in the history. */
export function DetailSheet({ info, onClose }: { info: CompanyInfo; onClose: () => void }) {
  return (
    <BottomSheet title="企业工商信息" onClose={onClose}>
      <CompanyRows info={info} rows={ROWS} lines={2} />
      {!!info.businessScope && (
        <View>
          <Text variant="small" color={colors.textMuted}>
            经营范围
          </Text>
          <Text>{info.businessScope}</Text>
        </View>
      )}
      <Text variant="caption" color={colors.textMuted}>
        数据来源：{info.dataSource || '网络搜索，仅供参考'}
      </Text>
    </BottomSheet>
  );
}
