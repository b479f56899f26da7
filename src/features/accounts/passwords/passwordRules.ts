/**
 * Rules for new passwords. The app checks them while the user types, and the backend before storing a password.
 */

export const MIN_PASSWORD_LEN = 8;

/** Common passwords, and the name of this product. */
export const WEAK_PASSWORDS: readonly string[] = [
  ...['123456', '1234567', '12345678', '123456789', '1234567890', '111111', '000000', '112233'],
  ...['password', 'passw0rd', 'admin', 'admin123', 'administrator', 'root', 'qwerty', 'abc123'],
  ...['a123456', 'a12345678', 'iloveyou', 'letmein', 'welcome', '654321', '888888', '666666'],
  ...['kelvane', 'kelvane123', 'Kelvane', '123123', '5201314', 'woaini'],
];

/** Fewer digits aren't a phone number and would exclude too many passwords. */
const PHONE_TAIL = 6;

export interface PasswordCheckResult {
  ok: boolean;
  /** Message for the first broken rule; empty when there is none. */
  msg: string;
}

export function checkPasswordLocal(password: unknown, phone?: unknown): PasswordCheckResult {
  const text = String(password ?? '');
  const lower = text.toLowerCase();
  const digits = String(phone ?? '').replace(/\D/g, '');
  const rules: [isBroken: boolean, msg: string][] = [
    [text.length < MIN_PASSWORD_LEN, `密码至少 ${MIN_PASSWORD_LEN} 位`],
    [/\s/.test(text), '密码不能包含空格'],
    [!/[a-z]/i.test(text) || !/[0-9]/.test(text), '密码必须同时包含字母和数字'],
    [
      WEAK_PASSWORDS.some((weak) => lower.includes(weak.toLowerCase())),
      '密码过于简单，请换一个（不要用常见弱密码）',
    ],
    [digits.length >= PHONE_TAIL && text.includes(digits.slice(-PHONE_TAIL)), '密码不能包含本人手机号'],
  ];
  const msg = rules.find(([isBroken]) => isBroken)?.[1] ?? '';
  return { ok: msg === '', msg };
}
