import { StyleSheet, View } from 'react-native';

import { makePhoneCall, phoneNumbersIn } from '@/core/navigation/phoneCall';
import { Button, colors, IconButton, iconSize, ListCard, space, Text } from '@/ui';

import { type CompanyRow, CompanyRows, CompanyTitle } from '../CompanyFacts';
import { type CompanyInfo, isMeaningfulValue } from '../companyInfo';
import { copyAllFacts, copyKeyFacts, copyValue, showOnMap } from './resultActions';

const ROWS: CompanyRow[] = [
  ['法定代表人', 'legalRepresentative'],
  ['联系电话', 'contactPhone'],
  ['注册地址', 'registeredAddress'],
  ['注册资本', 'registeredCapital'],
  ['成立日期', 'registrationDate'],
  ['统一社会信用代码', 'unifiedSocialCreditCode'],
  ['所属行业', 'industry'],
  ['联系邮箱', 'contactEmail'],
  ['经营范围', 'businessScope', { lines: 0 }],
];

type ResultCardProps = { info: CompanyInfo; isFilling: boolean; onFill: () => unknown };

export function ResultCard({ info, isFilling, onFill }: ResultCardProps) {
  return (
    <ListCard>
      <CompanyTitle name={info.companyName} status={info.registrationStatus} />
      <View style={styles.buttons}>
        <Button label="关键信息" icon="copy" kind="soft" small grow onPress={() => copyKeyFacts(info)} />
        <Button
          label="复制全部"
          icon="clipboard-list"
          kind="soft"
          small
          grow
          onPress={() => copyAllFacts(info)}
        />
      </View>
      <Button label="一键填写到线索客户" icon="user-plus" busy={isFilling} onPress={onFill} />
      <CompanyRows
        info={info}
        rows={ROWS}
        lines={2}
        stacked
        actions={({ label, field, value }) => (
          <>
            {field === 'contactPhone' && phoneNumbersIn(value).length > 0 && (
              <IconButton
                icon="phone"
                label="拨打电话"
                tone="primary"
                size={iconSize.row}
                onPress={() => makePhoneCall(value)}
              />
            )}
            {field === 'registeredAddress' && isMeaningfulValue(value) && (
              <IconButton
                icon="map-location-dot"
                label="在地图中查看"
                tone="success"
                size={iconSize.row}
                onPress={() => showOnMap(value)}
              />
            )}
            <IconButton
              icon="copy"
              label={`复制${label}`}
              tone="primary"
              size={iconSize.row}
              onPress={() => copyValue(value)}
            />
          </>
        )}
      />
      <Text variant="caption" color={colors.textMuted}>
        {info.dataSource ? `数据来源：${info.dataSource}` : '数据来源于网络搜索，仅供参考'}
      </Text>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: space.s, paddingVertical: space.xs },
});
