import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { goCustomerList } from '@/core/navigation/customerListRoute';
import { useBackButton, useOnFocus } from '@/core/navigation/focus';
import { useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { askToLeave } from '@/features/customers';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useKeptInput } from '@/records/forms/keptInput';
import { savedText } from '@/records/queue';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  BusyCover,
  EmptyState,
  Loading,
  Screen,
  ScreenHeader,
  Section,
  space,
  TextField,
  useAlert,
} from '@/ui';

import {
  controlsOf,
  LeadRegionField,
  PriceFields,
  StatusChips,
  UsageBucketField,
} from '../form/leadControls';
import type { LeadForm } from '../form/leadForm';
import { furtherTexts } from '../form/texts';
import { LeadEdit } from './LeadEdit';
import { useSavedMessage } from './useSavedMessage';

export function OutcallCustomerEditPage() {
  const id = String(useSafeSearchParams<{ id: string }>().id ?? '');
  return <EditPage key={id} id={id} />;
}

function EditPage({ id }: { id: string }) {
  const router = useSafeRouter();
  const [edit] = useState(() => new LeadEdit(id));
  const { form, hasLead, isReached, isLoading, isSaving } = useWatched(edit);

  const back = () => {
    if (router.canGoBack()) router.back();
    else if (id) router.replace('/outcall-customer-detail', { id });
    else void goCustomerList(router);
  };
  useOnFocus(() => void edit.load());
  useOnDataOutdated(() => edit.load());
  useKeptInput(['lead', id], edit, hasLead && !isSaving);
  const alert = useAlert();
  const leave = async () => {
    if (!edit.hasUnsavedChanges || (await askToLeave(alert))) back();
  };
  useBackButton(leave);

  const saySaved = useSavedMessage(back);
  const save = async () => {
    const saved = await edit.handleSave();
    if (saved) saySaved(savedText('客户信息已更新', saved));
  };

  return (
    <Screen>
      <ScreenHeader
        title="编辑线索客户"
        onBack={() => void leave()}
        actions={[{ label: '保存', onPress: save, disabled: !hasLead, busy: isSaving }]}
      />
      <ScrollView contentContainerStyle={styles.page}>
        {hasLead && !isReached && <StaleDataBanner inset onRetry={() => edit.load()} />}
        {hasLead ? (
          <Fields form={form} onChange={edit.edit} />
        ) : isLoading ? (
          <Loading />
        ) : isReached ? (
          <EmptyState icon="triangle-exclamation" title="未找到该客户" />
        ) : (
          <LoadFailure onRetry={() => edit.load()} />
        )}
      </ScrollView>
      {isSaving && <BusyCover text="正在保存…" hint="请勿重复点击" />}
    </Screen>
  );
}

type FieldsProps = { form: LeadForm; onChange: (changes: Partial<LeadForm>) => void };

function Fields({ form, onChange }: FieldsProps) {
  const { chosen, typed } = controlsOf(form, onChange);
  return (
    <Section>
      <View style={styles.fields}>
        <TextField {...typed('name')} />
        <LeadRegionField label="所属地区" {...chosen('region')} />
        <TextField lines={3} {...typed('address')} />
        <View style={styles.pair}>
          <TextField wrapperStyle={styles.half} {...typed('phone')} />
          <TextField wrapperStyle={styles.half} {...typed('legal_person')} />
        </View>
        <View style={styles.pair}>
          <TextField wrapperStyle={styles.half} {...typed('meter_number')} />
          <View style={styles.usage}>
            <UsageBucketField none="请选择电量" form={form} onChange={onChange} />
          </View>
        </View>
        {furtherTexts.map((name) => (
          <TextField key={name} {...typed(name)} />
        ))}
        <PriceFields prices={form} onChange={onChange} />
        <StatusChips kind="customer" label="客户状态" {...chosen('customer_status')} />
        <StatusChips kind="entry" label="入市状态" {...chosen('entry_status')} />
      </View>
    </Section>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, gap: space.m, padding: space.l },
  fields: { gap: space.m, paddingVertical: space.s },
  pair: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s, rowGap: space.m },
  half: { flexGrow: 1, flexBasis: 120, minWidth: 0 },
  /** Wraps to its own line on a narrow phone, so that the chosen range stays readable. */
  usage: { flexGrow: 1, flexBasis: 190 },
});
