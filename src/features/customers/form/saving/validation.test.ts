import { expect, it } from 'vitest';

import { type CustomerForm, newCustomerForm } from '../customerFormState';
import { validateCustomerForm } from './validation';

const complete: CustomerForm = {
  ...newCustomerForm(),
  shopSignName: '天山酒店',
  region: '疏勒县',
  businessType: '酒店',
  visitType: '实地拜访',
  content: '见到经理',
  followUpDate: '2026-03-06',
  monthlyVolume: '12',
  address: '人民路 1 号',
};
const signed: Partial<CustomerForm> = {
  status: '我方已签约',
  contactName: '张经理',
  phone: '13800138000',
  legalPersonName: '李总',
  legalPersonPhone: '13900139000',
  renewalStatus: '过期未续签',
};

it.each<[string | null, Partial<CustomerForm>, field?: keyof CustomerForm]>([
  [null, {}],
  ['请输入门头名称', { shopSignName: ' ', region: '' }, 'shopSignName'],
  ['请选择所属地区', { region: '' }, 'region'],
  ['请输入地区名称', { region: '__custom__', customRegion: ' ' }, 'region'],
  ['请选择正式的客户状态后再保存', { status: '暂存', businessType: '' }, 'status'],
  ['请输入拜访内容', { content: ' ', followUpDate: '' }, 'content'],
  ['请选择预约跟进日期', { followUpDate: '' }, 'followUpDate'],
  [null, { followUpDate: '', status: '无意向' }],
  ['请填写客户地址', { address: '－ /— ' }, 'address'],
  ['请输入正确的手机号', { phone: '12345' }, 'phone'],
  ['请输入电量（月预估用电量）', { monthlyVolume: '约5' }, 'monthlyVolume'],
  [null, signed],
  ['请输入对接人姓名', { ...signed, contactName: ' ', phone: '' }, 'contactName'],
  ['对接人手机号格式不正确（需 11 位手机号）', { ...signed, phone: '12345' }, 'phone'],
  ['请输入法人手机号', { ...signed, legalPersonPhone: '' }, 'legalPersonPhone'],
  [null, { ...signed, legalPersonPhone: '', businessType: '医疗机构' }],
  ['请选择合同流程进度', { ...signed, renewalStatus: '已完成次年续签' }, 'contractProcess'],
  ['请选择合同流程进度', { ...signed, renewalStatus: '今年年底要续约' }, 'contractProcess'],
  ['请选择合同到期日期', { status: '竞品已签约' }, 'contractExpiryDate'],
  ['请选择续约日期', { status: '竞品已签约', contractExpiryDate: '2027-12-31' }, 'renewalDate'],
])('validating the form returns %s', (message, changes, field) => {
  expect(validateCustomerForm({ ...complete, ...changes })).toEqual(message && { field, message });
});

it('accepts an invalid phone number that was stored before', () => {
  for (const stored of [complete, { ...complete, ...signed }]) {
    expect(validateCustomerForm({ ...stored, phone: '0998-2512345' }, false)).toBeNull();
  }
});
