import { randomUUID } from 'node:crypto';

import type { Company } from '../base/company';
import { addDrivingRecord } from '../driving/routes';
import { addRouteEntry, resolveRouteEntry } from '../maps/routes';
import { customerId } from './customers';
import { ago, at } from './moments';
import { people } from './people';

/** Adds 王磊's appointments: one missed, one kept, the others ahead. */
export function seedReminders({ db, time }: Company): void {
  const rows: [days: number, clock: string, customer: number, content: string, status?: string][] = [
    [-2, '16:00', 9, '送报价单'],
    [-1, '10:30', 2, '核对合同用电量', 'completed'],
    [0, '15:30', 3, '当面讲解分时电价'],
    [0, '18:00', 0, '电话确认拜访时间'],
    [1, '10:00', 6, '和总务处谈续约'],
    [4, '11:30', 14, '带合同去签字'],
  ];
  for (const [days, clock, customer, content, status] of rows) {
    const created = ago(time, 3, '17:00');
    db.insert('reminders', {
      id: randomUUID(),
      reminder_time: time.minute(at(time, days, clock)),
      customer_id: customerId(customer),
      fields: { content },
      status: status ?? 'pending',
      created_by: people.wangLei,
      created_at: created,
      updated_at: created,
    });
  }
}

const drivers = ['艾力·吾买尔', '王磊', '张师傅'];
const notes = ['走访城区客户', '送合同', '县里看配电房', '接客户看样板', ''];
const RECORDS = 15;
/** Records that are business trips, with where they went. */
const trips: Record<
  number,
  { destination: string; mileage: number; highwayMileage: number; tollFee: number }
> = {
  4: { destination: '和田市', mileage: 520, highwayMileage: 430, tollFee: 95 },
  10: { destination: '阿克苏市', mileage: 470, highwayMileage: 410, tollFee: 88.5 },
};

export function seedDrivingCosts(company: Company): void {
  const { db, time } = company;
  const ids = drivers.map((name) => {
    const id = randomUUID();
    db.insert('drivers', { id, name, created_by: people.wangLei });
    return id;
  });
  for (let n = 0; n < RECORDS; n += 1) {
    const written = ago(time, n * 3, '19:00');
    const record = {
      recordDate: time.day(written),
      driverId: ids[n % 3],
      driverName: drivers[n % 3],
      vehicleType: ['fuel', 'ev', 'hybrid'][(n + Math.floor(n / 3)) % 3],
      mileage: 28 + ((n * 17) % 90),
      note: notes[n % notes.length],
      ...(trips[n] && { businessTrip: true, ...trips[n] }),
    };
    addDrivingRecord(company, n % 5 === 3 ? people.liNa : people.wangLei, record, written);
  }
}

/** Adds 王磊's temporary route. The position of the last entry can't be found. */
export function seedAdHocRoute(company: Company): void {
  const rows = [
    ['喀什昆仑纺织有限公司', ''],
    ['疏勒县丰收冷库', '疏勒县胜利南路 18 号'],
    ['喀什市人民法院', ''],
    ['老马修理厂', '加油站对面'],
  ] as const;
  for (const [name, address] of rows) {
    resolveRouteEntry(company, addRouteEntry(company, people.wangLei, name, address));
  }
}
