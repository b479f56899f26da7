import { digitsOf } from '@/core/exchange/spreadsheet';
import { definedFields } from '@/records/base/fields';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';
import { SIGNED_WITH_US } from '@/records/vocabulary/vocabularies';

import { type CustomerForm, type FormChanges, isUnderContract } from '../customerFormState';
import { regionNamedIn, typedAddress, withTemplate } from '../formRules';
import { parseSmartDate, parseSmartTime } from './datePhrases';
import { contactIn, legalPersonIn, organisationIn, shopIn } from './names';
import { statusIn } from './statusWords';

/** Finds customer data in a pasted chat message. Fields that the message doesn't mention stay as they are. */

const HAN = '\\u4e00-\\u9fa5';
const SEPARATORS = '[:：\\s]*';
const after = (keywords: string, value: string) => new RegExp(`(?:${keywords})${SEPARATORS}(${value})`, 'i');

/** A mobile number, also in groups: 138 0013 8000. */
const PHONES = /(?<!\d)(?:\+?86[-\s]?)?(1[3-9]\d)[-\s]?(\d{4})[-\s]?(\d{4})(?!\d)/g;
const WECHAT = after('微信号?|vx|wechat|wx', '[\\w-]+');
const HAS_WECHAT = /(?<!没有?|未|不|要|想|可以|再)加了?微信/;
const ACCOUNT = after('电表号?|用电户号|户号', '\\d{6,20}');
/** Matches a price in yuan, but not 价格4毛1 or 价格3年不变. */
const PRICE = after('签约价|合同价|成交价|(?<!竞品)报价|价格', '0\\.\\d+');

/** Matches a place down to the street or village, with the number there. */
const PLACES = new RegExp(
  `(?<![${HAN}])[${HAN}]+(?<![知渠线电出下农]|县城)(?:(?<!城)[乡镇]|[村路街道巷弄])(?![上过])` +
    '(?:\\d[\\dA-Za-z-]*(?:号[院楼铺]?|[栋幢楼层室村组队]|单元))*',
  'g',
);
const BEFORE_PLACE = /^.*(?:地[址点]是?|位于|拜访了?|[来跑]了|[去到]了?(?:一?趟)?|在)|^(?:今天|昨天)?要?/;

function addressIn(text: string): string | undefined {
  const places = text.match(PLACES)?.map((place) => place.replace(BEFORE_PLACE, ''));
  return places?.find((place) => /\d/.test(place) || regionNamedIn(place));
}

/** Matches a space within an address, as in 创业园 A座. */
const BLANK_WITHIN = '\\s(?=[A-Za-z\\d]+[区座号栋幢楼层室单])';
/** Matches the whole text after the label, as an address may end with an industrial park or a building. */
const LABELLED_ADDRESS = new RegExp(
  `(?<!注册)地址\\s*[:：】]\\s*((?:[^\\s，,。；;]|${BLANK_WITHIN})+?)` +
    `(?=(?!${BLANK_WITHIN})\\s|[，,。；;]|电话|手机|联系|对接人|法人|微信|户号|1[3-9]\\d{9}|$)`,
);
/** Matches an address that names a place, not a link, 待定 or a region alone. */
const NAMES_PLACE = new RegExp(`^(?=.*[${HAN}])[^:：]{5,}(?<![县州镇乡]|地区|(?<!超)市)$`);

type Signs = readonly (readonly [words: RegExp, value: string])[];
const tell = (signs: Signs, text = '') => signs.find(([words]) => words.test(text))?.[1];

const BUSINESS_TYPES: Signs = [
  [/物业/, '物业'],
  [/酒店|宾馆/, '酒店'],
  [/餐厅|饭店|美食/, '餐厅'],
  [/厂/, '工厂'],
  [/学校|幼儿园/, '教育单位'],
  [/医院|卫生院/, '医疗机构'],
  [/政府/, '机关单位'],
];

const VISIT_TYPES: Signs = [
  [/上门|实地|到场|去了一趟|拜访了|见面|面谈/, '实地拜访'],
  [/打电话|电话联系|通话|致电/, '电话拜访'],
];

const USAGE =
  /(?<![\d.])(\d{1,3}(?:[,，]\d{3})+(?:\.\d+)?|\d+(?:\.\d+)?)\s*(万)?\s*(?:度|千瓦时|kwh)(\s*[/每一全]?年)?/i;
/** Matches text before a figure that makes it a yearly one, unless a month is named in between. */
const OF_YEAR = /年(?![底初前后])[^月，。；;\n]*$/;
const OF_DAY_OR_QUARTER = /(?:[每一][天日]|日均|日用电|季)[^月，。；;\n]*$/;
/** Number of characters before the figure that are searched for its period. */
const PERIOD_REACH = 12;

/** Returns the monthly usage in 万度 (10,000 kWh), like the form. */
function usageIn(text: string): string | undefined {
  const found = USAGE.exec(text);
  if (!found || !/用电|电量|度/.test(text)) return undefined;
  const [, amount, isInTenThousands, isYearly] = found;
  const before = text.slice(Math.max(0, found.index - PERIOD_REACH), found.index);
  if (OF_DAY_OR_QUARTER.test(before)) return undefined;
  const months = isYearly || OF_YEAR.test(before) ? 12 : 1;
  const usage = leadingNumber(amount)! / months / (isInTenThousands ? 1 : 10_000);
  return digitsOf(Number(usage.toFixed(4)));
}

/**
 * Appends the message to the note, without the phone number if the form takes that over. A message that is
 * already there isn't added again.
 */
function withMessage(content: string, message: string, isNumberTaken: boolean): string {
  const [number = ''] = (isNumberTaken && message.match(PHONES)) || [];
  const [before = '', ...after] = number ? message.split(number) : [message];
  const note = [before.trimEnd(), ...after].join('').trim();
  return content.includes(note) ? content : withTemplate(content, note);
}

/** Enters the address like a typed one, but sets only regions that the form knows. */
function placeIn(text: string, address: string | undefined, form: CustomerForm): FormChanges {
  const region = regionNamedIn(address ?? '') ?? regionNamedIn(text);
  const typed = address && typedAddress(form, address);
  if (region) return { ...typed, region, customRegion: '' };
  return typed ? { ...typed, region: form.region, customRegion: form.customRegion } : {};
}

/**
 * Returns the changes to a stored customer. The message may mention others, such as the electrician's number or
 * a neighbour's contract, so it only fills gaps and tells what is planned.
 */
function newTo(stored: CustomerForm, form: CustomerForm, found: FormChanges): FormChanges {
  // A new status would create another contract with the old one's dates, so the user has to choose it.
  const hadContract = Boolean(stored.contractExpiryDate) || /签约|续约/.test(stored.status);
  const status = (!hadContract && found.status) || form.status;
  const isNewContract = status === SIGNED_WITH_US && status !== stored.status;
  const isFilled = (name: keyof CustomerForm) => Boolean(stored[name] || form[name]);
  const isPlaced = isFilled('address') || (isFilled('region') && !found.address);
  const staying: Partial<Record<string, boolean>> = {
    companyName: true,
    status: hadContract,
    // Where nobody has signed, 报价0.33 may be what others pay.
    fixedPrice: !isNewContract && (hadContract || isFilled('fixedPrice')),
    pricingMode: !isNewContract,
    region: isPlaced,
    customRegion: isPlaced,
    address: isPlaced,
    formerAddress: isPlaced,
    followUpDate: false,
    // In 下午3点到店里，老板不在 the time isn't that of the planned follow-up, which keeps its own.
    followUpTime: !found.followUpDate,
    appointmentDate: false,
    visitType: false,
    accountNumbers: false,
  };
  const isNew = ([name]: [string, unknown]) => !(staying[name] ?? isFilled(name as keyof CustomerForm));
  return Object.fromEntries(Object.entries(found).filter(isNew));
}

/** Returns the form's changes. `stored` is the customer being edited; omitted for a new one. */
export function recogniseCustomer(
  message: string,
  form: CustomerForm,
  now = new Date(),
  stored?: CustomerForm,
): FormChanges {
  const text = message.replace(PHONES, '$1$2$3');
  const find = (pattern: RegExp) => pattern.exec(text)?.[1];

  const place = addressIn(text);
  const labelled = find(LABELLED_ADDRESS) ?? '';
  const address = NAMES_PLACE.test(labelled) ? labelled : place;
  const withoutAddress = address ? text.replace(address, ' ') : text;
  // The customer's name may occur only within the address: 地址：人民路88号天山酒店.
  const elsewhere = place ? text.replace(place, ' ') : text;
  const organisation = organisationIn(elsewhere);
  const name = organisation ?? shopIn(elsewhere);
  const day = parseSmartDate(withoutAddress, now) ?? undefined;
  const account = find(ACCOUNT);
  const accounts = form.accountNumbers.filter((number) => number.trim());
  const told = statusIn(withoutAddress, day !== undefined);
  // Interest in a later message, such as 对绿电也感兴趣, doesn't undo a signature.
  const status = isUnderContract(form.status) && !isUnderContract(told ?? '') ? undefined : told;
  const price = find(PRICE);
  const isAgreed = price && (status ?? form.status) === SIGNED_WITH_US && !/[峰谷]/.test(withoutAddress);
  const phone = /(?<!\d)1[3-9]\d{9}(?!\d)/.exec(text)?.[0];
  // In a further message about the customer, another number is somebody else's: 财务小何 139…. A message that names
  // another business is about another customer.
  const isOfSame = Boolean(stored) || !name || form.shopSignName.includes(name);
  const isOther = Boolean(form.phone && phone && phone !== form.phone && isOfSame);
  // A person named without a number, such as 李会计, doesn't replace a contact who has one.
  const isContactKnown = isOther || Boolean(form.contactName && form.phone && !phone);
  const found = definedFields<FormChanges>({
    ...placeIn(text, address, form),
    phone: isOther ? undefined : phone,
    companyName: organisation,
    shopSignName: name,
    contactName: isContactKnown ? undefined : contactIn(text),
    status,
    wechat: find(WECHAT) ?? (!form.wechat && HAS_WECHAT.test(text) ? '已加微信' : undefined),
    followUpDate: day,
    appointmentDate: day,
    followUpTime: parseSmartTime(withoutAddress, now) ?? undefined,
    businessType: tell(BUSINESS_TYPES, name) ?? tell(BUSINESS_TYPES, elsewhere),
    monthlyVolume: usageIn(text),
    accountNumbers: account && !accounts.includes(account) ? [...accounts, account] : undefined,
    legalPersonName: legalPersonIn(text),
    fixedPrice: price,
    // In the other mode the price would be hidden, and another one stored.
    pricingMode: isAgreed ? 'fixed' : undefined,
    visitType: tell(VISIT_TYPES, text),
  });
  const news = stored ? newTo(stored, form, found) : found;
  return { ...news, content: withMessage(form.content, message, 'phone' in news) };
}
