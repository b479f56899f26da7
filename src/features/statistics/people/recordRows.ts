import { shortDate } from '@/core/lib/dateText';
import { isDraftCustomer } from '@/records/activity/activityOrder';
import { type Fields, firstText, lookUp } from '@/records/base/fields';
import type { IconName, Tone } from '@/ui';

import type { RecordKind } from './userRecords';

/** One record in words. A line without a text is left out. */
interface RecordRow {
  title: string;
  subtitle: string;
  lines: { text: string; most?: number; isMarked?: boolean }[];
  isDraft?: boolean;
  amount?: string;
}

const labelled = (label: string, value: string, unit = '') => ({ text: value && label + value + unit });
const created = (record: Fields) => labelled('创建于 ', shortDate(record.created_at || record.createdAt));
const reach = (record: Fields) => [
  { text: firstText(record, 'phone') },
  { text: firstText(record, 'address'), most: 1 },
];

const customerRow = (customer: Fields): RecordRow => ({
  title: firstText(customer, 'shop_sign_name', 'name', 'company_name') || '未命名客户',
  subtitle: firstText(customer, 'contact_name', 'contactPerson') || '无联系人',
  isDraft: isDraftCustomer(customer),
  lines: [
    ...reach(customer),
    { text: firstText(customer, 'renewal_status'), isMarked: true },
    labelled('合同到期: ', firstText(customer, 'contract_expiry_date')),
    created(customer),
  ],
});

const leadRow = (lead: Fields): RecordRow => ({
  title: firstText(lead, 'customer_name', 'name') || '未命名线索',
  subtitle: firstText(lead, 'contact_person', 'contactPerson') || '无联系人',
  lines: [...reach(lead), { text: firstText(lead, 'market_status'), isMarked: true }, created(lead)],
});

const visitRow = (visit: Fields): RecordRow => ({
  title: firstText(visit, 'customer_name') || '未知客户',
  subtitle: lookUp({ onsite: '上门拜访', phone: '电话拜访' }, firstText(visit, 'visit_type')) ?? '拜访',
  lines: [{ text: shortDate(visit.visit_date) }, { text: firstText(visit, 'content'), most: 2 }],
});

const tripRow = (trip: Fields): RecordRow => ({
  title: `驾驶员: ${firstText(trip, 'driver_name') || '未知司机'}`,
  subtitle: firstText(trip, 'record_date') || '无日期',
  amount: `¥${(Number(trip.fuel_cost) || 0).toFixed(2)}`,
  lines: [
    labelled('创建者: ', firstText(trip, 'created_by')),
    labelled('里程: ', firstText(trip, 'mileage'), ' km'),
    labelled('备注: ', firstText(trip, 'note')),
  ],
});

const followupRow = (followup: Fields): RecordRow => ({
  title: firstText(followup, 'customer_name') || '未知客户',
  subtitle:
    (firstText(followup, 'contact_type', 'followup_type') || '跟进') +
    labelled(' · ', firstText(followup, 'contact_status')).text,
  lines: [
    { text: shortDate(followup.contact_time) },
    { text: firstText(followup, 'content', 'notes'), most: 3 },
    labelled('下次: ', firstText(followup, 'next_action')),
  ],
});

interface Kind {
  label: string;
  icon: IconName;
  tone: Tone;
  empty: string;
  rowOf: (record: Fields) => RecordRow;
}

/** Kinds of records in display order. */
export const KINDS: Record<RecordKind, Kind> = {
  customers: {
    label: '正式客户',
    icon: 'building',
    tone: 'primary',
    empty: '该用户暂无客户记录',
    rowOf: customerRow,
  },
  leads: {
    label: '线索客户',
    icon: 'user-plus',
    tone: 'success',
    empty: '该用户暂无线索客户',
    rowOf: leadRow,
  },
  visits: {
    label: '拜访记录',
    icon: 'clipboard-list',
    tone: 'purple',
    empty: '该用户暂无拜访记录',
    rowOf: visitRow,
  },
  trips: { label: '邮费记录', icon: 'gas-pump', tone: 'orange', empty: '该用户暂无油费记录', rowOf: tripRow },
  followups: {
    label: '跟进记录',
    icon: 'comment',
    tone: 'cyan',
    empty: '该用户暂无跟进记录',
    rowOf: followupRow,
  },
};

export const KIND_ORDER = Object.keys(KINDS) as RecordKind[];
