import { Watched } from '@/core/lib/Watched';
import {
  hasNotificationPermission,
  openNotificationSettings,
  requestNotificationPermission,
} from '@/features/reminders';
import { openSystemSettings } from '@/platform/linking';
import { checkPermission, requestPermission } from '@/platform/permissions';
import type { PermissionKind } from '@/platform/permissions/types';
import type { AlertOperations, IconName } from '@/ui';
import { showToast } from '@/ui/feedback/toast';

export const PERMISSIONS = [
  { key: 'location', label: '定位权限', desc: '用于客户分布地图、拜访定位', icon: 'location-dot' },
  { key: 'camera', label: '相机权限', desc: '用于拍摄现场照片、上传凭据', icon: 'camera' },
  { key: 'media', label: '相册权限', desc: '用于选择照片、保存导出图片', icon: 'image' },
  { key: 'calendar', label: '日历权限', desc: '用于把预约提醒同步到系统日历', icon: 'calendar-days' },
  { key: 'notification', label: '通知权限', desc: '用于合同到期、预约提醒推送', icon: 'bell' },
  {
    key: 'storage',
    label: '文件存储权限',
    desc: '用于把数据备份保存到手机「Download/数据备份」文件夹',
    icon: 'folder-open',
  },
] as const satisfies { key: string; label: string; desc: string; icon: IconName }[];

type PermissionKey = (typeof PERMISSIONS)[number]['key'];
type Granted = Partial<Record<PermissionKey, boolean>>;

const KINDS: Record<PermissionKey, PermissionKind> = {
  location: 'location',
  camera: 'camera',
  media: 'photos',
  calendar: 'calendar',
  notification: 'notifications',
  storage: 'storage',
};

/** Some phones never answer a request, so the badge stops waiting after this time. */
const REQUEST_TIMEOUT_MS = 8000;

async function queryPermissions(): Promise<Granted> {
  const granted: Granted = {};
  for (const { key } of PERMISSIONS) granted[key] = await checkPermission(KINDS[key]).catch(() => false);
  return granted;
}

const requestOnePermission = (key: PermissionKey) => requestPermission(KINDS[key]).catch(() => false);

interface PanelState {
  granted: Granted;
  requesting: PermissionKey | null;
  notification: 'granted' | 'denied' | 'undetermined';
}

/** The app's permissions, and requests for missing ones. */
export class PermissionPanel extends Watched<PanelState> {
  constructor(private readonly alert: Pick<AlertOperations, 'showConfirm' | 'showWarning'>) {
    super({ granted: {}, requesting: null, notification: 'undetermined' });
  }

  async load(): Promise<void> {
    await this.query();
    const notification = await hasNotificationPermission().then(
      (isGranted) => (isGranted ? 'granted' : 'denied'),
      () => 'undetermined' as const,
    );
    this.change({ notification });
  }

  async query(): Promise<void> {
    this.change({ granted: await queryPermissions() });
  }

  async handlePermissionPress(key: PermissionKey, label: string, desc: string): Promise<void> {
    const { showConfirm, showWarning } = this.alert;
    if (this.current().granted[key]) {
      await openSystemSettings().catch(() => showWarning('无法打开设置', '请手动在系统设置中修改'));
      return;
    }
    if (!(await showConfirm(`申请${label}`, `Kelvane需要${label}：${desc}\n\n是否现在授权？`))) return;

    const stopWaiting = () => this.current().requesting === key && this.change({ requesting: null });
    this.change({ requesting: key });
    const timer = setTimeout(stopWaiting, REQUEST_TIMEOUT_MS);
    const isGranted = await requestOnePermission(key);
    clearTimeout(timer);
    stopWaiting();
    await this.query();

    const advice = '若之前选择过"不再询问"，需在系统设置中手动开启。是否前往设置？';
    if (!isGranted && (await showConfirm(`${label}未开启`, advice))) {
      await openSystemSettings().catch(() => undefined);
    }
  }

  /** Offered to screens; none calls it. */
  async handleNotificationPermissionPress(): Promise<void> {
    try {
      if (this.current().notification !== 'granted') {
        const isGranted = await requestNotificationPermission();
        this.change({ notification: isGranted ? 'granted' : 'denied' });
        if (isGranted) return showToast({ kind: 'success', title: '通知权限已开启' });
        showToast({ kind: 'info', title: '通知权限被拒绝，请在系统设置中开启' });
      }
      await openNotificationSettings();
    } catch {
      showToast({ kind: 'error', title: '操作失败，请稍后重试' });
    }
  }
}
