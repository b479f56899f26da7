import { useNavigation } from 'expo-router';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { quietAboutLoss } from '@/records/base/piiKey';
import { unreadableData } from '@/records/upkeep/unreadableData';
import { showAlert } from '@/ui/dialogs';

/** Whether the notice was shown. Once per start is enough. */
let isTold = false;
const tellAgain = () => void (isTold = false);
/** Whether all customers could be decrypted. Looking through them takes long, so it is done once. */
let isAllReadable = false;
registerMemoryCache(() => (isAllReadable = false));

async function lookOnce(): ReturnType<typeof unreadableData> {
  if (isTold || isAllReadable) return null;
  const found = await unreadableData().catch(() => undefined);
  isAllReadable = found === null;
  return found ?? null;
}

/**
 * Returns a function that warns of customers whose data can't be decrypted, and returns whether it did. To be
 * called once the list has loaded.
 */
export function useUnreadableNotice(): () => Promise<boolean> {
  const navigation = useNavigation();
  const router = useSafeRouter();

  return async () => {
    const found = await lookOnce();
    if (!found || isTold || !navigation.isFocused()) return false;
    isTold = true;
    if (found === 'forNow') {
      showAlert('加密数据暂时无法读取', '请关闭应用后重新打开。', undefined, { onLost: tellAgain });
      return true;
    }
    showAlert(
      '部分客户资料无法读取',
      '这部手机上没有解密所需的密钥，从旧手机直接复制应用时会出现这种情况。电话、联系人、地址和备注需要从备份恢复；如果旧手机还在，请先在旧手机上备份。',
      [
        {
          text: '不再提醒',
          style: 'cancel',
          onPress: () => void quietAboutLoss.write('1').catch(() => undefined),
        },
        { text: '去恢复', onPress: () => router.push('/wifi-sync') },
      ],
      { onLost: tellAgain },
    );
    return true;
  };
}
