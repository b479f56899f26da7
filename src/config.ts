/**
 * Build settings: addresses, keys and names, read from `EXPO_PUBLIC_…` environment variables at build time. The
 * defaults work with the services in `server/`.
 */

/** Addresses of the local services, set in pages served by `npm start` or a browser test. */
const served = (globalThis as { __addresses?: Partial<Record<'apiBase' | 'outsideBase' | 'llmKey', string>> })
  .__addresses;

const address = (value: string) => value.replace(/\/$/, '');

/** The company's backend. */
export const API_BASE = address(
  served?.apiBase || process.env.EXPO_PUBLIC_API_BASE || 'http://127.0.0.1:4100',
);

/** Stand-in for third-party services (map platform, company registries, language models). */
export const OUTSIDE_BASE = address(
  served?.outsideBase || process.env.EXPO_PUBLIC_OUTSIDE_BASE || 'http://127.0.0.1:4200',
);

/**
 * The map platform: its web service, its web map for phones without its app, and the page that offers that app.
 */
export const AMAP = {
  serviceBase: address(process.env.EXPO_PUBLIC_AMAP_SERVICE_BASE || OUTSIDE_BASE),
  /** Loader script of the library that draws the map pages. */
  libraryAddress: process.env.EXPO_PUBLIC_AMAP_LIBRARY || `${OUTSIDE_BASE}/maps`,
  linkBase: address(process.env.EXPO_PUBLIC_AMAP_LINK_BASE || 'https://uri.amap.com'),
  homePage: process.env.EXPO_PUBLIC_AMAP_HOME_PAGE || 'https://www.amap.com',
  serviceKey: process.env.EXPO_PUBLIC_AMAP_SERVICE_KEY || 'a'.repeat(32),
  webKey: process.env.EXPO_PUBLIC_AMAP_WEB_KEY || 'b'.repeat(32),
  securityCode: process.env.EXPO_PUBLIC_AMAP_SECURITY_CODE || 'c'.repeat(32),
};

/** Default endpoints for language models, web searches and registries; the stored settings may name others. */
export const LOOKUP = {
  llmEndpoint: process.env.EXPO_PUBLIC_LLM_ENDPOINT || `${OUTSIDE_BASE}/compatible-mode/v1/chat/completions`,
  llmKey: (process.env.EXPO_PUBLIC_LLM_KEY || served?.llmKey || '').trim(),
  /** Providers retire models, so a build can name others. */
  llmModel: process.env.EXPO_PUBLIC_LLM_MODEL || 'qwen-plus',
  llmFastModel: process.env.EXPO_PUBLIC_LLM_FAST_MODEL || 'qwen-turbo',
  deepseekEndpoint: process.env.EXPO_PUBLIC_DEEPSEEK_ENDPOINT || `${OUTSIDE_BASE}/v1/chat/completions`,
  openaiEndpoint: process.env.EXPO_PUBLIC_OPENAI_ENDPOINT || `${OUTSIDE_BASE}/v1/chat/completions`,
  searchEndpoint: process.env.EXPO_PUBLIC_SEARCH_ENDPOINT || `${OUTSIDE_BASE}/v7.0/search`,
  serpapiEndpoint: process.env.EXPO_PUBLIC_SERPAPI_ENDPOINT || `${OUTSIDE_BASE}/search`,
  aiqichaBase: address(process.env.EXPO_PUBLIC_AIQICHA_BASE || OUTSIDE_BASE),
  qichachaBase: address(process.env.EXPO_PUBLIC_QICHACHA_BASE || OUTSIDE_BASE),
};

/** Fallback for showing a company's address when the map platform's page can't be opened. */
export const BAIDU_MAP_BASE = address(process.env.EXPO_PUBLIC_BAIDU_MAP_BASE || 'https://api.map.baidu.com');

/** Put before relative addresses of pictures. */
export const ASSET_BASE = address(process.env.EXPO_PUBLIC_ASSET_BASE || '');

/** Contact address for questions, shown at the end of the user agreement and on the sign-in screens. */
export const CONTACT_ADDRESS = process.env.EXPO_PUBLIC_CONTACT_ADDRESS || 'kelvane@company.example';

/** Credited on the sign-in screens. */
export const DEVELOPER_NAME = process.env.EXPO_PUBLIC_DEVELOPER_NAME || 'Kelvane 项目组';

/**
 * The super-administrator of the offline edition: phone number, and salt and hash of the password. Empty by
 * default: then there is none, and no password is accepted.
 */
export const SUPER_ADMIN = {
  username: process.env.EXPO_PUBLIC_SUPER_ADMIN_USERNAME || '',
  passwordSalt: process.env.EXPO_PUBLIC_SUPER_ADMIN_PASSWORD_SALT || '',
  passwordHash: process.env.EXPO_PUBLIC_SUPER_ADMIN_PASSWORD_HASH || '',
};
