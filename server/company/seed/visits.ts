import { randomUUID } from 'node:crypto';

import type { Company } from '../base/company';
import { DAY } from '../base/time';
import { ago } from './moments';

const VISITS = 70;
/** Returns false for every sixth customer. */
const isVisited = (index: number) => index % 6 !== 3;

const notes = [
  '了解了用电量和现有合同，负责人愿意听方案。',
  '送去报价单，等财务核对后答复。',
  '电话约好下周见面，先把电费单拍照发来。',
  '现场看了配电房，白天用电占七成，适合分时电价。',
  '负责人出差，和前台留了联系方式。',
  '讲解了续约流程和国网核验步骤。',
  '客户在比较两家报价，重点看偏差考核。',
];

interface Visited {
  id: string;
  owner: string;
  status: string;
  lat: number | null;
  lng: number | null;
  created_at: number;
}

/** Adds a first visit soon after each customer was created, and a recent second one for some. */
export function seedVisits({ db, time }: Company): void {
  const customers = db
    .all<Visited>(
      `SELECT id, owner_id AS owner, status, lat, lng, created_at FROM customers WHERE owner_id IS NOT NULL ORDER BY id`,
    )
    .filter((_, index) => isVisited(index));
  for (let n = 0; n < VISITS; n += 1) {
    const customer = customers[n % customers.length]!;
    const isFirst = n < customers.length;
    const age = Math.round((time.now() - customer.created_at) / DAY);
    const isOnSite = n % 3 > 0;
    const visited = ago(
      time,
      Math.floor(age * (isFirst ? 0.9 : 0.2)),
      `${10 + (n % 8)}:${10 + (n % 5) * 10}`,
    );
    db.insert('customer_timeline', {
      id: randomUUID(),
      customer_id: customer.id,
      fields: {
        type: isOnSite ? '实地拜访' : '电话拜访',
        title: isFirst ? '首次沟通' : customer.status,
        content: notes[n % notes.length],
        visitResult: isFirst ? '待跟进' : customer.status,
        ...(isOnSite &&
          customer.lat !== null && { locationLatitude: customer.lat, locationLongitude: customer.lng }),
      },
      created_by: customer.owner,
      visited_at: visited,
      updated_at: visited,
    });
  }
  db.run(
    `UPDATE customers SET updated_at = max(updated_at,
       coalesce((SELECT max(visited_at) FROM customer_timeline v WHERE v.customer_id = customers.id), 0))`,
  );
}
