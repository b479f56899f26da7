import { beforeEach, expect, it } from 'vitest';

import { eventually, outsideForTests } from '@/core/testing';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import { addLocalOutcallCustomers, getLocalOutcallCustomer, saveCachedCustomers } from '@/records/leads';

import { getSearchRecords } from '../history/searchRecords';
import { CHAT, offlineWithModel, replying } from '../testing';
import { BatchSearch } from './BatchSearch';

const outside = await outsideForTests();

let batch: BatchSearch;
beforeEach(async () => {
  await offlineWithModel();
  await saveCachedCustomers([
    { id: 'copy', name: '古城', customer_name: '', phone: '' },
    { id: '0', name: '旧名', customer_name: '', phone: '' },
  ]);
  const names = ['昆仑纺织', '无名', 'ABC', '核桃', '棉业', '面粉'];
  await addLocalOutcallCustomers(names.map((name, index) => ({ id: String(index), name })));
  batch = new BatchSearch();
  await batch.load();
});

it('lists cached leads first and selects at most five', () => {
  expect(batch.current().shown.slice(0, 2)).toMatchObject([{ label: '古城' }, { label: '昆仑纺织' }]);
  batch.toggleAll();
  batch.toggle(batch.current().shown[6]!.value);
  expect(batch.current().selected).toHaveLength(5);
  batch.toggleAll();
  expect(batch.current().selected).toEqual([]);
  batch.setFilter('ab');
  batch.toggleAll();
  expect(batch.current().selected).toEqual(['2']);
});

it('looks up selected leads that the filter hides, and fills in only stored ones', async () => {
  for (const id of ['1', '0', 'copy']) batch.toggle(id);
  batch.setFilter('核桃');
  const nothingUsable = replying(
    '{"companyName":"无名公司","contactPhone":"未找到","registeredCapital":"1万"}',
  );
  outside.faults.answer(({ body }) => JSON.stringify(body).includes('无名'), 200, nothingUsable);
  await batch.run();
  const [copy, lead, unknown] = batch.current().rows!;
  expect(unknown).toMatchObject({ loading: false, error: '未查询到工商信息' });

  await batch.fill('copy', copy!.info!);
  await batch.fill('0', lead!.info!);
  expect(shownAlerts.slice(-2).map(({ title }) => title)).toEqual(['填写失败', '填写成功']);
  expect(await getLocalOutcallCustomer('0')).toMatchObject({ name: '昆仑纺织', phone: '0998-2550112' });
  expect((await getSearchRecords()).map(({ companyName }) => companyName).sort()).toEqual([
    '古城',
    '昆仑纺织',
  ]);
});

it('continues after its results are closed, without reopening them', async () => {
  batch.toggle('0');
  const release = outside.faults.hold(CHAT);
  const running = batch.run();
  batch.closeResults();
  await batch.run();
  expect(batch.current()).toMatchObject({ rows: null, progress: { current: 0, total: 1 } });
  release();
  await running;
  expect(batch.current()).toMatchObject({ rows: null, progress: null });
  await eventually(async () => expect(await getSearchRecords()).toHaveLength(1));
});
