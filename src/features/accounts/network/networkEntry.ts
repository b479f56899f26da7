import { apiFetch } from '@/core/backend/apiClient';
import { type ApiEnvelope, readEnvelope } from '@/core/backend/envelope';
import { reasonOf } from '@/core/lib/errors';
import { collectGpsPayload } from '@/core/location/gpsPayload';
import { olderCachedPassword, userPhone } from '@/core/session/signedIn';
import { AGREEMENTS } from '@/core/start/agreements';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { isStoppedByUpdate } from '../entry/updateGate';
import { captchaPayload, type HumanCheck } from '../humanCheck/humanCheck';
import { checkPasswordLocal } from '../passwords/passwordRules';
import { saveCredential } from '../passwords/savedCredential';
import { applySession } from './networkSession';

/**
 * Signing in to the network edition, registering, and requesting a new password: validation, requests and
 * messages.
 */

export interface EntryForm {
  phone: string;
  password: string;
  confirm: string;
  realName: string;
}

/** What the actions need from their screen. */
interface EntryScreen {
  alert: AlertOperations;
  check: HumanCheck;
  /** The checkbox of the agreement. */
  consent: { isTicked: boolean; tick(): void; openAgreement(): void };
}

/** With a `route`, the session is stored and this screen opens next. */
type EntryOutcome = { route: string } | 'stays' | 'review';

const PHONE = /^1\d{10}$/;
const NO_BACKEND = '网络错误，请确认后端已启动';

const post = (path: string, body: object) =>
  apiFetch(`/api/v1/auth/${path}`, { method: 'POST', body: JSON.stringify(body) });

/** Stores the phone number, and removes the copy of the password that older versions stored. */
async function rememberPhone(phone: string): Promise<void> {
  await userPhone.write(phone).catch(() => undefined);
  await olderCachedPassword.remove().catch(() => undefined);
}

const hasAgreed = async () => (await AGREEMENTS.network.flag.read()) === 'true';

function refusalOf({ code, error }: ApiEnvelope): [title: string, text: string] {
  if (code === 'CITY_LIMIT') {
    return ['安全拦截', error || '检测到异常登录地点，请联系管理员处理后再试。'];
  }
  if (error?.includes('绑定其它设备') || error?.includes('已绑定其他设备')) {
    return [
      '设备锁定',
      '当前账号已绑定其它设备。如需更换设备，请联系管理员在后台「登录锁定」页同意解绑后重试。',
    ];
  }
  return ['登录失败', error || '手机号或密码错误'];
}

function missingCheckText({ failed, sms, smsSent }: ReturnType<HumanCheck['current']>): string {
  if (failed) return '验证码加载失败，请先点上方「验证码加载失败，点此重试」';
  return sms && !smsSent ? '请先完成图形验证并获取短信验证码' : '请先完成图形验证';
}

const warner =
  ({ alert }: Pick<EntryScreen, 'alert'>) =>
  (title: string, text: string): 'stays' => {
    void alert.showWarning(title, text);
    return 'stays';
  };

/** Signs in. `isPress` is false when the form is submitted automatically after the check was solved. */
export async function onLogin(form: EntryForm, screen: EntryScreen, isPress: boolean): Promise<EntryOutcome> {
  const { alert, check, consent } = screen;
  const stop = warner(screen);
  const position = collectGpsPayload();
  const solved = check.current();

  if (await isStoppedByUpdate()) return 'stays';
  if (!(await hasAgreed())) {
    consent.openAgreement();
    return stop('请先同意协议', '请阅读并勾选《用户协议与隐私政策》后再登录');
  }
  consent.tick();
  const phone = form.phone.trim();
  if (!phone || !form.password) return stop('提示', '请输入手机号和密码');
  if (!captchaPayload(solved)) return stop('提示', missingCheckText(solved));

  // The check may have been solved a while ago, so it is sent with the ticket of a newly loaded one. The next
  // attempt uses that new check.
  if (isPress && solved.drag && !solved.smsSent) await check.loadCaptcha();
  const ticket = solved.smsSent ? await check.newTicket() : check.current().ticket;
  try {
    const answer = await post('login', {
      phone,
      password: form.password,
      ...captchaPayload({ ...solved, ticket }),
      ...(await position),
      with_refresh: true,
    });
    const envelope = await readEnvelope(answer);
    if (answer.ok) {
      const route = await applySession(envelope);
      await rememberPhone(phone);
      await saveCredential(phone, form.password);
      return { route };
    }
    void alert.showError(...refusalOf(envelope));
  } catch (error) {
    void alert.showError('登录失败', reasonOf(error, NO_BACKEND));
    return 'stays';
  }
  await check.loadCaptcha();
  return 'stays';
}

/** Returns "review" when an administrator must approve the account first. */
export async function onRegister(form: EntryForm, screen: EntryScreen): Promise<EntryOutcome> {
  const { alert, check, consent } = screen;
  const stop = warner(screen);
  const { enabled, graphic, drag, id, ticket } = check.current();

  if (await isStoppedByUpdate()) return 'stays';
  const phone = form.phone.trim();
  const realName = form.realName.trim();
  if (!phone || !form.password) return stop('提示', '请输入手机号和密码');
  const { ok, msg } = checkPasswordLocal(form.password, form.phone);
  if (!ok) return stop('密码不符合要求', msg);
  if (form.password !== form.confirm) return stop('提示', '两次输入的密码不一致');
  if (!realName) return stop('提示', '请输入真实姓名（用户名）');
  if (await hasAgreed()) consent.tick();
  else if (!consent.isTicked) {
    consent.openAgreement();
    return stop('请先同意协议', '请阅读并勾选《用户协议与隐私政策》后再注册');
  }
  const needsDrag = enabled && graphic !== null;
  if (needsDrag && !drag) return stop('提示', '请先完成图形验证');

  try {
    const answer = await post('register', {
      phone,
      password: form.password,
      nickname: realName,
      real_name: realName,
      ...(needsDrag && { captchaId: id, captchaCode: JSON.stringify(drag), captchaTicket: ticket }),
    });
    const envelope = await readEnvelope(answer);
    if (answer.ok) {
      const route = await applySession(envelope);
      void alert.showSuccess('注册成功', '已自动登录，正在进入系统');
      await rememberPhone(phone);
      return { route };
    }
    if (envelope.code === 'PENDING_REVIEW') {
      void alert.showSuccess('注册成功', envelope.error || '请等待管理员审核通过后再登录');
      return 'review';
    }
    void alert.showError('注册失败', envelope.error || '注册未成功');
  } catch (error) {
    void alert.showError('注册失败', reasonOf(error, NO_BACKEND));
    return 'stays';
  }
  await check.loadCaptcha();
  return 'stays';
}

/** Requests an SMS code for the phone number in the form. */
export async function sendSms(
  { phone }: Pick<EntryForm, 'phone'>,
  { alert, check }: Pick<EntryScreen, 'alert' | 'check'>,
): Promise<void> {
  const { graphic, drag } = check.current();
  if (!PHONE.test(phone.trim())) void alert.showError('手机号有误', '请先填写正确的手机号');
  else if (graphic && !drag) {
    void alert.showWarning('请先完成图形验证', '为防止验证码被滥用，需要先通过图形验证');
  } else {
    const refusal = await check.requestSms(phone.trim());
    if (refusal) void alert.showError(refusal.title, refusal.text);
  }
}

/** Requests a new password from an administrator. Returns whether the request was accepted. */
export async function submitForgot(
  form: Pick<EntryForm, 'phone' | 'realName'>,
  { alert, check }: Pick<EntryScreen, 'alert' | 'check'>,
): Promise<boolean> {
  const { enabled, graphic, failed, drag, id, ticket } = check.current();
  const phone = form.phone.trim();
  const realName = form.realName.trim();
  if (!PHONE.test(phone)) {
    void alert.showError('手机号有误', '请输入正确的 11 位手机号');
    return false;
  }
  if (realName.length < 2) {
    void alert.showError('请填写真实姓名', '请填写本人真实姓名（至少 2 个字）');
    return false;
  }
  if (enabled && !drag && (graphic || failed)) {
    void alert.showWarning('请先完成图形验证', '为防止接口被滥用，需要先通过图形验证');
    return false;
  }
  try {
    const answer = await post('forgot-password', {
      phone,
      realName,
      ...(enabled && { captchaId: id, captchaCode: drag ? JSON.stringify(drag) : '' }),
      captchaTicket: ticket,
    });
    const { error, msg } = await readEnvelope(answer);
    if (answer.ok) {
      void alert.showSuccess('已提交', msg || '已收到申请，请等待管理员核对实名并重置密码后通知你');
      return true;
    }
    void alert.showError('提交失败', error || msg || '请稍后重试');
    void check.loadCaptcha();
  } catch {
    void alert.showError('网络错误', '请确认后端服务可用');
  }
  return false;
}
