import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { type CompanyRow, CompanyRows } from '@/features/lookup/views';
import type { Lead } from '@/records/base/leadTypes';
import { CardDialog, colors, hues, Icon, iconSize, Loading, SearchBox, space, Text } from '@/ui';

import { leadName } from '../../rules/nameAndStatus';
import type { LeadLookup } from './LeadLookup';
import { pickPrimaryPhone } from './phoneExtraction';

const ROWS: readonly CompanyRow[] = [
  ['企业名称', 'companyName', { strong: true }],
  ['法人代表', 'legalRepresentative'],
  ['联系电话', 'contactPhone'],
  ['注册地址', 'registeredAddress'],
  ['注册资本', 'registeredCapital'],
  ['成立日期', 'registrationDate'],
  ['经营状态', 'registrationStatus'],
  ['统一社会信用代码', 'unifiedSocialCreditCode'],
  ['所属行业', 'industry'],
  ['数据来源', 'dataSource'],
];

export function LookupDialog({ lookup }: { lookup: LeadLookup }) {
  const { lead } = useWatched(lookup);
  return lead && <OpenDialog key={lead.id} lookup={lookup} lead={lead} />;
}

function OpenDialog({ lookup, lead }: { lookup: LeadLookup; lead: Lead }) {
  const { info, isBusy, message } = useWatched(lookup);
  const [query, setQuery] = useState(leadName(lead).trim());
  return (
    <CardDialog
      title={`工商信息 · ${leadName(lead)}`}
      onClose={lookup.close}
      buttons={[
        { label: '关闭', onPress: lookup.close },
        { label: '一键填写', disabled: !info, onPress: lookup.handleFillCompanyInfo },
      ]}
    >
      <SearchBox
        value={query}
        onChange={setQuery}
        onSubmit={lookup.runCompanyLookup}
        placeholder="输入企业全称查询"
        button={isBusy ? '查询中' : '查询'}
        buttonState={isBusy ? 'disabled' : undefined}
      />
      {isBusy ? (
        <Loading size="small" text="正在查询工商信息…" />
      ) : message ? (
        <View style={styles.message} role="alert">
          <Icon name="triangle-exclamation" color={hues.warning.bright} size={iconSize.tab} />
          <Text color={colors.textSecondary}>{message}</Text>
        </View>
      ) : info ? (
        <>
          <CompanyRows info={{ ...info, contactPhone: pickPrimaryPhone(info.contactPhone) }} rows={ROWS} />
          <Text variant="small" color={colors.textMuted}>
            一键填写只会更新「地址 / 法人 / 手机号」，供电所、价格、电量等已有信息不会被覆盖。
          </Text>
        </>
      ) : (
        <Text color={colors.textMuted} align="center">
          未查询到工商信息
        </Text>
      )}
    </CardDialog>
  );
}

const styles = StyleSheet.create({
  message: { alignItems: 'center', gap: space.s, paddingVertical: space.s },
});
