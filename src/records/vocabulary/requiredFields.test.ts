import { expect, it } from 'vitest';

import { validateSignedRequired, validateVisitRequired } from './requiredFields';

const complete = {
  monthlyVolume: 5000,
  contactName: '张三',
  contactPhone: ' 13800138000 ',
  legalPersonName: '李四',
  legalPersonPhone: '0998-1234567',
  businessType: '工厂',
  renewalStatus: '过期未续签',
};

it.each([
  [{}, null],
  [{ monthlyVolume: ' ', contactName: '' }, '请输入电量（月预估用电量）'],
  [{ contactPhone: '1380013800' }, '对接人手机号格式不正确（需 11 位手机号）'],
  [{ legalPersonPhone: '' }, '请输入法人手机号'],
  [{ legalPersonPhone: '', businessType: '机关单位' }, null],
  [{ renewalStatus: '今年年底要续约' }, '请选择合同流程进度'],
])('a signed customer with %j is told %j', (changes, message) => {
  expect(validateSignedRequired({ ...complete, ...changes })).toBe(message);
});

it('a visit needs its next follow-up only where the form asks for it', () => {
  expect(validateVisitRequired({ content: ' ', followUpDate: '2026-03-05' })).toBe('请输入拜访内容');
  expect(validateVisitRequired({ content: '已见面' })).toBe('请选择预约跟进日期');
  expect(validateVisitRequired({ content: '已见面', showFollowUpSchedule: false })).toBeNull();
});
