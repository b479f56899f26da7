import { AMAP, BAIDU_MAP_BASE } from '@/config';
import { openFirstLink } from '@/core/navigation/firstLink';
import { userName } from '@/core/session/signedIn';
import { copyText } from '@/platform/clipboard';
import { trimmedText } from '@/records/base/fields';
import { addLocalOutcallCustomer, readLocalOutcallCustomers } from '@/records/leads';
import { showAlert } from '@/ui/dialogs';

import { type CompanyInfo, KEY_FACTS, type LabelledFields } from '../companyInfo';
import {
  type LeadFill,
  leadFillFrom,
  showFilled,
  showFillFailed,
  showNothingToFill,
  writeFill,
} from '../leadFill';

/** Actions for a company that was found. */

const ALL_FACTS: LabelledFields = [
  ...KEY_FACTS,
  ['注册资本', 'registeredCapital'],
  ['成立日期', 'registrationDate'],
  ['登记状态', 'registrationStatus'],
  ['所属行业', 'industry'],
  ['联系邮箱', 'contactEmail'],
  ['经营范围', 'businessScope'],
];

export async function copyValue(text: string, done?: string): Promise<void> {
  try {
    await copyText(text);
    if (done) showAlert('提示', done);
  } catch {
    showAlert('提示', '复制失败，请手动复制');
  }
}

const factLines = (info: CompanyInfo, facts: LabelledFields): string =>
  facts.map(([label, field]) => `${label}：${info[field] || '未查到'}`).join('\n');

export const copyKeyFacts = (info: CompanyInfo) => copyValue(factLines(info, KEY_FACTS), '已复制关键信息');

export const copyAllFacts = (info: CompanyInfo) => copyValue(factLines(info, ALL_FACTS), '已复制全部信息');

export async function showOnMap(address: string): Promise<void> {
  const escaped = encodeURIComponent(address);
  const isOpen = await openFirstLink([
    `${AMAP.linkBase}/search?keyword=${escaped}`,
    `${BAIDU_MAP_BASE}/geocoder?address=${escaped}&output=html`,
  ]);
  if (!isOpen) showAlert('提示', '无法打开地图，请手动搜索地址');
}

/**
 * Writes the facts to the lead with the company's name, or creates one. Never fails; shows the result to the
 * user.
 */
export async function fillIntoLeads(info: CompanyInfo): Promise<void> {
  const name = info.companyName.trim();
  const fill = leadFillFrom(info);
  try {
    // Must throw when the list can't be read, or an existing lead would be created again.
    const leads = await readLocalOutcallCustomers();
    const match = leads.find((lead) => trimmedText(lead.name || lead.customer_name) === name);
    if (!match) {
      await addLead(name, fill);
      showAlert('已新建线索客户', `「${name}」已加入线索客户名单`);
    } else if (fill.filled.length === 0) {
      showNothingToFill();
    } else {
      await writeFill(String(match.id), fill);
      showFilled(fill, name);
    }
  } catch (error) {
    console.error('[CompanySearch] fill to outcall error:', error);
    showFillFailed();
  }
}

async function addLead(name: string, { changes }: LeadFill): Promise<void> {
  const { phone = '', address = '', legal_person = '' } = changes;
  await addLocalOutcallCustomer({
    customer_name: name,
    name,
    phone,
    address,
    legal_person,
    contact_person: legal_person,
    customer_status: '待跟进',
    entry_status: '未入市',
    created_by: (await userName.read()) || '工商查询',
  });
}
