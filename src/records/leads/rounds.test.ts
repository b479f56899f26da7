import { beforeEach, expect, it, vi } from 'vitest';

import {
  companyForTests,
  endAppAtStorageAccess,
  restartApp,
  seededRounds,
  signInOnPhone,
} from '@/core/testing';
import type { LeadFollowup } from '@/records/base/leadTypes';

const company = await companyForTests();
const [USER, COLLEAGUE] = ['13900000005', '13900000006'];
const LEADS = '/api/v1/leads';

/**
 * What the backend must have at the end. Texts that were being saved when the app was closed may or may not
 * have arrived.
 */
interface Expected {
  id: string;
  name: string;
  phones: string[];
  status: string;
  region?: string;
  notes: string[];
  unsureNotes: string[];
  followups: LeadFollowup[];
  isDeleted: 'no' | 'unsure' | 'yes';
}

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, USER);
  await restartApp();
});

/** Removes one occurrence of each of `others`. */
function without(list: readonly string[], others: readonly string[]): string[] {
  const rest = [...list];
  for (const other of others) if (rest.includes(other)) rest.splice(rest.indexOf(other), 1);
  return rest;
}

/**
 * One user works on the phone while requests and answers get lost and the app is closed at random moments. A
 * colleague edits the same leads.
 */
it.each(seededRounds('0-19'))(
  "round %i: every save arrives exactly once and no colleague's change is lost",
  async (round) => {
    let seed = (round + 1) * 7919;
    const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
    const chance = (share: number) => random() < share;

    let isLineBad = true;
    company.faults.refuse(() => isLineBad && chance(0.15));
    company.faults.dropAnswer(() => isLineBad && chance(0.2));
    /** Runs a request of the test itself, which always arrives. */
    async function surely<Result>(work: () => Promise<Result>): Promise<Result> {
      isLineBad = false;
      const result = await work();
      isLineBad = true;
      return result;
    }
    type Net = Record<string, string | undefined>;
    const listed = async (person = USER) =>
      (await surely(() => company.as(person).get(`${LEADS}?pageSize=500`))).data.list as Net[];

    let app = await import('.');
    /** Returns whether the work was completed: the app may be closed first, and requests may fail. */
    async function doing(work: () => Promise<unknown>): Promise<boolean> {
      let isDone = false;
      const trying = () =>
        work()
          .then(() => (isDone = true))
          .catch(() => undefined);
      if (chance(0.25)) await endAppAtStorageAccess(1 + Math.floor(random() * 40), chance(0.5), trying);
      else await trying();
      app = await import('.');
      return isDone;
    }

    const leads: Expected[] = [];
    async function addLead(step: number) {
      const name = `线索 ${round}-${step}`;
      const lead = { name, phone: '1', customer_status: '有意向', visibility: 'group' } as const;
      await doing(() => app.addLocalOutcallCustomer(lead));
      const isIt = (other: { name?: unknown; shopSignName?: unknown }) =>
        (other.name ?? other.shopSignName) === name;
      const id = ((await app.getPendingLeadCreateViews()).find(isIt) ?? (await listed()).find(isIt))?.id;
      const rest = { notes: [], unsureNotes: [], followups: [], isDeleted: 'no' as const };
      if (id) leads.push({ id, name, phones: ['1'], status: '有意向', ...rest });
    }

    async function addNote(lead: Expected, step: number) {
      const followup: LeadFollowup = {
        id: app.generateFollowupId(),
        customer_id: lead.id,
        content: chance(0.5) ? '未接' : `记录 ${step}`,
        type: '电话',
        call_status: '未联系',
        created_at: new Date().toISOString(),
      };
      const isDone = await doing(() => app.saveLeadFollowup(followup, { last_note: followup.content }));
      lead[isDone ? 'notes' : 'unsureNotes'].push(followup.content!);
      if (isDone) lead.followups.push(followup);
    }

    async function changeNote(lead: Expected, step: number) {
      const followup = lead.followups.pop();
      if (!followup) return;
      const shown = (await app.getCachedFollowups(lead.id)).find(({ id }) => id === followup.id);
      expect(shown).toMatchObject({ content: followup.content });
      const changed = chance(0.5) ? [`改 ${step}`] : [];
      const isDone = await doing(() =>
        changed[0]
          ? app.saveLeadFollowup({ ...shown!, content: changed[0] }, {})
          : app.deleteLeadFollowup(shown!, lead.id),
      );
      lead.notes = without(lead.notes, [followup.content!]);
      if (isDone) lead.notes.push(...changed);
      else lead.unsureNotes.push(followup.content!, ...changed);
    }

    async function letColleagueWork(lead: Expected, step: number) {
      const there = (await listed(COLLEAGUE)).find(({ shopSignName }) => shopSignName === lead.name);
      if (!there) return;
      Object.assign(lead, { region: `地区 ${step}`, status: '无意向' });
      const changes = { region: lead.region, customer_status: lead.status };
      await surely(() => company.as(COLLEAGUE).put(`${LEADS}/${there.id}`, changes));
    }

    for (let step = 0; step < 16; step++) {
      const present = leads.filter(({ isDeleted }) => isDeleted === 'no');
      const lead = present[Math.floor(random() * present.length)];
      const what = random();
      if (!lead || what < 0.2) await addLead(step);
      else if (what < 0.4) {
        const isDone = await doing(() => app.updateLocalOutcallCustomer(lead.id, { phone: `${step}` }));
        lead.phones = isDone ? [`${step}`] : [...lead.phones, `${step}`];
      } else if (what < 0.65) await addNote(lead, step);
      else if (what < 0.72) await changeNote(lead, step);
      else if (what < 0.78)
        lead.isDeleted = (await doing(() => app.deleteLocalOutcallCustomer(lead.id))) ? 'yes' : 'unsure';
      else await letColleagueWork(lead, step);
      if (chance(0.4)) await doing(() => app.flushPendingLeadOps());
    }

    isLineBad = false;
    for (let run = 0; run < 3; run++) await app.flushPendingLeadOps();
    expect(await app.getPendingLeadCount()).toBe(0);
    const all = await listed();
    for (const { name, isDeleted, phones, status, region, notes, unsureNotes } of leads) {
      const found = all.filter(({ shopSignName }) => shopSignName === name);
      if (isDeleted !== 'no') {
        expect(found.length).toBeLessThanOrEqual(isDeleted === 'yes' ? 0 : 1);
        continue;
      }
      expect(found).toHaveLength(1);
      expect([found[0]!.customerStatus, found[0]!.region]).toEqual([status, region]);
      expect(phones).toContain(found[0]!.contactPhone);
      isLineBad = false;
      const { data } = await company.as(USER).get(`${LEADS}/${found[0]!.id}/followups`);
      const there = (data as Net[]).map(({ content }) => content!);
      expect(without(notes, there)).toEqual([]);
      expect(without(without(there, notes), unsureNotes)).toEqual([]);
    }
  },
  60_000,
);
