import { isInScope } from '../accounts/restricted';
import { mayDelete, requirePermission, seesPerson } from '../accounts/scope';
import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import { type FieldSources, filledOnly } from '../base/fields';
import { allOf, type Condition, where } from '../base/store';
import { camelKeys, type Fields, isFields, textOf } from '../base/values';
import { badInput, forbidden } from '../http/refusal';
import { addCustomer, changeCustomer, customerFields, deleteCustomers, readCustomerFields } from './records';

const MOST_ROWS = 5000;

/**
 * Alternative field names in spreadsheets and backups. They have the same order of precedence as in the app, so
 * that a restored backup shows the same values.
 */
const importedFields: FieldSources = {
  ...customerFields,
  shopSignName: ['shopSignName', 'name'],
  contactName: ['contactName', 'contactPerson'],
  contactPhone: ['phone', 'contactPhone'],
  customerStatus: ['status', 'customerStatus'],
  region: ['region', 'route'],
  remark: ['remark', 'notes'],
  lat: ['latitude', 'lat'],
  lng: ['longitude', 'lng'],
  usageKwhRaw: ['usageKwhRaw', 'usageKwh'],
  creditCode: ['unifiedSocialCreditCode', 'creditCode'],
  legalPerson: ['legalPersonName', 'legalPerson'],
  registeredAddress: ['registrationAddress', 'registeredAddress'],
  contractProcessDate: ['contractProcessDate', 'startDate'],
  competitorName: ['competitorInfo', 'competitorName'],
};

/** Statuses by the codes that older records contain. */
const statusWords = new Map<unknown, string>([['pending', '待跟进']]);
const visitWords = new Map<unknown, string>([['onsite', '实地拜访']]);

/** Values encrypted on a phone can't be decrypted here. */
const isEncrypted = (value: unknown) => typeof value === 'string' && value.startsWith('enc:v1:');

function readRow(row: unknown): Fields {
  const readable = Object.entries(isFields(row) ? camelKeys(row) : {}).filter(
    ([, value]) => !isEncrypted(value),
  );
  const fields = readCustomerFields(Object.fromEntries(readable), importedFields);
  return filledOnly({
    ...fields,
    customerStatus: statusWords.get(fields.customerStatus) ?? fields.customerStatus,
    visitType: visitWords.get(fields.visitType) ?? fields.visitType,
  });
}

interface NewOwner {
  belonging: { ownerId?: string; teamId?: string; groupId?: string };
  /** Existing customers of the new owner. For a team or group, only those without a person as owner. */
  customers: Condition;
}

function ownerOf(company: Company, user: User, sent: unknown): NewOwner {
  const owner = isFields(sent) ? camelKeys(sent) : {};
  const free = where('c.owner_id IS NULL AND c.in_pool = 0');
  const outside = () => forbidden('只能导入到自己可见范围内的归属');

  if (owner.type === 'team') {
    const teamId = textOf(owner.teamId);
    if (!teamId || !company.db.count('teams', where('id = ?', teamId))) throw badInput('请选择归属团队');
    if (!isInScope(user, { teamId })) throw outside();
    return {
      belonging: { teamId },
      customers: allOf(free, where('c.team_id = ? AND c.group_id IS NULL', teamId)),
    };
  }
  if (owner.type === 'group') {
    const groupId = textOf(owner.groupId);
    const group = company.db.one<{ teamId: string }>(
      'SELECT team_id AS teamId FROM team_groups WHERE id = ?',
      groupId,
    );
    if (!groupId || !group) throw badInput('请选择归属小组');
    if (!isInScope(user, { ...group, groupId })) throw outside();
    return { belonging: { ...group, groupId }, customers: allOf(free, where('c.group_id = ?', groupId)) };
  }
  const ownerId = owner.type === 'user' ? textOf(owner.userId) : user.id;
  if (!ownerId) throw badInput('请选择归属人员');
  if (!seesPerson(company, user, ownerId)) throw outside();
  return { belonging: { ownerId }, customers: where('c.owner_id = ?', ownerId) };
}

const MODES = ['skip', 'merge', 'latest', 'overwrite'] as const;

interface Outcome {
  imported: number;
  updated: number;
  skipped: number;
  failed: string[];
}

/** Imports the rows of a spreadsheet or backup in one transaction. */
export function customerImport(company: Company, user: User, body: Fields): Outcome {
  const { db, time } = company;
  const sent = body.customers;
  if (!Array.isArray(sent) || !sent.length) throw badInput('没有可导入的客户');
  if (sent.length > MOST_ROWS) throw badInput(`每次最多导入 ${MOST_ROWS} 条客户`);
  const mode = MODES.find((one) => one === (textOf(body.mode) ?? 'skip'));
  if (!mode) throw badInput('未知的导入模式');
  const { belonging, customers } = ownerOf(company, user, body.owner);
  if (mode === 'overwrite') requirePermission(mayDelete(user));
  const creatorId = (body.remapCreator === true && belonging.ownerId) || user.id;

  const outcome: Outcome = { imported: 0, updated: 0, skipped: 0, failed: [] };
  const named: { fields: Fields; updatedAt: number | null }[] = [];
  sent.forEach((row: unknown, index) => {
    const fields = readRow(row);
    if (textOf(fields.shopSignName) ?? textOf(fields.companyName)) {
      named.push({ fields, updatedAt: isFields(row) ? time.parse(camelKeys(row).updatedAt) : null });
    } else {
      outcome.failed.push(`第 ${index + 1} 行：缺少门头名称`);
    }
  });

  /** Returns the existing customer that a row refers to. Shops of one company differ in their sign. */
  const matching = ({ shopSignName, companyName }: Fields) => {
    const sign = textOf(shopSignName);
    const same = sign ? where('c.shop_sign = ?', sign) : where('c.company_name = ?', textOf(companyName));
    const condition = allOf(same, customers, where('c.deleted_at IS NULL'));
    return db.one<{ id: string; updatedAt: number }>(
      `SELECT c.id, c.updated_at AS updatedAt FROM customers c WHERE ${condition.sql} ORDER BY c.updated_at DESC, c.id`,
      ...condition.values,
    );
  };

  db.transaction(() => {
    // If no row is usable, the existing customers are kept.
    if (mode === 'overwrite' && named.length) deleteCustomers(company, customers);
    for (const { fields, updatedAt } of named) {
      const match = mode === 'overwrite' ? undefined : matching(fields);
      if (!match) {
        addCustomer(
          company,
          { ...fields, shopSignName: fields.shopSignName ?? fields.companyName },
          creatorId,
          belonging,
        );
        outcome.imported += 1;
      } else if (
        mode === 'merge' ||
        (mode === 'latest' && updatedAt !== null && updatedAt > match.updatedAt)
      ) {
        changeCustomer(company, match.id, fields, user.id);
        outcome.updated += 1;
      } else {
        outcome.skipped += 1;
      }
    }
  });
  return outcome;
}
