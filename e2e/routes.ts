/** All screens of the app with their parameters, for the tests in the browser and on the phone's bundle. */
import fs from 'node:fs';

import { groups, people, teams } from '../server/company/seed/people';
import { pathWithParams } from '../src/core/navigation/routeParams';
import { PICTURE, type Records } from './records';

/** The path of every screen in `src/app`, so that a new one is opened without being named here. */
export const ROUTES = [
  ...new Set(
    fs
      .readdirSync('src/app', { recursive: true, encoding: 'utf8' })
      .map((file) => `/${file.replaceAll('\\', '/')}`)
      .filter((file) => file.endsWith('.tsx') && !/\/[_+]/.test(file))
      .map((file) => file.replace(/\/\(\w+\)|(\/index)?\.tsx$/g, '') || '/'),
  ),
].sort();

/** Texts that appear when a value is missing or has the wrong type. */
export const BROKEN_TEXT = /undefined|null|NaN|Invalid Date|\[object /;

export interface Opening {
  /** Distinguishes several openings of one route. */
  name: string;
  /** The path with its parameters. */
  address: string;
  /** A text that is there once the screen has found its records. */
  shows?: string;
}

type RouteParameters = { params?: object; query?: string; shows?: string };

const CUSTOMER = '金穗';
const LEAD = '华盛汽修厂';

/** Parameters of the routes that need them, and texts that they show. The "bare" records only have a name. */
function routeParameters({
  customer,
  bareCustomer,
  lead,
  bareLead,
  trip,
  message,
}: Records): Record<string, RouteParameters[]> {
  const toCustomers = (name: string) => [
    { params: { [name]: customer }, shows: CUSTOMER },
    { params: { [name]: bareCustomer } },
  ];
  const toLeads = (name: string, shows = LEAD) => [
    { params: { [name]: lead }, shows },
    { params: { [name]: bareLead } },
  ];
  const photo = { latitude: '39.47', longitude: '75.99', address: '喀什市解放北路', timestamp: new Date() };
  return {
    '/customer': [{ shows: CUSTOMER }],
    '/customer-create': [{}, ...toCustomers('editId')],
    '/customer-detail': toCustomers('id'),
    '/customer-edit': toCustomers('id').slice(0, 1),
    '/customer-followup': toCustomers('id'),
    '/customer-timeline': toCustomers('customerId'),
    '/fuel-cost': [{ shows: '艾力' }],
    '/fuel-cost-record-detail': [
      { params: { id: trip }, shows: '费用信息' },
      { params: { id: trip, editMode: 'true' }, shows: '里程数' },
    ],
    '/message-center': [{ shows: '周五销售例会' }],
    '/message-detail': [{ params: { id: message }, shows: '周五销售例会' }],
    '/network/group-members': [{ query: `teamId=${teams.kashgar}&id=${groups.city}`, shows: '李娜' }],
    '/network/groups': [{ query: `id=${teams.kashgar}&name=${encodeURI('喀什团队')}`, shows: '城区组' }],
    '/network/team-members': [{ query: `id=${teams.kashgar}`, shows: '李娜' }],
    '/network/user-edit': [{}, { query: `id=${people.liNa}` }],
    '/outcall-appointment': [{}, { params: { customerId: lead }, shows: LEAD }],
    '/outcall-customer-detail': toLeads('id'),
    '/outcall-customer-edit': toLeads('id'),
    '/outcall-followup-add': toLeads('customerId'),
    '/outcall-followup-list': toLeads('customerId', '负责人在忙'),
    '/outcall-list': [{ shows: LEAD }],
    '/photo-preview': [{ params: { photoUri: PICTURE, ...photo }, shows: photo.address }],
    '/reminders': [{ params: { period: 'today' }, shows: '电话确认拜访时间' }],
    '/today-route': [{ params: { customerIds: `${customer},${bareCustomer}` }, shows: CUSTOMER }],
    '/user-detail': [{ params: { userName: '王磊' }, shows: '王磊' }],
  };
}

/** Screens for users who aren't signed in. Opening one can change the edition. */
export const ENTRANCES = ['/startup-agreement', '/login', '/offline-login', '/network-login'];

const isOfNetwork = (route: string) =>
  route.startsWith('/network') ||
  ['/forget-reminders', '/public-sea', '/temp-customer-route'].includes(route);
/** Whether the network edition has its own version of this tab. */
const isOfflineTab = (route: string) => ['/stats', '/profile'].includes(route);

/** Which account opens which routes. */
export const TOURS = [
  { edition: 'offline', person: 'wangLei', has: (route: string) => !isOfNetwork(route) },
  { edition: 'network', person: 'wangLei', has: (route: string) => !isOfflineTab(route) },
  { edition: 'network', person: 'admin', has: isOfNetwork },
] as const;

export function openings(records: Records, has: (route: string) => boolean): Opening[] {
  const table = routeParameters(records);
  const unknown = Object.keys(table).filter((route) => !ROUTES.includes(route));
  if (unknown.length > 0) throw new Error(`No such route: ${unknown.join(', ')}`);
  return ROUTES.filter((route) => has(route) && !ENTRANCES.includes(route)).flatMap((route) =>
    (table[route] ?? [{}]).map(({ params, query, shows }, index) => ({
      name: (route.slice(1).replaceAll('/', '-') || 'index') + (index > 0 ? `-${index + 1}` : ''),
      address: params ? pathWithParams(route, params) : query ? `${route}?${query}` : route,
      shows,
    })),
  );
}
