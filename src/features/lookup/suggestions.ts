import { getApiKeys } from './apiKeys';
import { BUILTIN_LLM_FAST_MODEL } from './providers';
import { parseLoosely } from './sources/answers';
import { buildLlmSources, chat, FACTUAL_TEMPERATURE } from './sources/chat';

/** Shorter texts are neither used as keywords nor accepted as names. */
export const SHORTEST_NAME = 2;
const MOST_NAMES = 6;
const LIMIT_MS = 9_000;

const RULES =
  '你是企业名称检索助手。根据用户给的关键词，返回最匹配的企业工商登记全称列表。只输出 JSON 数组，如 ["XX有限公司","YY有限责任公司"]，最多 6 个，不要输出任何解释文字。若确实找不到，输出 []。';

/** Suggests registered company names for a few typed characters. Returns an empty list on failure. */
export async function suggestCompanyNames(keyword: string, signal?: AbortSignal): Promise<string[]> {
  const wanted = keyword.trim();
  if (wanted.length < SHORTEST_NAME) return [];
  const source = buildLlmSources(await getApiKeys()).find(({ supportsSearch }) => supportsSearch);
  if (!source || signal?.aborted) return [];

  const question = {
    system: RULES,
    user: `关键词：${wanted}`,
    searchesWeb: true,
    maxTokens: 300,
    temperature: FACTUAL_TEMPERATURE,
    timeLimitMs: LIMIT_MS,
    signal,
  };
  return chat({ ...source, model: BUILTIN_LLM_FAST_MODEL }, question).then(
    ({ ok, reply }) => (ok ? namesIn(parseLoosely(reply, 'list')) : []),
    () => [],
  );
}

const namesIn = (list: unknown): string[] =>
  (Array.isArray(list) ? list : [])
    .map((name: unknown) => (typeof name === 'string' ? name.trim() : ''))
    .filter((name) => name.length >= SHORTEST_NAME)
    .slice(0, MOST_NAMES);
