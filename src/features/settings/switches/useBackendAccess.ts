import { useState } from 'react';

import { getBackendUserAccessEnabled, setBackendUserAccessEnabled } from '@/core/backend/serverSettings';
import { getNetUser, isNetSessionActive } from '@/core/session/netToken';
import { isSuperAdministrator } from '@/core/session/roles';
import { showToast } from '@/ui';

import { useEachFocus } from '../useEachFocus';

const WHILE_ON =
  '已开启：普通用户可登录后台，但只能看到自己业务范围内的只读页面（客户 / 线索 / 统计 / 排行榜 / 提醒 / 消息 / 查重等）；用户管理、团队管理、系统配置、安全审计、导出管理等页面对普通用户隐藏，且接口层同样拒绝访问。App 内功能不受影响。';
const WHILE_OFF = '已关闭（默认）：普通用户无法登录管理后台，只能使用 App。';

/**
 * Returns the super administrator's switch for access to the management site; null for other users, and until
 * it is loaded.
 */
export function useBackendAccess() {
  const [value, setValue] = useState<boolean | null>(null);

  useEachFocus(async (isStill) => {
    const isOffered = (await isNetSessionActive()) && isSuperAdministrator((await getNetUser())?.role);
    const isOn = isOffered ? await getBackendUserAccessEnabled() : null;
    if (isStill()) setValue(isOn);
  });

  const onChange = async (isOn: boolean) => {
    setValue(isOn);
    if (await setBackendUserAccessEnabled(isOn)) {
      const text = isOn ? '普通用户现在可以登录后台（受限视图）' : '普通用户已不能登录后台';
      showToast({ kind: 'success', title: '已保存', text });
    } else {
      setValue(!isOn);
      showToast({ kind: 'error', title: '保存失败', text: '请稍后重试或联系超级管理员' });
    }
  };

  return value === null ? null : { value, hint: value ? WHILE_ON : WHILE_OFF, onChange };
}
