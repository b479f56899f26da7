import { people } from '~server/company/seed/people';
import { beforeEach, expect, it } from 'vitest';

import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { calendarBook } from '@/platform/calendar/index.node';
import { generateAutoMessages } from '@/features/reminders/messages/autoMessages';
import { readAgenda } from '@/features/reminders/appointments/list/agenda';
import { getLocalMessages } from '@/features/reminders/messages/messageStore';
import { addLocalCustomer } from '@/records/customers';

import type { FormChanges } from './form/customerFormState';
import { COMPLETE, openFormForTests, quiet } from './form/testing';

const company = await companyForTests();
beforeEach(quiet);

it.each(['offline', 'network'])(
  '%s: a follow-up planned for later today stays open until the next visit',
  async (edition) => {
    if (edition === 'network') await signInOnPhone(company, people.wangLei);
    else await setAppMode('offline');
    const { id } = await addLocalCustomer({
      shop_sign_name: '昆仑酒店',
      status: '无意向',
      phone: '13800138000',
    });

    /** Returns what the agenda, the notices and the phone's calendar show of the follow-up. */
    const told = async () => {
      await generateAutoMessages();
      const own = (await readAgenda()).appointments.filter(({ derivedFrom }) => derivedFrom?.id === id);
      const notices = (await getLocalMessages()).filter(({ customerId }) => customerId === id);
      return [own[0]?.reminder.effective_status, notices.length, calendarBook.events.size];
    };
    const saveForm = async (changes: FormChanges, status?: string) => {
      const { session, fields } = openFormForTests({ editId: id });
      await session.load();
      const { followUpDate: _, ...complete } = COMPLETE;
      fields.change(complete);
      if (status) session.chooseStatus(status);
      fields.change(changes);
      await session.save();
      expect(session.current().phase).toBe('saved');
    };

    await saveForm({ content: '有兴趣' }, '有意向');
    expect(await told()).toEqual(['completed', 0, 0]);
    await saveForm({ content: '下午再来', followUpDate: todayKey(), followUpTime: '23:30' });
    expect(await told()).toEqual(['active', 1, 1]);

    await saveForm({ content: '见到经理' });
    expect(await told()).toEqual(['completed', 0, 0]);
  },
);
