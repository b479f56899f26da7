import { memo, type ReactNode } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';

import { chineseDateWithWeekday } from '@/core/lib/dateText';
import { lookUp } from '@/records/base/fields';
import { formatOperatorForDisplay } from '@/records/base/operatorNames';
import { dayOf } from '@/records/base/times';
import { __COPY_STATUS_NAME_FOR_GUARD as statusLabels } from '@/records/vocabulary/copyText';
import { getCustomerBadgeColor } from '@/records/vocabulary/statusColors';
import { SIGNED_WITH_US } from '@/records/vocabulary/vocabularies';
import {
  Badge,
  colors,
  copyWithToast,
  Fact,
  type FactProps,
  hues,
  Icon,
  ListCard,
  MIN_TOUCH_SIZE,
  space,
  Text,
  Touchable,
} from '@/ui';

import { type CustomerCardItem, placeText } from './cardItem';

interface CustomerCardProps {
  customer: CustomerCardItem;
  onPress: (customer: CustomerCardItem) => unknown;
  onLongPress: (customer: CustomerCardItem) => void;
  isSelected: boolean;
  /** While customers are being selected, the whole card is one button. */
  batchMode: boolean;
  onPhonePress: (phone: string, name: string) => void;
  onAddressPress: (customer: CustomerCardItem) => void;
}

const NO_DATE = '—';

export const CustomerCard = memo(function CustomerCard({
  customer,
  onPress,
  onLongPress,
  isSelected,
  batchMode,
  onPhonePress,
  onAddressPress,
}: CustomerCardProps) {
  const { contact_name, phone, route, address, monthly_volume, business_type, last_visit_content } = customer;
  const hasVolume = monthly_volume != null && monthly_volume !== '';
  const name = customer.company_name || customer.shop_sign_name;
  const status = lookUp(statusLabels, customer.status) ?? customer.status;
  const { bg, text } = getCustomerBadgeColor(customer.status);
  return (
    <ListCard
      onPress={() => onPress(customer)}
      onLongPress={() => onLongPress(customer)}
      selected={batchMode ? isSelected : undefined}
      label={name}
    >
      <View style={styles.head}>
        <View style={styles.title}>
          <Text variant="emphasis" numberOfLines={2} style={styles.shrink}>
            {name}
          </Text>
          {!batchMode && !!name && (
            <Touchable
              onPress={() => copyWithToast(name, '已复制客户名')}
              aria-label="复制客户名"
              style={styles.copy}
            >
              <Icon name="copy" size={14} color={hues.primary.strong} />
            </Touchable>
          )}
        </View>
        <Badge label={status} bg={bg} text={text} />
      </View>

      <View style={styles.contact}>
        <Fact icon="user" text={contact_name || '无联系人'} />
        <Link
          isOn={!batchMode}
          label="拨打电话"
          style={styles.phone}
          onPress={() => onPhonePress(phone, contact_name)}
        >
          {(color) => <Fact icon="phone" text={phone || '无电话'} color={color} />}
        </Link>
      </View>
      <Link
        isOn={!batchMode && !!address}
        label="查看地址"
        style={styles.place}
        onPress={() => onAddressPress(customer)}
      >
        {(color) => (
          <View style={[styles.fact, styles.lines]}>
            <Icon name="location-dot" size={12} color={color} aligned />
            <Text
              numberOfLines={2}
              color={address && !batchMode ? colors.text : colors.textMuted}
              style={styles.shrink}
            >
              {placeText(route, address)}
            </Text>
          </View>
        )}
      </Link>

      <View style={styles.told}>
        {(hasVolume || !!business_type) && (
          <View style={styles.facts}>
            {hasVolume && <Fact small icon="bolt" text={`月用电量: ${monthly_volume}万度`} />}
            {!!business_type && <Fact small icon="briefcase" text={business_type} />}
          </View>
        )}
        {status === SIGNED_WITH_US && <Contract customer={customer} />}
        {!!last_visit_content && (
          <Text variant="small" color={colors.textSecondary} numberOfLines={2}>
            {`跟进记录：${last_visit_content}`}
          </Text>
        )}
        <Origin customer={customer} />
      </View>
    </ListCard>
  );
});

type LinkProps = {
  isOn: boolean;
  label: string;
  style: ViewStyle;
  onPress: () => void;
  children: (color: string) => ReactNode;
};

/** A line that can be pressed, or the same line in grey. */
function Link({ isOn, label, style, onPress, children }: LinkProps) {
  if (!isOn) return <View style={style}>{children(colors.textMuted)}</View>;
  return (
    <Touchable onPress={onPress} role="link" aria-label={label} style={style}>
      {children(hues.primary.strong)}
    </Touchable>
  );
}

function Contract({ customer }: { customer: CustomerCardItem }) {
  const { contract_expiry_date, renewal_date, renewal_status, contract_process } = customer;
  const lines: [FactProps | false, FactProps | false][] = [
    [
      !!contract_expiry_date && {
        icon: 'calendar-days',
        text: `合同:${contract_expiry_date}`,
        iconColor: hues.danger.bright,
      },
      !!renewal_date && {
        icon: 'calendar-days',
        text: `续约:${renewal_date}`,
        iconColor: hues.success.bright,
      },
    ],
    [
      !!renewal_status && { icon: 'rotate', text: renewal_status, iconColor: hues.purple.bright },
      !!contract_process && {
        icon: 'file-signature',
        text: contract_process,
        iconColor: hues.primary.bright,
      },
    ],
  ];
  return lines
    .map((line) => line.filter((fact) => fact !== false))
    .filter((line) => line.length > 0)
    .map((line) => (
      <View key={line[0]!.text} style={styles.facts}>
        {line.map((fact) => (
          <Fact key={fact.text} small {...fact} />
        ))}
      </View>
    ));
}

/** Shows when and by whom the customer was created, and the last follow-up if it is known. */
function Origin({ customer: { created_at, last_visit_at, created_by } }: { customer: CustomerCardItem }) {
  const texts = [
    `创建日期: ${dayOf(created_at) || NO_DATE}`,
    ...(last_visit_at === undefined
      ? []
      : [`最后跟进: ${chineseDateWithWeekday(dayOf(last_visit_at)) || NO_DATE}`]),
    `录入人: ${formatOperatorForDisplay(created_by) || '未记录'}`,
  ];
  return (
    <View style={styles.origin}>
      {texts.map((text) => (
        <Text key={text} variant="caption" color={colors.textMuted}>
          {text}
        </Text>
      ))}
    </View>
  );
}

/** Makes a line's touch area 44 high without using space: it overlaps texts that can't be pressed. */
const reach = (above: number, below: number) => ({
  paddingTop: above,
  marginTop: -above,
  paddingBottom: below,
  marginBottom: -below,
});

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: space.s },
  title: { flex: 1, flexDirection: 'row', alignItems: 'flex-start' },
  shrink: { flexShrink: 1 },
  copy: {
    ...reach(11, 11),
    height: MIN_TOUCH_SIZE,
    width: MIN_TOUCH_SIZE,
    marginRight: -space.s,
    paddingLeft: 11,
    justifyContent: 'center',
  },
  // Keeps clear of the floating buttons at the right edge.
  contact: { flexDirection: 'row', alignItems: 'center', gap: space.l, paddingRight: space.xl },
  // Extends less upwards, so that the lower edge of the name still opens the customer.
  phone: { ...reach(space.s, 14), flexShrink: 0 },
  place: { ...reach(0, 22), alignSelf: 'flex-start', maxWidth: '100%' },
  fact: { flexDirection: 'row', alignItems: 'center', gap: 6, flexShrink: 1 },
  lines: { alignItems: 'baseline' },
  told: { gap: space.s, pointerEvents: 'none' },
  facts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.l, rowGap: space.xs },
  origin: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.m },
});
