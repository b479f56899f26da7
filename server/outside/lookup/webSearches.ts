import { findCompanies, type RegisteredCompany } from '../../shared/companies';
import type { SeenRequest } from '../../shared/wire';
import type { OutsideAnswer, OutsideService } from '../index';
import { KEYS } from './keys.mjs';

/** Labels of the data in a search result, by which the simulated language model also reads it. */
export const SNIPPET_LABELS = {
  legalRepresentative: '法定代表人',
  registeredCapital: '注册资本',
  registrationDate: '成立日期',
  registrationStatus: '经营状态',
  unifiedSocialCreditCode: '统一社会信用代码',
  registeredAddress: '注册地址',
  businessScope: '经营范围',
  contactPhone: '联系电话',
} satisfies Partial<Record<keyof RegisteredCompany, string>>;

/** Searches for the first word of the text, which is the company's name. */
function hitsFor(text = '', most = '10') {
  if (text === 'test') return [{ name: 'Test', url: 'https://pages.example/test', snippet: 'A test page.' }];
  return findCompanies(text.split(' ')[0] ?? '', Number(most)).map((company) => ({
    name: company.name,
    url: `https://registry.example/${company.unifiedSocialCreditCode}`,
    snippet: Object.entries(SNIPPET_LABELS)
      .map(([field, label]) => `${label}：${company[field as keyof RegisteredCompany]}；`)
      .join(''),
  }));
}

function bing({ headers, query }: SeenRequest): OutsideAnswer {
  if (headers['ocp-apim-subscription-key'] !== KEYS.bing) {
    const message = 'Access denied due to invalid subscription key or wrong API endpoint.';
    return { status: 401, json: { error: { code: '401', message } } };
  }
  const value = hitsFor(query.q, query.count);
  return { json: { _type: 'SearchResponse', ...(value.length > 0 && { webPages: { value } }) } };
}

function serpapi({ query }: SeenRequest): OutsideAnswer {
  if (query.api_key !== KEYS.serpapi) return { status: 401, json: { error: 'Invalid API key.' } };
  const results = hitsFor(query.q, query.num).map(({ name, url, snippet }) => ({
    title: name,
    link: url,
    snippet,
  }));
  return {
    json: results.length > 0 ? { organic_results: results } : { error: 'No results for this query.' },
  };
}

const endpoints: Record<string, OutsideService> = { 'GET /v7.0/search': bing, 'GET /search': serpapi };

/** Simulates Bing and SerpAPI, which find one page for each invented company. */
export const webSearches: OutsideService = (request) =>
  endpoints[`${request.method} ${request.path}`]?.(request);
