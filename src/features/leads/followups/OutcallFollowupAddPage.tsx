import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useBackButton } from '@/core/navigation/focus';
import { askToLeave } from '@/features/customers';
import { useKeptInput } from '@/records/forms/keptInput';
import { savedText } from '@/records/queue';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import { FOLLOWUP_CHANNELS, isFollowupChannel } from '@/records/vocabulary/followupTypes';
import {
  BusyCover,
  ChipRow,
  colors,
  FieldLabel,
  fixed,
  Icon,
  type IconName,
  ListCard,
  Loading,
  MIN_TOUCH_SIZE,
  radius,
  Screen,
  ScreenHeader,
  space,
  Text,
  TextField,
  Touchable,
  useAlert,
} from '@/ui';

import { useSavedMessage } from '../detail/useSavedMessage';
import { StatusChips } from '../form/leadControls';
import { leadName } from '../rules/nameAndStatus';
import { getTagColor } from '../tags/tagText';
import { FollowupEntry } from './FollowupEntry';
import { type FollowupRoute, LeadStrip, useFollowupRoute } from './LeadStrip';

const CONTACT_RESULT_OPTIONS: readonly { value: string; icon: IconName; color: string }[] = [
  { value: '已打电话联系', icon: 'phone', color: '#10b981' },
  { value: '无法接通', icon: 'phone-slash', color: '#ef4444' },
  { value: '实地拜访', icon: 'location-dot', color: fixed.route },
  { value: '未联系', icon: 'clock', color: '#6b7280' },
];

const CHANNELS = FOLLOWUP_CHANNELS.map((value: string) => ({ value, label: value }));

/** Records a follow-up of a lead, or changes one. */
export function OutcallFollowupAddPage() {
  const route = useFollowupRoute();
  return <EntryPage key={`${route.leadId} ${route.editId}`} {...route} />;
}

function EntryPage({ leadId, editId, name, phone }: FollowupRoute) {
  const back = useBackOrCustomerList();
  const [entry] = useState(() => new FollowupEntry(leadId, editId));
  const { form, lead, library, phase, isSaving } = useWatched(entry);
  const isOpen = useFirstRead(() => entry.open().then(() => true), false);
  useOnDataOutdated(entry.loadLead);
  useKeptInput(['followup', leadId, editId], entry, isOpen && phase === 'ready' && !isSaving);

  const alert = useAlert();
  const leave = async () => {
    if (!entry.hasUnsavedText || (await askToLeave(alert))) back();
  };
  useBackButton(leave);

  const saySaved = useSavedMessage(back);
  const save = async () => {
    const saved = await entry.handleSubmit();
    if (saved) saySaved(savedText(editId ? '跟进记录已更新' : '跟进记录已添加', saved));
  };
  const { customerStatus = '', entryStatus = '', tags = [] } = form;

  return (
    <Screen>
      <ScreenHeader
        title={editId ? '编辑跟进记录' : '添加跟进记录'}
        onBack={() => void leave()}
        actions={[{ label: '保存', onPress: save, disabled: phase !== 'ready', busy: isSaving }]}
      />
      <ScrollView contentContainerStyle={styles.page}>
        {phase === 'loading' ? (
          <Loading />
        ) : (
          <>
            <LeadStrip
              name={name || leadName(lead)}
              detail={phone || lead?.phone || (leadId ? `ID: ${leadId}` : '缺少客户信息')}
            />
            <ListCard>
              {isFollowupChannel(form.channel) && (
                <>
                  <ContactResults value={form.result} onChange={(result) => entry.edit({ result })} />
                  <View>
                    <FieldLabel label="跟进方式" />
                    <ChipRow
                      options={CHANNELS}
                      value={form.channel}
                      onChange={(channel) => entry.edit({ channel })}
                    />
                  </View>
                </>
              )}
              <TextField
                label="跟进内容"
                required
                lines={6}
                placeholder="请输入跟进内容..."
                value={form.note}
                onChangeText={(note) => entry.edit({ note })}
              />
              <TextField
                label="下次跟进计划"
                placeholder="如：明天下午3点再次联系"
                value={form.nextAction}
                onChangeText={(nextAction) => entry.edit({ nextAction })}
              />
            </ListCard>
            <ListCard>
              <StatusChips
                kind="customer"
                label="客户状态"
                value={customerStatus}
                onChange={(value) => entry.edit({ customerStatus: value === customerStatus ? '' : value })}
              />
              <StatusChips
                kind="entry"
                label="入市状态"
                value={entryStatus}
                onChange={(value) => entry.edit({ entryStatus: value === entryStatus ? '' : value })}
              />
              <View>
                <FieldLabel label="跟进标签（可多选）" />
                <ChipRow
                  multi
                  disabled={!lead}
                  options={[...new Set([...library, ...tags])].map((tag) => ({
                    value: tag,
                    label: tag,
                    colors: getTagColor(tag),
                  }))}
                  value={tags}
                  onChange={(chosen) => entry.edit({ tags: chosen })}
                />
              </View>
            </ListCard>
          </>
        )}
      </ScrollView>
      {isSaving && <BusyCover text="正在保存…" hint="请勿重复点击" />}
    </Screen>
  );
}

function ContactResults({ value: chosen, onChange }: { value: string; onChange: (value: string) => void }) {
  return (
    <>
      <FieldLabel label="联系状态" />
      <View style={styles.results} role="radiogroup">
        {CONTACT_RESULT_OPTIONS.map(({ value, icon, color }) => {
          const isChosen = value === chosen;
          const ink = isChosen ? color : colors.textMuted;
          return (
            <Touchable
              key={value}
              role="radio"
              aria-checked={isChosen}
              aria-label={value}
              repeat
              onPress={() => onChange(value)}
              style={[styles.result, isChosen && { borderColor: color, backgroundColor: `${color}15` }]}
            >
              <Icon name={icon} color={ink} />
              <Text strong={isChosen} color={ink} align="center" textBreakStrategy="balanced">
                {value}
              </Text>
            </Touchable>
          );
        })}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, padding: space.l, gap: space.m },
  results: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
  result: {
    flexBasis: '45%',
    flexGrow: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    minHeight: MIN_TOUCH_SIZE,
    borderWidth: 1.5,
    borderColor: colors.border,
    borderRadius: radius.field,
  },
});
