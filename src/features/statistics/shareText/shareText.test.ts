import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { userName } from '@/core/session/signedIn';
import { keyValue } from '@/platform/keyValue';
import { saveLocalCustomers, saveLocalVisits } from '@/records/customers';
import { addLocalReminder, type NewReminder } from '@/records/reminders';

import { reportOf } from '../report/report';
import { ShareForm } from '../settings/share/ShareForm';
import { at, onThursday, openedTab, visit } from '../tab/testing';

const store = (key: string, value: object) => keyValue.set(key, JSON.stringify(value));
const remind = (customer_name: string, day: string) =>
  addLocalReminder({
    customer_name,
    content: '',
    reminder_time: `${day} 10:00`,
    appointment_date: day,
    appointment_time: '10:00',
    status: 'pending',
    effective_status: 'active',
    calendar_sync_status: 'not_synced',
  } satisfies NewReminder);

beforeEach(async () => {
  onThursday();
  await setAppMode('offline');
  await saveLocalCustomers([
    {
      id: 'local_1',
      shop_sign_name: '昆仑$&饭店',
      contact_name: '张经理',
      phone: '13800138000',
      address: '解放路 1 号',
      route: '喀什市',
      business_type: '酒店',
      status: '有意向',
      remark: '年底到期',
      contract_price: 0.35,
      renewal_status: '客户暂不续约',
      competitor_info: '别家售电',
      competitor_price: 0.33,
      follow_up_date: '2026-12-18',
      createdAt: at(17),
    },
    { id: 'local_2', shop_sign_name: '南湖超市', status: '我方已签约', contract_date: '2026-12-17' },
    { id: 'local_3', shop_sign_name: '绿洲面粉厂', status: '竞品已签约', createdAt: at(14) },
  ]);
  const named = { customer_name: '昆仑$&饭店' };
  await saveLocalVisits([
    visit('local_1', at(17, 8), { ...named, content: '谈了价格', status: '竞品已签约', images: ['a', 'b'] }),
    visit('local_1', at(17), { customer_name: '昆仑', visit_type: '电话拜访', images: '[broken' }),
    visit('local_2', at(17, 6), { visit_type: '状态', content: '状态变更' }),
    visit('local_3', '2026-12-15', { customer_name: '绿洲面粉厂', visit_type: '电话拜访' }),
  ]);
  await remind('明天的店', '2026-12-18');
});
afterEach(() => vi.useRealTimers());

it('writes the classic text, with the lines that the stored settings switch on', async () => {
  const { tab, copied } = await openedTab();
  expect(await copied()).toBe(`工作统计

今日 2026年12月17日 星期四

总拜访客户：1个
实地：1次
电话：1次

我方已签约：1个
有意向：1个

客户拜访详情

1. 昆仑$&饭店 (张经理) 13800138000
   状态: 竞品已签约
   拜访: 实地1次，电话1次
   内容: 谈了价格
   合同价格: 0.35元/度
   续约状态: 客户暂不续约
   照片：2张

Kelvane · 客户管理`);

  await store('@share_settings', { title: 7, dateFormat: 'short', showFooter: false, showSummary: false });
  await tab.handleFocus();
  await tab.chooseSpan({ period: 'week' });
  const text = await copied();
  expect(text).toContain('工作统计\n\n本周 2026-12-14 至 2026-12-17\n');
  expect(text).toContain('   竞争对手: 别家售电 (0.33元/度)\n   地址：解放路 1 号\n   备注：谈了价格\n');
  expect(text).toMatch(/\n\n2\. 绿洲面粉厂\n {3}状态: 竞品已签约\n {3}拜访: 电话拜访\n$/);

  await store('@share_settings', { dateFormat: 'today', showFooter: false, showSummary: false });
  await tab.handleFocus();
  await tab.chooseSpan({ period: 'yesterday' });
  expect(await copied()).toBe('工作统计\n\n昨日 12月16日\n\n总拜访客户：0个\n暂无拜访记录\n');
});

it("fills the user's template", async () => {
  await userName.write('王磊');
  await keyValue.set(
    '@custom_share_text',
    '@分享人 @分享时间 @电话拜访数 @已签约数 @新增客户数\n@序号 @客户名字 @经营类型 @所属地区 @拜访时间 @现场照片\n@明日规划',
  );
  expect(await (await openedTab()).copied()).toBe(
    '王磊 2026-12-17 09:30 1次 1个 1个\n1 昆仑$&饭店 酒店 喀什市 2026-12-17 08:30 2张\n明天的店、昆仑$&饭店',
  );
});

it('fills a template made by editing the sample with real data', async () => {
  const form = new ShareForm();
  await form.loadTemplate();
  form.beginTemplate();
  form.editTemplate(form.current().template!.replace('客户拜访详情', '今天见到'));
  await form.saveSettings();
  expect(await (await openedTab()).copied()).toBe(`工作统计
今日 2026年12月17日 星期四

拜访客户：1个
实地：1次
电话：1次

待跟进：0个
已签约：1个
有意向：1个
无意向：0个
竞品签约：0个
到期未续约：0个

今天见到

1. 昆仑$&饭店
   联系人：张经理
   电话：13800138000
   状态：竞品已签约
   拜访类型：实地拜访
   拜访内容：谈了价格
`);
});

it('writes the compact summary in place of a template', async () => {
  const { tab, copied } = await openedTab();
  await keyValue.set('@custom_share_text', '@序号');
  await store('@share_settings', { compactMode: true, businessManagers: '王磊' });
  expect(await copied()).toBe(`2026年12月17日工作汇总
业务经理：王磊

今日总拜访客户：2家

一、今日拜访明细：1家。
1、昆仑$&饭店
备注：谈了价格

二、今日成功签约：1家。
1、南湖超市

三、明日工作规划：
1、明天的店

2、昆仑$&饭店
`);

  await store('@share_settings', {
    compactMode: true,
    showBlankLine: false,
    compactShowSigningWhenZero: false,
  });
  await tab.chooseSpan({ period: 'custom', customStart: '2026-12-14', customEnd: '2026-12-15' });
  expect(await copied()).toBe(
    '2026年12月14日至2026年12月15日工作汇总\n该区间总拜访客户：1家\n一、该区间拜访明细：1家。\n1、绿洲面粉厂\n三、明日工作规划：\n',
  );
});

it('writes the reports of the day and the week', async () => {
  for (const name of ['', '乙', '丙', '丁', '戊', '己']) await remind(name, '2026-12-17');
  const { sending, copied } = await openedTab();
  expect(await copied(sending.generateDailyReport)).toBe(`【工作日报】2026-12-17 星期四
━━━━━━━━━━━━━━━━━━

[拜访] 今日拜访
实地拜访：1 次
电话拜访：1 次
合计：2 次

[详情] 拜访详情
1. 昆仑$&饭店（实地/电话）

[概况] 客户概况
待跟进：0 | 已签约：1
有意向：1 | 无意向：0

[新增] 今日新增客户：1 个

[提醒] 待跟进提醒：6 项
  · 无标题
  · 乙
  · 丙
  · 丁
  · 戊
  ...等6项

━━━━━━━━━━━━━━━━━━
Kelvane · 客户管理`);
  expect(await copied(sending.generateWeeklyReport)).toContain(`合计：3 次

[日历] 每日明细
一：实地0 电话0 共0
二：实地0 电话1 共1
三：实地0 电话0 共0
四：实地1 电话1 共2

[排行] 客户拜访排行
1. 昆仑$&饭店：2次
2. 绿洲面粉厂：1次

[统计] 客户总览
总客户数：3
待跟进：0 | 已签约：1
有意向：1 | 无意向：0
竞品签约：1

[新增] 本周新增客户：2 个
`);
});

it('the shared picture shows only what both settings allow, in the last saved theme', async () => {
  const { tab } = await openedTab();
  await store('@share_settings', { showPhone: false });
  await store('export_settings', { template: 'business-dark', showSigned: false, showContractPrice: false });
  await tab.handleFocus();
  const { theme, header, stats, cards } = reportOf(await tab.figures(), '');
  expect([theme.name, header?.dateLine]).toEqual(['商务黑', '今日 2026年12月17日 星期四']);
  expect(stats?.statuses.map(({ label, value }) => label + value).join()).toBe(
    '待跟进0,有意向1,无意向0,竞品签约1,到期未续约0',
  );
  expect([...cards![0]!.details, ...cards![0]!.contract!].map(({ label }) => label).join('')).toBe(
    '联系人：拜访类型：拜访内容：备注：竞争对手：',
  );
});
