import type { ApiKeys } from '../apiKeys';
import { SEARCH_PROVIDERS, type SearchProvider } from '../providers';
import { fieldsOf, itemsOf, textOf } from './answers';
import { askOutside, type OutsideAnswer, withQuery } from './outside';

export interface SearchHit {
  name: string;
  url: string;
  snippet: string;
}

interface Search {
  text: string;
  count: number;
  /** Requests Chinese pages from SerpAPI. Bing always returns these. */
  inChinese?: boolean;
}

const hit = (name: unknown, url: unknown, snippet: unknown): SearchHit => ({
  name: textOf(name),
  url: textOf(url),
  snippet: textOf(snippet),
});

/** Searches the web. The endpoint from the settings takes precedence over that of the provider. */
export async function searchWeb(
  provider: SearchProvider,
  { searchApiKey: key = '', searchApiEndpoint }: ApiKeys,
  { text: q, count, inChinese }: Search,
): Promise<OutsideAnswer & { hits: SearchHit[] }> {
  const endpoint = searchApiEndpoint || SEARCH_PROVIDERS[provider].endpoint;
  if (provider === 'serpapi') {
    const answer = await askOutside(
      withQuery(endpoint, { q, api_key: key, num: count, ...(inChinese && { hl: 'zh-cn', gl: 'cn' }) }),
    );
    const results = itemsOf(fieldsOf(answer.body).organic_results);
    return { ...answer, hits: results.map(({ title, link, snippet }) => hit(title, link, snippet)) };
  }
  const answer = await askOutside(withQuery(endpoint, { q, count, mkt: 'zh-CN' }), {
    headers: { 'Ocp-Apim-Subscription-Key': key },
  });
  const pages = itemsOf(fieldsOf(fieldsOf(answer.body).webPages).value);
  return { ...answer, hits: pages.map(({ name, url, snippet }) => hit(name, url, snippet)) };
}
