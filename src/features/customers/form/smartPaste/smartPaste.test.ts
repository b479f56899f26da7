import { expect, it } from 'vitest';

import { type FormChanges, newCustomerForm } from '../customerFormState';
import { parseSmartDate, parseSmartTime } from './datePhrases';
import { recogniseCustomer } from './recognise';

const THURSDAY = new Date(2026, 11, 17, 15);

it.each([
  ['2027年1月32日', '2027-02-01'],
  ['3月5日', '2027-03-05'],
  ['1月5日再联系', '2027-01-05'],
  ['12月1日见过', null],
  ['12月1日见过，下周三再去', '2026-12-23'],
  ['2025-03-05 开业', null],
  ['12/25', '2026-12-25'],
  ['每月3-5万度', null],
  ['3-5天后', '2026-12-22'],
  ['10:30-11:00', null],
  ['明天还是今天', '2026-12-18'],
  ['3天后或明天', '2026-12-18'],
  ['大后天', '2026-12-20'],
  ['3 天以后', '2026-12-20'],
  ['三天后', null],
  ['2个星期后', '2026-12-31'],
  ['两周后', '2026-12-31'],
  ['半周后', '2027-01-01'],
  ['1个月后', '2027-01-17'],
  ['半个月后', '2027-01-01'],
  ['下周三', '2026-12-23'],
  ['这周日', '2026-12-20'],
  ['下周', '2026-12-21'],
  ['周末', '2026-12-19'],
  ['月底', '2026-12-31'],
  ['下月初', '2027-01-01'],
  ['下个月底', '2027-01-31'],
  ['3月底', '2027-03-31'],
  ['13800138000 日后再联系', null],
  ['9999999天后', null],
])('reads the follow-up date in %s', (text, day) => expect(parseSmartDate(text, THURSDAY)).toBe(day));

it('treats Sunday as the last day of the week', () => {
  const sunday = new Date(2026, 11, 20);
  expect(parseSmartDate('周末', sunday)).toBeNull();
  expect(parseSmartDate('下周一', sunday)).toBe('2026-12-21');
});

it('treats a December date as past when it is read in January', () => {
  const now = new Date(2027, 0, 4, 10);
  expect(parseSmartDate('12月30日去过一趟，老板不在', now)).toBeNull();
  expect(parseSmartDate('12月30日去过，1月8日再去', now)).toBe('2027-01-08');
  expect(parseSmartDate('7月1日续约', now)).toBe('2027-07-01');
});

it.each([
  ['9：30', '09:30'],
  ['下午3:30', '15:30'],
  ['03:30', '03:30'],
  ['25:00 下午3点', '15:00'],
  ['十点半', '10:30'],
  ['明天3点', '15:00'],
  ['下午两点', '14:00'],
  ['三点一刻', '15:15'],
  ['早上五点', '05:00'],
  ['明晚7点', '19:00'],
  ['晚上12点', '12:00'],
  ['中午1点', '13:00'],
  ['0点', '00:00'],
  ['24点', null],
  ['晚上八点二十', '20:20'],
  ['上午9点15分', '09:15'],
  ['便宜一点，晚一点再说', null],
  ['下午一点', '13:00'],
])('reads the time in %s', (text, time) => expect(parseSmartTime(text)).toBe(time));

it.each([
  ['今天去喀什市人民路，老板不在，下周三下午4点再去', '2026-12-23', '16:00'],
  ['今天下午2点去天山酒店老板不在明天再去', '2026-12-18', null],
  ['12月17日上午10点拜访，老板出差', null, null],
  ['今天到天山酒店，老板不在', null, null],
  ['今天跟刘总聊了聊，改天再去', null, null],
  ['今天电话联系刘总，约后天上午10点见面', '2026-12-19', '10:00'],
  ['昨天下午5点去过，今天下午再联系', null, null],
  ['约了今天下午5点见面', '2026-12-17', '17:00'],
  ['合同到期日2027年3月31日', null, null],
  ['合同期限：2026年1月1日至2026年12月31日，明早10点送过去', '2026-12-18', '10:00'],
  ['和国网签到2027年12月31日', null, null],
  ['老板说合同月底到期让我下周三再去', '2026-12-23', null],
  ['下周三过来签合同', '2026-12-23', null],
])('finds the next appointment in %s, ignoring past visits and contract dates', (text, day, time) => {
  expect([parseSmartDate(text, THURSDAY), parseSmartTime(text, THURSDAY)]).toEqual([day, time]);
});

const recognised = (text: string, form: FormChanges = {}) => {
  const { content, ...changes } = recogniseCustomer(text, { ...newCustomerForm(), ...form }, THURSDAY);
  return { content, changes };
};

it('fills the form from a chat message', () => {
  const text =
    '昆仑(新疆)有限公司，联系人：古丽 13800138000，喀什市人民路88号，VX: gu_li8 法人代表 买买提 ' +
    '电表号:6501234567890123 报价0.35元 月用电5000度 去了一趟，有意向，下周三下午3点再联系';
  const { content, changes } = recognised(text, { content: '门口有变压器', latitude: 39.4, longitude: 76.1 });
  expect(changes).toEqual({
    phone: '13800138000',
    companyName: '昆仑(新疆)有限公司',
    shopSignName: '昆仑(新疆)有限公司',
    contactName: '古丽',
    status: '有意向',
    region: '喀什市',
    customRegion: '',
    address: '喀什市人民路88号',
    formerAddress: '',
    wechat: 'gu_li8',
    followUpDate: '2026-12-23',
    appointmentDate: '2026-12-23',
    followUpTime: '15:00',
    monthlyVolume: '0.5',
    accountNumbers: ['6501234567890123'],
    legalPersonName: '买买提',
    fixedPrice: '0.35',
    visitType: '实地拜访',
  });
  expect(content).toBe(`门口有变压器\n${text.replace(' 13800138000', '')}`);
});

it('fills only the gaps of a stored customer', () => {
  const known = { shopSignName: '天山酒店', contactName: '王建军', phone: '13800138000', region: '莎车县' };
  const stored = {
    ...newCustomerForm(),
    ...known,
    address: '新城路9号',
    status: '到期未续约',
    fixedPrice: '0.40',
  };
  const message =
    '隔壁李厂长 13900139000 的厂今天签了合同，价格0.33，月用电5000度，下周三在喀什市解放路12号见面';
  expect(recogniseCustomer(message, stored, THURSDAY, stored)).toEqual({
    monthlyVolume: '0.5',
    followUpDate: '2026-12-23',
    appointmentDate: '2026-12-23',
    businessType: '工厂',
    visitType: '实地拜访',
    content: message,
  });
});

it.each([
  '隔壁丝路公司报价0.33',
  '下午5点到店里，老板不在',
  '隔壁在喀什市解放路12号，月用电5万度，会计微信wang88',
])('pasting %s changes neither stored nor typed data', (message) => {
  const known = { shopSignName: '天山酒店', fixedPrice: '0.40', followUpDate: '2026-12-21' };
  const stored = { ...newCustomerForm(), ...known };
  const form = { ...stored, address: '新城路9号', monthlyVolume: '8', wechat: 'liuyang01' };
  const { content: _, ...changes } = recogniseCustomer(message, form, THURSDAY, stored);
  expect(changes).toEqual({});
});

it('text about other people changes neither the signed status nor the phone number', () => {
  const known = { shopSignName: '天山酒店', phone: '13800138000' };
  const former = { ...newCustomerForm(), ...known, status: '有意向', contractExpiryDate: '2025-12-31' };
  const message = '隔壁已经签了，见到李总 13900139000';
  const { content, ...changes } = recogniseCustomer(message, former, THURSDAY, former);
  expect([content, changes]).toEqual([message, {}]);
  expect(recognised('对绿电也感兴趣', { status: '我方已签约' }).changes).toEqual({});
  for (const other of ['李会计在等报价', '李会计 13900139000 在等报价'])
    expect(recognised(other, { ...known, contactName: '吴强' }).changes).toEqual({});
  const accountant = recognised('天山酒店财务 13900139000', { ...known, shopSignName: '疏勒县天山酒店' });
  expect(accountant.changes).not.toHaveProperty('phone');
  expect(recognised('丝路宾馆 李总 13900139000', known).changes).toMatchObject({
    contactName: '李总',
    phone: '13900139000',
  });
});

it.each([
  ['刘经理今天签了合同，签约价0.37', 'fixed'],
  ['刘经理今天签了合同，峰段价格0.52，谷段价格0.21', undefined],
  ['刘经理今天签了合同，价格4毛1', undefined],
  ['刘经理有意向，报价0.37', undefined],
])('sets the fixed pricing mode only for a single agreed price: %s', (message, pricingMode) => {
  expect(recognised(message).changes.pricingMode).toBe(pricingMode);
});

it.each<[string, FormChanges]>([
  ['你好', {}],
  ['没有意向', { status: '无意向' }],
  ['不考虑', { status: '无意向' }],
  ['还没签约', {}],
  ['今晚去谈签约', {}],
  ['下周准备签合同', { followUpDate: '2026-12-21', appointmentDate: '2026-12-21' }],
  ['已和竞品签约', { status: '竞品已签约' }],
  ['跟国网签了', { status: '竞品已签约' }],
  ['已签约', { status: '我方已签约' }],
  ['致电，不需要', { status: '无意向', visitType: '电话拜访' }],
  ['138 0013 8000', { phone: '13800138000' }],
  ['户号 6513901234567 电话 13812345678', { phone: '13812345678', accountNumbers: ['6513901234567'] }],
  ['联系人：阿卜杜热合曼·吐尔逊', { contactName: '阿卜杜热合曼·吐尔逊' }],
  ['张经理', { contactName: '张经理' }],
  ['天山酒店王小明经理', { contactName: '王小明', shopSignName: '天山酒店', businessType: '酒店' }],
  ['老板叫艾力', { contactName: '艾力' }],
  ['老板不在，负责人出差，法人没来', {}],
  ['老板叫我再来', {}],
  ['一年用电36万度', { monthlyVolume: '3' }],
  ['5,000度', { monthlyVolume: '0.5' }],
  ['800千瓦时', {}],
  ['南湖超市', { shopSignName: '南湖超市' }],
  ['刚从棉纺厂出来，厂长不在', { shopSignName: '棉纺厂', businessType: '工厂' }],
  ['天山国际，店里没人，让我去店里', {}],
  [
    '下午去趟喀什市解放路',
    { address: '喀什市解放路', formerAddress: '', region: '喀什市', customRegion: '' },
  ],
  ['要去喀什市解放路', { address: '喀什市解放路', formerAddress: '', region: '喀什市', customRegion: '' }],
  [
    '明天上午10点去喀什市人民路88号',
    {
      address: '喀什市人民路88号',
      formerAddress: '',
      region: '喀什市',
      customRegion: '',
      followUpDate: '2026-12-18',
      appointmentDate: '2026-12-18',
      followUpTime: '10:00',
    },
  ],
  ['已和其他公司合作，老板说不行', { status: '竞品已签约' }],
  [
    '疏勒县某某餐厅',
    { shopSignName: '疏勒县某某餐厅', region: '疏勒县', customRegion: '', businessType: '餐厅' },
  ],
  ['人民东路12号', { address: '人民东路12号', formerAddress: '', region: '和田县', customRegion: '' }],
  [
    '地址：喀什地区疏附县托克扎克镇工业园区3号，无门牌',
    {
      address: '喀什地区疏附县托克扎克镇工业园区3号',
      formerAddress: '',
      region: '疏附县',
      customRegion: '',
    },
  ],
  ['喀什人民医院', { companyName: '喀什人民医院', shopSignName: '喀什人民医院', businessType: '医疗机构' }],
  ['今天去了一趟，合同12月31日到期', { visitType: '实地拜访' }],
  [
    '周日下午三点半去天山医院',
    {
      companyName: '天山医院',
      shopSignName: '天山医院',
      businessType: '医疗机构',
      followUpTime: '15:30',
    },
  ],
])('recognises exactly the fields mentioned in %s', (text, said) => {
  const form: FormChanges = { region: '和田县', status: '到期未续约' };
  expect(recognised(text, form).changes).toEqual(said);
});

it.each([
  ['明天上午10点去天山酒店签合同', undefined],
  ['明天上午10点，去天山酒店 签合同', undefined],
  ['明天 10:00 天山酒店 签约', undefined],
  ['今天下午4点签合同', undefined],
  ['12月30日和王总在他们公司办公室签合同', undefined],
  ['昨天约好30号签合同', undefined],
  ['刚联系过，明天把合同签了', undefined],
  ['老板同意签合同', undefined],
  ['签了意向书', undefined],
  ['昨天加了标签', undefined],
  ['下周和其他公司谈合作', undefined],
  ['明天还是去签合同', undefined],
  ['下午三点到厂里签合同', undefined],
  ['元旦以后过来签合同', undefined],
  ['这个月一定签下来', undefined],
  ['价格合适就签约', undefined],
  ['签合同前先看电表', undefined],
  ['合同2027年3月15日到期，到期后签合同', undefined],
  ['昨天签了合同', '我方已签约'],
  ['老板爽快，当场就签约了', '我方已签约'],
  ['等了两个月终于签下来了', '我方已签约'],
  ['明年的合同签了', '我方已签约'],
  ['喀什市人民路28号天山酒店 签合同，王总13800138000', '我方已签约'],
  ['明天再联系，今天签约了', '我方已签约'],
  ['今天上午签好合同', '我方已签约'],
  ['合同已签，下周提供电费单', '我方已签约'],
  ['天山酒店 王总 签约 一口价0.35', '我方已签约'],
  ['下周提供电费单 已与其他公司签约', '竞品已签约'],
  ['这家客户在等别家报价', undefined],
  ['需要营业执照和供电合同', undefined],
  ['签约需要营业执照', undefined],
  ['合同在别家，明年3月到期', '竞品已签约'],
  ['合同已续签一年', '我方已签约'],
  ['能不能签约，等通知', undefined],
  ['已约好周四签约', undefined],
  ['合同签好了，国网合同核验也通过了', '我方已签约'],
  ['谈了三次终于签了', '我方已签约'],
  ['合同签了没有？', undefined],
  ['王总问，签了吗', undefined],
  ['天山酒店，是否签约：否', undefined],
  ['如果签了合同，能不能退', undefined],
  ['去晚了，已经跟别人签了', '竞品已签约'],
  ['去年签的合同到期没续', undefined],
  ['去年签的合同到期了，还没续', undefined],
  ['去年签的合同到期了，今天续签了', '我方已签约'],
])('detects whether %s reports a signed contract', (text, status) =>
  expect(recognised(text).changes.status).toBe(status),
);

it.each([
  ['客户已拒绝签约', '无意向'],
  ['拒绝了，说以后再考虑', '无意向'],
  ['不是很感兴趣', '无意向'],
  ['没有拒绝', undefined],
  ['不是不想签，合同没到期', undefined],
  ['问他愿不愿意签，没表态', undefined],
  ['没时间谈，但是感兴趣', '有意向'],
  ['不同意这个价格，下周二再谈', undefined],
])('detects interest or refusal in %s', (text, status) =>
  expect(recognised(text).changes.status).toBe(status),
);

it.each([
  ['地址：喀什市深圳产业园A区3栋', '喀什市深圳产业园A区3栋'],
  ['天山商贸 地址:喀什市深圳产业园 A区12-25号 电话13800138000', '喀什市深圳产业园 A区12-25号'],
  ['在人民路12号见面，地址：天山国际大厦2楼', '天山国际大厦2楼'],
  ['地址：喀什市天山国际大厦，王总', '喀什市天山国际大厦'],
  ['地址：B区12号', 'B区12号'],
  ['莎车县新城路129号 天山酒店', '莎车县新城路129号'],
  ['莎车县城路口天山酒店', undefined],
  ['地址：疏附县', undefined],
  ['地址：待定', undefined],
  ['地址：http://a.cn/3', undefined],
])('finds the address in %s without mistaking it for a date', (text, wanted) => {
  const { address, followUpDate } = recognised(text).changes;
  expect([address, followUpDate]).toEqual([wanted, undefined]);
});

it('understands the example text of its own input box', () => {
  const { changes } = recognised(
    '张经理 13800138000 疏勒县某某餐厅 月用电5000度 有意向 下周三下午3点再联系 备注：老板出差',
  );
  expect(changes).toMatchObject({ contactName: '张经理', phone: '13800138000', followUpTime: '15:00' });
  expect(JSON.stringify(changes)).not.toContain('出差');
});

it('adds recognised data to what the form already holds', () => {
  const message = '加了微信，户号 6513901234567，门口停电';
  const form = { wechat: 'gu_li8', accountNumbers: ['6500000000000'], content: '见到经理' };
  const { content, changes } = recognised(message, form);
  expect(changes).toMatchObject({ accountNumbers: ['6500000000000', '6513901234567'] });
  expect(changes).not.toHaveProperty('wechat');
  expect(recognised(message, { content }).content).toBe(`见到经理\n${message}`);
});
