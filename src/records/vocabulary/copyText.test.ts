import { expect, it } from 'vitest';

import { buildCustomerCopyText } from './copyText';

it('copies only filled-in customer fields, grouped by section', () => {
  const text = buildCustomerCopyText({
    company_name: '新华商贸有限公司',
    shop_sign_name: ' 新华超市 ',
    phone: '无',
    status: 'signed',
    pricing_mode: '分时',
    peak_price: 0.35,
    monthly_volume: 5000,
    contract_price: '0.4元',
    contract_date: '2026-06-30T16:00:00.000Z',
    contract_expiry_date: '长期',
    competitor_expiry_date: '2026-12-31',
    notes: '先打电话\n再上门',
  });
  expect(text).toBe(`【客户信息】新华商贸有限公司
【基本信息】
门头名称：新华超市
【业务信息】
客户状态：已签约
定价模式：峰平谷分时电价
【价格信息】
高峰价：0.35元
月用量：5000
【合同信息】
合同日期：2026-07-01
合同价格：0.4元
合同到期：长期
【竞品信息】
对手到期：2026-12-31
【备注】
先打电话
再上门`);
});

it('copies a single line for a customer without details', () => {
  expect(buildCustomerCopyText({ address: ' -- ', notes: 'null' })).toBe('【客户信息】未命名客户');
  expect(buildCustomerCopyText(null)).toBe('');
});

it.each([
  ['tou', '平价：0.25元'],
  ['fixed', '合同价格：0.28元'],
])('copies the agreed price but not the suggested one in pricing mode %s', (mode, price) => {
  const suggested = { peak_price: 0.3675, flat_price: 0.21, valley_price: 0.0525, contract_price: 0.21 };
  const agreed = mode === 'tou' ? { peak_price: 0.4375, flat_price: 0.25 } : { contract_price: 0.28 };
  const text = buildCustomerCopyText({ pricing_mode: mode, ...suggested, ...agreed });
  expect(text).toContain(price);
  expect(text).not.toContain('0.21元');
});
