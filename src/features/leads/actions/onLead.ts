import { makePhoneCall } from '@/core/navigation/phoneCall';
import { openAmapNavigation, openAmapSearch } from '@/features/maps';
import type { Lead } from '@/records/base/leadTypes';
import { showAlert, showConfirm } from '@/ui/dialogs';

import { leadName } from '../rules/nameAndStatus';

/** Actions shared by a lead's card and its detail page. */

export async function callLead({ phone }: Lead): Promise<void> {
  if (!phone) return showAlert('提示', '该客户暂无手机号');
  await makePhoneCall(phone).catch((error: unknown) => console.warn('[leads] call failed:', error));
}

/** Navigates to the lead's position; without one, searches the map app for its name and address. */
export async function navigateTo(lead: Lead, address = lead.address): Promise<void> {
  const [lat, lng] = [Number(lead.latitude), Number(lead.longitude)];
  if (lat && lng) await openAmapNavigation({ lat, lng, name: leadName(lead) });
  else if (address) await openAmapSearch(leadName(lead), address);
  else showAlert('提示', '该客户暂无地址信息，无法导航');
}

export const quotedName = (lead: Lead): string => `「${leadName(lead, '该客户')}」`;

export const askToDeleteLead = (lead: Lead, remove: () => void): void =>
  showConfirm(
    '删除客户',
    `确定要删除${quotedName(lead)}吗？\n删除后无法恢复，该客户的跟进记录也会一并清除。`,
    remove,
    { confirmText: '删除', danger: true },
  );
