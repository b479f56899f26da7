import { todayKey } from '@/core/lib/dateKeys';
import { Watched } from '@/core/lib/Watched';
import { getAppMode } from '@/core/session/connectionMode';
import { dayOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import {
  getLocalCustomers,
  isCustomerGone,
  NOT_VISITED_YET,
  opensOnlyInForm,
  readCustomer,
  readCustomerList,
} from '@/records/customers';
import {
  bindPhoto,
  boundNameOf,
  captureTime,
  isLocalUri,
  photoDisplayUri,
  type PhotoRecord,
  resolvePhotoUri,
} from '@/records/photos';
import { updateCalendarEvents } from '@/records/reminders';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';
import type { PickItem } from '@/ui/lists/PickList';

import {
  makeUpVisit,
  addPhotoToCustomer,
  placeByPhoto,
  type Question,
  tryReadVisits,
} from './bindingEffects';

interface PhotoBindingState {
  /** The photo that the picker is open for. */
  target: PhotoRecord | null;
  mode: 'bind' | 'visit';
  /** Null while loading. */
  customers: readonly PickItem[] | null;
  /** False when the backend hasn't answered: the list then contains the customers known so far. */
  isWhole: boolean;
  /** Kept when the picker is closed. */
  search: string;
  /** Something is being stored, and no question is open. */
  isWorking: boolean;
}

export interface BindingScreen {
  alert: AlertOperations;
  push: (path: string, params: object) => void;
  loadRecords: () => Promise<void>;
}

const signOf = (customer: Customer | undefined): string =>
  customer?.shop_sign_name || customer?.company_name || '';

const VISIT_ADDED = '，已按拍摄日补一条拜访记录';
const VISIT_THERE = '（该客户当天已有拜访记录，本次不重复计）';

const quoted = (name: string): string => `「${name || '该客户'}」`;
const boundTo = ({ boundCustomerName }: PhotoRecord): string => `「${boundCustomerName || '已有客户'}」`;

/** Throws when nothing is known about the customer. Callers that change it must set `waits`. */
async function findCustomer(customerId: string, { waits = false } = {}): Promise<Customer | null> {
  const { customer, isReached } = await readCustomer(customerId, { waits });
  if (!customer && !isReached) throw new Error('客户资料读取失败，请检查网络后重试');
  return customer;
}

/** Binds a photo to an existing customer, creates a new customer from it, or adds a visit with it. */
export class PhotoBinding extends Watched<PhotoBindingState> {
  private isChoosing = false;

  constructor(private readonly screen: BindingScreen) {
    super({ target: null, mode: 'bind', customers: null, isWhole: true, search: '', isWorking: false });
  }

  async handleBindCustomer(target: PhotoRecord): Promise<void> {
    this.change({ target, mode: 'bind' });
    await this.loadCustomers();
  }

  async handleAddVisit(target: PhotoRecord): Promise<void> {
    this.change({ target, mode: 'visit' });
    await this.loadCustomers();
  }

  /** Opens the photo's customer. Offline, a photo whose customer was deleted can be bound to another one. */
  async openCustomer(photo: PhotoRecord): Promise<void> {
    const id = String(photo.boundCustomerId);
    const isGone = (await getAppMode()) === 'offline' && (await isCustomerGone(id).catch(() => false));
    if (isGone) await this.handleBindCustomer({ ...photo, boundCustomerId: undefined });
    else this.screen.push('/customer-detail', { id });
  }

  readonly setSearch = (search: string): void => this.change({ search });

  readonly close = (): void => this.change({ target: null });

  /** Handles a tap on a customer. Further taps are ignored until it is done. */
  async choose(customerId: string): Promise<void> {
    const { target, mode } = this.current();
    if (!target || this.isChoosing) return;
    this.isChoosing = true;
    try {
      if (mode === 'visit') await this.handleConfirmAddVisit(target, customerId);
      else await this.confirmBind(target, customerId);
    } finally {
      this.isChoosing = false;
      this.change({ isWorking: false });
    }
  }

  async handleNewCustomer(record: PhotoRecord): Promise<void> {
    const { alert, push } = this.screen;
    this.close();
    if (record.boundCustomerId) {
      const opensBound = await alert.showAlert({
        type: 'warning',
        title: '这张照片已关联客户',
        message: `该照片已关联${boundTo(record)}。\n\n建议打开该客户继续补充资料；若确属另一个客户，可继续新建。`,
        confirmText: '打开已有客户',
        cancelText: '仍要新建',
        showCancel: true,
      });
      if (opensBound) return push('/customer-create', { editId: String(record.boundCustomerId) });
      if (!(await alert.showConfirm('确认新建？', '这会创建一条新的客户档案，可能与已关联的客户重复。')))
        return;
    }
    push('/customer-create', {
      photoUri: resolvePhotoUri(photoDisplayUri(record)),
      photoFallbackUri: isLocalUri(record.photoUri) ? record.photoUri : '',
      latitude: String(record.latitude ?? ''),
      longitude: String(record.longitude ?? ''),
      accuracy: String(record.accuracy ?? ''),
      address: record.address || '',
      fromPhoto: 'true',
      photoRecordId: record.id,
      photoCaptureDate: captureTime(record),
    });
  }

  readonly loadCustomers = async (): Promise<void> => {
    const { customers, isWhole } = await readCustomerList().catch(() => ({ customers: [], isWhole: false }));
    this.change({
      isWhole,
      customers: customers.map((one) => ({
        value: one.id,
        label: boundNameOf(one),
        detail: one.address || '',
        icon: 'building',
      })),
    });
  };

  private readonly ask: Question = async (title, message) => {
    this.change({ isWorking: false });
    const isConfirmed = await this.screen.alert.showConfirm(title, message);
    this.change({ isWorking: true });
    return isConfirmed;
  };

  private async confirmBind(photo: PhotoRecord, customerId: string): Promise<void> {
    const { alert, loadRecords } = this.screen;
    if (photo.boundCustomerId) {
      this.close();
      return void alert.showError('已绑定客户', `这张照片已绑定到${boundTo(photo)}，不能重复绑定。`);
    }
    const name = this.current().customers?.find(({ value }) => value === customerId)?.label ?? '';
    if (!(await this.ask('绑定客户', `确定将这张照片绑定到${quoted(name)}吗？`))) return this.close();
    const reading = findCustomer(customerId, { waits: true });
    reading.catch(() => undefined);
    const visits = tryReadVisits(customerId);
    const bound = await bindPhoto(photo.id, customerId, name || undefined).catch((error: unknown) => {
      console.warn('[photo-records] 绑定客户失败:', error);
      return null;
    });
    if (!bound) {
      const reason = '绑定未完成：记录可能已被删除，或同步服务器失败。请检查网络后返回列表重试。';
      return void alert.showError('绑定失败', reason);
    }
    let presentName = name;
    let patchNote = '';
    try {
      const known = bound.isWaiting ? [findCustomer(customerId)] : [];
      const customer = await Promise.race([reading, ...known]);
      if (customer) {
        presentName = signOf(customer) || name;
        await addPhotoToCustomer(customer, photo, this.ask);
      }
    } catch (error) {
      console.warn('[photo-records] Failed to save photo to customer:', error);
      patchNote = '，但客户资料未能更新';
    }
    const visitNote = await makeUpVisit(customerId, photo, visits).then(
      (isAdded) => (isAdded === null ? '' : isAdded ? VISIT_ADDED : VISIT_THERE),
      (error: unknown) => {
        console.warn('[photo-records] 绑定补拜访记录失败（不影响绑定）:', error);
        return '';
      },
    );
    // The visit may have settled the customer's next follow-up.
    void updateCalendarEvents();
    this.close();
    void alert.showSuccess('绑定成功', `照片已关联到${quoted(presentName)}${visitNote}${patchNote}`);
    void loadRecords();
  }

  private async handleConfirmAddVisit(photo: PhotoRecord, customerId: string): Promise<void> {
    const { alert, push } = this.screen;
    try {
      if (await opensOnlyInForm(customerId)) throw new Error(NOT_VISITED_YET);
      const customer = (await getLocalCustomers()).find(({ id }) => id === customerId);
      const found = customer && placeByPhoto(customer, photo);
      const place = found && 'latitude' in found ? photo : null;
      const photoVisitDate = captureTime(photo) ? dayOf(captureTime(photo)) : todayKey();
      this.close();
      push('/customer-followup', {
        id: customerId,
        mode: 'new',
        photoVisitDate,
        lockVisitDate: 'true',
        photoLat: String(place?.latitude ?? ''),
        photoLng: String(place?.longitude ?? ''),
        photoAccuracy: String(place?.accuracy ?? ''),
        photoAddr: place?.address || '',
        photoRecordId: photo.id,
        photoAlreadyBound: String(Boolean(photo.boundCustomerId)),
      });
      void alert.showSuccess(
        '已打开添加拜访',
        `${quoted(signOf(customer))}· 全新记录 · 拜访日期 ${photoVisitDate}（不可修改）\n保存拜访后该照片将自动绑定到本客户`,
      );
    } catch (error) {
      void alert.showError('打开失败', (error as Error).message);
    }
  }
}
