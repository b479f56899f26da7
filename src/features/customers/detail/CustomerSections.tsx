import { StyleSheet, View } from 'react-native';

import { formatDateWithWeekDay, formatDayWithWeekDay } from '@/core/lib/dateText';
import { formatOperatorForDisplay, type UserIdNames } from '@/records/base/operatorNames';
import { isPendingId } from '@/records/queue';
import {
  BUSINESS_TYPE_OPTIONS,
  CONTRACT_PROCESS_OPTIONS,
  CONTRACT_PROCESS_REQUIRED_RENEWALS,
  normalizePricingMode,
  pricingModeLabel,
  SIGNED_ELSEWHERE,
  SIGNED_WITH_US,
} from '@/records/vocabulary/vocabularies';
import { Badge, colors, hues, Icon, IconButton, Row, Section, space, SyncBadge, Text } from '@/ui';

import { type CustomerDetailView, getStatusColor } from './detailView';
import type { DetailActions } from './useDetailActions';
import type { CustomerDetailVisit } from './visitRows';

type SectionProps = { customer: CustomerDetailView };
type ActionProps = SectionProps & { actions: DetailActions };

export function IdentityCard({ customer, actions }: ActionProps) {
  const { id, status, shop_sign_name, company_name, registered_name, business_type } = customer;
  const type = BUSINESS_TYPE_OPTIONS.find(({ value }) => value === business_type);
  return (
    <Section>
      <View style={styles.identity}>
        <View style={styles.name}>
          <Text variant="heading" role="heading" selectable style={styles.shrink}>
            {shop_sign_name}
          </Text>
          <View style={styles.badges}>
            <Badge label={status} {...getStatusColor(status)} />
            <SyncBadge isWaiting={customer.isWaiting} />
          </View>
        </View>
        {!isPendingId(id) && <Text variant="small" color={colors.textMuted}>{`ID: ${id.slice(0, 8)}`}</Text>}
        {company_name && (
          <NameLine
            label="工商全称: "
            name={company_name}
            onCopy={() => actions.copyToClipboard(company_name, '工商全称')}
          />
        )}
        {registered_name && registered_name !== shop_sign_name && (
          <NameLine
            label="营业执照: "
            name={registered_name}
            onCopy={() => actions.copyToClipboard(registered_name, '营业执照名称')}
          />
        )}
        {business_type && (
          <View style={styles.line}>
            <Icon name={type?.icon ?? 'building'} size={14} color={colors.textMuted} />
            <Text variant="small" color={colors.textSecondary}>
              {`经营类型：${type?.label ?? business_type}`}
            </Text>
          </View>
        )}
      </View>
    </Section>
  );
}

function NameLine({ label, name, onCopy }: { label: string; name: string; onCopy: () => unknown }) {
  return (
    <View style={styles.line}>
      <Text variant="small" color={colors.textSecondary} style={styles.shrink}>
        {label}
        {name}
      </Text>
      <IconButton icon="copy" label={`复制${label.slice(0, -2)}`} tone="primary" size={16} onPress={onCopy} />
    </View>
  );
}

/** Contact details. Restricted customers have no buttons to call or navigate. */
export function ContactCard({ customer, actions, isRestricted }: ActionProps & { isRestricted: boolean }) {
  const { phone, address } = customer;
  return (
    <Section>
      <Row label="联系人" value={customer.contact_name} />
      <Row
        label="电话"
        value={phone || '-'}
        onValuePress={phone ? () => actions.copyToClipboard(phone, '电话号码') : undefined}
        right={
          !isRestricted && (
            <IconButton icon="phone" label="拨打电话" kind="soft" tone="primary" onPress={actions.call} />
          )
        }
      />
      <Row label="职务" value={[customer.department, customer.position].filter(Boolean).join(' / ')} />
      <Row label="微信号" value={customer.wechat} />
      <Row label="地区" value={customer.route ?? '-'} />
      <Row
        label="地址"
        value={address ?? '-'}
        right={
          address && (
            <View style={styles.buttons}>
              <IconButton
                icon="copy"
                label="复制地址"
                kind="soft"
                tone="primary"
                onPress={actions.handleCopyAddress}
              />
              {!isRestricted && (
                <IconButton
                  icon="diamond-turn-right"
                  label="导航"
                  kind="soft"
                  tone="success"
                  onPress={actions.handleNavigate}
                />
              )}
            </View>
          )
        }
      />
      <Row label="用电量" value={customer.electricity_usage} />
    </Section>
  );
}

export function LegalPersonCard({ customer }: SectionProps) {
  return (
    <Section title="法人信息" icon="id-card">
      <Row label="法人姓名" value={customer.legal_person_name ?? '-'} />
      <Row label="法人电话" value={customer.legal_person_phone ?? '-'} />
    </Section>
  );
}

export function SigningCard({ customer, actions }: ActionProps) {
  const { renewal_status, contract_process, green_power_percent: percent, account_number } = customer;
  const step = CONTRACT_PROCESS_OPTIONS.find(({ value }) => value === contract_process);
  const isInProcess = CONTRACT_PROCESS_REQUIRED_RENEWALS.includes(renewal_status ?? '');
  const greenPower = percent === null ? '需要绿电' : `需要绿电 ${percent}%`;
  return (
    <Section title="签约信息" icon="file-signature">
      <Row label="绿电需求" value={customer.needs_green_power ? greenPower : '无需绿电'} />
      <Row label="签约日期" value={formatDateWithWeekDay(customer.contract_date) || '-'} />
      <Row label="到期日期" value={formatDateWithWeekDay(customer.contract_expiry_date) || '-'} />
      <Row label="续约状态" value={renewal_status} />
      {isInProcess && (
        <>
          <Row label="流程进度" value={step?.label ?? contract_process} />
          <Row label="进度日期" value={formatDateWithWeekDay(customer.contract_process_date)} />
        </>
      )}
      <Row label="月预估用电量（万度）" value={customer.monthly_volume ?? '-'} />
      <Row
        label="户号"
        // With a space after each comma, a line breaks between two numbers, not within one.
        value={account_number?.replace(/,\s*/g, ', ') ?? '-'}
        right={
          account_number && (
            <IconButton icon="copy" label="复制户号" kind="soft" onPress={actions.handleCopyAccountNumber} />
          )
        }
      />
      {customer.status === SIGNED_WITH_US && customer.pricing_mode && <PriceRows customer={customer} />}
      {customer.status === SIGNED_ELSEWHERE && (
        <>
          {!!customer.competitor_price && (
            <Row label="竞品价格" value={priceWithUnit(customer.competitor_price)} />
          )}
          {customer.competitor_expiry_date && (
            <Row
              label="竞品到期"
              right={
                <Text color={hues.danger.strong} style={styles.fill}>
                  {customer.competitor_expiry_date}
                </Text>
              }
            />
          )}
        </>
      )}
    </Section>
  );
}

const priceWithUnit = (price: unknown): string => `${price || '-'} 元/度`;

function PriceRows({ customer }: SectionProps) {
  const { pricing_mode, contract_price, peak_price, flat_price, valley_price } = customer;
  return (
    <>
      <Row label="定价模式" value={pricingModeLabel(pricing_mode)} />
      {normalizePricingMode(pricing_mode) === 'tou' ? (
        <>
          <Row label="峰时" value={priceWithUnit(peak_price)} />
          <Row label="平时" value={priceWithUnit(flat_price)} />
          <Row label="谷时" value={priceWithUnit(valley_price)} />
        </>
      ) : (
        <Row label="一口价" value={priceWithUnit(contract_price || flat_price)} />
      )}
    </>
  );
}

type RecordCardProps = SectionProps & {
  visits: readonly CustomerDetailVisit[];
  operators: UserIdNames;
};

/** Who entered the customer, and who changed it last. */
export function RecordCard({ customer, visits, operators }: RecordCardProps) {
  const nameOf = (operator: unknown) => formatOperatorForDisplay(operator, operators);
  const visitors = visits.map(({ created_by }) => nameOf(created_by));
  const creator = nameOf(customer.created_by) || visitors.find(Boolean) || '未知';
  const { created_at, updated_at } = customer;
  const editor = nameOf(customer.last_edited_by);
  return (
    <View style={styles.record}>
      <RecordLine>{`录入人：${creator}`}</RecordLine>
      <RecordLine>{`创建于：${formatDayWithWeekDay(created_at)}`}</RecordLine>
      {updated_at && updated_at !== created_at && (
        <RecordLine>
          {`修改于：${formatDayWithWeekDay(updated_at)}`}
          {editor && `  最后编辑人：${editor}`}
        </RecordLine>
      )}
    </View>
  );
}

const RecordLine = ({ children }: { children: React.ReactNode }) => (
  <Text variant="small" color={colors.textMuted}>
    {children}
  </Text>
);

const styles = StyleSheet.create({
  identity: { gap: space.xs, paddingVertical: space.s },
  // A long name takes the whole width, and its badge the next line.
  name: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: space.m,
    rowGap: space.xs,
  },
  badges: { flexDirection: 'row', gap: space.s },
  fill: { flex: 1 },
  shrink: { flexShrink: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  buttons: { flexDirection: 'row', gap: space.s, marginLeft: 'auto' },
  record: { paddingHorizontal: space.l, gap: space.xs },
});
