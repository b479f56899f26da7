import { type ReactNode, useDeferredValue, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';

import type { CompanyInfo } from '@/features/lookup';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import type { Lead } from '@/records/base/leadTypes';
import {
  colors,
  ListCard,
  Loading,
  PageSheet,
  PickList,
  type PickListProps,
  Screen,
  ScreenHeader,
  SearchBox,
  space,
  Text,
} from '@/ui';

import { leadName } from '../rules/nameAndStatus';
import { leadsNamed } from './CompanySearch';

type Leads = {
  /** Null until they are read. */
  leads: readonly Lead[] | null;
  /** Set if the leads couldn't be loaded. */
  onRetry?: () => unknown;
};

type LeadChooserProps = Pick<PickListProps, 'selected' | 'onChange' | 'multi' | 'opens'> &
  Leads & {
    placeholder: string;
    /** The field shown beside the region in a row's second line. */
    detail: 'address' | 'phone';
    /** Content between the search field and the rows. */
    children?: ReactNode;
  };

/** List of all leads, with a search by name. */
export function LeadChooser({ leads, onRetry, placeholder, detail, children, ...choice }: LeadChooserProps) {
  const [search, setSearch] = useState('');
  const wanted = useDeferredValue(search);
  const items = leadsNamed(leads ?? [], wanted).map((lead) => ({
    value: String(lead.id),
    label: leadName(lead, '未命名'),
    detail: `${lead.region ?? ''} ${lead[detail] ?? ''}`.trim(),
  }));
  return (
    <View style={styles.grow}>
      <View style={styles.above}>
        <SearchBox placeholder={placeholder} value={search} onChange={setSearch} />
        {children}
      </View>
      <View style={styles.rows}>
        {leads ? (
          <PickList items={items} emptyText="暂无线索客户" {...choice} />
        ) : onRetry ? (
          <LoadFailure onRetry={onRetry} />
        ) : (
          <Loading />
        )}
      </View>
    </View>
  );
}

function Sheet({ title, onCancel, children }: { title: string; onCancel: () => void; children: ReactNode }) {
  return (
    <PageSheet label={title} onClose={onCancel}>
      <Screen still>
        <ScreenHeader title={title} actions={[{ label: '取消', onPress: onCancel }]} />
        {children}
      </Screen>
    </PageSheet>
  );
}

type TargetSheetProps = Leads & {
  /** The name that was looked up. */
  source: string;
  onChoose: (leadId: string) => unknown;
  onCancel: () => void;
};

export function TargetSheet({ leads, onRetry, source, onChoose, onCancel }: TargetSheetProps) {
  return (
    <Sheet title="填写到哪个客户" onCancel={onCancel}>
      <LeadChooser
        leads={leads}
        onRetry={onRetry}
        placeholder="搜索客户"
        detail="phone"
        opens
        selected={[]}
        onChange={([id]) => id && onChoose(id)}
      >
        <Text variant="small" color={colors.textSecondary} numberOfLines={2}>
          {`来源：${source}`}
        </Text>
      </LeadChooser>
    </Sheet>
  );
}

type CandidateSheetProps = {
  candidates: readonly CompanyInfo[];
  onChoose: (info: CompanyInfo) => unknown;
  onCancel: () => void;
};

const shown = (value: string) => value || '—';

export function CandidateSheet({ candidates, onChoose, onCancel }: CandidateSheetProps) {
  return (
    <Sheet title={`选择企业（共 ${candidates.length} 家）`} onCancel={onCancel}>
      <FlatList
        data={candidates}
        keyExtractor={(_, index) => String(index)}
        contentContainerStyle={styles.cards}
        renderItem={({ item }) => (
          <ListCard label={item.companyName || '未命名'} onPress={() => onChoose(item)}>
            <Text variant="emphasis">{item.companyName || '未命名'}</Text>
            <Text variant="small" color={colors.textSecondary}>
              {`信用代码：${shown(item.unifiedSocialCreditCode)}\u3000法人：${shown(item.legalRepresentative)}`}
            </Text>
            <Text variant="small" color={colors.textSecondary}>
              {`注册资本：${shown(item.registeredCapital)}\u3000经营状态：${shown(item.registrationStatus)}`}
            </Text>
          </ListCard>
        )}
      />
    </Sheet>
  );
}

const styles = StyleSheet.create({
  grow: { flex: 1 },
  above: { gap: space.s, paddingHorizontal: space.l, paddingVertical: space.s },
  rows: { flex: 1, backgroundColor: colors.surface },
  cards: { gap: space.m, padding: space.l },
});
