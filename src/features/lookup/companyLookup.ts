import { mapInPool } from '@/core/lib/async';
import { reasonOf } from '@/core/lib/errors';
import { isOfflineMode } from '@/core/session/connectionMode';
import { getReachability } from '@/platform/network';

import { type ApiKeys, getApiKeys } from './apiKeys';
import { type CompanyCandidates, type CompanyInfo, isValidCompany } from './companyInfo';
import { searchOnBackend } from './sources/backend';
import { buildLlmSources, type LlmSource } from './sources/chat';
import { fetchCompanyInfoDashScope, fetchCompanyInfoWithSearchAPI } from './sources/models';
import { fetchCompanyCandidatesOffline, NO_OFFLINE_SOURCE } from './sources/registries';

type FoundCompany = CompanyInfo & {
  /** Whether it may be another company: the first of several results, or a model's guess. */
  isGuess?: boolean;
};

/**
 * Returns the first valid record from the backend (network edition only) or else from the language models.
 * Throws errors whose message can be shown as it is.
 */
export async function fetchCompanyInfo(name: string): Promise<FoundCompany> {
  if (!(await checkNetworkConnection())) {
    throw new Error('当前无网络连接，无法查询企业信息。请检查网络设置后重试。');
  }
  const keys = await getApiKeys();
  const models = buildLlmSources(keys);
  if (!(await isOfflineMode())) {
    const answer = await askBackend(name);
    if (typeof answer !== 'string') return answer;
    if (models.length === 0) throw new Error(answer);
  } else if (models.length === 0) throw new Error(NO_OFFLINE_SOURCE);
  return askModels(name, keys, models);
}

/** Tells whether the phone has a connection; true when unknown. */
const checkNetworkConnection = (): Promise<boolean> =>
  getReachability().then(
    ({ isConnected }) => isConnected !== false,
    () => true,
  );

/** Returns the company, or a message that explains why there is none. */
async function askBackend(name: string): Promise<FoundCompany | string> {
  try {
    const { source, candidates } = await searchOnBackend(name);
    const companies = candidates.filter(isValidCompany);
    const exact = companies.filter(({ companyName }) => companyName === name);
    const [info, ...others] = exact.length > 0 ? exact : companies;
    if (!info) return '未查询到该企业，请核对名称，或用营业执照上的全称再试';
    const dataSource = info.dataSource || `后端统一查询(${source})`;
    return { ...info, dataSource, isGuess: others.length > 0 };
  } catch (error) {
    return `企业查询失败：${reasonOf(error, '请稍后重试')}`;
  }
}

async function askModels(name: string, keys: ApiKeys, sources: readonly LlmSource[]): Promise<FoundCompany> {
  const attempts: string[] = [];
  for (const source of sources) {
    try {
      if (!source.supportsSearch && !keys.searchApiKey)
        throw new Error('该平台不支持联网搜索，且未配置搜索API密钥');
      const info = await (source.supportsSearch
        ? fetchCompanyInfoDashScope(name, source)
        : fetchCompanyInfoWithSearchAPI(name, keys, source));
      if (isValidCompany(info)) return { ...info, isGuess: info.companyName !== name };
      attempts.push(`${source.label}：未返回有效数据`);
    } catch (error) {
      attempts.push(`${source.label}：${reasonOf(error, '请求失败')}`);
    }
  }
  throw new Error(allFailed(attempts));
}

/** Builds the message for a failed lookup. `attempts` has one line for each source. */
const allFailed = (attempts: string[]): string =>
  [
    `企业查询失败，已尝试全部 ${attempts.length} 个查询源。`,
    ...(attempts.length > 0
      ? ['', '尝试记录：', ...attempts.map((line, index) => `${index + 1}. ${line}`)]
      : []),
    '',
    '建议：',
    '1. 检查网络连接',
    '2. 密钥连通性请在后台系统设置中测试（App 端不暴露密钥配置）',
  ].join('\n');

/**
 * Returns companies to choose from: from the backend, or in the offline edition from the registry service set
 * up on the phone.
 */
export async function fetchCompanyCandidates(query: string): Promise<CompanyCandidates> {
  if (await isOfflineMode()) return fetchCompanyCandidatesOffline(query);
  const { source, candidates } = await searchOnBackend(query).catch((error: unknown) => {
    throw new Error(reasonOf(error, '查询失败'));
  });
  return {
    source,
    candidates: candidates.map((info) => ({ ...info, companyName: info.companyName || query })),
  };
}

/** Has either `info` or `error`. */
export interface BatchLookupResult {
  name: string;
  info?: FoundCompany;
  error?: string;
}

export const LOOKUPS_AT_ONCE = 3;

/** Looks up a company and returns an error as part of the result. */
export const tryLookup = (name: string): Promise<BatchLookupResult> =>
  fetchCompanyInfo(name).then(
    (info) => ({ name, info }),
    (error: unknown) => ({ name, error: reasonOf(error, '查询失败') }),
  );

/** Returns the results in the order of the names. `onProgress` is called whenever a lookup is done. */
export function batchFetchCompanyInfo(
  names: readonly string[],
  onProgress?: (done: number, total: number, name: string) => void,
): Promise<BatchLookupResult[]> {
  let done = 0;
  return mapInPool(names, LOOKUPS_AT_ONCE, async (name) => {
    const result = await tryLookup(name);
    onProgress?.(++done, names.length, name);
    return result;
  });
}
