import { AMAP, LOOKUP } from '@/config';
import { secureGet } from '@/core/storage/secureStore';

/** Keys and addresses of the outside services that the phone asks by itself. */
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
  /** Of the map pages. */
  amapWebKey: string;
  amapSecurityCode: string;
  /** Of the map platform's web service. */
  amapWebServiceKey: string;
}

const DEFAULTS: Readonly<ApiKeys> = {
  searchProvider: 'bing',
  searchApiEndpoint: LOOKUP.searchEndpoint,
  llmProvider: 'builtin',
  llmApiKey: LOOKUP.llmKey,
  llmApiEndpoint: LOOKUP.llmEndpoint,
  llmModel: 'qwen-plus',
  amapWebKey: AMAP.webKey,
  amapSecurityCode: AMAP.securityCode,
  amapWebServiceKey: AMAP.serviceKey,
};

/** What is stored over the defaults; a stored field counts even when it is empty. Never fails. */
export async function getApiKeys(): Promise<ApiKeys> {
  try {
    const stored = JSON.parse((await secureGet('app_api_keys')) || '{}') as Partial<ApiKeys> | null;
    const keys = { ...DEFAULTS, ...stored };
    return { ...keys, llmApiKey: keys.llmApiKey || LOOKUP.llmKey };
  } catch (error) {
    console.error('Get API keys error:', error);
    return { ...DEFAULTS };
  }
}
