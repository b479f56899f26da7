import { expect, it } from 'vitest';

import { checkPasswordLocal, WEAK_PASSWORDS } from './passwordRules';

const SHORT = '密码至少 8 位';
const BLANK = '密码不能包含空格';
const MIXED = '密码必须同时包含字母和数字';
const WEAK = '密码过于简单，请换一个（不要用常见弱密码）';
const OWN_PHONE = '密码不能包含本人手机号';

it.each([
  [undefined, undefined, SHORT],
  ['a 1', undefined, SHORT],
  ['password　1', undefined, BLANK],
  ['kunlunshan', undefined, MIXED],
  ['20262026', undefined, MIXED],
  ['昆仑山脉２０２６', undefined, MIXED],
  ['xPassW0rdx', undefined, WEAK],
  ['my-kelvane-77', undefined, WEAK],
  ['Kunlun345678', '137 1234-5678', OWN_PHONE],
  ['Kunlun345678', '45678', ''],
  ['Kunlun345678', undefined, ''],
])('password %s with phone %s gives "%s"', (password, phone, msg) => {
  expect(checkPasswordLocal(password, phone)).toEqual({ ok: msg === '', msg });
});

it('refuses every password that contains a listed weak one', () => {
  expect(WEAK_PASSWORDS).toHaveLength(30);
  for (const weak of WEAK_PASSWORDS) expect(checkPasswordLocal(`Xy9#${weak}zzzz`).msg).toBe(WEAK);
});
