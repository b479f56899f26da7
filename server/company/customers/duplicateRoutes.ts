import { randomUUID } from 'node:crypto';

import { isInScope } from '../accounts/restricted';
import { nameSql, type User } from '../accounts/users';
import type { Company } from '../base/company';
import { allOf, anyOf, type Condition, contains, oneOf, where } from '../base/store';
import { type Fields, textOf } from '../base/values';
import type { Family } from '../http/family';
import { pageOf } from '../http/paging';
import { signedIn } from '../http/routes';
import { type Customer, digitsOf, findCustomers, returnUnvisited } from './records';

const SIGNED = '我方已签约';
/** Fewest digits of a phone number. Shorter numbers are extensions or slips. */
const FEWEST_DIGITS = 5;

export interface SignedCompany {
  shopSignName?: string | null;
  companyName?: string | null;
  ownerName?: string | null;
  teamName?: string | null;
  groupName?: string | null;
  remark?: string | null;
}

interface SignedRow extends SignedCompany {
  id: string;
  created_at: number;
}

interface LastVisit {
  customerId: string;
  at: number;
  author: string;
}

function lastVisits({ db }: Company, customerIds: string[]): Map<string, LastVisit> {
  const chosen = oneOf('v.customer_id', customerIds);
  // SQLite takes the other columns from the row that holds the maximum.
  const rows = db.all<LastVisit>(
    `SELECT v.customer_id AS customerId, max(v.visited_at) AS at, ${nameSql('a')} AS author
     FROM customer_timeline v JOIN users a ON a.id = v.created_by WHERE ${chosen.sql} GROUP BY v.customer_id`,
    ...chosen.values,
  );
  return new Map(rows.map((row) => [row.customerId, row]));
}

/** Describes possible duplicates. The phone number is left out if the caller may not see it. */
function describeCustomers(company: Company, user: User, found: Customer[]): Fields[] {
  const { time } = company;
  const visits = lastVisits(
    company,
    found.map(({ id }) => id),
  );
  const minute = (sent: unknown) => time.minute(time.parse(sent) ?? undefined);
  return found.map((customer) => {
    const visit = visits.get(customer.id);
    const mayCall = customer.poolStatus === 'public_sea' || isInScope(user, customer);
    return {
      id: customer.id,
      shopSignName: customer.shopSignName,
      companyName: customer.companyName,
      ownerName: customer.ownerName ?? '',
      teamName: customer.teamName ?? '',
      groupName: customer.groupName ?? '',
      customerStatus: customer.customerStatus,
      customerStatusText: customer.customerStatus,
      signed: customer.customerStatus === SIGNED,
      followUpStatus: visit ? '已跟进' : customer.nextFollowupDate ? '待跟进' : '未跟进',
      followUpDate: visit ? time.day(visit.at) : null,
      followUpPerson: visit?.author ?? customer.lastEditedBy ?? customer.createdBy,
      address: customer.address ?? '',
      phone: mayCall ? (customer.contactPhone ?? '') : '',
      createdByName: customer.createdByName,
      createdAt: customer.createdAt,
      createdAtText: minute(customer.createdAt),
      remarkText: customer.remark ?? '',
      lastEditedAtText: minute(customer.lastEditedAt ?? customer.updatedAt),
      source: 'customer',
    };
  });
}

/** Puts a company on the list of those that have signed already. */
export const addSignedCompany = ({ db, time }: Company, signed: SignedCompany, at = time.now()): void =>
  db.insert('signed_companies', {
    id: randomUUID(),
    shop_sign: signed.shopSignName,
    company_name: signed.companyName,
    owner_name: signed.ownerName,
    team_name: signed.teamName,
    group_name: signed.groupName,
    remark: signed.remark,
    created_at: at,
  });

const describeSigned = ({ time }: Company, { created_at, remark, ...signed }: SignedRow): Fields => ({
  ...signed,
  customerStatus: SIGNED,
  customerStatusText: '已签客户名单',
  signed: true,
  followUpStatus: '已跟进',
  followUpDate: null,
  followUpPerson: signed.ownerName ?? '',
  address: '',
  phone: '',
  createdByName: signed.ownerName ?? '',
  createdAt: time.iso(created_at),
  createdAtText: time.minute(created_at),
  remarkText: remark ?? '',
  lastEditedAtText: time.minute(created_at),
  source: 'signed_list',
});

/**
 * Returns the matching signed companies. Accepts the same conditions as for customers, since both tables use
 * the same column names.
 */
const findSigned = ({ db }: Company, condition: Condition): SignedRow[] =>
  db.all<SignedRow>(
    `SELECT c.id, c.shop_sign AS shopSignName, c.company_name AS companyName, c.owner_name AS ownerName,
            c.team_name AS teamName, c.group_name AS groupName, c.remark, c.created_at
     FROM signed_companies c WHERE ${condition.sql} ORDER BY c.created_at DESC, c.id`,
    ...condition.values,
  );

const notDeleted = where('c.deleted_at IS NULL');

/** Checks whether a customer already exists anywhere in the company or on the list of signed companies. */
export const customerDuplicates: Family = {
  tables: `
    CREATE TABLE signed_companies (
      id TEXT PRIMARY KEY,
      shop_sign TEXT,
      company_name TEXT,
      owner_name TEXT,
      team_name TEXT,
      group_name TEXT,
      remark TEXT,
      created_at INTEGER NOT NULL
    );
  `,

  routes: [
    signedIn.post('/api/v1/customer-duplicates/check', ({ company, user, body }) => {
      returnUnvisited(company);
      const others = allOf(notDeleted, where('c.id <> ?', textOf(body.excludeCustomerId) ?? ''));
      const reason = (field: string, label: string, same: Condition, onSignedList: boolean) => {
        const customers = [
          ...(onSignedList ? findSigned(company, same).map((signed) => describeSigned(company, signed)) : []),
          ...describeCustomers(
            company,
            user,
            findCustomers(company, allOf(same, others), 'ORDER BY c.created_at, c.id'),
          ),
        ];
        return customers.length ? [{ field, label, value: body[field], customers }] : [];
      };
      const sign = textOf(body.shopSignName);
      const name = textOf(body.companyName);
      const digits = digitsOf(body.contactPhone);
      const samePhone = where('c.phone_digits = ? OR c.legal_phone_digits = ?', digits, digits);
      const reasons = [
        ...(sign ? reason('shopSignName', '门头名称', where('c.shop_sign = ?', sign), true) : []),
        ...(name ? reason('companyName', '工商营业执照名称', where('c.company_name = ?', name), true) : []),
        ...(digits.length >= FEWEST_DIGITS ? reason('contactPhone', '手机号', samePhone, false) : []),
      ];
      return { duplicated: reasons.length > 0, reasons };
    }),

    signedIn.get('/api/v1/customer-duplicates/search', ({ company, user, query }) => {
      const keyword = textOf(query.keyword);
      if (!keyword) return { list: [], total: 0, matchMode: 'empty' };
      returnUnvisited(company);
      const search = (condition: Condition) => {
        const customers = allOf(condition, notDeleted);
        return {
          signed: findSigned(company, condition),
          ids: company.db
            .all<{ id: string }>(
              `SELECT c.id FROM customers c WHERE ${customers.sql} ORDER BY c.updated_at DESC, c.id`,
              ...customers.values,
            )
            .map(({ id }) => id),
        };
      };
      let matchMode = 'exact';
      let found = search(where('c.shop_sign = ? OR c.company_name = ?', keyword, keyword));
      if (!found.signed.length && !found.ids.length) {
        matchMode = 'like';
        found = search(anyOf(contains('c.shop_sign', keyword), contains('c.company_name', keyword)));
      }
      const { limit, offset } = pageOf(query);
      const page = [...found.signed, ...found.ids].slice(offset, offset + limit);
      const ids = page.filter((entry) => typeof entry === 'string');
      const customers = describeCustomers(
        company,
        user,
        findCustomers(company, oneOf('c.id', ids), 'ORDER BY c.updated_at DESC, c.id'),
      );
      const signed = page
        .filter((entry) => typeof entry !== 'string')
        .map((entry) => describeSigned(company, entry));
      return { list: [...signed, ...customers], total: found.signed.length + found.ids.length, matchMode };
    }),
  ],
};
