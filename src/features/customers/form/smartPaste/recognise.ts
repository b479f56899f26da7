import { digitsOf } from '@/core/exchange/spreadsheet';
import { givenFields } from '@/records/base/fields';

import type { FormChanges } from '../customerFormState';
import { parseSmartDate, parseSmartTime } from './datePhrases';

/** What a pasted chat message tells of a customer. Of each list the first entry that fits decides. */

const HAN = '\\u4e00-\\u9fa5';
const SEPARATORS = '[:：\\s]*';

/** A name takes in its whole run of characters. Trying only where a run begins keeps long chats quick. */
const nameEnding = (keywords: string, characters = HAN) =>
  `(?<![${characters}])([${characters}]+(?:${keywords}))`;
const after = (keywords: string, value: string) => new RegExp(`(?:${keywords})${SEPARATORS}(${value})`, 'i');

const ORGANISATIONS = [
  nameEnding('公司|有限公司|集团|企业', `${HAN}A-Za-z()（）`),
  nameEnding('合作社|专业合作社|服务专业合作社'),
  nameEnding('人民政府|乡政府|镇政府|村委会'),
  nameEnding('医院|卫生院|中心卫生院|诊所'),
  nameEnding('学校|幼儿园|小学|中学'),
].map((source) => new RegExp(source));

const SHOPS = [
  '餐厅|饭店|酒楼|饭庄|食堂',
  '酒店|宾馆|旅馆|招待所|民宿',
  '美食馆|美食城|小吃店|快餐店|面馆|火锅店|烧烤店',
  '俱乐部|会所|娱乐城|KTV|网吧',
  '超市|商店|商行|小卖部|便利店',
  '工厂|厂|作坊|加工',
  '店|铺|馆|坊|行',
].map((keywords) => new RegExp(nameEnding(keywords)));

const POSTS = '老板|领导|书记|院长|副校长|主任|会计|财务';
const PERSON = `[${HAN}]{2,4}`;
const CONTACTS = [
  new RegExp(`(${PERSON})(?:经理|总|先生|女士|${POSTS})`),
  new RegExp(`(?:${POSTS})[是叫]?(${PERSON})`),
  after('对接人|联系人|负责人', PERSON),
];

const PHONE = /(1[3-9]\d{9})/;
const PLACE = new RegExp(`${nameEnding('县|市|区|镇|乡|村')}([${HAN}]+[路街道巷号弄])?`);
const WECHAT = after('微信|vx|wechat|wx', '\\w+');
const USAGE = /(?<!\d)(\d+(?:\.\d+)?)\s*(万)?\s*(?:度|千瓦时|kwh)/i;
const ACCOUNT = after('电表|电表号|用电户号|户号', '\\d{6,20}');
const LEGAL_PERSON = after('法定代表人|法人代表|法人', `[${HAN}]{2,6}`);
const PRICE = after('签约价|合同价|成交价|报价|价格', '[\\d.]+');

type Signs = readonly (readonly [words: RegExp, value: string])[];

const STATUSES: Signs = [
  [/签约|签合同/, '我方已签约'],
  [/竞品|其他售电公司|和其他公司合作/, '竞品已签约'],
  [/有意向|感兴趣|愿意|考虑/, '有意向'],
  [/不想合作|拒绝|不同意|不需要/, '暂不合作'],
];

const BUSINESS_TYPES: Signs = [
  [/物业/, '物业公司'],
  [/酒店|宾馆/, '酒店'],
  [/餐厅|饭店|美食/, '餐厅'],
  [/厂/, '工厂'],
  [/学校|幼儿园/, '学校'],
  [/医院|卫生院/, '医院'],
  [/政府|人民/, '政府机构'],
  [/合作社/, '合作社'],
];

const VISIT_TYPES: Signs = [
  [/上门|实地|到场|去了一趟|拜访了|见面|面谈/, '实地拜访'],
  [/打电话|电话联系|通话|致电/, '电话拜访'],
];

/** Taken out of the visit text, one after the other. */
const STOCK_WORDS = [
  '已签约 有意向 待跟进 不想合作 感兴趣 考虑 拒绝 明天 后天 后续 跟进 联系 加微信 发了',
  '沟通 不在 下乡 商量 上会 报价 合作 用电 生产 装修 开业 没开业 没有生产',
].flatMap((words) => words.split(' '));

/** A rest no longer than this tells nothing of the visit. */
const SCRAP_LENGTH = 10;

function visitText(text: string, phone = '', organisation = ''): string | undefined {
  const unnamed = text.replace(phone, '').replace(organisation, '');
  const rest = STOCK_WORDS.reduce((left, word) => left.replaceAll(word, ''), unnamed)
    .replace(/[，。,.、:：；;\s]+/g, ' ')
    .trim();
  return rest.length > SCRAP_LENGTH ? rest : undefined;
}

/** In 万度, as the form has it. */
function usageIn(text: string): string | undefined {
  const [, amount, isInTenThousands] = USAGE.exec(text) ?? [];
  if (!amount || !/用电|电量|度/.test(text)) return undefined;
  return digitsOf(Number(amount) / (isInTenThousands ? 1 : 10_000));
}

/** A field of which the text says nothing is left out, except the status. */
export function recogniseCustomer(text: string, now = new Date()): FormChanges {
  const find = (...patterns: RegExp[]) => patterns.find((pattern) => pattern.test(text))?.exec(text)?.[1];
  const tell = (signs: Signs) => signs.find(([words]) => words.test(text))?.[1];

  const phone = find(PHONE);
  const organisation = find(...ORGANISATIONS);
  const [, region, street] = PLACE.exec(text) ?? [];
  const day = parseSmartDate(text, now) ?? undefined;
  const account = find(ACCOUNT);
  return givenFields({
    phone,
    companyName: organisation,
    shopSignName: organisation ?? find(...SHOPS),
    contactName: find(...CONTACTS),
    status: tell(STATUSES) ?? '待跟进',
    region,
    address: street && `${region}${street}`,
    wechat: find(WECHAT) ?? tell([[/加了?微信/, '已加微信']]),
    followUpDate: day,
    appointmentDate: day,
    followUpTime: parseSmartTime(text) ?? undefined,
    businessType: tell(BUSINESS_TYPES),
    monthlyVolume: usageIn(text),
    accountNumbers: account ? [account] : undefined,
    legalPersonName: find(LEGAL_PERSON),
    fixedPrice: find(PRICE),
    visitType: tell(VISIT_TYPES),
    content: visitText(text, phone, organisation),
  });
}
