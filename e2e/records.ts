/** Records of every kind: demo data on the backend, and a backup with the same ids for the offline edition. */
import { customerId } from '../server/company/seed/customers';
import { leadId } from '../server/company/seed/leads';
import { people } from '../server/company/seed/people';
import { DAY } from '../server/company/base/time';
import type { TestCompany } from '../server/testing';
import { picture } from './stage';

export const PICTURE = `data:image/png;base64,${picture('').buffer.toString('base64')}`;

export type Records = Awaited<ReturnType<typeof stageRecords>>;

/** Adds a customer and a lead that only have a name, and returns the ids with which the tests open screens. */
export async function stageRecords(company: TestCompany) {
  const add = async (path: string, fields: object): Promise<string> =>
    (await company.as(people.wangLei).post(`/api/v1/${path}`, fields)).data.id;
  const idOf = (rows: string) => company.db.one<{ id: string }>(`SELECT id FROM ${rows}`)!.id;
  return {
    customer: customerId(0),
    bareCustomer: await add('customers', { shopSignName: '无名小店' }),
    lead: leadId(0),
    bareLead: await add('leads', { shopSignName: '无名作坊' }),
    trip: idOf('driving_records ORDER BY rowid'),
    message: idOf(`messages WHERE title = '周五销售例会'`),
  };
}

/** Returns the backup that is imported to fill the offline edition. */
export function backupOf({ time }: TestCompany, ids: Records) {
  const day = (ahead: number) => time.day(time.now() + ahead * DAY);
  const now = new Date(time.now()).toISOString();
  const made = { created_by: '王磊', created_at: now, updated_at: now };
  const place = { address: '喀什地区喀什市解放北路12号', latitude: 39.47, longitude: 75.99 };
  const customer = (id: string, name: string, status: string, more: object) => ({
    id,
    shop_sign_name: name,
    company_name: `喀什${name}有限公司`,
    contact_name: '买买提·艾力',
    phone: `1990000100${id.at(-1)}`,
    business_type: '工厂',
    route: '喀什市',
    monthly_volume: 12.5,
    status,
    ...place,
    created_by: '王磊',
    createdAt: now,
    updatedAt: now,
    ...more,
  });
  const lead = { customer_name: '华盛汽修厂', phone: '19900002000' };
  const data = {
    version: '1.0.0',
    exportDate: now,
    customers: [
      customer(ids.customer, '金穗面粉厂', '有意向', { site_photos: [PICTURE], follow_up_date: day(0) }),
      customer(customerId(1), '天缘大酒店', '我方已签约', {
        contract_expiry_date: day(20),
        renewal_date: day(5),
        latitude: 39.48,
      }),
      customer(customerId(2), '天缘大酒店', '到期未续约', {
        contract_expiry_date: day(-10),
        latitude: 39.46,
      }),
      { id: ids.bareCustomer, shop_sign_name: '无名小店' },
    ],
    visits: [
      {
        id: 'visit_1',
        customer_id: ids.customer,
        visit_date: day(0),
        visit_type: '实地拜访',
        status: '有意向',
        content: '看了配电房，白天用电占七成。',
        ...made,
      },
      { id: 'visit_2', customer_id: ids.bareCustomer, visit_date: day(-1), created_at: now },
    ],
    outcallCustomers: [
      { id: ids.lead, ...lead, ...place, region: '喀什市', customer_status: '有意向', ...made },
      { id: ids.bareLead, customer_name: '无名作坊' },
    ],
    leadFollowups: [
      {
        id: 'call_1',
        customer_id: ids.lead,
        ...lead,
        type: '电话',
        content: '负责人在忙，明天再打。',
        ...made,
      },
    ],
    appointments: [
      {
        id: 'appointment_1',
        customerId: ids.lead,
        customerName: lead.customer_name,
        phone: lead.phone,
        region: '喀什市',
        address: place.address,
        notes: '带报价单',
        appointmentDate: day(0),
        appointmentTime: '16:00',
        status: 'pending',
        ...made,
      },
    ],
    reminders: [
      {
        id: 'reminder_1',
        customer_id: ids.customer,
        customer_name: '金穗面粉厂',
        content: '电话确认拜访时间',
        reminder_time: `${day(0)} 18:00`,
        appointment_date: day(0),
        appointment_time: '18:00',
        status: 'pending',
        effective_status: 'active',
        ...made,
      },
    ],
    fuelDrivers: [{ id: 'driver_1', name: '艾力' }],
    fuelRecords: [
      {
        id: ids.trip,
        record_date: day(0),
        driver_id: 'driver_1',
        driver_name: '艾力',
        vehicle_type: 'fuel',
        mileage: 80,
        fuel_cost: 48,
        per_person_cost: 24,
        ...made,
      },
      { id: 'trip_2', record_date: day(0), driver_id: 'driver_1', mileage: 5 },
    ],
    photoRecords: [{ id: 'photo_1', photoUri: PICTURE, timestamp: now, createdAt: now, ...place }],
    messages: [
      {
        id: ids.message,
        type: 'system',
        title: '周五销售例会',
        content: '请带上拜访记录。',
        created_at: now,
      },
    ],
  };
  return { name: 'records.json', mimeType: 'application/json', buffer: Buffer.from(JSON.stringify(data)) };
}
