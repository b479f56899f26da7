import { AMAP } from '@/config';
import { reasonOf } from '@/core/lib/errors';
import { isRecord } from '@/core/lib/json';
import type { Fields } from '@/records/base/fields';

import type { ApiKeys } from './apiKeys';
import { BUILTIN_LLM_KEY, LLM_PROVIDERS } from './providers';
import { fieldsOf, textOf } from './sources/answers';
import { chat, DEFAULT_SOURCE, llmProviderOf, modelFromSettings } from './sources/chat';
import { askOutside, NO_ANSWER, type OutsideAnswer, withQuery } from './sources/outside';
import { searchWeb } from './sources/webSearch';

/**
 * Tests of keys, stored or not, against their services. They never fail. Offered to a settings screen; there is
 * none.
 */

export interface KeyTestResult {
  success: boolean;
  message: string;
  /** The body or code of an error, or a sample reply. */
  detail?: string;
}

const passed = (message: string, detail?: string): KeyTestResult => ({ success: true, message, detail });
const failed = (message: string, detail?: string): KeyTestResult => ({ success: false, message, detail });

const keyTest =
  (test: (keys: ApiKeys) => Promise<KeyTestResult>) =>
  (keys: ApiKeys): Promise<KeyTestResult> =>
    test(keys).catch((error: unknown) => failed('连接失败', reasonOf(error, NO_ANSWER)));

/**
 * Returns the body of the answer. Anything but JSON, such as the sign-in page of a hotspot, means that the
 * service wasn't reached.
 */
function serviceAnswer({ body }: OutsideAnswer): Fields {
  if (!isRecord(body)) throw new Error(NO_ANSWER);
  return body;
}

export const testSearchApi = keyTest(async (keys) => {
  if (!keys.searchApiKey) return failed('请先填写搜索API密钥');
  const isBing = (keys.searchProvider || 'bing') === 'bing';
  const answer = await searchWeb(isBing ? 'bing' : 'serpapi', keys, { text: 'test', count: 1 });
  if (!answer.ok) return failed(`${isBing ? 'Bing API' : 'SerpAPI'} 返回 ${answer.status}`, answer.excerpt);
  const { error } = serviceAnswer(answer);
  if (isBing) return passed(`Bing Search 连接成功，返回 ${answer.hits.length} 条结果`);
  return error ? failed('SerpAPI 认证失败', textOf(error)) : passed('SerpAPI 连接成功');
});

const SEARCH_QUESTION = '请搜索"喀什昆仑纺织有限公司"的工商信息，只返回公司名和法人';
const SAMPLE_LENGTH = 80;

export const testLlmApi = keyTest(async (keys) => {
  const provider = llmProviderOf(keys);
  const isBuiltin = provider === LLM_PROVIDERS.builtin;
  const own = modelFromSettings(keys);
  const source = isBuiltin ? { ...DEFAULT_SOURCE, apiKey: own.apiKey || BUILTIN_LLM_KEY } : own;
  if (!source.apiKey)
    return failed(isBuiltin ? '内置密钥不可用，请改选其它平台并填写密钥' : '请先填写LLM API密钥');
  const answer = await chat(
    source,
    source.supportsSearch
      ? { user: SEARCH_QUESTION, maxTokens: 100, searchesWeb: true }
      : { user: 'hi', maxTokens: 5 },
  );
  if (!answer.ok) return failed(`${provider.name} 返回 ${answer.status}`, answer.excerpt);
  serviceAnswer(answer);
  return passed(
    `${provider.name} ${source.supportsSearch ? '（含联网搜索）' : ''}连接成功`,
    answer.reply ? `回复: ${answer.reply.slice(0, SAMPLE_LENGTH)}` : undefined,
  );
});

const askMapPlatform = async (path: string, query: Record<string, string | number>): Promise<Fields> =>
  serviceAnswer(await askOutside(withQuery(AMAP.serviceBase + path, query)));

const mapRefusal = ({ info, infocode }: Fields) =>
  failed(`高德 API 返回错误: ${textOf(info) || '未知错误'}`, `错误码: ${textOf(infocode)}`);

/** Returned by the web service for keys that belong to the map pages. */
const KEY_OF_OTHER_PLATFORM = '10009';

export const testAmapWebKey = keyTest(async ({ amapWebKey: key }) => {
  if (!key) return failed('请先填写高德地图Web密钥');
  const answer = await askMapPlatform('/v3/config/district', { key, subdistrict: 0 });
  if (answer.status === '1') return passed('高德地图 Web 密钥有效');
  if (answer.infocode === KEY_OF_OTHER_PLATFORM)
    return passed('高德 Web JS 密钥格式正确（仅支持前端地图渲染）');
  return mapRefusal(answer);
});

export const testAmapWebServiceKey = keyTest(async ({ amapWebServiceKey: key }) => {
  if (!key) return failed('请先填写高德Web服务密钥');
  const answer = await askMapPlatform('/v3/geocode/regeo', {
    output: 'JSON',
    location: '116.397428,39.90923',
    key,
    radius: 200,
    extensions: 'base',
  });
  if (answer.status !== '1') return mapRefusal(answer);
  const address = textOf(fieldsOf(answer.regeocode).formatted_address);
  return passed('高德 Web 服务密钥有效', `测试坐标解析: ${address || '未知'}`);
});
