import { copyText } from '@/platform/clipboard';

import { showAlert } from '../dialogs';
import { useAlert } from '../dialogs/AlertProvider';

type AddressDialog = {
  title: string;
  address: string;
  onNavigate: () => unknown;
  copyLabel?: string;
  /** Message after the address has been copied. */
  copiedText?: string;
};

/** Returns a function that shows an address, with buttons to copy it and to navigate there. */
export function useAddressDialog(): (dialog: AddressDialog) => void {
  const { showSuccess, showWarning } = useAlert();
  return ({ title, address, onNavigate, copyLabel = '复制地址', copiedText = '地址已复制到剪贴板' }) => {
    const copy = () =>
      copyText(address).then(
        () => showSuccess('已复制', copiedText),
        () => showWarning('复制失败'),
      );
    showAlert(title, address, [
      { text: copyLabel, onPress: () => void copy() },
      { text: '导航', onPress: () => void onNavigate() },
      { text: '取消', style: 'cancel' },
    ]);
  };
}
