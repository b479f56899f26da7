import { companies, findCompanies } from '../../shared/companies';
import type { OutsideService } from '../index';
import { KEYS } from './keys.mjs';
import { SNIPPET_LABELS } from './webSearches';

/** Path of the only model that can search the web. */
const SEARCHING_PATH = '/compatible-mode/v1/chat/completions';
const PATHS = [SEARCHING_PATH, '/v1/chat/completions'];

interface Completion {
  model?: unknown;
  messages?: unknown;
  enable_search?: unknown;
}

const unknownCompany = (name: string) => JSON.stringify({ companyName: `未找到"${name}"的工商登记信息` });

/**
 * Formats a company as plain JSON, in a code block or within a sentence, because real models don't always
 * return "JSON only". The format depends on the company's position in the table.
 */
function worded(record: { companyName: string }): string {
  const json = JSON.stringify(record, null, 2);
  const forms = [json, `\`\`\`json\n${json}\n\`\`\``, `查询到以下信息：\n${json}\n以上内容仅供参考。`];
  return forms[companies.findIndex(({ name }) => name === record.companyName) % forms.length] ?? json;
}

function lookUp(wanted: string, searches: boolean): string {
  const [company] = searches ? findCompanies(wanted) : [];
  if (!company) return unknownCompany(wanted);
  const { name, lng: _lng, lat: _lat, ...facts } = company;
  const record = { companyName: name, ...facts, contactEmail: '', industry: '', dataSource: '' };
  return worded(record);
}

/** Extracts the company's data from the first search result in the question. */
function extract(wanted: string, question: string): string {
  const [, companyName, snippet = ''] = /^\[1\] (.+)\n(.*)/m.exec(question) ?? [];
  if (!companyName) return unknownCompany(wanted);
  const facts = Object.entries(SNIPPET_LABELS).map(([field, label]) => [
    field,
    new RegExp(`${label}：([^；]*)`).exec(snippet)?.[1] ?? '未找到',
  ]);
  return worded({ companyName, ...Object.fromEntries(facts) });
}

function reply(question: string, searches: boolean): string {
  const named = (pattern: RegExp) => pattern.exec(question)?.[1];
  const looked = named(/^请查询"(.*)"的工商注册信息/s);
  if (looked !== undefined) return lookUp(looked, searches);
  const extracted = named(/^根据以下搜索结果，提取"(.*)"的企业工商信息/);
  if (extracted !== undefined) return extract(extracted, question);
  const keyword = named(/^关键词：(.*)/s);
  if (keyword !== undefined)
    return JSON.stringify(searches ? findCompanies(keyword, 6).map(({ name }) => name) : []);
  const tested = named(/^请搜索"(.*)"的工商信息/);
  if (tested === undefined) return '你好！有什么可以帮你？';
  const [company] = searches ? findCompanies(tested) : [];
  return company ? `${company.name}，法人${company.legalRepresentative}` : '未找到该企业。';
}

const refusal = (status: number, code: string, message: string) => ({
  status,
  json: { error: { message, type: 'invalid_request_error', code } },
});

/** Simulates a chat completion API that can answer the questions of the company lookup. */
export const languageModels: OutsideService = ({ method, path, headers, body }) => {
  if (method !== 'POST' || !PATHS.includes(path)) return undefined;
  if (headers.authorization !== `Bearer ${KEYS.llm}`) {
    return refusal(401, 'invalid_api_key', 'Incorrect API key provided.');
  }
  const { model, messages, enable_search } = (body ?? {}) as Completion;
  const question: unknown = Array.isArray(messages) ? messages.at(-1)?.content : undefined;
  if (!model || typeof question !== 'string') {
    return refusal(400, 'missing_required_parameter', 'A model and messages are required.');
  }
  const content = reply(question, path === SEARCHING_PATH && enable_search === true);
  const choice = { index: 0, message: { role: 'assistant', content }, finish_reason: 'stop' };
  return { json: { object: 'chat.completion', model, choices: [choice] } };
};
