import { type ApiAnswer, apiFetch } from '@/core/backend/apiClient';
import { type ApiEnvelope, isSuccess, readEnvelope } from '@/core/backend/envelope';
import { withTimeout } from '@/core/lib/async';
import { getNetUser } from '@/core/session/netToken';
import { clearNetCustomersCache, invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import {
  isRefusal,
  isUnanswered,
  patientRequestOptions,
  query,
  RefusedError,
  requestOptions,
} from '@/records/base/requests';
import type { Customer, NetCustomer, NetCustomerBody } from '@/records/base/types';

import { customerCache, mapCustomerCache, noteGone } from './customerCache';
import { normNetCustomer } from './customerMapping';

/** Requests for customers and for the pool of customers without an owner. */

export interface NetCustomerFilters {
  keyword?: string;
  status?: string;
  region?: string;
  poolStatus?: string;
  businessType?: string;
  renewalStatus?: string;
  contractProcess?: string;
  /** Days as "YYYY-MM-DD", like the next three fields. */
  contractExpiryFrom?: string;
  contractExpiryTo?: string;
  renewalDateFrom?: string;
  renewalDateTo?: string;
  /** "1" for the map, which may show more than the lists. */
  map?: string;
  page?: string | number;
  pageSize?: string | number;
}

export interface NetCustomerPage {
  customers: NetCustomer[];
  total: number;
}

export type ImportOwner =
  | { type: 'self' }
  | { type: 'team'; teamId: string }
  | { type: 'user'; userId: string }
  | { type: 'group'; groupId: string };

export interface ImportOptions {
  mode?: 'skip' | 'merge' | 'latest' | 'overwrite';
  remapCreator?: boolean;
}

interface ImportResult {
  imported: number;
  updated?: number;
  skipped: number;
  failed: string[];
}

const CUSTOMERS = '/api/v1/customers';

const customerPath = (id: string, rest = '') => `${CUSTOMERS}/${encodeURIComponent(id)}${rest}`;

/** Throws if the backend has refused the request, with its reason if it gives one. */
async function refuseFailure(answer: ApiAnswer, otherwise: string): Promise<void> {
  const envelope = await readEnvelope(answer);
  if (isSuccess(answer, envelope, 'status')) return;
  throw new RefusedError(envelope.msg || otherwise, answer.status, envelope);
}

const dataOf = async <Data>(answer: ApiAnswer): Promise<Data> =>
  (await answer.json<ApiEnvelope<Data>>()).data as Data;

const ALL_STATUSES = '全部状态';
const ALL_REGIONS = '全部地区';

export async function listNetCustomers(filters: NetCustomerFilters = {}): Promise<NetCustomerPage> {
  const { page, pageSize, status, region, ...rest } = filters;
  const { keyword, poolStatus, businessType, renewalStatus, contractProcess, map } = rest;
  const { contractExpiryFrom, contractExpiryTo, renewalDateFrom, renewalDateTo } = rest;
  const parameters = query({
    keyword,
    status: status === ALL_STATUSES ? '' : status,
    region: region === ALL_REGIONS ? '' : region,
    poolStatus,
    businessType,
    renewalStatus,
    contractProcess,
    contractExpiryFrom,
    contractExpiryTo,
    renewalDateFrom,
    renewalDateTo,
    map,
    page: page || 1,
    pageSize: pageSize || 20,
  });
  const answer = await apiFetch(`${CUSTOMERS}?${parameters}`);
  const { data } = await readEnvelope<NetCustomerPage>(answer);
  if (!answer.ok || !data) throw new Error('客户列表加载失败');
  return data;
}

export const listNetPublicSea = (filters: NetCustomerFilters = {}): Promise<NetCustomerPage> =>
  listNetCustomers({ ...filters, poolStatus: 'public_sea' });

/** With `map: '1'`, a request also finds customers that only the map may show. */
interface FindOptions {
  map?: string;
}

export async function getNetCustomer(id: string, { map }: FindOptions = {}): Promise<NetCustomer> {
  const answer = await apiFetch(customerPath(id, map ? `?map=${encodeURIComponent(map)}` : ''));
  await refuseFailure(answer, '客户详情加载失败');
  return dataOf(answer);
}

/**
 * Returns null if the backend itself doesn't show the customer. Other refusals are errors, and so is "not
 * found" from a gateway.
 */
export async function findNetCustomer(id: string, options: FindOptions = {}): Promise<Customer | null> {
  const remember = (options.map ? mapCustomerCache : customerCache).expect();
  try {
    const customer = normNetCustomer(await getNetCustomer(id, options));
    remember([customer]);
    return customer;
  } catch (error) {
    if (!isRefusal(error) || error.status !== 404) throw error;
    // The customer was deleted, or is no longer visible to this user, while the cached lists still have it.
    if (customerCache.find(id)) clearNetCustomersCache();
    (options.map ? noteGone : customerCache.noteGone)([id]);
    return null;
  }
}

async function writeCustomer(
  path: string,
  options: ReturnType<typeof patientRequestOptions>,
  failure: string,
): Promise<NetCustomer> {
  const remember = customerCache.expectWritten();
  const answer = await apiFetch(path, options);
  await refuseFailure(answer, failure);
  clearNetCustomersCache();
  const customer = await dataOf<NetCustomer | undefined>(answer);
  if (customer?.id) remember(normNetCustomer(customer));
  return customer as NetCustomer;
}

export const createNetCustomer = (body: NetCustomerBody): Promise<NetCustomer> =>
  writeCustomer(CUSTOMERS, patientRequestOptions('POST', body), '创建客户失败');

export const updateNetCustomer = (id: string, body: NetCustomerBody): Promise<NetCustomer> =>
  writeCustomer(customerPath(id), patientRequestOptions('PUT', body), '更新客户失败');

/** Short, because the user has already waited for the lost answer. */
const ASKING_AFTER_MS = 5_000;

/**
 * Reads a customer after a change whose answer was lost, since the change may have been made. Returns null if
 * the customer can't be seen any more. Throws `failure` if there was an answer to the change, or if the
 * customer can't be read either.
 */
async function afterLostAnswer(id: string, failure: unknown): Promise<NetCustomer | null> {
  if (!isUnanswered(failure)) throw failure;
  return withTimeout(getNetCustomer(id), ASKING_AFTER_MS, 'no answer either').catch((unread: unknown) => {
    if (isRefusal(unread)) return null;
    throw failure;
  });
}

/** Deletes a customer. If the backend no longer knows it, that counts as deleted. */
export async function deleteNetCustomer(id: string): Promise<void> {
  try {
    const answer = await apiFetch(customerPath(id), requestOptions('DELETE'));
    await refuseFailure(answer, `删除客户失败（HTTP ${answer.status}）`);
  } catch (error) {
    const isUnknown = isRefusal(error) && error.status === 404;
    if (!isUnknown && (await afterLostAnswer(id, error))) throw error;
  }
  noteGone([id]);
  clearNetCustomersCache();
}

interface BatchDeletion {
  deleted: string[];
  failed: string[];
}

async function deleteBatch(ids: readonly string[]): Promise<BatchDeletion> {
  const answer = await apiFetch(`${CUSTOMERS}/batch-delete`, requestOptions('POST', { ids }));
  await refuseFailure(answer, `批量删除失败（HTTP ${answer.status}）`);
  const { data } = await readEnvelope<Partial<BatchDeletion>>(answer);
  return { deleted: data?.deleted ?? [], failed: data?.failed ?? [] };
}

async function deletedWithoutAnswer(ids: readonly string[], failure: unknown): Promise<BatchDeletion> {
  const result: BatchDeletion = { deleted: [], failed: [] };
  for (const id of ids) result[(await afterLostAnswer(id, failure)) ? 'failed' : 'deleted'].push(id);
  if (result.deleted.length === 0) throw failure;
  return result;
}

export async function batchDeleteNetCustomers(ids: readonly string[]): Promise<BatchDeletion> {
  const result = await deleteBatch(ids).catch((error: unknown) => deletedWithoutAnswer(ids, error));
  noteGone(result.deleted);
  if (result.deleted.length > 0) clearNetCustomersCache();
  return result;
}

/** Sends the rows as they are, because the backend knows all spellings of the fields. */
export async function importNetCustomers(
  customers: readonly unknown[],
  owner: ImportOwner = { type: 'self' },
  { mode = 'skip', remapCreator }: ImportOptions = {},
): Promise<ImportResult> {
  const body = { customers, owner, mode, remapCreator: remapCreator === true };
  const answer = await apiFetch(`${CUSTOMERS}/import`, patientRequestOptions('POST', body));
  await refuseFailure(answer, '批量导入失败');
  return (await readEnvelope<ImportResult>(answer)).data ?? { imported: 0, skipped: 0, failed: [] };
}

function forgetLists(): void {
  clearNetCustomersCache();
  invalidateVisitsCache();
}

async function moveInPool(id: string, step: 'claim' | 'release' | 'recycle', failure: string): Promise<void> {
  await refuseFailure(await apiFetch(customerPath(id, `/${step}`), requestOptions('POST')), failure);
  forgetLists();
}

const TAKEN = '领取失败，可能已被他人领取';

export async function claimNetCustomer(id: string): Promise<void> {
  try {
    await moveInPool(id, 'claim', TAKEN);
  } catch (error) {
    const customer = await afterLostAnswer(id, error);
    if (customer && !customer.ownerUserId) throw error;
    const me = await getNetUser();
    if (String(customer?.ownerUserId) !== String(me?.id ?? '')) throw new Error(TAKEN);
    forgetLists();
  }
}

/** Offered to features; none calls these three. */
export const releaseNetCustomer = (id: string): Promise<void> => moveInPool(id, 'release', '退回公海失败');
export const recycleNetCustomer = (id: string): Promise<void> => moveInPool(id, 'recycle', '回收失败');

export async function getNetPublicSeaCount(): Promise<number> {
  const answer = await apiFetch(`${CUSTOMERS}/sea-stats`);
  if (!answer.ok) return 0;
  return (await dataOf<{ count?: number } | undefined>(answer))?.count ?? 0;
}
