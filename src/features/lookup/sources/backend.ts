import { apiFetch, LONG_TIMEOUT_MS } from '@/core/backend/apiClient';
import { isRecord, parseJson } from '@/core/lib/json';

import { type CompanyCandidates, type CompanyField, companyFrom } from '../companyInfo';
import { fieldsOf, itemsOf, textOf } from './answers';

const keysOf = (field: CompanyField) => [field === 'companyName' ? 'name' : field];

/**
 * Searches for companies on the backend, which answers without the usual envelope. Candidates may have no name;
 * errors may have no message.
 */
export async function searchOnBackend(query: string): Promise<CompanyCandidates> {
  const answer = await apiFetch('/api/v1/company-search/search', {
    method: 'POST',
    body: JSON.stringify({ query }),
    timeLimitMs: LONG_TIMEOUT_MS,
  });
  const body = parseJson(await answer.text());
  if (!answer.ok || !isRecord(body)) throw new Error(textOf(fieldsOf(body).error));
  return {
    source: textOf(body.source) || 'dashscope',
    candidates: itemsOf(body.candidates).map((item) => companyFrom(item, keysOf)),
  };
}
