import { isRecord, parseJson } from '@/core/lib/json';

import type { ApiKeys } from '../apiKeys';
import { COMPANY_FIELDS, companyFrom, type CompanyInfo } from '../companyInfo';
import { parseLoosely } from './answers';
import { chat, FACTUAL_TEMPERATURE, type LlmSource } from './chat';
import { type SearchHit, searchWeb } from './webSearch';

/**
 * The two ways in which a language model finds a company. The caller must check whether the record is valid.
 */

const LOOKUP_LIMIT_MS = 18_000;

function template(hint: 'searchHint' | 'extractionHint'): string {
  const hints = Object.entries(COMPANY_FIELDS).map(([name, field]) => [name, field[hint]]);
  return JSON.stringify(Object.fromEntries(hints), null, 2);
}

const SEARCH_RULES = `你是一个企业信息查询专家。请根据用户提供的企业名称查询工商注册信息。

重要规则：
1. 如果用户提供的是企业简称或部分名称，请先通过网络搜索确定企业全称，然后再查询该全称企业的详细工商信息
2. 联系电话字段请原样输出搜索结果中的号码，不要进行任何脱敏或掩码处理（不要用*替换数字）
3. 如果某个字段确实无法找到，请输出空字符串（不要输出"未查到"、"未知"等文字）
4. 只输出纯 JSON，不要包含 markdown 代码块标记或其他文字

输出格式：
${template('searchHint')}`;

const completed = (info: CompanyInfo, name: string, source: string): CompanyInfo => ({
  ...info,
  companyName: info.companyName || name,
  dataSource: info.dataSource || source,
});

/** Asks a model that searches the web itself. */
export async function fetchCompanyInfoDashScope(name: string, source: LlmSource): Promise<CompanyInfo> {
  const { ok, status, excerpt, reply } = await chat(source, {
    system: SEARCH_RULES,
    user: `请查询"${name}"的工商注册信息。如果这是企业简称或部分名称，请先确定企业全称，再查询完整工商信息。提取完整的工商登记数据。`,
    searchesWeb: true,
    maxTokens: 1200,
    temperature: FACTUAL_TEMPERATURE,
    timeLimitMs: LOOKUP_LIMIT_MS,
  });
  if (!ok) throw new Error(`API错误: ${status} - ${excerpt}`);
  if (!reply) throw new Error('多次查询均未返回结果，请稍后重试');
  const found = parseLoosely(reply, 'object');
  if (!isRecord(found)) throw new Error('查询结果解析失败，请稍后重试');
  const info = companyFrom(found, (field) => [field, ...COMPANY_FIELDS[field].otherKeys]);
  return completed(info, name, `联网搜索（${source.label}）`);
}

/** Finds pages with a search service, from which the model extracts the facts. */
export const fetchCompanyInfoWithSearchAPI = async (
  name: string,
  keys: ApiKeys,
  source: LlmSource,
): Promise<CompanyInfo> => analyzeCompanyInfo(name, await searchCompany(name, keys), source);

async function searchCompany(name: string, keys: ApiKeys): Promise<SearchHit[]> {
  const provider = keys.searchProvider === 'serpapi' ? 'serpapi' : 'bing';
  const text = `${name} 工商信息 法人 电话 地址`;
  const { ok, status, hits } = await searchWeb(provider, keys, { text, count: 10, inChinese: true });
  if (!ok) throw new Error(`${provider === 'serpapi' ? 'SerpAPI' : '搜索API'}错误: ${status}`);
  if (hits.length === 0) throw new Error('未找到相关企业信息');
  return hits;
}

async function analyzeCompanyInfo(name: string, hits: SearchHit[], source: LlmSource): Promise<CompanyInfo> {
  const pages = hits.map((hit, index) => `[${index + 1}] ${hit.name}\n${hit.snippet}\n来源: ${hit.url}`);
  const { ok, status, excerpt, reply } = await chat(source, {
    system: '你是企业信息提取助手，只返回JSON。',
    user: `根据以下搜索结果，提取"${name}"的企业工商信息。

搜索结果：
${pages.join('\n\n')}

请以JSON格式返回：
${template('extractionHint')}
只返回JSON。`,
    temperature: FACTUAL_TEMPERATURE,
  });
  if (!ok) throw new Error(`LLM API错误: ${status} - ${excerpt}`);
  const firstToLastBrace = /\{[^]*\}/.exec(reply)?.[0];
  if (!firstToLastBrace) throw new Error('LLM返回格式错误');
  const found = parseJson(firstToLastBrace);
  if (!found) throw new Error('解析企业信息失败');
  return completed(companyFrom(found), name, '网络搜索，仅供参考');
}
