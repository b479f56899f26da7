import { expect, it } from 'vitest';

import { normNetLead } from './leadMapping';

it("maps shopSignName to a lead's name and customerName to its company name", () => {
  expect(normNetLead({ id: '7', shopSignName: '新华超市', customerName: '新华商贸有限公司' })).toMatchObject({
    id: '7',
    name: '新华超市',
    customer_name: '新华超市',
    company_name: '新华商贸有限公司',
  });
  expect(normNetLead({ customer_name: '新华超市' })).toMatchObject({ name: '新华超市', company_name: '' });
});

it.each([
  [{ contactPhone: 'enc:v1:00:00', phone: '1' }, { phone: '' }],
  [{ phone: 13800138000 }, { phone: '13800138000' }],
  [{ electricityUsage: 0, electricity_usage: 5 }, { electricity_usage: 0 }],
  [{ fixedPrice: '', fixed_price: '0.4' }, { fixed_price: '0.4' }],
  [{ lat: 0, latitude: 39 }, { latitude: 0 }],
  [{ latitude: 39.5 }, { latitude: 39.5 }],
  [{ marketStatus: '已入市' }, { entry_status: '已入市', market_status: '已入市' }],
  [
    { remark: '年后再谈', notes: '旧' },
    { remark: '年后再谈', notes: '年后再谈', last_note: '年后再谈' },
  ],
  [
    { customerStatus: '' },
    {
      customer_status: '待跟进',
      entry_status: '未入市',
      price_mode: '固定价',
      status: '未联系',
      owner_user_id: null,
    },
  ],
])('maps the backend fields %j to the lead fields %j', (net, lead) => {
  expect(normNetLead(net)).toMatchObject(lead);
});
