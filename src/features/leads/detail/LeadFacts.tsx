import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { getEntryStatusColor, LEAD_PAGE_STATUS_COLOR } from '@/records/vocabulary/statusColors';
import {
  Badge,
  colors,
  hues,
  Icon,
  IconButton,
  type IconName,
  ListCard,
  MIN_TOUCH_SIZE,
  Row,
  Section,
  showAlert,
  space,
  SyncBadge,
  Text,
  Touchable,
  useAddressDialog,
} from '@/ui';

import { leadEntryStatus, leadName } from '../rules/nameAndStatus';
import { copyAndSay } from '../actions/copyAndSay';
import { callLead, navigateTo } from '../actions/onLead';
import { pagePrice, usageText } from './leadDetail';

type Props = { lead: Lead };

export function NameCard({ lead }: Props) {
  const name = leadName(lead);
  const entryStatus = leadEntryStatus(lead);
  return (
    <ListCard>
      <View style={styles.name}>
        <Text variant="heading" style={styles.grow} selectable>
          {name || '未命名'}
        </Text>
        {!!name && (
          <View style={styles.corner}>
            <IconButton
              icon="copy"
              label="复制客户名"
              tone="primary"
              size={16}
              onPress={() => copyAndSay(name, '客户名已复制')}
            />
          </View>
        )}
      </View>
      <View style={styles.badges}>
        <Badge label={entryStatus} {...getEntryStatusColor(entryStatus)} />
        {!!lead.customer_status && <Badge label={lead.customer_status} {...LEAD_PAGE_STATUS_COLOR} />}
        <SyncBadge isWaiting={lead._pendingSync} />
      </View>
    </ListCard>
  );
}

export function ContactSection({ lead }: Props) {
  const showAddress = useAddressDialog();
  const address = trimmedText(lead.address);
  const pressAddress = () => {
    if (!address) return showAlert('提示', '该客户暂无地址');
    const onNavigate = () => navigateTo(lead, address);
    showAddress({ title: '客户地址', address, copyLabel: '复制', copiedText: '地址已复制', onNavigate });
  };
  return (
    <Section title="联系信息" icon="address-card">
      <Row icon="id-card" label="法人" value={lead.legal_person} />
      <Row icon="user" label="联系人" value={lead.contact_person} />
      <PressedRow icon="phone" label="电话" onPress={lead.phone ? () => callLead(lead) : undefined}>
        <Text color={lead.phone ? hues.primary.strong : colors.textMuted} style={styles.grow}>
          {lead.phone || '暂无（可点下方工商信息补充）'}
        </Text>
      </PressedRow>
      <PressedRow icon="location-dot" label="地址" onPress={pressAddress}>
        <Text
          color={lead.address ? hues.primary.strong : colors.textMuted}
          style={[styles.grow, !!lead.address && styles.link]}
        >
          {lead.address || lead.region || '暂无地址'}
        </Text>
      </PressedRow>
    </Section>
  );
}

export function BusinessSection({ lead }: Props) {
  const { meter_number: meter, last_note: note } = lead;
  const facts: [icon: IconName, label: string, value?: string | null][] = [
    ['map-location-dot', '地区', lead.region],
    ['building', '供电所', lead.power_station],
    ['industry', '行业类别', lead.industry_type],
    ['bolt', '用电量', usageText(lead)],
    ['coins', '签约价', pagePrice(lead)],
  ];
  if (!meter && !note && !facts.some(([, , value]) => value)) return null;
  return (
    <Section title="业务信息" icon="briefcase">
      {facts.map(([icon, label, value]) => (
        <Row key={label} icon={icon} label={label} value={value} />
      ))}
      {!!meter && (
        <PressedRow icon="gauge" label="电表号" onPress={() => copyAndSay(String(meter), '电表号已复制')}>
          <Text style={styles.shrink}>{meter}</Text>
          <Icon name="copy" size={14} color={hues.primary.strong} />
        </PressedRow>
      )}
      <Row icon="note-sticky" label="备注" value={note} />
    </Section>
  );
}

type PressedRowProps = { icon: IconName; label: string; onPress?: () => unknown; children: ReactNode };

/** Looks like `Row`, but can be pressed as a whole. */
function PressedRow({ icon, label, onPress, children }: PressedRowProps) {
  return (
    <Touchable onPress={onPress} disabled={!onPress} style={styles.row}>
      <View style={styles.icon}>
        <Icon name={icon} size={14} color={colors.disabled} />
      </View>
      <Text variant="small" color={colors.textMuted} style={styles.label}>
        {label}
      </Text>
      {children}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  name: { flexDirection: 'row', alignItems: 'flex-start', gap: space.s },
  corner: { marginVertical: -space.s, marginRight: -space.m },
  badges: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    minHeight: MIN_TOUCH_SIZE,
    paddingVertical: space.xs,
  },
  icon: { width: 20, alignItems: 'center' },
  label: { width: 80 },
  grow: { flex: 1 },
  shrink: { flexShrink: 1 },
  link: { textDecorationLine: 'underline' },
});
