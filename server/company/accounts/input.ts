import { type Fields, textOf } from '../base/values';
import { badInput } from '../http/refusal';
import { passwordProblem } from './passwords';
import { isPersonName, isPhone } from './users';

/** These functions read account fields from a request body and reject invalid values. */

export function passwordIn(value: unknown, phone: string): string {
  const password = typeof value === 'string' ? value : '';
  const problem = passwordProblem(password, phone);
  if (problem) throw badInput(problem);
  return password;
}

export function phoneIn(body: Fields): string {
  const phone = textOf(body.phone);
  if (!isPhone(phone)) throw badInput('手机号格式不正确');
  return phone;
}

export function realNameIn(body: Fields): string | null {
  const name = textOf(body.realName);
  if (name && !isPersonName(name)) throw badInput('真实姓名应为 2 至 32 个字');
  return name;
}
