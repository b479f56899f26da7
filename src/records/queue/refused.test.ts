import { beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { cacheFolder, writeBytes } from '@/platform/fileSystem/index.node';
import { readSitePhotos } from '@/records/base/sitePhotos';
import {
  getAllLocalVisitsCached,
  getLocalCustomer,
  getLocalVisits,
  pendingCustomers,
  saveVisit,
  saveVisitedCustomer,
  updateLocalCustomer,
} from '@/records/customers';
import { changeCustomerFiles, filesPart, readShownFiles } from '@/records/files/customerFiles';
import { sitePhotosPart } from '@/records/files/photoParts';
import { changeSitePhotos } from '@/records/files/sitePhotoChanges';
import {
  addLocalOutcallCustomer,
  getLocalOutcallCustomer,
  pendingLeads,
  updateLocalOutcallCustomer,
} from '@/records/leads';

import { sendAgain, sendWaiting } from './index';

/** Records that the backend refuses while their user goes on working with them. */
const company = await companyForTests();
const ME = '13900000005';
const CUSTOMERS = '/api/v1/customers';
const TIMELINE = '/api/v1/customer-timeline';
const LEADS = '/api/v1/leads';
const REFUSAL = { code: 400, msg: '不行', message: '不行' };
type Fields = Record<string, unknown>;

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, ME);
});

const get = async (path: string) => (await company.as(ME).get(path)).data;
const named = async (name: string) =>
  (await get(`${CUSTOMERS}?keyword=${encodeURIComponent(name)}`)).customers as Fields[];
const contentsThere = async (id: unknown) =>
  ((await get(`${TIMELINE}?customer_id=${id}`)) as Fields[]).map(({ content }) => content);
const sendAll = () => sendWaiting([pendingCustomers, pendingLeads]);

let made = 0;
async function picture(): Promise<string> {
  const address = `${cacheFolder}${++made}.jpg`;
  await writeBytes(address, Uint8Array.from([0xff, 0xd8, 0xff, 0xe0, made]));
  return address;
}
const billOf = (file_uri: string) => {
  const file_name = file_uri.slice(cacheFolder.length);
  return {
    id: `bill_${file_name}`,
    file_name,
    file_uri,
    file_size: 5,
    file_type: 'image',
    customer_id: '',
    created_at: '',
  };
};

/** Creates a customer without signal, which is refused when its form is no longer open. */
async function refusedCustomer(name: string) {
  await company.offline();
  const parts = [
    sitePhotosPart({ added: [await picture()] })!,
    filesPart('bill', { added: [billOf(await picture())] })!,
  ];
  const visits = [{ content: '初访', visitType: '实地拜访', images: [await picture()] }];
  const saved = await saveVisitedCustomer(null, { shop_sign_name: name, phone: '1' }, visits, { parts });
  await company.online();
  company.faults.answer(`POST ${CUSTOMERS}`, 400, REFUSAL);
  await sendAll();
  return saved!.customer.id;
}
const shown = async (id: string) => {
  const visits = await getLocalVisits(id);
  return {
    photos: readSitePhotos((await getLocalCustomer(id))?.site_photos).length,
    bills: (await readShownFiles(id, 'bill'))?.length,
    visits: visits.map(({ content, images }) => [content, (images as unknown[]).length]),
  };
};

it('shows a refused customer in full, accepts additions and finally uploads it all once', async () => {
  const id = await refusedCustomer('被拒的店');
  expect(await shown(id)).toEqual({ photos: 1, bills: 1, visits: [['初访', 1]] });
  expect((await getAllLocalVisitsCached()).filter(({ customerId }) => customerId === id)).toHaveLength(1);

  // Its form stays open, and is saved again.
  const press = (phone: string) =>
    saveVisitedCustomer(id, { phone }, [{ content: '更正' }], { name: '被拒的店' });
  await expect(press('2')).rejects.toThrow('不行');
  await expect(press('3')).rejects.toThrow('不行');
  const visit = { id: 'local_visit_page', content: '再访', visitType: '电话拜访', images: [await picture()] };
  const order = { customerId: id, visitId: null, visit, changes: { wechat: 'dian' } };
  await expect(saveVisit(order)).resolves.toMatchObject({ isWaiting: true });
  await saveVisit({ ...order, visitId: visit.id, visit: { content: '三访' } });
  await changeSitePhotos(id, { added: [await picture()] });
  await changeCustomerFiles(id, 'bill', { added: [billOf(await picture())] });
  await expect(press('4')).rejects.toThrow('不行');
  expect(await shown(id)).toEqual({
    photos: 2,
    bills: 2,
    visits: [
      ['三访', 1],
      ['初访', 1],
    ],
  });

  company.faults.clear();
  await press('5');
  await sendAll();
  expect(await pendingCustomers.list()).toEqual([]);
  const [customer, ...others] = await named('被拒的店');
  expect(others).toEqual([]);
  expect(customer).toMatchObject({ contactPhone: '5', wechat: 'dian' });
  expect(customer!.sitePhotos).toHaveLength(2);
  expect((await contentsThere(customer!.id)).sort()).toEqual(['三访', '初访', '更正'].sort());
  expect(await get(`/api/v1/customer-files?customerId=${customer!.id}&kind=bill`)).toHaveLength(2);
});

it('a newer edit replaces the same field in a refused change, whatever name it uses', async () => {
  const { id } = (
    await company.as(ME).post(CUSTOMERS, { shopSignName: '店', remark: '甲', contactPhone: '1' })
  ).data;
  await company.offline();
  await updateLocalCustomer(id, { remark: '乙', phone: '2', status: '有意向', last_edited_by: '王磊' });
  await company.online();
  company.faults.answer(`PUT ${CUSTOMERS}`, 400, REFUSAL, 1);
  await sendAll();
  await updateLocalCustomer(id, { notes: '丙', contact_phone: '3' });
  const [refused] = await pendingCustomers.list();
  await sendAgain(pendingCustomers, refused!.key);
  expect(await get(`${CUSTOMERS}/${id}`)).toMatchObject({
    remark: '丙',
    contactPhone: '3',
    customerStatus: '有意向',
  });

  company.faults.answer(`PUT ${CUSTOMERS}`, 400, REFUSAL, 1);
  await company.offline();
  await updateLocalCustomer(id, { status: '无意向', last_edited_by: '王磊' });
  await company.online();
  await sendAll();
  // The name of the editor alone doesn't count as a change.
  await updateLocalCustomer(id, { status: '待跟进' });
  expect(await pendingCustomers.list()).toEqual([]);
});

it('a picture removed from a refused visit stays removed when the visit is corrected', async () => {
  const { id } = (await company.as(ME).post(CUSTOMERS, { shopSignName: '店' })).data;
  await company.offline();
  const images = [await picture(), await picture()];
  const visit = { content: '初访', visitType: '实地拜访', images };
  const saved = await saveVisit({ customerId: id, visitId: null, visit, changes: {} });
  await company.online();
  company.faults.answer(`POST ${TIMELINE}`, 400, REFUSAL, 1);
  await sendAll();
  const [first] = await getLocalVisits(id);
  expect(first!.images).toHaveLength(2);
  await company.offline();
  const change = { customerId: id, visitId: saved!.id, changes: {} };
  await saveVisit({ ...change, visit: { images: (first!.images as string[]).slice(1) } });
  await saveVisit({ ...change, visit: { content: '更正' } });
  await company.online();
  await sendAll();
  await sendAll();
  expect(await get(`${TIMELINE}?customer_id=${id}`)).toMatchObject([
    { content: '更正', mediaUrls: [expect.stringContaining('/uploads/')] },
  ]);
});

it('keeps refused pictures with their visit when more are added', async () => {
  const { id } = (await company.as(ME).post(CUSTOMERS, { shopSignName: '店' })).data;
  const visit = { content: '初访', visitType: '实地拜访', images: [await picture()] };
  company.faults.answer(`PUT ${TIMELINE}`, 400, REFUSAL, 1);
  const saved = await saveVisit({ customerId: id, visitId: null, visit, changes: {} });
  expect(saved!.failures).toMatchObject([{ reason: '不行', isKept: true }]);
  const [shownVisit] = await getLocalVisits(id);
  const images = [...(shownVisit!.images as string[]), await picture()];
  await saveVisit({ customerId: id, visitId: saved!.id, visit: { images }, changes: {} });
  await sendAll();
  expect(await pendingCustomers.list()).toEqual([]);
  expect((await get(`${TIMELINE}?customer_id=${id}`))[0].mediaUrls).toHaveLength(2);
});

it('sends a visit before its picture even while other files are being uploaded', async () => {
  const { id } = (await company.as(ME).post(CUSTOMERS, { shopSignName: '店' })).data;
  const release = company.faults.hold('POST /api/v1/customer-files');
  const adding = changeSitePhotos(id, { added: [await picture(), await picture()] });
  await vi.waitFor(() => expect(company.requests.at(-1)).toMatchObject({ path: '/api/v1/customer-files' }));
  const visit = { content: '初访', visitType: '实地拜访', images: [await picture()] };
  const saving = saveVisit({ customerId: id, visitId: null, visit, changes: {} });
  await vi.waitFor(async () => expect(await pendingCustomers.list()).toHaveLength(2));
  release();
  await Promise.all([adding, saving]);
  await sendAll();
  expect(await pendingCustomers.list()).toEqual([]);
  expect(await get(`${TIMELINE}?customer_id=${id}`)).toMatchObject([{ mediaUrls: [expect.any(String)] }]);
});

it('sends edits of a refused lead even if the lead had already arrived', async () => {
  company.faults.dropAnswer(`POST ${LEADS}`, 1);
  const lead = {
    id: 'pending_lead_unheard',
    name: '线索',
    phone: '1',
    remark: '甲',
    visibility: 'group',
  } as const;
  await addLocalOutcallCustomer(lead);
  company.faults.answer(`POST ${LEADS}`, 400, REFUSAL, 1);
  await sendAll();
  const [there] = (await get(LEADS)).list.filter(({ shopSignName }: Fields) => shopSignName === '线索');
  await company.as('13900000001').put(`${LEADS}/${there.id}`, { phone: '2' });
  await updateLocalOutcallCustomer(lead.id, { remark: '乙' });
  expect(await getLocalOutcallCustomer(lead.id)).toMatchObject({ remark: '乙' });
  await sendAll();
  expect(await pendingLeads.list()).toEqual([]);
  expect(await get(`${LEADS}/${there.id}`)).toMatchObject({ remark: '乙', contactPhone: '2' });
});
