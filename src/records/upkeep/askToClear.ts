import { getAppMode } from '@/core/session/connectionMode';
import { showAlert, showConfirm } from '@/ui/dialogs';

import { clearAllLocalData } from './localWipe';

const TEXTS = {
  offline: {
    question: '此操作将清除所有客户、拜访、油费记录数据，且无法恢复。确定要清除吗？',
    done: '所有数据已清除',
  },
  network: {
    question:
      '此操作只清除这部手机上的数据：离线版的客户和拜访记录，以及未完成的客户草稿，且无法恢复。服务器上的数据不受影响。确定要清除吗？',
    done: '本机数据已清除',
  },
};

/** Handles "清除所有数据" on the backup and query screens. */
export async function askToClearAll(onCleared: () => void): Promise<void> {
  const { question, done } = TEXTS[(await getAppMode()) === 'network' ? 'network' : 'offline'];
  const clear = async () => {
    try {
      await clearAllLocalData();
      showAlert('清除成功', done);
      onCleared();
    } catch (error) {
      console.error('[clearAllLocalData]', error);
      showAlert('清除失败', '请重试');
    }
  };
  showConfirm('清除所有数据', question, () => void clear(), { confirmText: '确认清除', danger: true });
}
