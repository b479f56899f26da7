import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { newestLoad, withTimeout } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { shareDocument } from '@/features/photos';
import {
  followUpEventOf,
  removeFollowUpEvent,
  requestPermissionWithFallback,
  syncFollowUpEvent,
} from '@/features/reminders';
import { pickDocuments } from '@/platform/documentPicker';
import { pickImages } from '@/platform/imagePicker';
import { requestPermission } from '@/platform/permissions';
import { buildUserIdNameMap, type UserIdNames } from '@/records/base/operatorNames';
import { isRefusal } from '@/records/base/requests';
import type { Customer, CustomerFile } from '@/records/base/types';
import { deleteLocalVisit, getLocalVisits, readCustomer, readShownVisits } from '@/records/customers';
import { changeCustomerFiles, readShownFiles } from '@/records/files/customerFiles';
import { getOfflineUsers } from '@/records/older/offlineUsers';
import { savedText, waitingLine } from '@/records/queue';
import { type CalendarSyncMap, getCalendarSyncMap } from '@/records/reminders';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { customerFileFrom } from '../pickedFiles';
import { customerDetailView, type CustomerDetailView } from './detailView';
import { addSitePhotos, removeSitePhoto, shownSitePhotos, type SitePhoto } from './sitePhotos';
import { type CustomerDetailVisit, visitRows } from './visitRows';

export interface DetailParams {
  id: string;
  /** "1" when opened from the map, which may show customers that the lists don't. */
  fromMap: string;
  /** "1" when the customer is outside the user's scope. */
  restricted: string;
}

interface CustomerDetailState {
  /** Null until loaded, or when the customer doesn't exist. */
  customer: CustomerDetailView | null;
  isLoading: boolean;
  /** False if the backend hasn't answered; `customer` is then the cached one, or null. */
  isReached: boolean;
  /** Null while unknown. */
  visits: readonly CustomerDetailVisit[] | null;
  /** Whether the visits could be read. If not, `visits` has only those waiting to be uploaded. */
  areVisitsRead: boolean;
  areVisitsLoading: boolean;
  /** A visit is being deleted. */
  isDeleting: boolean;
  /** Null until the customer was loaded. */
  photos: readonly SitePhoto[] | null;
  /** Null while unknown; so is `contracts`. */
  bills: readonly CustomerFile[] | null;
  contracts: readonly CustomerFile[] | null;
  /** Customers whose follow-up is in the phone's calendar. */
  calendar: CalendarSyncMap;
  operators: UserIdNames;
}

export type FileKind = 'bill' | 'contract';
export type FileSource = 'gallery' | 'files';

export const FILE_TITLES = { bill: '电费账单', contract: '合同文件' } as const;

/** No spinner is shown for a load that takes less than this. */
const SPINNER_DELAY_MS = 150;

/** State and actions of the customer page, except navigation. */
export class CustomerDetail extends Watched<CustomerDetailState> {
  private record: Customer | null = null;
  /** Number of photo changes in progress. */
  private photoChanges = 0;
  private readonly customerLoads = newestLoad();
  private readonly visitLoads = newestLoad();
  private readonly fileLoads = newestLoad();

  constructor(
    private readonly params: Partial<DetailParams>,
    private readonly alert: AlertOperations,
  ) {
    super({
      customer: null,
      isLoading: true,
      isReached: true,
      visits: null,
      areVisitsRead: false,
      areVisitsLoading: true,
      isDeleting: false,
      photos: null,
      bills: null,
      contracts: null,
      calendar: {},
      operators: {},
    });
  }

  readonly load = async (): Promise<void> => {
    await Promise.all([this.loadCustomer(), this.loadVisits(), this.loadFiles(), this.loadOperators()]);
  };

  /** Loads the names of users, which are shown instead of their ids. */
  private async loadOperators(): Promise<void> {
    this.change({ operators: buildUserIdNameMap(await getOfflineUsers()) });
  }

  private async loadCustomer(): Promise<void> {
    const { id, fromMap } = this.params;
    if (!id) return this.change({ isLoading: false });
    const isNewest = this.customerLoads.start();
    const spinner = setTimeout(() => isNewest() && this.change({ isLoading: true }), SPINNER_DELAY_MS);
    try {
      const { customer, isReached } = await readCustomer(id, String(fromMap) === '1' ? { map: '1' } : {});
      // Keep showing the customer until the backend confirms that it no longer exists.
      if (isNewest() && (customer || isReached)) {
        this.change({ customer: customer && customerDetailView(customer) });
        this.showPhotos(customer);
      }
      if (isNewest()) this.change({ isReached });
    } catch (error) {
      console.error('Failed to get local/offline customer:', error);
    }
    const calendar = await getCalendarSyncMap();
    clearTimeout(spinner);
    if (isNewest()) this.change({ isLoading: false, calendar });
  }

  private showPhotos(customer: Customer | null): void {
    this.record = customer;
    if (customer) this.change({ photos: shownSitePhotos(customer) });
  }

  /** Reads the visits. If that fails, those shown stay: an empty list would claim that there are none. */
  readonly loadVisits = async (): Promise<void> => {
    const { id } = this.params;
    if (!id) return;
    const isNewest = this.visitLoads.start();
    this.change({ areVisitsLoading: true });
    try {
      const reading = readShownVisits(id);
      const isLate = await withTimeout(reading, SCREEN_TIMEOUT_MS, 'no answer yet').then(
        () => false,
        () => !this.current().areVisitsRead,
      );
      if (isLate) {
        const waiting = await getLocalVisits(id, { withImages: false }).catch(() => []);
        const rows = waiting.length > 0 ? visitRows(waiting, { areAll: false }) : null;
        if (isNewest()) this.change({ visits: rows });
      }
      const { visits } = await reading;
      if (isNewest()) this.change({ visits: visitRows(visits), areVisitsRead: true });
    } catch (error) {
      console.error('Failed to fetch visits:', error);
      // The map also shows customers whose visits this user may not see.
      if (isNewest() && isRefusal(error)) this.change({ visits: [], areVisitsRead: true });
    } finally {
      if (isNewest()) this.change({ areVisitsLoading: false });
    }
  };

  private async loadFiles(): Promise<void> {
    const { id } = this.params;
    if (!id) return;
    const isNewest = this.fileLoads.start();
    try {
      const [bills, contracts] = await Promise.all([
        readShownFiles(id, 'bill'),
        readShownFiles(id, 'contract'),
      ]);
      if (isNewest()) this.change({ ...(bills && { bills }), ...(contracts && { contracts }) });
    } catch (error) {
      console.error('[CustomerDetail] Failed to fetch files:', error);
    }
  }

  readonly handleShareFile = async (uri: string, name: string, type: 'image' | 'pdf'): Promise<void> => {
    const title = name || (type === 'pdf' ? '分享PDF' : '分享图片');
    try {
      if (await shareDocument({ uri, name, type }, title)) return;
      void this.alert.showError('不支持', '当前设备不支持分享功能');
    } catch (error) {
      console.error('Failed to share file:', error);
      void this.alert.showError('分享失败', '分享文件失败，请重试');
    }
  };

  readonly deleteVisit = async ({ id: visitId }: CustomerDetailVisit): Promise<void> => {
    const customerId = this.current().customer?.id ?? this.params.id;
    if (!customerId) return;
    this.change({ isDeleting: true });
    try {
      await deleteLocalVisit(customerId, visitId);
      // Removed here at once, since reading the visits again takes a moment.
      const { visits } = this.current();
      this.change({ visits: visits && visits.filter(({ id }) => id !== visitId) });
    } catch (error) {
      console.error('删除跟进记录失败:', error);
      void this.alert.showError('删除失败', isRefusal(error) ? error.message : '删除跟进记录失败，请重试');
      return;
    } finally {
      this.change({ isDeleting: false });
    }
    await this.loadVisits();
    void this.alert.showSuccess('删除成功');
  };

  readonly handleSyncCalendar = async (): Promise<void> => {
    const { customer } = this.current();
    if (!customer) return;
    if (!customer.follow_up_date || !customer.follow_up_time) {
      void this.alert.showWarning('该客户没有预约时间', '无法同步到日历');
      return;
    }
    const failed = (reason?: string) =>
      void this.alert.showError('同步失败', reason || '同步到日历失败，请重试');
    try {
      if (!(await requestPermissionWithFallback())) return;
      const event = followUpEventOf({ ...customer });
      const { success, eventId, error } = await syncFollowUpEvent(event, customer.calendar_event_id);
      if (!success || !eventId) return failed(error);
    } catch (error) {
      console.error('Failed to sync calendar:', error);
      return failed();
    }
    void this.alert.showSuccess('已同步到系统日历');
    await this.loadCustomer();
  };

  readonly handleDeleteCalendarEvent = async (): Promise<void> => {
    const { customer } = this.current();
    if (!customer) return;
    const { success, error } = await removeFollowUpEvent(customer.id, customer.calendar_event_id);
    if (!success) {
      console.error('Failed to delete calendar event:', error);
      void this.alert.showError('删除失败', '删除日历事件失败，请重试');
      return;
    }
    void this.alert.showSuccess('已删除日历事件');
    await this.loadCustomer();
  };

  /**
   * Runs a change to the photos. The page may be ahead of the record, so it follows the record again only after
   * the last pending change.
   */
  private async changePhotos(work: () => Promise<Customer | null>): Promise<void> {
    this.photoChanges++;
    try {
      this.record = (await work()) ?? this.record;
    } finally {
      if (--this.photoChanges === 0) this.showPhotos(this.record);
    }
  }

  readonly handleAddSitePhoto = async (): Promise<void> => {
    const { customer } = this.current();
    if (!customer) return;
    try {
      if (!(await requestPermission('photos'))) {
        void this.alert.showError('权限不足', '请允许访问相册以添加照片');
        return;
      }
      const picked = await pickImages();
      if (picked.length === 0) return;
      const uris = picked.map(({ uri }) => uri);
      let [isWhole, isWaiting] = [false, false];
      await this.changePhotos(async () => {
        const added = await addSitePhotos(customer.id, uris);
        isWhole = added.isWhole;
        isWaiting = added.customer?._pendingSync === true;
        return added.customer;
      });
      if (!isWhole) throw new Error('some photos were not stored');
      const message = `已添加 ${picked.length} 张照片`;
      void this.alert.showSuccess('添加成功', savedText(message, { isWaiting }));
    } catch (error) {
      console.error('Failed to add site photo:', error);
      void this.alert.showError('添加失败', '添加照片失败，请重试');
    }
  };

  /** Removes the photo from the page at once; it reappears when it can't be deleted. */
  readonly handleDeleteSitePhoto = async ({ address }: SitePhoto): Promise<void> => {
    const { customer, photos } = this.current();
    const photo = photos?.find((present) => present.address === address);
    if (!customer || !photos || !photo) return;
    this.change({ photos: photos.filter((other) => other !== photo) });
    await this.changePhotos(() => removeSitePhoto(customer.id, photo)).catch((error: unknown) =>
      console.warn('Failed to remove site photo:', error),
    );
  };

  /** Returns whether a file was added. */
  readonly addFile = async (kind: FileKind, source: FileSource): Promise<boolean> => {
    const { customer } = this.current();
    if (!customer) return false;
    try {
      const [picked] =
        source === 'gallery'
          ? await pickImages({ limit: 1 })
          : await pickDocuments({ types: ['application/pdf', 'image/*'] });
      if (!picked) return false;
      const name = source === 'gallery' ? picked.uri.split('/').at(-1) || `${kind}.jpg` : undefined;
      const file = customerFileFrom(picked, { customerId: customer.id, name });
      const saved = await changeCustomerFiles(customer.id, kind, { added: [file] });
      await this.loadFiles();
      void this.alert.showSuccess('添加成功', waitingLine(saved));
      return true;
    } catch (error) {
      console.error(`添加${FILE_TITLES[kind]}失败:`, error);
      const failure = `添加${FILE_TITLES[kind]}失败，请重试`;
      void this.alert.showError('添加失败', isRefusal(error) ? error.message : failure);
      return false;
    }
  };
}
