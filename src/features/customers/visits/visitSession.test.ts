import { people } from '~server/company/seed/people';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';

import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { getUserLocation } from '@/core/location/location';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { calendarBook } from '@/platform/calendar/index.node';
import { writeText } from '@/platform/fileSystem/index.node';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { imageDialogs } from '@/platform/imagePicker/index.node';
import { locationReceiver } from '@/platform/nativeLocation/index.node';
import type { Customer, CustomerFile } from '@/records/base/types';
import {
  addLocalCustomer,
  BOUND_PHOTO_NOTE,
  flushPendingCustomerOps,
  getLocalCustomer,
  getLocalCustomers,
  saveVisitedCustomer,
  storedCustomers,
  updateLocalCustomer,
} from '@/records/customers';
import {
  addLocalVisit,
  deleteLocalVisit,
  getLocalVisits,
  updateLocalVisit,
} from '@/records/customers/visits';
import { getCustomerBills } from '@/records/files/customerFiles';
import { getPhotoRecords, savePhotoRecords } from '@/records/photos';
import { readFollowUpState } from '@/records/reminders';
import { registerToastListener } from '@/ui/feedback/toast';

import type { FormChanges } from '../form/customerFormState';
import { COMPLETE, openFormForTests } from '../form/testing';
import { cardItemFrom } from '../list/cards/cardItem';
import { contractOfVisit, startVisitForm, type VisitParams } from './visitForm';
import { visitProblem } from './visitProblem';
import { VisitSession } from './VisitSession';

const company = await companyForTests();
const outside = await outsideForTests();

const said: string[] = [];
registerToastListener(({ title }) => said.push(title ?? ''));

beforeEach(async () => {
  resetMemoryCaches();
  said.length = 0;
  await setAppMode('offline');
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

const HOTEL = {
  shop_sign_name: '昆仑酒店',
  contact_name: '刘洋',
  phone: '13800138000',
  status: '有意向',
  address: '人民东路 1 号',
  latitude: 39.47,
  longitude: 75.99,
  monthly_volume: 12,
};

async function opened(params: Partial<VisitParams>) {
  const screen = {
    alert: { showConfirm: vi.fn(async () => false) },
    back: vi.fn(),
    isShown: () => true,
    reveal: vi.fn(),
    scrollToLegalPerson: vi.fn(),
  };
  const session = new VisitSession(params, screen);
  await session.load();
  return { session, screen, fields: session.fields };
}

const present = async ({ id }: Customer) => (await getLocalCustomer(id))!;
const tomorrow = todayKeyPlus(1);

const bill: CustomerFile = {
  id: 'b1',
  customer_id: '',
  file_name: '电费单.pdf',
  file_uri: 'file:///documents/bill.pdf',
  file_type: 'pdf',
  file_size: 3,
  created_at: '2026-03-01T00:00:00.000Z',
};

describe('a new visit', () => {
  it('interrupted by the end of a session is restored only for its author', async () => {
    await setAppMode('network');
    await signInOnPhone(company, people.wangLei);
    const { id } = await addLocalCustomer(HOTEL);
    const { session, fields } = await opened({ id });
    fields.change({ content: '看了配电房' });
    await session.interrupt();
    const contentFor = async (phone: string) => {
      await signInOnPhone(company, phone);
      return (await opened({ id })).fields.current().content;
    };
    expect(await contentFor(people.kashgarOwner)).toBe('');
    expect(await contentFor(people.wangLei)).toBe('看了配电房');
    expect(await contentFor(people.wangLei)).toBe('');
  });

  it('to a draft customer keeps the draft, plans its follow-up and serves as its note', async () => {
    const draft = openFormForTests();
    draft.fields.change({ ...COMPLETE, content: '', status: '有意向', followUpDate: tomorrow });
    await draft.session.saveDraft();
    const { id } = (await getLocalCustomers())[0]!;
    const { session, fields } = await opened({ id });
    fields.change({ content: '换了老板', followUpDate: tomorrow });
    await session.handleSave();
    expect(await readFollowUpState(id)).toBe('open');
    expect(cardItemFrom((await getLocalCustomer(id))!, true).status).toBe('暂存');
    const form = openFormForTests({ editId: id });
    await form.session.load();
    await form.session.save();
    expect(await getLocalCustomer(id)).toMatchObject({ status: '有意向', isDraft: false });
    expect(await getLocalVisits(id)).toMatchObject([{ content: '换了老板', status: '有意向' }]);
  });

  it('is restored once after an interruption, even if its latest picture is lost', async () => {
    const { id } = await addLocalCustomer(HOTEL);
    const { session, fields } = await opened({ id });
    fields.change({ content: '看了配电房' });
    void fields.addPicked('sitePhotos', new Promise(() => {}));
    await session.interrupt();
    imageDialogs.pending = [{ uri: 'file:///cache/gone.jpg', width: 1, height: 1 }];
    const forms = [await opened({ id }), await opened({ id })];
    expect(forms.map((form) => form.fields.current().content)).toEqual(['看了配电房', '']);
    // Only the second form is announced as empty.
    expect(forms.map((form) => form.session.current().isRestored)).toEqual([true, false]);
  });

  it("isn't restored if it was saved while the user was away", async () => {
    const { id } = await addLocalCustomer(HOTEL);
    const { session, fields } = await opened({ id });
    fields.change({ content: '看了配电房', followUpDate: tomorrow });
    const saving = session.handleSave();
    await session.interrupt();
    await saving;
    await session.interrupt();
    expect(await getLocalVisits(id)).toHaveLength(1);
    expect((await opened({ id })).fields.current().content).toBe('');
  });

  it('is restored if the app ends while its address is being located', async () => {
    const address = '疏勒县人民路1号';
    const { id } = await addLocalCustomer({ ...HOTEL, address, latitude: null, longitude: null });
    const release = outside.faults.hold(/geocode.geo/);
    const { session, fields } = await opened({ id });
    fields.change({ content: '看了配电房', followUpDate: tomorrow });
    const saving = session.handleSave();
    await eventually(() => expect(storedEntries.get('interrupted_forms')).toContain('sealed'));
    expect((await opened({ id })).fields.current().content).toBe('看了配电房');
    release();
    await saving;
    expect(storedEntries.get('interrupted_forms')).toBe('[]');
  });

  it("restored after an interruption still treats a cell tower's position as imprecise", async () => {
    const { id } = await addLocalCustomer({ ...HOTEL, latitude: null, longitude: null });
    outside.faults.refuse(/geocode/);
    locationReceiver.answer = () => ({ latitude: 39.476, longitude: 75.987, accuracy: 800 });
    const first = await opened({ id });
    await first.session.refreshVisitLocation();
    first.fields.change({ content: '看了配电房', followUpDate: tomorrow });
    await first.session.interrupt();
    const { session } = await opened({ id });
    await session.handleSave();
    expect(await getLocalVisits(id)).toMatchObject([{ latitude: expect.any(Number) }]);
    expect((await getLocalCustomer(id))!.latitude ?? null).toBeNull();
  });

  it.each(['position', 'address'])('looks up its missing %s again after an interruption', async (missing) => {
    const listed = { address: '疏勒县人民路1号', latitude: null, longitude: null };
    const { id } = await addLocalCustomer({ ...HOTEL, ...listed });
    const answer = () => ({ latitude: 39.476, longitude: 75.987, accuracy: 9 });
    locationReceiver.answer = answer;
    const release = outside.faults.hold(/regeo/);
    if (missing === 'position') locationReceiver.answer = () => new Promise(() => {});
    const first = await opened({ id });
    first.fields.change({ content: '看了配电房' });
    // The position of the address, until the phone has found its own.
    await eventually(() => expect(first.fields.current().latitude).not.toBeNull());
    const locating = first.session.refreshVisitLocation();
    if (missing === 'address') await locating;
    await first.session.interrupt();
    locationReceiver.answer = answer;
    release();
    const { fields } = await opened({ id });
    await eventually(() => expect(fields.current().address).toMatch(/^喀什市/));
    expect(fields.current().latitude).toBeCloseTo(39.476, 2);
  });

  it("with nothing but a position isn't restored", async () => {
    const { id } = await addLocalCustomer(HOTEL);
    const { session, fields } = await opened({ id });
    fields.change({ latitude: 38.1, longitude: 75.1, address: '' });
    await session.interrupt();
    expect((await opened({ id })).fields.entered).toEqual({});
  });

  it.each([
    ['empty', {}, '2026-03-10'],
    ['with a note', { content: '看了配电房' }, '2026-03-09'],
    ['with a chosen day', { visitDate: '2026-03-02' }, '2026-03-02'],
  ])('left open overnight, %s, has the right date', async (_, typed, day) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-09T23:00:00') });
    try {
      const { id } = await addLocalCustomer(HOTEL);
      const { session, fields } = await opened({ id });
      await session.refreshVisitLocation();
      fields.change(typed);
      vi.setSystemTime(new Date('2026-03-10T08:00:00'));
      await session.load();
      expect(fields.current().visitDate).toBe(day);
    } finally {
      vi.useRealTimers();
    }
  });

  it('asks for confirmation before closing once something was entered', async () => {
    const { id } = await addLocalCustomer(HOTEL);
    const { session, screen, fields } = await opened({ id });
    await session.refreshVisitLocation();
    await session.leave();
    expect(screen.back).toHaveBeenCalledOnce();
    fields.change({ content: '看了配电房' });
    await session.leave();
    expect(screen.alert.showConfirm).toHaveBeenCalledOnce();
    expect(screen.back).toHaveBeenCalledOnce();
  });

  it('is saved together with its changes to the customer', async () => {
    const hotel = await addLocalCustomer(HOTEL);
    const { session, screen, fields } = await opened({ id: hotel.id });
    expect(fields.current()).toMatchObject({
      visitDate: todayKey(),
      contactName: '刘洋',
      monthlyVolume: '12',
    });
    fields.change({
      content: ' 送去报价单 ',
      followUpDate: tomorrow,
      phone: '13900139000',
      status: '待跟进',
    });
    await session.handleSave();

    expect(said).toEqual(['拜访记录已保存']);
    expect(screen.back).toHaveBeenCalledOnce();
    expect(await getLocalVisits(hotel.id)).toMatchObject([
      {
        visitType: '实地拜访',
        content: '送去报价单',
        status: '待跟进',
        nextVisitDate: tomorrow,
        latitude: 39.47,
      },
    ]);
    expect(await present(hotel)).toMatchObject({
      status: '待跟进',
      phone: '13900139000',
      contact_phone: '13900139000',
      follow_up_date: tomorrow,
      follow_up_time: '10:30',
      last_visit_at: `${todayKey()}T12:00:00.000Z`,
      onsite_visit_count: 1,
    });
    expect([...calendarBook.events.values()]).toMatchObject([{ title: '【Kelvane】拜访 - 昆仑酒店' }]);
  });

  it('saved again after a failed step is stored once and keeps its files', async () => {
    await writeText(bill.file_uri, 'pdf');
    const hotel = await addLocalCustomer(HOTEL);
    const { session, screen, fields } = await opened({ id: hotel.id });
    fields.change({
      content: '第一次',
      bills: [bill],
      contracts: [{ ...bill, id: 'c1' }],
    });
    session.chooseStatus('竞品已签约');
    keyValueFaults.fail = (verb, key) => verb === 'set' && key.startsWith('customer_contracts_');
    await session.handleSave();
    expect(said).toEqual(['保存失败']);
    expect(screen.back).not.toHaveBeenCalled();

    keyValueFaults.fail = null;
    fields.change({ content: '第二次' });
    await session.handleSave();
    expect(screen.back).toHaveBeenCalledOnce();
    expect(await getLocalVisits(hotel.id)).toMatchObject([{ content: '第二次' }]);
    expect(await getCustomerBills(hotel.id)).toHaveLength(1);
    expect((await present(hotel)).onsite_visit_count).toBe(1);
  });

  it("isn't saved while its customer can't be loaded, but keeps what was typed", async () => {
    const hotel = await addLocalCustomer(HOTEL);
    keyValueFaults.fail = (_, key) => key === 'local_customers';
    resetMemoryCaches();
    const { session, screen, fields } = await opened({ id: hotel.id });
    fields.change({ content: '见到了老板', followUpDate: tomorrow, contactName: '王强' });
    keyValueFaults.fail = null;
    await session.handleSave();
    expect(said).toEqual(['保存失败']);
    expect(await getLocalVisits(hotel.id)).toEqual([]);
    expect(fields.current()).toMatchObject({
      content: '见到了老板',
      contactName: '王强',
      phone: '13800138000',
    });
    await session.handleSave();
    expect(screen.back).toHaveBeenCalledOnce();
  });

  it('waits for picked photos that are still loading before it is saved', async () => {
    const hotel = await addLocalCustomer(HOTEL);
    const { session, fields } = await opened({ id: hotel.id });
    fields.change({ content: '拍了电表', followUpDate: tomorrow });
    let arrive = (_: string[]) => {};
    const picking = new Promise<string[]>((resolve) => (arrive = resolve));
    void fields.addPicked('sitePhotos', picking);
    const saving = session.handleSave();
    arrive(['data:image/png;base64,AA']);
    await saving;
    expect(await getLocalVisits(hotel.id)).toMatchObject([{ images: ['data:image/png;base64,AA'] }]);
  });

  it('ignores a fallback position when locating fails', async () => {
    const hotel = await addLocalCustomer(HOTEL);
    const { session, fields } = await opened({ id: hotel.id });
    // The app tries again by itself some seconds later, and would find a place in the middle of the next test.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    locationReceiver.answer = () => {
      throw new Error('no satellites');
    };
    await session.refreshVisitLocation();
    expect(fields.current()).toMatchObject({ latitude: 39.47, lookup: 'failed' });
  });

  it.each<[string, minutes: number, found: number, kept: number | null, level?: string]>([
    ["keeps the customer's stored position", 5, 39.476, 39.47],
    ['moves a customer who is stored too far away', 5, 39.5, 39.5],
    ['moves the customer to the exact position found a moment before', 0, 39.476, 39.476],
    ['keeps an imported customer at the house found for its address', 5, 39.476, 39.47, '门牌号'],
    ['moves an imported customer of whom only the street was found', 5, 39.476, 39.476, '道路'],
    ["gives no position to a customer whose address can't be looked up", 5, 39.476, null, 'none'],
  ])("with only a cell tower's position %s", async (_, minutes, found, kept, level) => {
    const geocodes = [{ location: '75.99,39.47', level }];
    if (level === 'none') outside.faults.refuse(/geocode/);
    else outside.faults.answer(/geocode.geo/, 200, { status: '1', geocodes });
    locationReceiver.answer = () => ({ latitude: found, longitude: 75.987, accuracy: 9 });
    await getUserLocation(true);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
    onTestFinished(() => void vi.useRealTimers());
    const listed = { address: '喀什市人民东路', latitude: null, longitude: null };
    const hotel = await addLocalCustomer({ ...HOTEL, ...(level && listed) });
    const { session, fields } = await opened({ id: hotel.id });
    if (level !== 'none') await eventually(() => expect(fields.current().latitude).toBe(39.47));
    locationReceiver.answer = () => ({ latitude: found, longitude: 75.987, accuracy: 800 });
    await session.refreshVisitLocation();
    fields.change({ content: '看了配电房', followUpDate: tomorrow });
    await session.handleSave();
    const { latitude } = await present(hotel);
    expect(latitude).toEqual(kept && expect.closeTo(kept, 2));
  });

  it("with only a cell tower's position keeps the customer where a colleague has just placed them", async () => {
    const hotel = await addLocalCustomer(HOTEL);
    const { session, fields } = await opened({ id: hotel.id });
    await updateLocalCustomer(hotel.id, { latitude: 39.479 });
    locationReceiver.answer = () => ({ latitude: 39.47, longitude: 75.99, accuracy: 800 });
    await session.refreshVisitLocation();
    fields.change({ content: '看了配电房', followUpDate: tomorrow });
    await session.handleSave();
    expect(await present(hotel)).toMatchObject({ latitude: 39.479 });
  });

  it.each([HOTEL.latitude, null])(
    'that turns out to be a phone call leaves a customer at %s where they are',
    async (latitude) => {
      const hotel = await addLocalCustomer({ ...HOTEL, address: '', latitude });
      const { session, fields } = await opened({ id: hotel.id });
      locationReceiver.answer = () => ({ latitude: 39.6, longitude: 75.99, accuracy: 9 });
      await session.refreshVisitLocation();
      fields.change({ visitType: '电话拜访', content: '打过电话', followUpDate: tomorrow });
      await session.handleSave();
      expect((await present(hotel)).latitude).toBe(latitude);
      const [call] = await getLocalVisits(hotel.id);
      expect(call).toMatchObject({ latitude: expect.closeTo(39.6, 2) });
      const correction = await opened({ id: hotel.id, visitId: String(call!.id), mode: 'edit' });
      correction.fields.change({ content: '打过电话，没接' });
      await correction.session.handleSave();
      expect((await present(hotel)).latitude).toBe(latitude);
    },
  );

  it('by phone still places an imported customer at the address if the app ends during the call', async () => {
    const listed = { address: '疏勒县人民路1号', latitude: null, longitude: null };
    const hotel = await addLocalCustomer({ ...HOTEL, ...listed });
    const first = await opened({ id: hotel.id });
    first.fields.change({ visitType: '电话拜访', content: '打过电话', followUpDate: tomorrow });
    await eventually(() => expect(first.fields.current().latitude).not.toBeNull());
    await first.session.interrupt();
    await (await opened({ id: hotel.id })).session.handleSave();
    expect((await present(hotel)).latitude).toEqual(expect.any(Number));
  });

  it('requests its position once, even if the form reloads meanwhile', async () => {
    const { id } = await addLocalCustomer(HOTEL);
    const { session } = await opened({ id });
    locationReceiver.requests = [];
    const { answer } = locationReceiver;
    let find = () => {};
    const found = new Promise<void>((resolve) => (find = resolve));
    locationReceiver.answer = (request) => found.then(() => answer(request));
    const locating = session.refreshVisitLocation();
    await session.load();
    find();
    await locating;
    expect(locationReceiver.requests).toHaveLength(1);
  });

  it('gets its position before the address lookup has finished', async () => {
    const hotel = await addLocalCustomer({ ...HOTEL, latitude: null, longitude: null });
    const { session, fields } = await opened({ id: hotel.id });
    const release = outside.faults.hold(/regeo/);
    await session.refreshVisitLocation();
    expect(fields.current()).toMatchObject({ latitude: expect.any(Number), lookup: 'located' });
    release();
    await eventually(() => expect(fields.current().address).toMatch(/^喀什市/));
  });

  it("made from a photo takes the photo's date and position", async () => {
    const hotel = await addLocalCustomer(HOTEL);
    const record = {
      id: 'p1',
      photoUri: '',
      timestamp: '',
      latitude: null,
      longitude: null,
      address: '',
      createdAt: '',
    };
    await savePhotoRecords([record]);
    const photo = {
      photoRecordId: 'p1',
      photoVisitDate: '2026-03-05T10:00',
      lockVisitDate: 'true',
      photoLat: '39.1',
      photoLng: '75.1',
    };
    const { session, fields } = await opened({ id: hotel.id, mode: 'new', visitId: 'v1', ...photo });
    expect(session.isDateLocked).toBe(true);
    fields.change({ content: '拍了门头', followUpDate: tomorrow });
    await session.handleSave();
    expect(await getPhotoRecords()).toMatchObject([
      { boundCustomerId: hotel.id, boundCustomerName: '昆仑酒店' },
    ]);
    expect(await present(hotel)).toMatchObject({ latitude: 39.1, longitude: 75.1 });
    expect(fields.current()).toMatchObject({ visitDate: '2026-03-05', latitude: 39.1, longitude: 75.1 });
  });
});

describe('a stored visit', () => {
  const planned = { follow_up_date: tomorrow, follow_up_time: '09:00' };

  async function twoVisits() {
    const hotel = await addLocalCustomer({ ...HOTEL, ...planned });
    const older = await addLocalVisit(hotel.id, {
      visitDate: '2026-03-01',
      visitType: '电话拜访',
      content: '旧',
      status: '待跟进',
      nextVisitDate: '2026-03-09',
    });
    const latest = await addLocalVisit(hotel.id, {
      visitDate: '2026-03-05',
      visitType: '电话拜访',
      content: '新',
      status: '有意向',
      nextVisitDate: tomorrow,
    });
    return { hotel, older, latest };
  }

  it.each(['older', 'latest'] as const)(
    'the %s one changes only the customer fields that the user edits',
    async (which) => {
      const { hotel, ...visits } = await twoVisits();
      const visitId = visits[which];
      const typo = await opened({ id: hotel.id, visitId, mode: 'edit' });
      typo.fields.change({ content: '改过' });
      const moved = {
        status: '我方已签约',
        follow_up_date: todayKeyPlus(9),
        follow_up_time: '16:00',
        phone: '139',
      };
      await updateLocalCustomer(hotel.id, moved);
      await typo.session.handleSave();
      expect(said).toEqual(['跟进记录已保存']);
      expect(await present(hotel)).toMatchObject({ ...moved, last_visit_at: '2026-03-05T12:00:00.000Z' });
      expect(calendarBook.events.size).toBe(0);

      const next = await opened({ id: hotel.id, visitId, mode: 'edit' });
      expect(next.fields.current()).toMatchObject({
        content: '改过',
        status: which === 'older' ? '待跟进' : '有意向',
      });
      next.fields.change({ followUpDate: todayKeyPlus(3) });
      await next.session.handleSave();
      expect(await present(hotel)).toMatchObject({ ...moved, follow_up_date: todayKeyPlus(3) });
      expect(calendarBook.events.size).toBe(1);

      const last = await opened({ id: hotel.id, visitId, mode: 'edit' });
      last.fields.change({ status: '无意向' });
      await last.session.handleSave();
      expect(await present(hotel)).toMatchObject({ status: '无意向', follow_up_date: null });
      expect(calendarBook.events.size).toBe(0);
    },
  );

  it("changed to signed keeps the customer's existing contract", async () => {
    const { hotel, latest } = await twoVisits();
    const contract = { contract_date: '2026-03-06', contract_expiry_date: '2028-03-05', flat_price: 0.3 };
    const person = { legal_person_name: '马海涛', legal_person_phone: '13800138001' };
    const process = { renewal_status: '客户暂不续约' };
    await updateLocalCustomer(hotel.id, { ...contract, ...person, ...process, status: '我方已签约' });
    const { session } = await opened({ id: hotel.id, visitId: latest, mode: 'edit' });
    session.chooseStatus('我方已签约');
    await session.handleSave();
    expect(said).toEqual(['跟进记录已保存']);
    expect(await present(hotel)).toMatchObject(contract);
  });

  it("keeps typed text when its form reloads, and can't be saved once it is deleted", async () => {
    const { hotel, latest } = await twoVisits();
    const { session, fields } = await opened({ id: hotel.id, visitId: latest, mode: 'edit' });
    fields.change({ content: '打了一半' });
    await updateLocalCustomer(hotel.id, { legal_person_name: '马海涛' });
    await session.load();
    expect(fields.current()).toMatchObject({ content: '打了一半', legalPersonName: '马海涛' });

    await deleteLocalVisit(hotel.id, latest);
    const read = await opened({ id: hotel.id, visitId: latest });
    expect(read.session.current()).toMatchObject({ phase: 'missing' });
    const other = await opened({ id: hotel.id, visitId: latest, mode: 'edit' });
    await other.session.handleSave();
    expect(said).toEqual(['保存失败']);
    expect(await getLocalVisits(hotel.id)).toHaveLength(1);
  });

  it('on the backend is updated only in its edited fields, and its customer not at all', async () => {
    await setAppMode('network');
    await signInOnPhone(company, '13900000005');
    const hotel = await addLocalCustomer(HOTEL);
    const place = { latitude: 39.5, longitude: 76.1 };
    const visitId = await addLocalVisit(hotel.id, {
      ...place,
      visitType: '实地拜访',
      // Recorded without a next follow-up, the visit doesn't require one.
      status: '待跟进',
      content: '旧',
    });
    const { session, fields } = await opened({ id: hotel.id, visitId, mode: 'edit' });
    fields.change({ content: '新' });
    await updateLocalVisit(visitId, { visitType: '电话拜访', status: '有意向' });
    company.faults.refuse(/PUT .*customers/);
    await session.handleSave();
    const { data } = await company.as('13900000005').get(`/api/v1/customer-timeline?customer_id=${hotel.id}`);
    const changed = { type: '电话拜访', title: '有意向', visitResult: '有意向', content: '新' };
    expect(data).toMatchObject([{ ...changed, locationLatitude: 39.5, locationLongitude: 76.1 }]);
    expect(said).toEqual(['跟进记录已保存']);
  });

  it('still opens from an older list after it was uploaded', async () => {
    await setAppMode('network');
    await signInOnPhone(company, people.wangLei);
    const { id } = await addLocalCustomer(HOTEL);
    company.faults.refuse('POST /api/v1/customer-timeline');
    const visitId = await addLocalVisit(id, { visitType: '电话拜访', content: '未接' });
    company.faults.clear();
    await flushPendingCustomerOps();
    expect((await opened({ id, visitId, mode: 'edit' })).fields.current().content).toBe('未接');
  });
});

describe.each(['offline', 'network'] as const)('in the %s edition a visit', (edition) => {
  beforeEach(async () => {
    await setAppMode(edition);
    if (edition === 'network') await signInOnPhone(company, people.wangLei);
  });

  it('locates an imported customer by address, even if the first lookup failed', async () => {
    const listed = { ...HOTEL, address: '人民东路 1 号', route: '喀什市', latitude: null, longitude: null };
    const { id } = await addLocalCustomer(listed);
    outside.faults.refuse(/geocode.geo/);
    const { session, fields } = await opened({ id });
    fields.change({ content: '在家补记', followUpDate: tomorrow });
    await session.handleSave();
    expect(said).toEqual(['请获取位置信息']);
    outside.faults.clear();
    await session.handleSave();
    const { latitude, longitude } = fields.current();
    expect(Math.abs(latitude! - 39.47)).toBeLessThan(0.1);
    expect((await storedCustomers.readCustomer(id)).customer).toMatchObject({ latitude, longitude });
  });

  it.each([
    ['疏勒县巴仁乡', null],
    ['疏勒县人民路1号', 'phone'],
  ])(
    "to %s ignores an address lookup that is too vague or comes after the phone's position",
    async (address, known) => {
      const { id } = await addLocalCustomer({ ...HOTEL, address, latitude: null, longitude: null });
      const release = outside.faults.hold(/geocode.geo/);
      const { session, fields } = await opened({ id });
      if (known) await session.refreshVisitLocation();
      const before = fields.current();
      release();
      await session.handleSave();
      expect(fields.current()).toMatchObject({ latitude: before.latitude, longitude: before.longitude });
      expect(said).toEqual([known ? '请输入拜访内容' : '请获取位置信息']);
    },
  );

  it("replaces only the visit created automatically from the user's photo of that day", async () => {
    storedEntries.set('offline_username', '王磊');
    const hotel = { ...HOTEL, owner_user_id: people.wangLei };
    const { id } = await addLocalCustomer(hotel);
    const photographed = { visitType: '实地拜访', content: BOUND_PHOTO_NOTE };
    const own = { ...photographed, created_by: '王磊' };
    await addLocalVisit(id, { ...own, visitDate: new Date().toISOString() });
    await addLocalVisit(id, { ...own, visitDate: todayKeyPlus(-1) });
    await addLocalVisit(id, { ...own, visitDate: todayKey(), images: ['https://example.com/added.jpg'] });
    if (edition === 'network') await signInOnPhone(company, people.kashgarOwner);
    await addLocalVisit(id, { ...photographed, visitDate: todayKey(), created_by: '马志强' });
    if (edition === 'network') await signInOnPhone(company, people.wangLei);

    const visit = async (content: string, visitType: string, fails = () => {}) => {
      const { session, fields } = await opened({ id });
      fields.change({ content, visitType, followUpDate: tomorrow });
      fails();
      await session.handleSave();
      keyValueFaults.fail = null;
      company.faults.clear();
      await session.handleSave();
    };
    const notes = async () => (await getLocalVisits(id)).map(({ content }) => content).sort();
    const made = Array<string>(3).fill(BOUND_PHOTO_NOTE);
    await visit('打过电话', '电话拜访');
    expect(await notes()).toEqual(['打过电话', BOUND_PHOTO_NOTE, ...made].sort());
    await visit('看了配电房', '实地拜访', () => {
      keyValueFaults.fail = (verb, key) => verb === 'set' && key === 'local_customers';
      company.faults.answer(/POST \S*timeline$/, 403, { code: 403, message: '没有权限' });
    });
    expect(await notes()).toEqual(['打过电话', '看了配电房', ...made].sort());
    await visit('下午又去了一次', '实地拜访');
    expect(await notes()).toEqual(['下午又去了一次', '打过电话', '看了配电房', ...made].sort());
  });

  it.each([
    ['deleted', ['看了配电房']],
    ['edited', ['另一部手机', '看了配电房']],
  ])("isn't lost if the automatically created visit was %s meanwhile", async (how, notes) => {
    const { id } = await addLocalCustomer({ ...HOTEL, shop_sign_name: how, phone: '13800138007' });
    const written = { content: '另一部手机' };
    const visitDate = new Date().toISOString();
    const madeUp = await addLocalVisit(id, { visitType: '实地拜访', content: BOUND_PHOTO_NOTE, visitDate });
    const { session, fields } = await opened({ id });
    fields.change({ content: '看了配电房', followUpDate: tomorrow });
    if (edition === 'offline') {
      if (how === 'deleted') await deleteLocalVisit(id, madeUp);
      else await updateLocalVisit(madeUp, written);
    } else {
      const [path, other] = [`/api/v1/customer-timeline/${madeUp}`, company.as(people.wangLei)];
      await (how === 'deleted' ? other.delete(path) : other.put(path, written));
      company.faults.refuse(/./);
    }
    await session.handleSave();
    company.faults.clear();
    await flushPendingCustomerOps();
    expect((await getLocalVisits(id)).map(({ content }) => content).sort()).toEqual(notes);
  });

  it('entered in the customer form also replaces the automatically created one', async () => {
    const { id } = await addLocalCustomer({ ...HOTEL, shop_sign_name: '雪山饭店', phone: '13800138009' });
    if (edition === 'network') company.faults.refuse(/./);
    const visitDate = new Date().toISOString();
    await addLocalVisit(id, { visitType: '实地拜访', content: BOUND_PHOTO_NOTE, visitDate });
    const noted = { visitType: '实地拜访', content: '见到经理', visitDate };
    await saveVisitedCustomer(id, { department: '后勤' }, [noted]);
    company.faults.clear();
    await flushPendingCustomerOps();
    expect(await getLocalVisits(id)).toMatchObject([{ content: '见到经理' }]);
    const { customer } = await storedCustomers.readCustomer(id);
    expect(customer).toMatchObject({ department: '后勤' });
    if (edition === 'offline') expect(customer).toMatchObject({ onsite_visit_count: 1 });
  });

  it('stores no contract if the signed status was tapped by mistake', async () => {
    const { id } = await addLocalCustomer(HOTEL);
    const { session, fields } = await opened({ id });
    fields.change({ content: '问了价格', followUpDate: tomorrow });
    for (const status of ['我方已签约', '有意向']) session.chooseStatus(status);
    await session.handleSave();
    const { customer } = await storedCustomers.readCustomer(id);
    expect(customer).toMatchObject({ status: '有意向', follow_up_date: tomorrow });
    for (const field of ['contract_date', 'contract_expiry_date', 'contract_process', 'flat_price'])
      expect(customer![field] ?? null, field).toBeNull();
  });

  it('stores only prices of the chosen mode, and leaves untouched prices alone', async () => {
    const night = { sharp_peak_price: 0.6, flat_price: 0.3, deep_valley_price: 0.05 };
    const { id } = await addLocalCustomer({ ...HOTEL, pricing_mode: 'tou', ...night });
    const visitWith = async (changes: FormChanges) => {
      const { session, fields } = await opened({ id });
      fields.change({ content: '谈了价格', followUpDate: tomorrow });
      session.chooseStatus(changes.status!);
      fields.change(changes);
      await session.handleSave();
      return storedCustomers.readCustomer(id).then(({ customer }) => customer);
    };
    expect(await visitWith({ status: '待跟进' })).toMatchObject(night);
    const signs = {
      status: '我方已签约',
      contractProcess: '全部流程办结',
      legalPersonName: '马海涛',
      legalPersonPhone: '13800138001',
    };
    const none = { peak_price: null, flat_price: null, sharp_peak_price: null, deep_valley_price: null };
    const agreed = await visitWith({ ...signs, flatPrice: '0.25' });
    expect(agreed).toMatchObject({ ...night, flat_price: 0.25 });
    expect(agreed!.contract_price ?? null).toBeNull();
    expect(await visitWith({ ...signs, pricingMode: 'fixed', fixedPrice: '0.28' })).toMatchObject({
      ...none,
      contract_price: 0.28,
    });
  });
});

const complete = {
  ...startVisitForm({}),
  latitude: 39.4,
  longitude: 75.9,
  content: '谈了价格',
  monthlyVolume: '12',
  followUpDate: tomorrow,
};
const signed = {
  ...contractOfVisit({ ...complete, status: '我方已签约' }),
  status: '我方已签约',
  contactName: '刘洋',
  phone: '13800138000',
  legalPersonName: '马海涛',
  legalPersonPhone: '13800138001',
};

it.each([
  [{}, null],
  [{ latitude: null }, '请获取位置信息'],
  [{ latitude: null, visitType: '电话拜访' }, null],
  [{ content: '  ' }, '请输入拜访内容'],
  [{ followUpDate: '' }, '请选择预约跟进日期'],
  [{ followUpDate: '', status: '无意向' }, null],
  [{ monthlyVolume: ' ' }, '请输入电量（月预估用电量）'],
  [signed, null],
  [{ ...signed, phone: '1380' }, '对接人手机号格式不正确（需 11 位手机号）'],
  [{ ...signed, legalPersonPhone: '', businessType: '机关单位' }, null],
  [{ status: '竞品已签约' }, '请选择合同到期日期'],
  [{ status: '竞品已签约', contractExpiryDate: '2027-12-31' }, '请选择续约日期'],
])('validating a visit with %j returns %s', (changes, message) => {
  expect(visitProblem({ ...complete, ...changes })?.message ?? null).toBe(message);
});

it('a newly signed customer gets default contract data, but keeps existing prices', () => {
  expect(
    contractOfVisit({ ...complete, status: '我方已签约', flatPrice: '0.3' }, new Date(2025, 4, 6)),
  ).toEqual({
    contractDate: '2025-05-06',
    contractExpiryDate: '2026-12-31',
    renewalDate: '2026-11-01',
    contractProcess: '全部流程办结',
    contractProcessDate: '2025-05-06',
    renewalStatus: '今年年底要续约',
    fixedPrice: '0.21',
    peakPrice: '0.3675',
    valleyPrice: '0.0525',
  });
});

it('distinguishes a customer the account may not see from one that failed to load', async () => {
  await setAppMode('network');
  await signInOnPhone(company, people.sunTao);
  const { id } = await addLocalCustomer(HOTEL);
  await signInOnPhone(company, people.kashgarOwner);
  expect((await opened({ id })).session.current()).toMatchObject({ customer: null, phase: 'closed' });
  company.faults.refuse('GET /api/v1/customers');
  expect((await opened({ id })).session.current()).toMatchObject({ customer: null, phase: 'unread' });
});
