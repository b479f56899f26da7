import { expect, it } from 'vitest';

import { parseSmartDate, parseSmartTime } from './datePhrases';
import { recogniseCustomer } from './recognise';

const THURSDAY = new Date(2026, 11, 17, 15);

it.each([
  ['2027年1月32日', '2027-02-01'],
  ['3月5日', '2026-03-05'],
  ['12/25', '2026-12-25'],
  ['10:30-11:00', null],
  ['明天还是今天', '2026-12-17'],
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
  ['13800138000 日后再联系', null],
  ['9999999天后', null],
])('reads the day in %s', (text, day) => expect(parseSmartDate(text, THURSDAY)).toBe(day));

it('counts a Sunday to the week before it', () => {
  const sunday = new Date(2026, 11, 20);
  expect([parseSmartDate('周末', sunday), parseSmartDate('下周一', sunday)]).toEqual([
    '2026-12-19',
    '2026-12-21',
  ]);
});

it.each([
  ['9：30', '09:30'],
  ['25:00 下午3点', '15:00'],
  ['十点半', '10:30'],
  ['晚上12点', '12:00'],
  ['中午1点', '12:00'],
  ['0点', '00:00'],
  ['24点', null],
  ['晚上八点二十', '20:00'],
  ['上午9点15分', '09:15'],
  ['下午两点', null],
])('reads the time in %s', (text, time) => expect(parseSmartTime(text)).toBe(time));

it('fills the form from a chat message', () => {
  const text =
    '昆仑(新疆)有限公司，联系人：古丽 13800138000，喀什市人民路88号，VX: gu_li8 法人代表 买买提 ' +
    '电表号:6501234567890123 报价0.35元 月用电5000度 去了一趟，有意向，下周三下午3点再联系';
  const { content, ...fields } = recogniseCustomer(text, THURSDAY);
  expect(fields).toEqual({
    phone: '13800138000',
    companyName: '昆仑(新疆)有限公司',
    shopSignName: '昆仑(新疆)有限公司',
    contactName: '古丽',
    status: '有意向',
    region: '喀什市',
    address: '喀什市人民路',
    wechat: 'gu_li8',
    followUpDate: '2026-12-23',
    appointmentDate: '2026-12-23',
    followUpTime: '15:00',
    businessType: '政府机构',
    monthlyVolume: '0.5',
    accountNumbers: ['6501234567890123'],
    legalPersonName: '买买提',
    fixedPrice: '0.35',
    visitType: '实地拜访',
  });
  expect(content).toMatch(/^人 古丽 喀什市人民路88号 VX .* 0 35元 月5000度 去了一趟 下周三下午3点再$/);
});

it.each([
  ['你好', {}],
  ['疏勒县某某餐厅', { shopSignName: '疏勒县某某餐厅', region: '疏勒县', businessType: '餐厅' }],
  ['已和竞品签约', { status: '我方已签约' }],
  ['致电，不需要', { status: '暂不合作', visitType: '电话拜访' }],
  ['张经理 加了微信', { wechat: '已加微信' }],
  ['王小明经理', { contactName: '王小明' }],
  ['老板叫艾力', { contactName: '艾力' }],
  ['3.5万度', { monthlyVolume: '3.5' }],
  ['800千瓦时', {}],
])('takes from %s what it says and no more', (text, changes) =>
  expect(recogniseCustomer(text, THURSDAY)).toEqual({ status: '待跟进', ...changes }),
);
