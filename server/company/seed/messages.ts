import { randomUUID } from 'node:crypto';

import type { Company } from '../base/company';
import type { NewMessage } from '../messages/records';
import { ago, at } from './moments';
import { people } from './people';

const { wangLei, liNa, chenGang, sunTao, wuJing } = people;
const salespeople = [wangLei, liNa, chenGang, sunTao, wuJing];

/** Adds two broadcasts, and three messages for each salesperson; the older ones are read. */
export function seedMessages({ db, time }: Company): void {
  const write = (to: string | null, days: number, message: NewMessage, readers: string[] = []) => {
    const { customerId, ...texts } = message;
    const id = randomUUID();
    const created = ago(time, days, '08:30');
    db.insert('messages', { id, user_id: to, ...texts, customer_id: customerId, created_at: created });
    for (const reader of readers) db.insert('message_marks', { message_id: id, user_id: reader, read: true });
  };

  const prices = '下月起执行新的分时电价，报价前请先核对最新的价格表。';
  write(null, 9, { type: 'system', title: '分时电价调整通知', content: prices }, salespeople);
  write(null, 1, {
    type: 'system',
    title: '周五销售例会',
    content: '周五 17:00 在三楼会议室，请带上本周拜访记录。',
  });

  for (const id of salespeople) {
    // Salespeople without customers get a message about one of their team's.
    const customer = db.one<{ id: string; name: string }>(
      `SELECT c.id, coalesce(c.shop_sign, c.company_name) AS name FROM customers c JOIN users o ON o.id = c.owner_id
       WHERE o.team_id = (SELECT team_id FROM users WHERE id = ?) ORDER BY o.id <> ?, c.rowid`,
      id,
      id,
    );
    write(id, 12, { type: 'approval', title: '入队申请已通过', content: '欢迎加入团队。' }, [id]);
    write(id, 3, { type: 'system', title: '请补全客户资料', content: '缺少地址的客户不会显示在地图上。' }, [
      id,
    ]);
    write(id, 0, {
      type: 'followup',
      title: '客户等待回访',
      content: `${customer?.name ?? '客户'}想了解明年的电价，请尽快联系。`,
      customerId: customer?.id,
    });
  }
}

/** Adds 王磊's notes to himself, one of each status. */
export function seedForgetReminders({ db, time }: Company): void {
  const rows: [days: number, status: string, title: string, note?: string][] = [
    [2, 'pending', '给财务交上月的油票', '过路费发票一起带上'],
    [-1, 'triggered', '问经理要新的报价表'],
    [-3, 'completed', '把签好的合同寄回公司'],
    [-5, 'cancelled', '预订去县里的车'],
  ];
  for (const [days, status, title, note] of rows) {
    const due = at(time, days, '09:00');
    db.insert('forget_reminders', {
      id: randomUUID(),
      user_id: wangLei,
      title,
      note,
      remind_at: time.iso(due),
      due_at: due,
      status,
      triggered_at: status === 'triggered' ? due : null,
    });
  }
}
