import { lookUp, trimmedText } from '@/records/base/fields';

import type { ApiKeys } from '../apiKeys';
import { BUILTIN_LLM_ENDPOINT, BUILTIN_LLM_KEY, BUILTIN_LLM_MODEL, LLM_PROVIDERS } from '../providers';
import { fieldsOf, itemsOf, textOf } from './answers';
import { askOutside, bearer, JSON_CONTENT, type OutsideAnswer } from './outside';

/** A language model that the phone can ask. */
export interface LlmSource {
  /** Name in the list of attempts. */
  label: string;
  apiKey: string;
  endpoint: string;
  model: string;
  supportsSearch: boolean;
}

export const DEFAULT_SOURCE: LlmSource = {
  label: '默认',
  apiKey: BUILTIN_LLM_KEY,
  endpoint: BUILTIN_LLM_ENDPOINT,
  model: BUILTIN_LLM_MODEL,
  supportsSearch: true,
};

export const llmProviderOf = (keys: ApiKeys) =>
  lookUp(LLM_PROVIDERS, keys.llmProvider) ?? LLM_PROVIDERS.builtin;

/** Returns the model set by the user, whose endpoint and model name replace those of the provider. */
export function modelFromSettings(keys: ApiKeys): LlmSource {
  const provider = llmProviderOf(keys);
  return {
    label: provider === LLM_PROVIDERS.builtin ? '自填密钥' : provider.name,
    apiKey: trimmedText(keys.llmApiKey),
    endpoint: keys.llmApiEndpoint || provider.endpoint,
    model: keys.llmModel || provider.defaultModel,
    supportsSearch: provider.supportsSearch,
  };
}

/** Returns the models that have a key, in the order in which they are tried, without duplicates. */
export function buildLlmSources(keys: ApiKeys): LlmSource[] {
  const identity = ({ apiKey, endpoint, model }: LlmSource) => [apiKey, endpoint, model].join('|');
  const own = modelFromSettings(keys);
  const sources = identity(own) === identity(DEFAULT_SOURCE) ? [DEFAULT_SOURCE] : [DEFAULT_SOURCE, own];
  return sources.filter(({ apiKey }) => apiKey);
}

interface Question {
  system?: string;
  user: string;
  searchesWeb?: boolean;
  maxTokens?: number;
  temperature?: number;
  timeLimitMs?: number;
  signal?: AbortSignal;
}

/** Low, because the answers must be facts. */
export const FACTUAL_TEMPERATURE = 0.1;

/** Requests a chat completion. `reply` is empty when the answer contains none. */
export async function chat(
  { endpoint, apiKey, model }: LlmSource,
  { system, user, searchesWeb, maxTokens, temperature, ...limits }: Question,
): Promise<OutsideAnswer & { reply: string }> {
  const answer = await askOutside(endpoint, {
    ...limits,
    method: 'POST',
    headers: { ...JSON_CONTENT, ...bearer(apiKey) },
    body: JSON.stringify({
      model,
      messages: [...(system ? [{ role: 'system', content: system }] : []), { role: 'user', content: user }],
      enable_search: searchesWeb || undefined,
      max_tokens: maxTokens,
      temperature,
    }),
  });
  const [choice] = itemsOf(fieldsOf(answer.body).choices);
  return { ...answer, reply: textOf(fieldsOf(choice?.message).content) };
}
