import { withTimeout } from '@/core/lib/async';
import type { Fields } from '@/records/base/fields';
import { normalizeOperatorName } from '@/records/base/operatorNames';
import { readAllCustomers, readAllVisitsCached } from '@/records/customers';
import { readFuelRecords } from '@/records/driving';

const WAIT_MS = 8000;

type Tag = '[UserQuery]' | '[UserDetail]';

/** Reads one source. Returns null when it fails or times out, so that the others still count. */
export function readSource<Item>(
  tag: Tag,
  what: string,
  late: string,
  read: Promise<readonly Item[]>,
): Promise<readonly Item[] | null> {
  return withTimeout(read, WAIT_MS, late).catch((error: unknown) => {
    console.warn(`${tag} Failed to load ${what}:`, error);
    return null;
  });
}

/** Reads customers, visits and trips. */
export const readEntered = (tag: Tag) =>
  Promise.all([
    readSource(tag, 'customers', '获取客户数据超时', readAllCustomers()),
    readSource(tag, 'visits', '获取拜访记录超时', readAllVisitsCached()),
    readSource(tag, 'fuel records', '获取油费记录超时', readFuelRecords()),
  ]);

/** Returns who entered a record; "管理员" when it names nobody. */
export function operatorOf(record: object): string {
  const { created_by, createdBy } = record as Fields;
  return normalizeOperatorName(created_by || createdBy);
}
