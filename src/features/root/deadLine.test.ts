import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { loadCustomerData } from '@/features/customers/form/openForm';
import { CustomerDetail } from '@/features/customers/detail/CustomerDetail';
import { loadExpiring } from '@/features/customers/expiring/expiry';
import { CustomerList } from '@/features/customers/list/CustomerList';
import { loadHistory } from '@/features/customers/timeline/events';
import { TripDetail } from '@/features/driving/detail/TripDetail';
import { TripList } from '@/features/driving/list/TripList';
import { LeadEdit } from '@/features/leads/detail/LeadEdit';
import { findLead } from '@/features/leads/detail/leadDetail';
import { loadLeadFollowups } from '@/features/leads/followups/leadFollowups';
import { LeadList } from '@/features/leads/list/LeadList';
import { LeadStatistics } from '@/features/leads/statistics/LeadStatistics';
import { MapRows } from '@/features/maps/customerMap/rows/MapRows';
import { type BindingScreen, PhotoBinding } from '@/features/photos/records/PhotoBinding';
import { PhotoList } from '@/features/photos/records/PhotoList';
import { ReminderList } from '@/features/reminders/appointments/list/ReminderList';
import { MessageCenter } from '@/features/reminders/messages/MessageCenter';
import { readCounters } from '@/features/statistics/details/counters/counters';
import { DetailStats } from '@/features/statistics/details/DetailStats';
import { loadUserStats } from '@/features/statistics/people/userStats';
import { StatsTab } from '@/features/statistics/tab/StatsTab';
import { type Loaded, UnpagedList } from '@/features/team/backend/lists';
import { TEAMS } from '@/features/team/backend/records';
import { Contacts } from '@/features/team/members/Contacts';
import { PublicSea } from '@/features/team/sea/PublicSea';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

/** What screens do when the backend accepts every request but answers none, as in an overloaded network. */

const company = await companyForTests();
const ids = { customer: '', lead: '', trip: '' };

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, people.wangLei);
  const phone = company.as(people.wangLei);
  ids.customer = (await phone.get('/api/v1/customers')).data.customers[0].id;
  ids.lead = (await phone.get('/api/v1/leads')).data.list[0].id;
  await phone.post(`/api/v1/leads/${ids.lead}/followups`, { type: 'call', content: '已报价' });
  await phone.post('/api/v1/photo-records', { id: 'photo_a', timestamp: new Date().toISOString() });
  const trip = { record_date: '2026-03-04', vehicle_type: 'oil', mileage: 8 };
  ids.trip = (await phone.post('/api/v1/fuel-cost/records', trip)).data.id;
});

interface Opened {
  isShown(): boolean;
  /** Tells whether the screen says that it has nothing to show. */
  hasFailed(): boolean;
  /** Work that has to end before the next screen is opened. */
  loading?: Promise<unknown>;
}

/** For a screen that shows nothing before `reading` ends. */
function waiting(reading: Promise<unknown>): Opened {
  let outcome: 'shown' | 'failed' | null = null;
  reading.then(
    (found) => (outcome = found ? 'shown' : 'failed'),
    () => (outcome = 'failed'),
  );
  return { isShown: () => outcome === 'shown', hasFailed: () => outcome === 'failed' };
}

function administration(source: Loaded<object>): Opened {
  void source.load();
  const state = source.current;
  return {
    isShown: () => !state().isLoading && state().isKnown,
    hasFailed: () => !state().isLoading && !state().isKnown,
  };
}

const screens: Record<string, () => Opened> = {
  'the customer list': () => {
    const list = new CustomerList();
    void list.handleFocus();
    return { isShown: () => list.current().rows.length > 0, hasFailed: () => list.current().hasFailed };
  },
  'a customer': () => {
    const detail = new CustomerDetail({ id: ids.customer }, {} as AlertOperations);
    void detail.load();
    const state = detail.current;
    return {
      isShown: () => !state().isLoading && state().customer !== null && state().visits !== null,
      hasFailed: () => !state().isLoading && !state().customer && !state().isReached,
    };
  },
  "a customer's history": () => waiting(loadHistory(ids.customer)),
  "a customer's form": () => waiting(loadCustomerData(ids.customer)),
  'the list of ending contracts': () => waiting(loadExpiring()),
  'the customer map': () => {
    const rows = new MapRows();
    rows.setFocus(true);
    void rows.loadMapContext();
    const state = rows.current;
    return {
      isShown: () => !state().isLoading && state().mapCustomers.length > 0,
      hasFailed: () => !state().isLoading && state().mapCustomers.length === 0,
    };
  },
  'the lead list': () => {
    const list = new LeadList();
    void list.handleFocus();
    const state = list.current;
    return {
      isShown: () => state().rows.length > 0,
      hasFailed: () => !state().isLoading && !state().isWhole && state().leads.length === 0,
    };
  },
  'a lead': () => waiting(findLead(ids.lead)),
  "a lead's form": () => {
    const edit = new LeadEdit(ids.lead);
    void edit.load();
    const state = edit.current;
    return {
      isShown: () => !state().isLoading && Boolean(state().form.name),
      hasFailed: () => !state().isLoading && !state().form.name,
    };
  },
  "a lead's follow-ups": () => waiting(loadLeadFollowups(ids.lead)),
  'the statistics tab': () => {
    const tab = new StatsTab();
    const loading = tab.handleFocus();
    const state = tab.current;
    return {
      loading,
      isShown: () => state().hasStatuses && state().hasVisits,
      hasFailed: () => !state().isWhole,
    };
  },
  'the reminders': () => {
    const list = new ReminderList();
    void list.loadUserAndFilter();
    return {
      isShown: () => Boolean(list.current().rows?.length),
      hasFailed: () => !list.current().isLoading && !list.current().rows,
    };
  },
  'the driving costs': () => {
    const list = new TripList();
    void list.load();
    return {
      isShown: () => Boolean(list.current().records?.length),
      hasFailed: () => !list.current().isLoading && !list.current().records,
    };
  },
  'a trip': () => {
    const detail = new TripDetail(ids.trip, false);
    void detail.load();
    return {
      isShown: () => detail.current().record !== null,
      hasFailed: () => !detail.current().isLoading && !detail.current().isWhole,
    };
  },
  'the list of customers to bind a photo to': () => {
    const binding = new PhotoBinding({} as BindingScreen);
    void binding.loadCustomers();
    const { current } = binding;
    return { isShown: () => Boolean(current().customers?.length), hasFailed: () => !current().isWhole };
  },
  "the team's directory": () => administration(new Contacts()),
  'the teams': () => administration(new UnpagedList(TEAMS)),
  'the public pool': () => administration(new PublicSea({ showAlert: async () => true })),
  'the photos': () => {
    const list = new PhotoList();
    void list.refresh();
    return {
      isShown: () => !list.current().isLoading && list.current().records.length > 0,
      hasFailed: () => list.current().hasFailed,
    };
  },
};

const STEP_MS = 20;

/** Returns after how many milliseconds of the fake clock the condition is met, to within a step. */
async function timeUntil(isSo: () => boolean): Promise<number> {
  const began = Date.now();
  for (;;) {
    // Work that takes no time on the fake clock, such as storage, still needs turns of the event loop.
    for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setImmediate(resolve));
    const time = Date.now() - began;
    if (isSo() || time > 30_000) return time - STEP_MS;
    await vi.advanceTimersByTimeAsync(STEP_MS);
  }
}

it.each(Object.entries(screens))(
  'while the backend never answers, shows cached data within 1 s or fails within 20 s: %s',
  async (_, open) => {
    const known = open();
    await eventually(() => expect(known.isShown()).toBe(true));
    await known.loading;
    const release = company.faults.hold(/./);
    // A minute later, as a list that was just read would also be returned to strict reads.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: Date.now() + 60_000 });
    try {
      expect(await timeUntil(open().isShown)).toBeLessThanOrEqual(1_000);
      resetMemoryCaches();
      const nothingKnown = open();
      expect(await timeUntil(nothingKnown.hasFailed)).toBeLessThanOrEqual(20_000);
    } finally {
      vi.useRealTimers();
      release();
    }
  },
);

it('while the backend never answers, shows cached messages and their count within 1 s', async () => {
  await new MessageCenter().loadMessages();
  const release = company.faults.hold(/./);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  try {
    const center = new MessageCenter();
    void center.loadMessages();
    const isShown = ({ loading, messages, unread }: ReturnType<typeof center.current>) =>
      !loading && messages.length > 0 && unread > 0;
    expect(await timeUntil(() => isShown(center.current()))).toBeLessThanOrEqual(1_000);
  } finally {
    vi.useRealTimers();
    release();
  }
});

/** These wait for the backend, so that they never show old figures. */
const figures: Record<string, () => Opened> = {
  'the lead statistics': () => {
    const statistics = new LeadStatistics();
    void statistics.recount();
    const state = statistics.current;
    return {
      isShown: () => state().counted !== null,
      hasFailed: () => !state().isLoading && !state().counted,
    };
  },
  'the detailed statistics': () => {
    const stats = new DetailStats();
    void stats.load('formal', 'all');
    const state = stats.current;
    return {
      isShown: () => state().counted !== null,
      hasFailed: () => !state().isCounting && !state().counted,
    };
  },
  'the counters of the detailed statistics': () =>
    waiting(readCounters('year', { start: new Date(), end: new Date() })),
  'the user statistics': () => waiting(loadUserStats().then(({ isWhole }) => isWhole)),
};

it.each(Object.entries(figures))(
  'while the backend never answers, reports missing figures within 20 s: %s',
  async (_, open) => {
    const release = company.faults.hold(/./);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    try {
      expect(await timeUntil(open().hasFailed)).toBeLessThanOrEqual(20_000);
    } finally {
      vi.useRealTimers();
      release();
    }
    const answered = open();
    await eventually(() => expect(answered.isShown()).toBe(true));
  },
);
