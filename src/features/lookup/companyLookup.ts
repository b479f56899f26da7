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
  /** Another one may be meant: the first of several with such a name, or what a model takes for it. */
  isGuess?: boolean;
};

/**
 * The first valid record of the backend (network edition), else of the language models. A failure's message is
 * complete and fit to be shown.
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

/** What is not known counts as connected. */
const checkNetworkConnection = (): Promise<boolean> =>
  getReachability().then(
    ({ isConnected }) => isConnected !== false,
    () => true,
  );

/** Or a text that says why there is none. */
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

/** One attempt for each source. */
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

/** Companies to choose from: of the backend, or in the offline edition of the phone's registry service. */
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

/** Either `info` or `error` is there. */
export interface BatchLookupResult {
  name: string;
  info?: FoundCompany;
  error?: string;
}

export const LOOKUPS_AT_ONCE = 3;

/** A lookup whose failure is part of its result. */
export const tryLookup = (name: string): Promise<BatchLookupResult> =>
  fetchCompanyInfo(name).then(
    (info) => ({ name, info }),
    (error: unknown) => ({ name, error: reasonOf(error, '查询失败') }),
  );

/** One result for each name, in their order; progress is told in the order in which the lookups end. */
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
