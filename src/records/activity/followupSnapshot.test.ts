import { expect, it } from 'vitest';

import { condenseFollowups, type FollowupSources } from './followupSnapshot';

const condense = (sources: Partial<FollowupSources>) =>
  condenseFollowups({ cachedFollowups: [], followupRows: [], visits: [], ...sources }).c1;

const visit = (fields: object) => ({ customer_id: 'c1', ...fields });

it('takes the day, the note and the status from the latest record that has each', () => {
  const followups = [
    { customer_id: 'c1', type: '状态', content: '客户状态： 已签约', created_at: '2026-03-05T02:00:00Z' },
    { customer_id: 'c1', type: '标签', content: '标签：重点跟进', created_at: '2026-03-05T03:00:00Z' },
    {
      customer_id: 'c1',
      type: '电话',
      content: '打错了',
      created_at: '2026-03-06T03:00:00Z',
      _deleted: true,
    },
  ];
  const visits = [
    visit({
      visit_date: '2026-03-04',
      content: '门口见面',
      status: '有意向',
      created_at: '2026-03-04T02:00:00Z',
    }),
    visit({ visit_date: '2026-02-04', content: '第一次', created_at: '2026-03-04T09:00:00Z' }),
    visit({ content: '没有时间' }),
  ];
  expect(condense({ cachedFollowups: followups, visits })).toEqual({
    date: '2026-03-05',
    note: '门口见面',
    status: '已签约',
  });
});

it('orders records of one day by when they were written down, whatever form their times have', () => {
  const visits = [
    visit({
      visit_date: '2026-03-05',
      content: '下午',
      status: '我方已签约',
      created_at: '2026-03-05T08:00:00.000Z',
    }),
    visit({ visitDate: '2026-03-05T09:00:00+08:00', content: '上午', status: '有意向' }),
  ];
  expect(condense({ visits })).toMatchObject({ note: '下午', status: '我方已签约' });
  expect(condense({ visits: visits.toReversed() })).toMatchObject({ note: '下午', status: '我方已签约' });
});

it('files a record under its local day', () => {
  expect(
    condense({ followupRows: [visit({ contact_time: '2026-03-04T17:00:00Z', contact_type: '状态' })] }),
  ).toEqual({
    date: '2026-03-05',
    note: '',
    status: '',
  });
});

it('shows what somebody wrote, not what the app has noted by itself', () => {
  const visits = [
    visit({ visit_date: '2026-03-04', visit_type: '电话拜访', content: '周五再来' }),
    visit({ visit_date: '2026-03-05', visit_type: '实地拜访', content: '现场照片（拍照记录绑定）' }),
    visit({ visit_date: '2026-03-06', visit_type: '状态', content: '客户状态：待跟进 → 有意向' }),
  ];
  expect(condense({ visits })).toEqual({ date: '2026-03-06', note: '周五再来', status: '有意向' });
});

it('reads no status from a note of several lines', () => {
  const note = {
    customer_id: 'c1',
    type: '状态',
    content: '客户状态：已签约\n下周送合同',
    created_at: '2026-03-05',
  };
  expect(condense({ cachedFollowups: [note] })).toMatchObject({ note: '', status: '' });
});
