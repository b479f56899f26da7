import { people } from '~server/company/seed/people';
import { describe, expect, it } from 'vitest';

import { clearSessionForLogout } from '@/core/guards/signOut';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import type { Customer } from '@/records/base/types';
import { saveLocalCustomers } from '@/records/customers';

import { watchToasts } from '../testing';
import { generateAutoMessages, noticesFor } from './autoMessages';
import { MessageCenter } from './MessageCenter';
import { MessageDetail } from './MessageDetail';
import {
  addLocalMessage,
  getLocalMessages,
  markLocalMessagesRead,
  upsertGeneratedMessages,
} from './messageStore';
import { getLocalUnreadCount, pullServerMessages } from './messageSync';
import { formatTime, unreadSummary } from './messageTexts';

const company = await companyForTests();
const toasts = watchToasts();
const notice = (key: string, content = '') => ({ key, type: 'contract', title: key, content });
const titles = async () => (await getLocalMessages()).map(({ title }) => title);

describe('the message store', () => {
  it('updates the text of a notice but keeps it read, and writes only when something changed', async () => {
    await setAppMode('offline');
    await upsertGeneratedMessages([notice('a', '还剩 3 天'), notice('b')]);
    await markLocalMessagesRead(['gen_a']);
    const [, before] = await getLocalMessages();
    await upsertGeneratedMessages([notice('a', '还剩 2 天')]);
    expect(await getLocalMessages()).toMatchObject([{ id: 'gen_b' }, { ...before, content: '还剩 2 天' }]);
    expect(await getLocalUnreadCount()).toBe(1);

    let writes = 0;
    keyValueFaults.fail = (operation) => operation === 'set' && ++writes < 0;
    await upsertGeneratedMessages([notice('a', '还剩 2 天'), notice('b')]);
    expect(writes).toBe(0);
  });

  it('loses no message to simultaneous changes or a failed read', async () => {
    await setAppMode('offline');
    storedEntries.set('local_messages', '{"no":"list"}');
    const add = (title: string) => addLocalMessage({ type: 'system', title, content: '', is_read: true });
    await Promise.all([add('导出'), add('导入'), upsertGeneratedMessages([notice('a')])]);
    keyValueFaults.fail = (operation, key) => operation === 'get' && key === 'local_messages';
    await expect(add('第三条')).rejects.toThrow();
    keyValueFaults.fail = null;
    expect(new Set((await getLocalMessages()).map(({ id }) => id)).size).toBe(3);
    expect(await getLocalUnreadCount()).toBe(3);
  });

  it('keeps messages separate per account, even when an answer arrives after the sign-out', async () => {
    await signInOnPhone(company, people.wangLei);
    await upsertGeneratedMessages([notice('王磊的客户')]);
    company.requests.length = 0;
    const release = company.faults.hold('GET /api/v1/messages');
    const pull = pullServerMessages();
    await eventually(() => expect(company.requests).toHaveLength(1));
    await clearSessionForLogout('network');
    await signInOnPhone(company, people.liNa);
    release();
    await pull;
    expect(await titles()).toEqual([]);
    await signInOnPhone(company, people.wangLei);
    expect(await titles()).toEqual(['王磊的客户']);
    await setAppMode('offline');
    await pullServerMessages();
    expect(await titles()).toEqual([]);
  });
});

describe("the app's own notices", () => {
  const due = { id: '7', name: '天山', status: '有意向', follow_up_date: '2026-03-04' };
  const stored = () => storedEntries.get('local_messages');

  it('stay deleted while their reason lasts, and are cleaned up afterwards', async () => {
    await setAppMode('offline');
    await saveLocalCustomers([due]);
    const center = new MessageCenter();
    await center.loadMessages();
    expect(center.current()).toMatchObject({ unread: 1, messages: [{ customerId: '7' }] });
    center.toggleBatchMode();
    center.toggleAll();
    await center.handleBatchDelete();
    await center.loadMessages();
    expect(center.current()).toMatchObject({ unread: 0, unreadRows: [], messages: [] });
    await saveLocalCustomers([{ ...due, follow_up_date: '' }]);
    await center.loadMessages();
    expect(stored()).toBe('[]');
  });

  it("are removed when their reason is gone, but not while the data can't be read", async () => {
    await signInOnPhone(company, people.wangLei);
    const ended = notice('exp_7_contract_expiry_date_2026-03-04');
    await upsertGeneratedMessages([ended, notice('remfired_1_2026-03-04')]);
    for (const list of ['customers', 'reminders']) {
      company.faults.refuse(`GET /api/v1/${list}`);
      await generateAutoMessages();
      expect(await titles()).toContain(ended.title);
      company.faults.clear();
    }
    await generateAutoMessages();
    expect(await titles()).not.toContain(ended.title);
    expect(await titles()).toContain('remfired_1_2026-03-04');
  });
});

it.each<[Partial<Customer>, string[]]>([
  [{ follow_up_date: '2026-03-05' }, ['今日跟进提醒 天山：预约今日 10:00 跟进']],
  [{ follow_up_date: '2026-03-04' }, ['跟进已过期 天山：预约 2026-03-04 的跟进尚未处理，已逾期']],
  [{ follow_up_date: '2026-03-06' }, []],
  [{ follow_up_date: '2026-03-05', status: '无意向' }, []],
  [{ contract_expiry_date: '2026-03-05' }, ['合同即将到期 天山：合同到期日 2026-03-05，还剩 0 天']],
  [
    { competitor_expiry_date: '2025-12-05' },
    ['竞对合同已到期 天山：竞对合同到期日 2025-12-05，已逾期 90 天'],
  ],
  [{ contract_expiry_date: '2026-04-04' }, ['合同即将到期 天山：合同到期日 2026-04-04，还剩 30 天']],
  [{ contract_expiry_date: '2026-04-05', competitor_expiry_date: '2025-12-04' }, []],
])('on 5 March, a customer with %j gets the notices %j', async (fields, texts) => {
  const customer = { id: '7', name: '天山', status: '有意向', ...fields };
  const notices = await noticesFor(
    [customer],
    [],
    { visits: [], areKnownOf: () => true },
    new Date(2026, 2, 5, 12).getTime(),
  );
  expect(notices.map(({ title, content }) => `${title} ${content}`)).toEqual(texts);
});

it.each([
  ['2026-03-09T12:30:00', '刚刚'],
  ['2026-03-09T11:01:00', '59分钟前'],
  ['2026-03-08T12:01:00', '23小时前'],
  ['2026-03-02T12:01:00', '6天前'],
  ['2026-03-02T12:00:00', '3/2'],
])('at noon on 9 March, the time %s is shown as "%s"', (time, text) => {
  expect(formatTime(time, new Date(2026, 2, 9, 12).getTime())).toBe(text);
});

describe("the backend's messages", () => {
  async function openCenter(phone: string) {
    await signInOnPhone(company, phone);
    const center = new MessageCenter();
    center.chooseTab('system');
    await center.loadMessages();
    return center;
  }

  it('stay read and deleted after a refresh, and stay selected if the deletion failed', async () => {
    const center = await openCenter(people.chenGang);
    const [meeting] = center.current().messages;
    expect([meeting!.title, center.current().unread]).toEqual(['📢 周五销售例会', 9]);
    company.faults.delay('POST /api/v1/messages/read', 100);
    await center.handleMessagePress(meeting!);
    await center.loadMessages();
    expect(center.current()).toMatchObject({ unread: 8, messages: [{ is_read: true }, {}, {}] });

    center.toggleBatchMode();
    center.toggleAll();
    company.faults.answer('DELETE /api/v1/messages', 500, {}, 1);
    await center.handleBatchDelete();
    expect(toasts.at(-1)).toMatchObject({ kind: 'error', title: '删除失败' });
    await center.loadMessages();
    expect(center.current()).toMatchObject({
      messages: [{ id: meeting!.id }],
      selection: new Set([meeting!.id]),
    });
  });

  it("share one unread count with the app's own notices, even when the backend doesn't answer", async () => {
    const center = await openCenter(people.liNa);
    const agreed = async () => {
      const { unread, unreadRows } = center.current();
      const parts = unreadSummary(unread, unreadRows).split('：')[1]!.match(/\d+/g)!.map(Number);
      expect([await getLocalUnreadCount(), parts.reduce((sum, part) => sum + part)]).toEqual([
        unread,
        unread,
      ]);
      return unread;
    };
    const before = await agreed();
    await center.handleMessagePress(center.current().messages.find(({ is_read }) => !is_read)!);
    expect(await agreed()).toBe(before - 1);
    company.faults.refuse('GET /api/v1/messages');
    await center.loadMessages();
    expect(await agreed()).toBe(before - 1);
  });

  it('open from a notification unstored, and are deleted only when the backend confirms', async () => {
    await signInOnPhone(company, people.sunTao);
    const inbox = async () => (await company.as(people.sunTao).get('/api/v1/messages')).data;
    const [{ id, customerId }] = (await inbox()).records;
    const detail = new MessageDetail();
    await detail.load(id);
    expect(detail.current()).toMatchObject({ message: { title: '客户等待回访' }, customerId });
    expect(await titles()).toEqual([]);

    company.faults.dropAnswer('DELETE', 1);
    expect(await detail.delete(detail.current().message!)).toBe(false);
    expect(await detail.delete(detail.current().message!)).toBe(true);
    expect((await inbox()).total).toBe(4);
  });
});
