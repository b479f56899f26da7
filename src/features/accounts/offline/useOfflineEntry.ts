import { useEffect, useState } from 'react';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { setAppMode } from '@/core/session/connectionMode';
import { userName } from '@/core/session/signedIn';
import { AGREEMENTS } from '@/core/start/agreements';
import { useAlert } from '@/ui/dialogs/AlertProvider';

import { useAuth } from '../AuthProvider';
import { isStoppedByUpdate } from '../entry/updateGate';
import { clearForNewPhoneNumber, failureText, logSignIn, openNetworkEdition } from './offlineEntry';
import { hasRealName, isPlaceholderName, resolveRealName, setRealNameForPhone } from './realNames';

const { title: AGREEMENT, flag: agreedFlag } = AGREEMENTS.offline;

/** Returns the state and actions of the offline edition's sign-in screen. */
export function useOfflineEntry() {
  const router = useSafeRouter();
  const alert = useAlert();
  const auth = useAuth();
  const [phone, setPhone] = useState('');
  const [hasAgreed, setAgreed] = useState(false);
  const [dialog, setDialog] = useState<'agreement' | 'name' | 'changePhone' | null>(null);
  const [isForgetting, setForgetting] = useState(false);

  useEffect(() => {
    const begin = (flag: string) => {
      if (flag === 'true') setAgreed(true);
      else setDialog('agreement');
    };
    void agreedFlag.read().then(begin);
  }, []);

  const agree = () => {
    setAgreed(true);
    setDialog(null);
    void agreedFlag.write('true').catch(() => undefined);
  };

  const disagree = () => {
    setAgreed(false);
    setDialog(null);
    void alert.showWarning(
      '无法登录',
      `需要同意《${AGREEMENT}》后才能使用本系统。\n\n如对本协议内容有疑问，可联系开发者咨询。`,
    );
  };

  /** Returns an error message, or null on success. */
  const enter = async (account: string): Promise<string | null> => {
    const { success, error } = await auth.login(account, '');
    if (!success) return error || '请重试';
    await setAppMode('offline');
    await logSignIn(account, 'success');
    router.replace('/(tabs)');
    return null;
  };

  const handleLogin = async () => {
    if (!hasAgreed) {
      setDialog('agreement');
      return;
    }
    const account = phone.trim();
    if (!account) {
      void alert.showWarning('提示', '请输入手机号');
      return;
    }
    if (await isStoppedByUpdate()) return;
    try {
      if (!(await hasRealName(account))) {
        setDialog('name');
        return;
      }
      await userName.write(await resolveRealName(account));
      const refusal = await enter(account);
      if (refusal) void alert.showError('登录失败', refusal);
    } catch (error) {
      console.error('[OfflineLogin] Login error:', error);
      void logSignIn(account, 'fail');
      void alert.showError('错误', failureText(error));
    }
  };

  const handleSetUsername = async (typed: string) => {
    const name = typed.trim();
    if (!name) {
      void alert.showWarning('提示', '请输入您的真实姓名');
      return;
    }
    if (isPlaceholderName(name)) {
      void alert.showWarning('提示', '请输入您的真实姓名，不能使用「管理员」等占位名称');
      return;
    }
    const account = phone.trim();
    setDialog(null);
    try {
      await userName.write(name);
      await setRealNameForPhone(account, name);
      if ((await enter(account)) === null) return;
    } catch (error) {
      console.error('[OfflineLogin] Login error:', error);
    }
    void alert.showError('错误', '设置失败，请重试');
  };

  const handleChangePhone = async () => {
    setForgetting(true);
    try {
      await clearForNewPhoneNumber();
      await auth.logout();
      setPhone('');
      setDialog(null);
      void alert.showSuccess('成功', '数据已清空，请使用新手机号登录');
    } catch (error) {
      console.error('Change phone error:', error);
      void alert.showError('错误', '更换手机号失败，请重试');
    }
    setForgetting(false);
  };

  return {
    phone,
    setPhone,
    hasAgreed,
    agree,
    disagree,
    dialog,
    openDialog: setDialog,
    closeDialog: () => setDialog(null),
    handleLogin,
    handleSetUsername,
    handleChangePhone,
    isForgetting,
    goNetwork: async () => router.replace(await openNetworkEdition()),
  };
}
