import { LOOKUP } from '@/config';
import { getOfflineSearchConfig, type OfflineSearchConfig } from '@/core/session/connectionMode';
import { firstNonNull, lookUp } from '@/records/base/fields';

import { type CompanyCandidates, type CompanyField, companyFrom, type CompanyInfo } from '../companyInfo';
import { fieldsOf, itemsOf, textOf } from './answers';
import { askOutside, bearer, formText, JSON_CONTENT, withQuery } from './outside';

/** Shown when no service is set up; there is no screen for it. */
export const NO_OFFLINE_SOURCE = '离线版未配置企业查询服务，请联系管理员';

const pageSize = 10;

/** Returns candidates from the registry service that is set up on this phone. */
export async function fetchCompanyCandidatesOffline(query: string): Promise<CompanyCandidates> {
  const config = await getOfflineSearchConfig();
  if (!config.enabled || config.provider === 'none') {
    throw new Error(NO_OFFLINE_SOURCE);
  }
  const search = lookUp({ aiqicha, qichacha, custom }, config.provider);
  if (!search) throw new Error('离线版未配置有效的工商查询数据源');
  return { source: config.provider, candidates: await search(query, config) };
}

async function aiqicha(keyword: string, { apiKey, secretKey }: OfflineSearchConfig): Promise<CompanyInfo[]> {
  if (!apiKey || !secretKey) throw new Error('爱企查未填写 client_id / client_secret');
  const token = await getAiqichaTokenOffline(apiKey, secretKey);
  const { ok, status, body } = await askOutside(
    withQuery(`${LOOKUP.aiqichaBase}/services/open/ic/searchV3/2.0`, { keyword, pageNum: 1, pageSize }),
    { headers: bearer(token) },
  );
  if (!ok) throw new Error(`爱企查查询失败：${status}`);
  return normalizeAiqichaOffline(fieldsOf(fieldsOf(body).data).result);
}

async function getAiqichaTokenOffline(client_id: string, client_secret: string): Promise<string> {
  const { ok, body } = await askOutside(`${LOOKUP.aiqichaBase}/services/open/token/2.0`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: formText({ grant_type: 'client_credentials', client_id, client_secret }),
  });
  const { access_token, error, error_description } = fieldsOf(body);
  const token = textOf(access_token);
  if (ok && !error && token) return token;
  throw new Error(textOf(error_description) || textOf(error) || '爱企查 token 获取失败');
}

async function qichacha(
  keyword: string,
  { apiKey: key, endpoint }: OfflineSearchConfig,
): Promise<CompanyInfo[]> {
  if (!key) throw new Error('企查查未填写 key');
  const address = endpoint.trim() || `${LOOKUP.qichachaBase}/ECIV4/Search`;
  const { ok, status, body } = await askOutside(withQuery(address, { key, keyword, pageSize }), {
    headers: JSON_CONTENT,
  });
  if (!ok) throw new Error(`企查查查询失败：HTTP ${status}`);
  return normalizeQichachaOffline(firstNonNull(fieldsOf(body), 'Result', 'result', 'Data', 'data'));
}

async function custom(keyword: string, { apiKey, endpoint }: OfflineSearchConfig): Promise<CompanyInfo[]> {
  if (!endpoint.trim()) throw new Error('自定义接口未填写接口地址');
  const { ok, status, body } = await askOutside(withQuery(endpoint.trim(), { keyword, pageSize }), {
    headers: { ...JSON_CONTENT, ...(apiKey ? bearer(apiKey) : {}) },
  });
  if (!ok) throw new Error(`自定义接口查询失败：HTTP ${status}`);
  return normalizeCustomOffline(body);
}

const normalize = (
  list: unknown,
  dataSource: string,
  keys: Partial<Record<CompanyField, string[]>>,
): CompanyInfo[] =>
  itemsOf(list).map((item) => ({ ...companyFrom(item, (field) => keys[field] ?? []), dataSource }));

const normalizeAiqichaOffline = (list: unknown): CompanyInfo[] =>
  normalize(list, '爱企查（离线本机）', {
    companyName: ['name'],
    legalRepresentative: ['legalPersonName'],
    registeredCapital: ['regCapital'],
    registrationDate: ['establishTime'],
    registrationStatus: ['regStatus'],
    unifiedSocialCreditCode: ['creditCode'],
    registeredAddress: ['regAddress'],
  }).map((info) => ({
    ...info,
    registeredCapital: info.registeredCapital && `${info.registeredCapital}万人民币`,
  }));

const normalizeQichachaOffline = (list: unknown): CompanyInfo[] =>
  normalize(list, '企查查（离线本机）', {
    companyName: ['Name', 'name'],
    legalRepresentative: ['OperName'],
    registeredCapital: ['RegistCapi'],
    registrationDate: ['StartDate'],
    registrationStatus: ['Status'],
    unifiedSocialCreditCode: ['CreditCode', 'KeyNo'],
    registeredAddress: ['Address'],
    businessScope: ['Scope'],
    contactPhone: ['Tel'],
  });

function normalizeCustomOffline(body: unknown): CompanyInfo[] {
  const top = fieldsOf(body);
  const list = Array.isArray(body)
    ? body
    : (firstNonNull(top, 'candidates', 'result', 'Result') ??
      firstNonNull(fieldsOf(top.data), 'result', 'list') ??
      firstNonNull(top, 'data', 'list'));
  return normalize(list, '自定义接口（离线本机）', {
    companyName: ['name', 'Name', 'companyName', 'company_name'],
    legalRepresentative: ['legalPersonName', 'legalRepresentative', 'legalPerson', 'OperName'],
    registeredCapital: ['regCapital', 'registeredCapital', 'RegistCapi'],
    registrationDate: ['establishTime', 'registrationDate', 'StartDate'],
    registrationStatus: ['regStatus', 'registrationStatus', 'Status'],
    unifiedSocialCreditCode: ['creditCode', 'unifiedSocialCreditCode', 'CreditCode', 'KeyNo'],
    registeredAddress: ['regAddress', 'registeredAddress', 'Address'],
    businessScope: ['businessScope', 'Scope'],
    contactPhone: ['contactPhone', 'Tel'],
  }).filter(({ companyName }) => companyName);
}
