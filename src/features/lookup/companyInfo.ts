import { type Fields, trimmedText } from '@/records/base/fields';

import { fieldsOf, textOf } from './sources/answers';

/**
 * The twelve fields of a record, with the descriptions given to a language model that searches the web
 * (`searchHint`) or extracts from search results (`extractionHint`), and other keys that a searching model may
 * use in its answer.
 */
export const COMPANY_FIELDS = {
  companyName: field('企业全称', '公司全称', 'name', '公司名'),
  legalRepresentative: field('法定代表人', '法定代表人', '法人'),
  registeredCapital: field('注册资本（如：100万人民币）', '注册资本', '注册资本'),
  registrationDate: field('成立日期（如：2020-01-01）', '成立日期', 'establishmentDate', '成立日期'),
  registrationStatus: field('登记状态（如：存续/在业/注销）', '经营状态', 'businessStatus', '经营状态'),
  unifiedSocialCreditCode: field('统一社会信用代码', '统一社会信用代码', '统一社会信用代码'),
  registeredAddress: field('注册地址', '注册地址', 'address', '注册地址'),
  businessScope: field('经营范围', '经营范围', '经营范围'),
  contactPhone: field('联系电话（座机或手机，原样输出，如有多个用逗号分隔）', '联系电话', '联系电话'),
  contactEmail: field('联系邮箱', '邮箱', '联系邮箱'),
  industry: field('所属行业', '所属行业', '所属行业'),
  dataSource: field('数据来源网站名称', '数据来源'),
};

function field(searchHint: string, extractionHint: string, ...otherKeys: string[]) {
  return { searchHint, extractionHint, otherKeys };
}

export type CompanyField = keyof typeof COMPANY_FIELDS;

/** A company's facts as written in the business registry. Missing values are empty strings. */
export type CompanyInfo = Record<CompanyField, string>;

export interface CompanyCandidates {
  source: string;
  candidates: CompanyInfo[];
}

/**
 * Reads a company from any value. Each field is the first non-empty text among its keys, by default its own
 * name.
 */
export function companyFrom(
  value: unknown,
  keysOf: (field: CompanyField) => readonly string[] = (name) => [name],
): CompanyInfo {
  const item: Fields = fieldsOf(value);
  const firstText = (keys: readonly string[]) => keys.map((key) => textOf(item[key])).find(Boolean) ?? '';
  const names = Object.keys(COMPANY_FIELDS) as CompanyField[];
  return Object.fromEntries(names.map((name) => [name, firstText(keysOf(name))])) as CompanyInfo;
}

/** What sources write instead of a value that they didn't find. */
const NOT_FOUND = /^(未查询到|未找到|暂无|未知|无数据|不存在)/;

export function isValidCompany({ companyName }: CompanyInfo): boolean {
  const name = companyName.trim();
  return name !== '' && !NOT_FOUND.test(name);
}

/** Tells whether a registry value is meaningful, so that it may replace the one in a lead. */
export function isMeaningfulValue(value: string | null | undefined): boolean {
  const text = trimmedText(value);
  return text !== '' && text !== '-' && !NOT_FOUND.test(text) && !text.startsWith('未查到');
}

/** Fields with their labels, in the order in which a screen shows or copies them. */
export type LabelledFields = readonly (readonly [label: string, field: CompanyField])[];

/** What "关键信息" copies. */
export const KEY_FACTS: LabelledFields = [
  ['企业名称', 'companyName'],
  ['法定代表人', 'legalRepresentative'],
  ['联系电话', 'contactPhone'],
  ['注册地址', 'registeredAddress'],
  ['统一社会信用代码', 'unifiedSocialCreditCode'],
];
