import { useState } from 'react';

import { reasonOf } from '@/core/lib/errors';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { openAmapSearch } from '@/features/maps';
import { copyText } from '@/platform/clipboard';
import { answerCustomerPick, customerIdsOfRows, isDraftStatus, isPickingCustomer } from '@/records/customers';
import { deleteCustomer } from '@/records/removal';
import { buildCustomerCopyText } from '@/records/vocabulary/copyText';
import { useAddressDialog, useAlert } from '@/ui';

import type { RunDelete } from '../batch/useBatch';
import type { CustomerList } from '../CustomerList';
import type { CallTarget } from './CallDialog';
import type { CustomerCardItem } from './cardItem';

/** Actions for taps on a card and for its long-press menu. */
export function useCardActions(list: CustomerList, runDelete: RunDelete) {
  const router = useSafeRouter();
  const showAddress = useAddressDialog();
  const { showSuccess, showError, showWarning, showConfirm } = useAlert();
  const [sheetCustomer, setSheetCustomer] = useState<CustomerCardItem | null>(null);
  const [callTarget, setCallTarget] = useState<CallTarget | null>(null);

  /**
   * Returns the id of the row's customer. A visit recorded for unfinished changes instead would be lost with
   * them.
   */
  const customerIdOf = async ({ id, status }: CustomerCardItem): Promise<string> =>
    isDraftStatus(status) ? (await customerIdsOfRows([id]))[0]! : id;

  const openDetail = async (row: CustomerCardItem) =>
    router.push('/customer-detail', { id: await customerIdOf(row) });

  const openCustomer = async (customer: CustomerCardItem) => {
    const { id, shop_sign_name, company_name, status } = customer;
    if (await isPickingCustomer()) {
      const name = shop_sign_name || company_name || '未命名客户';
      await answerCustomerPick(await customerIdOf(customer), name);
      return router.back();
    }
    if (isDraftStatus(status)) router.push('/customer-create', { editId: id });
    else await openDetail(customer);
  };

  const handleCardAddressPress = ({
    address,
    route,
    company_name,
    shop_sign_name,
    contact_name,
  }: CustomerCardItem) => {
    const place = address.trim();
    if (!place) return void showWarning('提示', '该客户暂无地址，可长按卡片编辑补充');
    const name = company_name || shop_sign_name || contact_name;
    showAddress({
      title: name || '客户地址',
      address: place,
      onNavigate: () => openAmapSearch(name, route || place),
    });
  };

  const handleCopyCustomer = async () => {
    if (!sheetCustomer) return;
    try {
      // The row has replacements for missing names, the record has all other fields.
      await copyText(buildCustomerCopyText({ ...list.recordOf(sheetCustomer), ...sheetCustomer }));
      void showSuccess('复制成功', '已复制该客户完整信息');
    } catch {
      void showError('复制失败');
    }
  };

  const call = (phone: string, name: string) => {
    if (phone) setCallTarget({ phone, name });
    else void showWarning('该客户暂无联系电话');
  };

  const deleteOne = async (id: string) => {
    try {
      await deleteCustomer(id);
    } catch (error) {
      void showError('删除失败', reasonOf(error, '请重试'));
      return;
    }
    void showSuccess('删除成功');
    void list.refresh('changed');
  };
  const handleDeleteCustomer = () =>
    runDelete(async () => {
      if (!sheetCustomer) return;
      const { id, shop_sign_name } = sheetCustomer;
      const question = list.recordOf(sheetCustomer)?.draft_of
        ? `确定要删除"${shop_sign_name}"暂存的修改吗？客户本身会保留`
        : `确定要删除客户"${shop_sign_name}"吗？`;
      if (await showConfirm('确认删除', question, { danger: true })) return () => deleteOne(id);
    });

  return {
    sheetCustomer,
    handleCardLongPress: setSheetCustomer,
    closeSheet: () => setSheetCustomer(null),
    callTarget,
    openCall: (phone: string, name: string) => setCallTarget({ phone, name }),
    closeCall: () => setCallTarget(null),
    openCustomer,
    openDetail,
    handleCardAddressPress,
    handleCopyCustomer,
    call,
    handleDeleteCustomer,
  };
}
