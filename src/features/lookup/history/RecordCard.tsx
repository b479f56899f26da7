import { StyleSheet, View } from 'react-native';

import { momentText } from '@/core/lib/dateText';
import { Button, colors, copyWithToast, IconButton, iconSize, ListCard, showToast, space, Text } from '@/ui';

import { type CompanyRow, CompanyRows, CompanyTitle } from '../CompanyFacts';
import { type CompanyInfo, KEY_FACTS } from '../companyInfo';
import type { SearchRecord } from './searchRecords';

const ROWS: CompanyRow[] = [
  ['企业名称', 'companyName'],
  ['法人', 'legalRepresentative'],
  ['电话', 'contactPhone'],
  ['地址', 'registeredAddress'],
];

async function copyKeyFacts(info: CompanyInfo): Promise<void> {
  const lines = KEY_FACTS.filter(([, field]) => info[field].trim()).map(
    ([label, field]) => `${label}：${info[field]}`,
  );
  if (lines.length === 0) showToast({ kind: 'error', title: '该条记录无可复制信息' });
  else await copyWithToast(lines.join('\n'), '已复制关键信息', `${lines.length} 项已复制`);
}

type RecordCardProps = {
  record: SearchRecord;
  onOpen: (info: CompanyInfo) => void;
  onDelete: (id: string) => void;
};

export function RecordCard({ record, onOpen, onDelete }: RecordCardProps) {
  const { id, companyName, searchTime, result } = record;
  const info = { ...result, companyName: result.companyName || companyName };
  return (
    <ListCard>
      <View>
        <CompanyTitle name={info.companyName} status={info.registrationStatus} />
        <Text variant="small" color={colors.textMuted}>
          {momentText(searchTime).slice('YYYY-'.length)}
        </Text>
      </View>
      <CompanyRows
        info={info}
        rows={ROWS}
        lines={1}
        actions={({ label, value }) => (
          <IconButton
            icon="copy"
            label={`复制${label}`}
            tone="primary"
            size={iconSize.row}
            onPress={() => copyWithToast(value, `已复制${label}`, value)}
          />
        )}
      />
      <View style={styles.footer}>
        <Button label="查看详情" kind="text" small onPress={() => onOpen(result)} />
        <Button label="复制关键信息" kind="text" small onPress={() => copyKeyFacts(info)} />
        <Button label="删除" kind="text" tone="danger" small onPress={() => onDelete(id)} />
      </View>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  footer: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    marginBottom: -space.s,
    paddingTop: space.s,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
});
