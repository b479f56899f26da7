import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { adoptNetUser } from '@/core/guards/sessionRecovery';
import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getAppMode, olderOfflineFlag } from '@/core/session/connectionMode';
import { createSessionEndCheck, getNetUser, type NetUser } from '@/core/session/netToken';
import { isAdministrator } from '@/core/session/roles';
import { currentUser, userName, userPhone } from '@/core/session/signedIn';
import { getRealNameForPhone, saveRealName, setRealNameForPhone } from '@/features/accounts';
import { pickImages } from '@/platform/imagePicker';
import { requestPermission } from '@/platform/permissions';
import { compressImage } from '@/records/files/imageCompression';
import { keptAddress } from '@/records/files/keptFiles';
import { showToast } from '@/ui/feedback/toast';

import { type Identity, networkIdentity, type ProfileRecord, storedIdentity } from './profileRecord';

interface ProfileState extends Identity {
  isLoading: boolean;
  isNetwork: boolean;
  isSignedInOffline: boolean;
}

/**
 * Tells whether the name can't be changed any more: a real name can only be set once, except by administrators.
 */
export const isNameLocked = ({ real_name, role }: ProfileRecord): boolean =>
  !!real_name && !isAdministrator(role);

function refuse(title: string, text?: string): false {
  showToast({ kind: 'error', title, text });
  return false;
}

/** The signed-in user for the profile tab: first as stored on the phone, then as answered by the backend. */
export class Profile extends Watched<ProfileState> {
  private readonly loads = newestLoad();

  constructor() {
    super({ record: null, needsName: false, isLoading: true, isNetwork: false, isSignedInOffline: false });
  }

  async load(): Promise<void> {
    const isNewest = this.loads.start();
    try {
      const [flag, edition, netUser] = await Promise.all([
        olderOfflineFlag.readStrict(),
        getAppMode(),
        getNetUser(),
      ]);
      const isNetwork = edition === 'network';
      const show = (identity: Identity) =>
        isNewest() &&
        this.change({ ...identity, isNetwork, isSignedInOffline: flag === 'true', isLoading: false });
      const stored = isNetwork ? netUser : null;
      if (stored) show(await networkIdentity(stored));
      const answered = isNetwork ? await askBackend(isNewest) : null;
      if (answered) show(await networkIdentity(answered));
      else if (!stored) show(await storedIdentity());
    } catch (error) {
      console.error('Load user info error:', error);
      this.change({ isLoading: false });
    }
  }

  /** Returns whether the name was saved. If not, the user has been told why. */
  async handleSaveNickname(typed: string): Promise<boolean> {
    const { record } = this.current();
    const name = typed.trim();
    if (!record) return false;
    if (!name) return refuse('实名不能为空');
    if (isNameLocked(record)) return refuse('实名已锁定，无法修改（管理员除外）');

    // An answer still in flight contains the old name.
    this.loads.stop();
    const named = { ...record, nickname: name, display_name: name, real_name: name };
    try {
      await ((await getAppMode()) === 'network' ? saveRealName(name) : recordForPhone(name, record.phone));
      await currentUser.write(named);
      await userName.write(name);
    } catch (error) {
      console.error('Save profile error:', error);
      return refuse('保存失败', (error as Error).message);
    }
    this.change({ record: named, needsName: false });
    showToast({ kind: 'success', title: '保存成功' });
    return true;
  }

  /** Offered to screens; none calls it. */
  async handlePickAvatar(): Promise<void> {
    const { record } = this.current();
    if (!record) return;
    try {
      if (!(await requestPermission('photos'))) return void refuse('需要相册权限才能选择图片');
      const [picture] = await pickImages({ limit: 1 });
      if (!picture) return;
      const pictured = { ...record, avatar_url: await keptAddress(await compressImage(picture.uri)) };
      await currentUser.write(pictured);
      this.change({ record: pictured });
      showToast({ kind: 'success', title: '头像更新成功' });
    } catch (error) {
      console.error('Avatar pick error:', error);
      refuse('选择头像失败');
    }
  }
}

/** Asks the backend for the signed-in user. Returns null on failure. */
async function askBackend(isWanted: () => boolean): Promise<NetUser | null> {
  const hasEnded = createSessionEndCheck();
  try {
    const { code, data } = await readEnvelope<Record<string, unknown>>(await apiFetch('/api/v1/user/me'));
    return code === 200 && data ? await adoptNetUser(data, () => hasEnded() || !isWanted()) : null;
  } catch {
    return null;
  }
}

/** Stores the name where the offline sign-in looks for it. */
async function recordForPhone(name: string, otherwise = ''): Promise<void> {
  const phone = (await userPhone.readStrict()) || otherwise;
  await setRealNameForPhone(phone, name);
  if ((await getRealNameForPhone(phone)) !== name) throw new Error('请稍后重试');
}
