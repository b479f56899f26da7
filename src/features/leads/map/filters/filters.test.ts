import { expect, it } from 'vitest';

import { EVERYTHING, NO_VIEWER, type ScopeSelection } from '@/features/maps';
import type { Lead } from '@/records/base/leadTypes';

import { type MapLead, monthlyUsageOf, toMapLead } from '../mapLead';
import { type Conditions, filterLeads, NO_CONDITIONS } from './conditions';
import { leadsInScope } from './ViewScope';

const lead = (id: string, more: object) => toMapLead({ id, ...more } as Lead);
const ids = (leads: readonly MapLead[]) => leads.map(({ id }) => id).join(' ');
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();

const HERE = { lat: 39.47, lng: 75.99 };
const leads = [
  lead('nowhere', { latitude: 'abc', longitude: 76, customer_status: '已签约', last_contact_time: '上周' }),
  lead('far', {
    latitude: 39.52,
    longitude: 75.99,
    market_status: '已入市 ',
    last_contact_time: hoursAgo(169),
  }),
  lead('near', {
    latitude: '39.48',
    longitude: '75.99',
    phone: ' ',
    address: '喀什市人民东路12号',
    last_contact_time: hoursAgo(167),
  }),
  lead('new', { customer_status: ' 有意向', phone: '138', region: '喀什地区喀什市', visit_type: '微信' }),
];

it.each<[Partial<Conditions>, string]>([
  [{ distance: '5' }, 'nowhere near new'],
  [{ sortsByDistance: true }, 'near far nowhere new'],
  [{ status: '有意向' }, 'new'],
  [{ status: '__other__' }, 'nowhere'],
  [{ entryStatus: '已入市' }, 'far'],
  [{ entryStatus: '未入市' }, ''],
  [{ region: '喀什市', visitType: '微信' }, 'new'],
  [{ region: '喀什市' }, 'near new'],
  [{ needsPhone: true }, 'new'],
  [{ needsAddress: true }, 'near'],
  [{ followup: '未跟进' }, 'new'],
  [{ followup: '7天未跟进' }, 'nowhere far new'],
])('the filter %o keeps "%s"', (conditions, passing) => {
  expect(ids(filterLeads(leads, { ...NO_CONDITIONS, ...conditions }, HERE))).toBe(passing);
});

it.each<[Partial<ScopeSelection>, string]>([
  [{ scope: 'mygroup' }, 'ours moved mine pending_lead_1 kept'],
  [{ scope: 'group', groupIds: ['g2'] }, 'moved theirs'],
  [{ scope: 'group', groupIds: ['g1'] }, 'ours pending_lead_1 kept'],
  [{ scope: 'team', teamIds: ['t1'] }, 'ours pending_lead_1 kept'],
  [{ scope: 'team' }, 'ours moved theirs mine pending_lead_1 kept'],
])('the scope %o includes "%s"', (selection, included) => {
  const owned = [
    lead('ours', { group_id: 'g1', team_id: 't1' }),
    lead('moved', { group_id: 'g2', owner_user_id: 'mate' }),
    lead('theirs', { owner_user_id: 7 }),
    lead('mine', { owner_user_id: 'me' }),
    lead('pending_lead_1', {}),
    lead('kept', { visibility: 'self' }),
  ];
  const viewer = { ...NO_VIEWER, id: 'me', groupId: 'g1', teamId: 't1' };
  expect(ids(leadsInScope(owned, { ...EVERYTHING, ...selection }, viewer, { mate: 'g1', 7: 'g2' }))).toBe(
    included,
  );
});

it.each([
  [{ usage_monthly_kwh: '5,000', electricity_usage: '9' }, 5000],
  [{ electricity_usage: '120，000', usage_period: '年' }, 10_000],
  [{ electricity_usage: '3-5万度电' }, 0],
])('the monthly usage of %o is %d', (usage, kwh) => {
  expect(monthlyUsageOf(lead('l', usage))).toBe(kwh);
});
