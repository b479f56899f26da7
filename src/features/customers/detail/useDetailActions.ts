import { makePhoneCall } from '@/core/navigation/phoneCall';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { openAmapNavigation, openAmapSearch } from '@/features/maps';
import { copyText } from '@/platform/clipboard';
import { useAlert } from '@/ui';

import type { CustomerDetailView } from './detailView';

export type DetailActions = ReturnType<typeof useDetailActions>;

/** Actions of the customer page: copy, call, navigate, record a visit, edit. */
export function useDetailActions(customer: CustomerDetailView | null, id = customer?.id) {
  const { showInfo, showWarning } = useAlert();
  const router = useSafeRouter();
  const address = customer?.address?.trim() ?? '';

  const copyToClipboard = async (text: string, label: string) => {
    try {
      await copyText(text);
      void showInfo('已复制', label);
    } catch {
      void showWarning('复制失败');
    }
  };
  const copyField = (text: string | null | undefined, label: string) => {
    const trimmed = text?.trim();
    if (trimmed) return copyToClipboard(trimmed, label);
    void showWarning('无法操作', `该客户暂无${label}信息`);
  };

  return {
    copyToClipboard,
    handleCopyAddress: () => copyField(address, '地址'),
    handleCopyAccountNumber: () => copyField(customer?.account_number, '户号'),
    call: () => {
      if (!customer?.phone) return void showWarning('电话号码为空');
      // Fails on a device without a dialler.
      return makePhoneCall(customer.phone).catch(() => undefined);
    },
    handleNavigate: () => {
      if (!customer || !address) return void showWarning('无法操作', '该客户暂无地址信息');
      const { latitude: lat, longitude: lng, shop_sign_name } = customer;
      if (lat && lng) return openAmapNavigation({ lat, lng, name: shop_sign_name || '客户' });
      return openAmapSearch(address);
    },
    /** Opens the form for a new visit, or the given visit to view or edit it. */
    handleVisit: (visit?: { visitId: string; mode?: 'edit' }) =>
      router.push('/customer-followup', { id, ...visit }),
    handleEdit: () => router.push('/customer-create', { editId: customer?.id }),
  };
}
