import type { Company } from '../base/company';
import { textOf } from '../base/values';
import type { Family, PersonCount } from '../http/family';
import { badInput, forbidden } from '../http/refusal';
import { signedIn } from '../http/routes';
import { isAdministrator, peopleInScope } from './scope';
import { findUser, isPersonName, nameOf, userRecord } from './users';

const GROUP_RULE =
  '每次加入、调入或离开小组都会留下一条记录。客户和线索随负责人归入其现在所在的小组，调组后不必另行转移。';

interface Period {
  id: string;
  changeType: string;
  teamName: string | null;
  groupName: string | null;
  memberCount: number | null;
  note: string | null;
  from: number;
  until: number | null;
}

const groupHistory = ({ db, time }: Company, userId: string) =>
  db
    .all<Period>(
      `SELECT id, change_type AS changeType, team_name AS teamName, group_name AS groupName,
              member_count AS memberCount, note, from_at AS "from", until_at AS until
       FROM group_history WHERE user_id = ? ORDER BY from_at DESC, id`,
      userId,
    )
    .map(({ from, until, ...period }) => ({
      ...period,
      current: until === null,
      validFrom: time.iso(from),
      ...(until === null ? {} : { validUntil: time.iso(until) }),
    }));

/** Counts each person's records of a kind, over all families that have them. */
function countsOf(company: Company, count: PersonCount): (phone: string) => number {
  const maps = company.families.flatMap(({ countsByPerson }) => countsByPerson?.[count]?.(company) ?? []);
  return (phone) => maps.reduce((sum, map) => sum + (map.get(phone) ?? 0), 0);
}

export const currentUser: Family = {
  routes: [
    signedIn.get('/user/me', ({ user }) => userRecord(user)),
    signedIn.get('/api/v1/user/me', ({ user }) => userRecord(user)),

    signedIn.patch('/api/v1/user/me', ({ company, user, body }) => {
      const name = textOf(body.realName);
      if (!isPersonName(name)) throw badInput('请填写真实姓名（2 至 32 个字）');
      if (user.realName && !isAdministrator(user)) throw forbidden('实名已锁定，无法修改（管理员除外）');
      company.db.update('users', user.id, { real_name: name, display_name: name });
      return userRecord(findUser(company, user.id)!);
    }),

    signedIn.get('/api/v1/user/creators', ({ company, user }) =>
      peopleInScope(company, user).map((person) => ({ phone: person.phone, name: nameOf(person) })),
    ),

    signedIn.get('/user/group-history', ({ company, user }) => ({
      list: groupHistory(company, user.id),
      ruleText: GROUP_RULE,
    })),

    signedIn.get('/api/v1/user-query', ({ company, user }) => {
      const customers = countsOf(company, 'customerCount');
      const leads = countsOf(company, 'leadCount');
      const followups = countsOf(company, 'followupCount');
      const list = peopleInScope(company, user).map((person) => ({
        name: nameOf(person),
        phone: person.phone,
        customerCount: customers(person.phone),
        leadCount: leads(person.phone),
        followupCount: followups(person.phone),
      }));
      const sum = (entry: (typeof list)[number]) =>
        entry.customerCount + entry.leadCount + entry.followupCount;
      return { list: list.sort((a, b) => sum(b) - sum(a)) };
    }),
  ],
};
