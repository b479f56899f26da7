import { describe, expect, it } from 'vitest';

import {
  changedTimelineBody,
  denormNetCustomer,
  netCustomerChanges,
  newTimelineBody,
  normNetCustomer,
  normNetTimeline,
} from './customerMapping';

describe('reading a backend customer', () => {
  it("maps its fields to the app's names and keeps its other fields", () => {
    const customer = normNetCustomer({
      id: 'a',
      shopSignName: '老王烤肉',
      customerStatus: '已成交',
      contactPhone: '13800138000',
      contractDate: '2026-03-01T00:00:00.000+08:00',
      renewalDate: '2026/03/01',
      ownerUserId: 7,
      returnDate: null,
    });
    expect(customer).toMatchObject({
      name: '老王烤肉',
      shop_sign_name: '老王烤肉',
      shopSignName: '老王烤肉',
      status: '我方已签约',
      customerStatus: '我方已签约',
      phone: '13800138000',
      contract_date: '2026-03-01',
      renewal_date: '2026/03/01',
      created_by: 7,
      returnDate: null,
    });
    expect('address' in customer).toBe(false);
  });

  it.each([
    ['竞品已签约', '竞品已签约'],
    ['', ''],
    [undefined, '待跟进'],
    ['constructor', 'constructor'],
  ])('maps the status %j to %j', (customerStatus, status) => {
    expect(normNetCustomer({ id: 'a', customerStatus }).status).toBe(status);
  });
});

describe('creating a customer', () => {
  it('always sends a status and source, and omits other empty fields', () => {
    expect(denormNetCustomer({})).toEqual({ customerStatus: '待跟进', source: '录入' });
    expect(
      denormNetCustomer({
        id: 'x',
        phone: '',
        contact_phone: '138',
        needs_green_power: false,
        wechat: null,
        status: '',
      }),
    ).toEqual({ contactPhone: '138', needsGreenPower: false, customerStatus: '', source: '录入' });
  });
});

describe('updating a customer', () => {
  it.each([
    [{ status: '有意向' }, { customerStatus: '有意向' }],
    [
      { follow_up_date: '', follow_up_time: null },
      { followUpDate: '', followUpTime: null },
    ],
    [{ phone: '', contact_phone: '138' }, { contactPhone: '138' }],
    [{ last_visit_at: '2026-01-01', id: 'x', isDraft: false, address: undefined }, {}],
  ])('sends %j as %j', (changes, body) => {
    expect(netCustomerChanges(changes)).toEqual(body);
  });
});

describe('timeline entries', () => {
  it('are read as visits with camelCase and snake_case fields', () => {
    const visit = normNetTimeline({
      id: 't',
      customerId: 'c',
      createdAt: '2026-03-01T10:00:00+08:00',
      createdBy: '139',
    });
    const visitDate = '2026-03-01T10:00:00+08:00';
    expect(visit).toMatchObject({
      visitDate,
      visit_date: visitDate,
      images: [],
      status: '',
      created_by: '139',
    });
  });

  it('get defaults when created and contain only changed fields when updated', () => {
    expect(JSON.parse(JSON.stringify(newTimelineBody('c', {})))).toEqual({
      customer_id: 'c',
      type: 'visit',
      title: '跟进',
      content: '',
      mediaUrls: [],
    });
    expect(JSON.parse(JSON.stringify(changedTimelineBody({ content: '改', images: [] })))).toEqual({
      content: '改',
      mediaUrls: [],
    });
  });
});
