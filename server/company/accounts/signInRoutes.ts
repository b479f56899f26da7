import { distanceKm, type Point } from '../../shared/geo';
import type { Company } from '../base/company';
import { type Fields, numberOf, textOf } from '../base/values';
import type { Family } from '../http/family';
import { badInput, Refusal } from '../http/refusal';
import { anonymous, Answer, signedIn } from '../http/routes';
import { administrators, sendMessage } from '../messages/records';
import { createAccount, type Secrets, secretsOf, setPassword } from './accounts';
import {
  createCaptcha,
  humanCheckTables,
  requireCaptcha,
  requireGraphicCaptcha,
  sendSmsCode,
} from './humanCheck';
import { passwordIn, phoneIn, realNameIn } from './input';
import { passwordMatches } from './passwords';
import { openSession, refuseUnderMaintenance, renewSession, revokeSession, revokeSessions } from './sessions';
import { findUser, nameOf, type User, userRecord } from './users';

const refused = (code: string, text: string) => new Refusal(400, text, code);

function positionIn(body: Fields): Point | null {
  const [lng, lat] = [numberOf(body.gpsLng), numberOf(body.gpsLat)];
  return lng === null || lat === null ? null : { lng, lat };
}

const isOutside = (area: Secrets['allowedArea'], position: Point | null) =>
  !!area && !!position && distanceKm(area, position) > area.radiusKm;

/** Opens a session and returns the response to a sign-in or registration. */
function signedInAnswer(company: Company, user: User): Fields {
  const session = openSession(company, user.id);
  return {
    ...userRecord(user),
    token: session.token,
    refresh_token: session.refreshToken,
    session_expires_at: company.time.iso(session.expiresAt),
  };
}

export const signIn: Family = {
  tables: humanCheckTables,
  routes: [
    anonymous.get('/api/v1/auth/captcha', ({ company }) => createCaptcha(company)),

    anonymous.post('/api/v1/auth/sms-code', ({ company, body }) => ({
      id: sendSmsCode(company, phoneIn(body), body),
    })),

    anonymous.post('/api/v1/auth/login', async ({ company, body, device }) => {
      requireCaptcha(company, body);

      const phone = textOf(body.phone) ?? '';
      const password = typeof body.password === 'string' ? body.password : '';
      const right = await passwordMatches(password, secretsOf(company, phone)?.passwordHashes[0]);
      const user = findUser(company, phone);
      const secrets = secretsOf(company, phone);
      if (!right || !user || !secrets) throw refused('BAD_CREDENTIALS', '手机号或密码错误');
      if (secrets.pendingReview)
        throw refused('PENDING_REVIEW', '账号正在审核，请等待管理员审核通过后再登录');
      if (user.status !== 'enabled') throw refused('ACCOUNT_DISABLED', '账号已被禁用，请联系管理员');
      if (user.mustChangePassword && secrets.tempPasswordUsed) {
        throw refused('TEMP_PASSWORD_USED', '临时密码只能登录一次，请联系管理员重新重置');
      }
      if (secrets.boundDevice && secrets.boundDevice !== device.token) {
        throw refused('DEVICE_LOCKED', '当前账号已绑定其它设备');
      }
      if (isOutside(secrets.allowedArea, positionIn(body))) {
        throw refused('CITY_LIMIT', '检测到异常登录地点，请联系管理员处理后再试。');
      }
      refuseUnderMaintenance(company, user.role);

      if (user.mustChangePassword) company.db.update('users', user.id, { temp_password_used: true });
      return signedInAnswer(company, user);
    }),

    anonymous.post('/api/v1/auth/register', async ({ company, body }) => {
      requireGraphicCaptcha(company, body, true);
      refuseUnderMaintenance(company, 'user');
      const phone = phoneIn(body);
      const realName = realNameIn(body);
      const password = passwordIn(body.password, phone);
      const pendingReview = company.settings.get('register_review');
      await createAccount(company, {
        phone,
        password,
        displayName: textOf(body.nickname) ?? realName,
        realName,
        role: 'user',
        pendingReview,
      });
      const user = findUser(company, phone)!;
      if (!pendingReview) return signedInAnswer(company, user);
      sendMessage(company, administrators(company), {
        type: 'approval',
        title: '新账号待审核',
        content: `${nameOf(user)}（${phone}）注册了账号，等待审核`,
      });
      throw refused('PENDING_REVIEW', '注册成功，请等待管理员审核通过后再登录');
    }),

    anonymous.post('/api/v1/auth/forgot-password', ({ company, body }) => {
      requireGraphicCaptcha(company, body, false);
      const user = findUser(company, textOf(body.phone) ?? '');
      if (user?.realName && user.realName === textOf(body.realName)) {
        sendMessage(company, administrators(company), {
          type: 'approval',
          title: '忘记密码申请',
          content: `${user.realName}（${user.phone}）申请重置密码，请核对本人后处理`,
        });
      }
      return new Answer(null, { msg: '已收到申请，请等待管理员核对实名并重置密码后通知你' });
    }),

    anonymous.post('/api/v1/auth/refresh', ({ company, body }) => {
      const { token, expiresAt } = renewSession(company, textOf(body.refreshToken));
      return { token, session_expires_at: company.time.iso(expiresAt) };
    }),

    signedIn.post('/api/v1/auth/change-password', async ({ company, user, session, body }) => {
      const { passwordHashes } = secretsOf(company, user.id)!;
      const old = typeof body.oldPassword === 'string' ? body.oldPassword : '';
      if (!(await passwordMatches(old, passwordHashes[0]))) throw badInput('原密码不正确');
      const password = passwordIn(body.newPassword, user.phone);
      const known = await Promise.all(passwordHashes.map((hash) => passwordMatches(password, hash)));
      if (known.includes(true)) throw badInput('不能与最近 3 次使用过的密码相同');
      await setPassword(company, user.id, password);
      revokeSessions(company, user.id, session.id);
    }),

    signedIn.get('/api/v1/auth/me', ({ user }) => userRecord(user)),

    signedIn.get('/api/v1/auth/check-status', () => ({ ok: true })),

    signedIn.post('/api/v1/auth/location-heartbeat', ({ company, user, session, body }) => {
      const position = positionIn(body);
      if (!position) throw badInput('缺少位置');
      company.db.update('users', user.id, {
        last_lng: position.lng,
        last_lat: position.lat,
        last_located_at: company.time.now(),
      });
      if (!isOutside(secretsOf(company, user.id)!.allowedArea, position)) {
        return new Answer({ ok: true }, { forceRelogin: false });
      }
      revokeSession(company, session.id);
      const text = '检测到异常登录，请重新登录。';
      return new Answer(null, { code: 'FORCE_RELOGIN', msg: text, forceRelogin: true });
    }),

    signedIn.post('/api/v1/auth/app-open', ({ company, user }) => {
      company.db.run(
        'UPDATE users SET app_opens = app_opens + 1, last_open_at = ? WHERE id = ?',
        company.time.now(),
        user.id,
      );
    }),
  ],
};
