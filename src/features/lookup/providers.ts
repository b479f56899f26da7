import { LOOKUP } from '@/config';

/** Key of the default language model. Without one, there is no default. */
export const BUILTIN_LLM_KEY = LOOKUP.llmKey;
export const BUILTIN_LLM_ENDPOINT = LOOKUP.llmEndpoint;
export const BUILTIN_LLM_MODEL = LOOKUP.llmModel;
/** The model that suggests company names. */
export const BUILTIN_LLM_FAST_MODEL = LOOKUP.llmFastModel;

const dashScope = { endpoint: BUILTIN_LLM_ENDPOINT, defaultModel: BUILTIN_LLM_MODEL, supportsSearch: true };

export const LLM_PROVIDERS = {
  builtin: { name: '默认（内置）', ...dashScope },
  dashscope: { name: '通义千问 (DashScope)', ...dashScope },
  deepseek: {
    name: 'DeepSeek',
    endpoint: LOOKUP.deepseekEndpoint,
    defaultModel: 'deepseek-chat',
    supportsSearch: false,
  },
  openai: {
    name: 'OpenAI',
    endpoint: LOOKUP.openaiEndpoint,
    defaultModel: 'gpt-4o-mini',
    supportsSearch: false,
  },
};

export const SEARCH_PROVIDERS = {
  bing: { name: 'Bing Search', endpoint: LOOKUP.searchEndpoint },
  serpapi: { name: 'SerpAPI (Google)', endpoint: LOOKUP.serpapiEndpoint },
};

export type SearchProvider = keyof typeof SEARCH_PROVIDERS;
