import { AMAP } from '@/config';
import { secureGet, secureReadStrict, secureRemove, secureSet } from '@/core/storage/secureStore';

import { BUILTIN_LLM_ENDPOINT, BUILTIN_LLM_KEY, BUILTIN_LLM_MODEL, SEARCH_PROVIDERS } from './providers';

export const API_KEYS_KEY = 'app_api_keys';

/**
 * Keys and endpoints of the external services that the phone calls directly. The functions that store and test
 * them are offered to a settings screen; there is none.
 */
export interface ApiKeys {
  /** "bing" or "serpapi" */
  searchProvider: string;
  searchApiKey?: string;
  searchApiEndpoint: string;
  /** "builtin", "dashscope", "deepseek" or "openai" */
  llmProvider: string;
  llmApiKey: string;
  llmApiEndpoint: string;
  llmModel: string;
  /** Key for the map pages. */
  amapWebKey: string;
  amapSecurityCode: string;
  /** Key for the map platform's web service. */
  amapWebServiceKey: string;
}

const DEFAULTS: Readonly<ApiKeys> = {
  searchProvider: 'bing',
  searchApiEndpoint: SEARCH_PROVIDERS.bing.endpoint,
  llmProvider: 'builtin',
  llmApiKey: BUILTIN_LLM_KEY,
  llmApiEndpoint: BUILTIN_LLM_ENDPOINT,
  llmModel: BUILTIN_LLM_MODEL,
  amapWebKey: AMAP.webKey,
  amapSecurityCode: AMAP.securityCode,
  amapWebServiceKey: AMAP.serviceKey,
};

/**
 * Returns the stored keys, with defaults for missing fields. Empty stored fields are kept, except for the
 * model's key. Never fails.
 */
export async function getApiKeys(): Promise<ApiKeys> {
  try {
    const stored = JSON.parse((await secureGet(API_KEYS_KEY)) || '{}') as Partial<ApiKeys> | null;
    const keys = { ...DEFAULTS, ...stored };
    return { ...keys, llmApiKey: keys.llmApiKey || BUILTIN_LLM_KEY };
  } catch (error) {
    console.error('Get API keys error:', error);
    return { ...DEFAULTS };
  }
}

/** Stores or removes the keys, then reads them back, since the secure store reports no failure. */
async function store(text: string | null, failureNote: string): Promise<void> {
  try {
    await (text === null ? secureRemove(API_KEYS_KEY) : secureSet(API_KEYS_KEY, text));
    if ((await secureReadStrict(API_KEYS_KEY)) !== text) throw new Error('密钥设置未能保存');
  } catch (error) {
    console.error(failureNote, error);
    throw error;
  }
}

export const saveApiKeys = (keys: ApiKeys): Promise<void> =>
  store(JSON.stringify(keys), 'Save API keys error:');

export const clearApiKeys = (): Promise<void> => store(null, 'Clear API keys error:');

export async function hasAllRequiredApis(): Promise<{ search: boolean; llm: boolean }> {
  const { searchApiKey, llmApiKey } = await getApiKeys();
  return { search: Boolean(searchApiKey), llm: Boolean(llmApiKey) };
}

export const hasSearchApi = async (): Promise<boolean> => (await hasAllRequiredApis()).search;

export const hasLlmApi = async (): Promise<boolean> => (await hasAllRequiredApis()).llm;
