import { vi } from 'vitest';

import type { Visit } from '@/records/base/types';
import { clipboard } from '@/platform/clipboard/index.node';

import { Sending } from './Sending';
import { StatsTab } from './StatsTab';

/** Sets the phone's clock to Thursday, 17 December 2026, 09:30. */
export const onThursday = () => vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 17, 9, 30) });

/** Returns the timestamp of a local time in December 2026. */
export const at = (day: number, hour = 7) => new Date(2026, 11, day, hour, 30).toISOString();

let visitCount = 0;
export const visit = (customer_id: string, visit_date: string, fields: Partial<Visit> = {}): Visit => ({
  id: `visit_${++visitCount}`,
  customer_id,
  visit_date,
  visit_type: '实地拜访',
  created_at: visit_date,
  ...fields,
});

export async function openedTab() {
  const tab = new StatsTab();
  await tab.handleFocus();
  const sending = new Sending(tab.figures);
  const copied = async (copy = sending.handleShare) => {
    await copy();
    return clipboard.text;
  };
  return { tab, sending, copied };
}
