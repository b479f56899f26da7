import { useNavigation } from 'expo-router';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { useAlert } from '@/ui';

import type { CustomerList } from '../list/CustomerList';
import {
  getBackupReminder,
  hasLocalData,
  recordFirstDataTimeIfNeeded,
  recordReminderDismiss,
} from './backupReminder';

/** Returns a function that reminds of a backup that is due, for when the list has loaded. Never throws. */
export function useBackupReminder(list: CustomerList): () => Promise<void> {
  const navigation = useNavigation();
  const router = useSafeRouter();
  const { showConfirm } = useAlert();

  const hasData = async () => list.current().total > 0 || hasLocalData();
  const remind = async () => {
    await recordFirstDataTimeIfNeeded(hasData);
    const { show, title, message } = await getBackupReminder(false, hasData);
    if (!show || !navigation.isFocused()) return;
    if (await showConfirm(title, message)) router.push('/wifi-sync');
    else await recordReminderDismiss();
  };
  return () => remind().catch(() => undefined);
}
