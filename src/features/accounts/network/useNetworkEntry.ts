import { useEffect, useEffectEvent, useRef, useState } from 'react';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useBackButton } from '@/core/navigation/focus';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { olderOfflineFlag, setAppMode } from '@/core/session/connectionMode';
import { offlineSignIn, userPhone } from '@/core/session/signedIn';
import { AGREEMENTS } from '@/core/start/agreements';
import { useAlert } from '@/ui/dialogs/AlertProvider';

import { type Auth, useAuth } from '../AuthProvider';
import { useHumanCheck } from '../humanCheck/useHumanCheck';
import {
  credentialStorageAvailable,
  hasSavedCredential,
  readCredentialUnlocked,
} from '../passwords/savedCredential';
import { type EntryForm, onLogin, onRegister, sendSms } from './networkEntry';

const EMPTY_FORM: EntryForm = { phone: '', password: '', confirm: '', realName: '' };

/** Shows the solved check for a moment before the form is submitted automatically. */
const AFTER_PASS_MS = 200;

/**
 * Enters the offline edition when a user is signed in there. Returns the next screen: its tabs or its sign-in.
 */
async function openOfflineEdition(enterOfflineMode: Auth['enterOfflineMode']): Promise<string> {
  const hasAgreed = (await AGREEMENTS.offline.flag.read()) === 'true';
  if (!hasAgreed || !(await offlineSignIn.read())) return '/offline-login';
  try {
    await setAppMode('offline');
    await enterOfflineMode();
    await olderOfflineFlag.write('true');
    return '/(tabs)';
  } catch {
    return '/offline-login';
  }
}

/** Returns the state and actions of the network edition's sign-in screen. */
export function useNetworkEntry() {
  const router = useSafeRouter();
  const alert = useAlert();
  const { enterOfflineMode } = useAuth();
  const { check, state: checkState } = useHumanCheck();
  const [mode, setMode] = useState<'login' | 'register'>('login');
  const [form, setForm] = useState(EMPTY_FORM);
  const [hasAgreed, setAgreed] = useState(false);
  const [dialog, setDialog] = useState<'agreement' | 'forgot' | null>(null);
  const canFill = useFirstRead(async () => credentialStorageAvailable() && hasSavedCredential(), false);
  const [isFilling, setFilling] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const isRunning = useRef(false);

  const isLogin = mode === 'login';
  /** A registration doesn't send an SMS code. */
  const offersSms = checkState.sms && isLogin;
  const change = (changes: Partial<EntryForm>) => setForm((present) => ({ ...present, ...changes }));
  const openAgreement = () => setDialog('agreement');

  const changeMode = (next: typeof mode) => {
    setMode(next);
    change({ confirm: '' });
  };

  /** Submits the form, one submission at a time. Does nothing once the screen is about to close. */
  const submit = async (isPress: boolean) => {
    if (isRunning.current) return;
    isRunning.current = true;
    // A pressed button shows its own progress.
    setBusy(!isPress);
    const consent = { isTicked: hasAgreed, tick: () => setAgreed(true), openAgreement };
    const screen = { alert, check, consent };
    const outcome = await (isLogin ? onLogin(form, screen, isPress) : onRegister(form, screen));
    if (typeof outcome === 'object') {
      setBusy(true);
      change({ password: '' });
      router.replace(outcome.route);
      return;
    }
    isRunning.current = false;
    setBusy(false);
    if (outcome === 'review') changeMode('login');
  };

  const ensureAgreement = useEffectEvent(async (agreed: string) => {
    if (agreed === 'true') {
      setAgreed(true);
      return;
    }
    await setAppMode('network').catch(() => undefined);
    router.replace('/startup-agreement');
  });
  useEffect(() => {
    void AGREEMENTS.network.flag.read().then((flag) => ensureAgreement(flag));
    void userPhone.read().then((phone) => {
      if (phone) setForm((present) => (present.phone ? present : { ...present, phone }));
    });
  }, []);

  useEffect(() => void check.loadCaptcha(), [check, mode]);

  const isPassed = checkState.drag !== null;
  const greetPass = useEffectEvent((): boolean => {
    if (dialog === 'forgot') void alert.showSuccess('验证通过', '请填写手机号与真实姓名后提交申请');
    else if (offersSms) void alert.showSuccess('验证通过', '可直接登录，或获取短信验证码');
    else return true;
    return false;
  });
  const submitByItself = useEffectEvent(() => submit(false));
  useEffect(() => {
    if (!isPassed || !greetPass()) return;
    const timer = setTimeout(() => void submitByItself(), AFTER_PASS_MS);
    return () => clearTimeout(timer);
  }, [isPassed]);

  useBackButton(() => changeMode('login'), !isLogin);

  const handleUnlockFill = async () => {
    setFilling(true);
    const credential = await readCredentialUnlocked();
    setFilling(false);
    if (!credential) {
      void alert.showWarning('验证未通过', '未能通过身份验证，密码未填充，请手动输入。');
      return;
    }
    change({ phone: credential.phone, password: credential.password });
    await userPhone.write(credential.phone).catch(() => undefined);
    // On a shared phone, this is the account that signed in last. A colleague might not notice and continue
    // under that name.
    if (form.phone && form.phone !== credential.phone)
      void alert.showWarning('请核对手机号', `已填入本机保存的账号 ${credential.phone}`);
  };

  const agree = () => {
    setAgreed(true);
    setDialog(null);
    void AGREEMENTS.network.flag.write('true').catch(() => undefined);
  };

  return {
    form,
    change,
    isLogin,
    toggleMode: () => changeMode(isLogin ? 'register' : 'login'),
    check,
    checkState,
    offersSms,
    sendSms: () => sendSms(form, { alert, check }),
    hasAgreed,
    toggleAgreed: () => setAgreed(!hasAgreed),
    agree,
    dialog,
    openAgreement,
    openForgot: () => setDialog('forgot'),
    closeDialog: () => setDialog(null),
    canFill,
    isFilling,
    handleUnlockFill,
    isBusy,
    submit: () => submit(true),
    goOffline: async () => router.replace(await openOfflineEdition(enterOfflineMode)),
  };
}
