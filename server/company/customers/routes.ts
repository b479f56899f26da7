import { isInScope, stripped } from '../accounts/restricted';
import {
  inScope,
  managesTeam,
  mapScopeOf,
  mayDelete,
  peopleInScope,
  requirePermission,
} from '../accounts/scope';
import { findUser, nameOf, type User } from '../accounts/users';
import type { Company } from '../base/company';
import { countBy } from '../base/personCounts';
import { allOf, anyOf, type Condition, contains, oneOf, where } from '../base/store';
import { type Fields, textOf, textsOf } from '../base/values';
import type { Family } from '../http/family';
import { badInput, conflict, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import { requireTransferPermission } from '../settings/permission';
import { customerImport } from './import';
import {
  addCustomer,
  changeCustomer,
  claimCustomer,
  customersInPool,
  customersInScope,
  customerTables,
  deleteCustomers,
  findCustomers,
  getEditableCustomer,
  getVisibleCustomer,
  giveCustomer,
  listCustomers,
  mayChange,
  readableCustomers,
  readCustomerFields,
  returnToPool,
  returnUnvisited,
} from './records';

type Query = Partial<Record<string, string>>;

/** Query parameters and their columns. FROM and TO limit a column to a range of days, both inclusive. */
const EQUAL = {
  status: 'status',
  region: 'region',
  businessType: 'business_type',
  renewalStatus: 'renewal_status',
  contractProcess: 'contract_process',
};
const FROM = { contractExpiryFrom: 'contract_expiry', renewalDateFrom: 'renewal_date' };
const TO = { contractExpiryTo: 'contract_expiry', renewalDateTo: 'renewal_date' };

function filters(query: Query): Condition {
  const compared = (columns: Record<string, string>, operator: string) =>
    Object.entries(columns).map(
      ([name, column]) => query[name] && where(`c.${column} ${operator} ?`, query[name]),
    );
  const conditions = [
    query.keyword && contains('c.searched', query.keyword.trim()),
    ...compared(EQUAL, '='),
    ...compared(FROM, '>='),
    ...compared(TO, '<='),
  ];
  return allOf(...conditions.map((condition) => condition || null));
}

/** Filters the customers on a map. Those outside the caller's scope only match by their visible fields. */
function mapFilters(user: User, query: Query): Condition {
  const { keyword, status, region, businessType, ...hidden } = query;
  const asksHidden = Object.keys({ ...EQUAL, ...FROM, ...TO }).some((name) => hidden[name]);
  const whole = allOf(inScope(user, 'c'), filters(query));
  if (asksHidden) return whole;
  const named = keyword
    ? anyOf(...['c.shop_sign', 'c.company_name'].map((name) => contains(name, keyword.trim())))
    : null;
  return anyOf(whole, allOf(named, filters({ status, region, businessType })));
}

/**
 * Returns the owner named in a request body. Administrators may name anyone, team managers the members of their
 * team. From other users the field is ignored, because the app sends it with every change.
 */
function namedOwner(company: Company, user: User, body: Fields): string | null {
  const person = findUser(company, textOf(body.ownerUserId) ?? '');
  return person && managesTeam(user, person.teamId) ? person.id : null;
}

export const customers: Family = {
  tables: customerTables,

  countsByPerson: {
    customerCount(company) {
      returnUnvisited(company);
      return countBy(
        `SELECT owner_id AS person, count(*) AS n FROM customers
         WHERE owner_id IS NOT NULL AND deleted_at IS NULL GROUP BY owner_id`,
      )(company);
    },
  },

  routes: [
    signedIn.get('/api/v1/customers', ({ company, user, query }) => {
      if (query.poolStatus === 'public_sea') {
        const pool = allOf(customersInPool(company), filters(query));
        const { customers: list, total } = listCustomers(company, query, pool, 'c.returned_at DESC, c.id');
        return { customers: list, list, total };
      }
      const scope = query.map ? mapScopeOf(company, user, 'customer') : undefined;
      const seen = allOf(
        customersInScope(company, user, scope),
        scope ? mapFilters(user, query) : filters(query),
      );
      const { customers: found, total } = listCustomers(company, query, seen);
      const list = found.map((customer) => (isInScope(user, customer) ? customer : stripped(customer)));
      return { customers: list, list, total };
    }),

    signedIn.get('/api/v1/customers/sea-stats', ({ company }) => ({
      count: company.db.count('customers c', customersInPool(company)),
    })),

    signedIn.get('/api/v1/customers/options', ({ company, user }) => ({
      owners: peopleInScope(company, user).map((person) => ({
        value: person.id,
        label: nameOf(person),
        phone: person.phone,
      })),
    })),

    signedIn.get('/api/v1/customers/:id', ({ company, user, params, query }) => {
      if (!query.map) return getVisibleCustomer(company, user, params.id);
      const onMap = customersInScope(company, user, mapScopeOf(company, user, 'customer'));
      const seen = anyOf(onMap, customersInPool(company));
      const customer = getVisibleCustomer(company, user, params.id, seen);
      return customer.poolStatus === 'public_sea' || isInScope(user, customer)
        ? customer
        : stripped(customer);
    }),

    signedIn.post('/api/v1/customers', ({ company, user, body }) => {
      const fields = readCustomerFields(body);
      if (!textOf(fields.shopSignName)) throw badInput('请填写门头名称');
      const ownerId = namedOwner(company, user, body) ?? user.id;
      return getVisibleCustomer(company, user, addCustomer(company, fields, user.id, { ownerId }));
    }),

    signedIn.put('/api/v1/customers/:id', ({ company, user, params, body }) => {
      const customer = getEditableCustomer(company, user, params.id);
      const ownerId = namedOwner(company, user, body);
      company.db.transaction(() => {
        changeCustomer(company, customer.id, readCustomerFields(body), user.id);
        if (ownerId && ownerId !== customer.ownerUserId) giveCustomer(company, customer.id, ownerId);
      });
      return getVisibleCustomer(company, user, customer.id);
    }),

    signedIn.delete('/api/v1/customers/:id', ({ company, user, params }) => {
      const customer = getEditableCustomer(company, user, params.id);
      requirePermission(mayDelete(user));
      deleteCustomers(company, where('c.id = ?', customer.id));
    }),

    signedIn.post('/api/v1/customers/batch-delete', ({ company, user, body }) => {
      const ids = [...new Set(textsOf(body.ids))];
      const seen = mayDelete(user)
        ? findCustomers(company, allOf(readableCustomers(company, user), oneOf('c.id', ids)))
        : [];
      const deleted = seen.filter((customer) => mayChange(user, customer)).map(({ id }) => id);
      deleteCustomers(company, oneOf('c.id', deleted));
      return { deleted, failed: ids.filter((id) => !deleted.includes(id)) };
    }),

    signedIn.post('/api/v1/customers/import', ({ company, user, body }) => {
      requireTransferPermission(company, user, 'import', 'import_customers');
      return customerImport(company, user, body);
    }),

    signedIn.post('/api/v1/customers/:id/claim', ({ company, user, params }) => {
      // If a claim is repeated because the response was lost, the customer already belongs to the caller.
      const isMine = () =>
        company.db.count(
          'customers',
          where('id = ? AND owner_id = ? AND deleted_at IS NULL', params.id, user.id),
        ) > 0;
      returnUnvisited(company);
      if (!claimCustomer(company, params.id, user.id) && !isMine()) {
        const known = company.db.count('customers', where('id = ? AND deleted_at IS NULL', params.id)) > 0;
        throw known ? conflict('领取失败，可能已被他人领取') : notFound('客户不存在');
      }
      return getVisibleCustomer(company, user, params.id);
    }),

    signedIn.post('/api/v1/customers/:id/release', ({ company, user, params }) => {
      const customer = getVisibleCustomer(company, user, params.id);
      requirePermission(customer.ownerUserId === user.id);
      returnToPool(company, customer.id);
    }),

    signedIn.post('/api/v1/customers/:id/recycle', ({ company, user, params }) => {
      const customer = getVisibleCustomer(company, user, params.id);
      if (customer.poolStatus === 'public_sea') throw conflict('该客户已在公海');
      requirePermission(managesTeam(user, customer.teamId));
      returnToPool(company, customer.id);
    }),
  ],
};
