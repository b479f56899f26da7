import { getAppMode } from '@/core/session/connectionMode';
import type { Lead } from '@/records/base/leadTypes';
import { isCustomerGone, isLocalOnlyId } from '@/records/customers';
import { showAlert, showConfirm } from '@/ui/dialogs';

import { copyAndSay } from '../../actions/copyAndSay';
import { quotedName } from '../../actions/onLead';
import { leadName } from '../../rules/nameAndStatus';
import { cardAsText } from './cardTexts';

export const handleCopyLead = (lead: Lead): Promise<unknown> =>
  copyAndSay(cardAsText(lead), '客户信息已复制到剪贴板');

type OpenForm = (params: { convertFrom: string } | { editId: string }) => void;

/** Asks first, then opens the customer form for the lead's data, or for the customer it has become. */
export async function handleConvertToFormal(lead: Lead, openForm: OpenForm): Promise<void> {
  const name = quotedName(lead);
  const offerNew = (message: string) =>
    showConfirm('转为正式客户', message, () => openForm({ convertFrom: lead.id }), {
      confirmText: '转为正式',
    });
  const editId = lead.converted_to;
  if (!editId) {
    return offerNew(
      `确定将${name}转为正式客户吗？\n线索数据会带入新建客户页，转换后本卡片会标记为「已转正式」。`,
    );
  }
  // The lead has come out of a backup. The backend does not know the customers of the offline edition.
  if (isLocalOnlyId(editId) && (await getAppMode()) === 'network') {
    return offerNew(
      `${name}是在离线版转为正式客户的。\n如该客户已导入，请到客户列表中查看；否则可根据线索数据新建。`,
    );
  }
  const offerEdit = (message: string) =>
    showConfirm('已转为正式客户', message, () => openForm({ editId }), { confirmText: '去编辑' });
  try {
    if (await isCustomerGone(editId)) {
      if (await isCustomerGone(editId, { map: '1' }))
        offerNew(`${name}之前转入的正式客户已被删除，将重新根据线索数据创建正式客户。`);
      else
        showAlert('已转为正式客户', `${leadName(lead, '该客户')}已由同事转为正式客户，不在你的可见范围内。`);
    } else {
      offerEdit(
        `${name}已转入正式客户。\n现在将打开该正式客户的编辑页，您可以在此查看或修改当时转入的信息。`,
      );
    }
  } catch (error) {
    console.error('[ConvertToFormal]', error);
    offerEdit(`${name}已转入正式客户，将打开该正式客户的编辑页。`);
  }
}
