import { StyleSheet, View } from 'react-native';

import { momentText } from '@/core/lib/dateText';
import { makePhoneCall } from '@/core/navigation/phoneCall';
import { formatDistanceKm, type MapPosition, openAmapNavigation, openAmapSearch } from '@/features/maps';
import { FilterGroup as Group, LockNote } from '@/features/maps/views';
import { copyText } from '@/platform/clipboard';
import { getLeadQuotePrice } from '@/records/vocabulary/quotes';
import { getEntryStatusColor, getMapStatusColor } from '@/records/vocabulary/statusColors';
import { formatLeadUsageWan } from '@/records/vocabulary/usage';
import { Badge, BottomSheet, Button, colors, hues, IconButton, Row, showAlert, space, useAlert } from '@/ui';

import { entryStatusOf, kilometresTo, type MapLead, monthlyUsageOf, positionOfLead } from './mapLead';

interface LeadSheetProps {
  lead: MapLead;
  location: MapPosition | null;
  onOpenDetail: () => void;
  onClose: () => void;
}

async function navigateTo(lead: MapLead): Promise<void> {
  const position = positionOfLead(lead);
  if (position) await openAmapNavigation({ ...position, name: lead.customer_name || '客户' });
  else if (lead.address) await openAmapSearch(lead.address);
  else showAlert('提示', '该客户暂无地址信息');
}

/** Bottom sheet over the map for the lead whose marker was tapped. */
export function LeadSheet({ lead, location, onOpenDetail, onClose }: LeadSheetProps) {
  const status = lead.customer_status || lead.status;
  const color = getMapStatusColor(status);
  const entryStatus = entryStatusOf(lead);
  const distance = kilometresTo(lead, location);
  const call = () => makePhoneCall(lead.phone);
  return (
    <BottomSheet
      title={lead.name}
      stripe={color}
      maxHeight={0.6}
      onClose={onClose}
      footer={
        <View style={styles.footer}>
          <View style={styles.buttons}>
            <Button
              label="导航"
              icon="diamond-turn-right"
              kind="soft"
              tone="success"
              grow
              onPress={() => navigateTo(lead)}
            />
            <Button label="拨打" icon="phone" kind="soft" grow disabled={!lead.phone} onPress={call} />
            {!lead.restricted && <Button label="详情" grow onPress={onOpenDetail} />}
          </View>
          {lead.restricted && <LockNote text="其他小组线索仅可查看信息" />}
        </View>
      }
    >
      <View style={styles.badges}>
        <Badge label={status || '未联系'} bg={color} text={colors.onStrong} />
        {entryStatus !== '' && <Badge label={entryStatus} {...getEntryStatusColor(entryStatus)} />}
        {distance !== null && (
          <Badge
            label={`距您 ${formatDistanceKm(distance)}`}
            icon="location-dot"
            bg={hues.primary.tint}
            text={hues.primary.strong}
          />
        )}
      </View>
      <Group title="联系信息">
        <View>
          <Row label="联系人" value={lead.contact_person} />
          <Row label="电话" value={lead.phone} onValuePress={call} />
          <Row label="地址" value={lead.address || '暂无地址'} lines={2} />
        </View>
      </Group>
      <Group title="业务信息">
        <Business lead={lead} />
      </Group>
    </BottomSheet>
  );
}

function Business({ lead }: { lead: MapLead }) {
  const alert = useAlert();
  const monthly = monthlyUsageOf(lead);
  const usageOver = (months: number) =>
    monthly ? formatLeadUsageWan({ usage_monthly_kwh: monthly * months }) : '';
  const price = getLeadQuotePrice(lead);
  const { meter_number: meter, last_contact_time: contacted } = lead;
  const copyMeter = () =>
    copyText(String(meter)).then(
      () => void alert.showInfo('已复制', '户号'),
      () => void alert.showError('复制失败'),
    );
  return (
    <View>
      <Row label="地区" value={lead.region} />
      <Row label="客户状态" value={lead.customer_status} />
      <Row label="入市状态" value={entryStatusOf(lead)} />
      <Row label="供电所" value={lead.power_station} />
      <Row label="月均电量" value={usageOver(1)} />
      <Row label="年电量" value={usageOver(12)} />
      {!!meter && (
        <Row
          label="户号"
          value={meter}
          right={<IconButton icon="copy" tone="primary" label="复制户号" size={16} onPress={copyMeter} />}
        />
      )}
      <Row label="实际报价" value={price && `${price} 元/kWh`} />
      <Row label="最后联系" value={contacted && (momentText(contacted) || contacted)} />
    </View>
  );
}

const styles = StyleSheet.create({
  badges: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
  footer: { gap: space.m, padding: space.l, paddingTop: 0 },
  buttons: { flexDirection: 'row', gap: space.m },
});
