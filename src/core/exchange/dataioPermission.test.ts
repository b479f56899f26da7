import { expect, it } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';

import { checkDataioPermission, explainExportDenial } from './dataioPermission';

const company = await companyForTests();
const CHECK = 'POST /api/v1/settings/check-dataio';

it.each<[string, number, object, object]>([
  ['an error', 403, { error: '没有权限' }, { msg: '没有权限', reason: 'denied' }],
  ['an error without a message', 500, {}, { msg: '权限校验未通过，请联系管理员', reason: 'denied' }],
  [
    'the answer "not allowed"',
    200,
    { data: { allowed: false } },
    { msg: '管理员未开放该权限，请联系管理员开通', reason: 'denied' },
  ],
  ['an answer without a decision', 200, { msg: '稍候' }, { msg: '稍候', reason: 'unknown' }],
])('treats %s as no permission', async (_, status, body, expected) => {
  company.faults.answer(CHECK, status, body);
  expect(await checkDataioPermission('customers', 'export')).toEqual({
    allowed: false,
    scope: 'self',
    ...expected,
  });
});

it("denies permission with a network reason when the backend can't be reached", async () => {
  company.faults.refuse(CHECK);
  expect(await checkDataioPermission('leads', 'import')).toMatchObject({ allowed: false, reason: 'network' });
});

it("follows the account's export permission, and explains a refusal", async () => {
  await signInOnPhone(company, '13900000005');
  company.db.update('users', '13900000005', { can_export: true });
  expect(await checkDataioPermission('customers', 'export')).toMatchObject({
    allowed: true,
    msg: '',
    reason: 'ok',
  });
  company.db.update('users', '13900000005', { can_export: false });
  const { reason, msg } = await checkDataioPermission('customers', 'export');
  const { title, body } = explainExportDenial(reason, msg);
  expect(title).toBe('这个账号没开通导出权限');
  expect(body).toMatch(/^「导出总开关」是允许的.*\n\n请管理员/);
});
