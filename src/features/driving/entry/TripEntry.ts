import { todayKey } from '@/core/lib/dateKeys';
import { Watched } from '@/core/lib/Watched';
import { presentAccount } from '@/core/session/account';
import { isUnanswered } from '@/records/base/requests';
import { timeOf } from '@/records/base/times';
import {
  addFuelRecord,
  type FuelDriver,
  type FuelRecord,
  isSentTrip,
  readFuelRecordsOf,
  updateFuelRecord,
} from '@/records/driving';
import { showAlert } from '@/ui/dialogs';

import { driversInView } from '../list/rows';
import type { TripList } from '../list/TripList';
import { sayChangesWait, sayFailed, sayPhotosStayed } from '../messages';
import {
  type ChangeForm,
  emptyForm,
  hasMileage,
  INVALID_MILEAGE,
  type TripForm,
  tripOf,
} from '../trip/tripForm';
import { keepPhotos, photoFailure, photograph, pickFromLibrary } from '../trip/tripPhotos';
import { noteTrip } from '../tripLog';

interface TripEntryState {
  isOpen: boolean;
  /** Outlives the sheet; only a save empties it, or leaving a saved trip. */
  form: TripForm;
  isSaving: boolean;
  /** The trip that the form was saved as while it was still being changed: the next save changes that one. */
  saved: FuelRecord | null;
}

type NewTrip = Omit<FuelRecord, 'id'>;

/** The phone's clock and the backend's may differ so far. */
const CLOCKS_DIFFER_MS = 60_000;

async function amend(stored: FuelRecord, changes: Partial<NewTrip>): Promise<FuelRecord> {
  await updateFuelRecord(stored.id, changes);
  return { ...stored, ...changes };
}

/** The sheet in which a trip is written down. */
export class TripEntry extends Watched<TripEntryState> {
  /** A save without an answer: it may have arrived. */
  private doubted: { sent: NewTrip; form: TripForm; account: string; time: number } | null = null;
  /** Every trip that this screen knows of. */
  private known = new Set<string>();
  private hasReadLog = false;
  /** The date that the empty form began with. */
  private day = todayKey();

  constructor(private readonly list: TripList) {
    super({ isOpen: false, form: emptyForm(), isSaving: false, saved: null });
    const look = () => list.wholeLog && this.recognise(list.wholeLog);
    list.subscribe(look);
    look();
  }

  readonly edit: ChangeForm = (changes) => this.change({ form: { ...this.current().form, ...changes } });

  /** Null for none. */
  chooseDriver(driver: FuelDriver | null): void {
    this.edit({ driver: driver?.name ?? '', driver_user_id: driver?.id ?? '' });
  }

  /** Most often the driver is who writes the trip down. One of a group that isn't shown would be chosen unseen. */
  async presetDriver(): Promise<void> {
    const [name, people] = await Promise.all([this.list.operator, this.list.people.loaded()]);
    const drivers = driversInView(this.list.current().drivers ?? [], people);
    const driver = drivers.find((one) => one.name === name) ?? drivers[0];
    if (driver && !this.current().form.driver) this.chooseDriver(driver);
  }

  private emptied(): Pick<TripEntryState, 'form' | 'saved'> {
    this.day = todayKey();
    return { form: emptyForm(), saved: null };
  }

  readonly open = (): void => {
    const { form } = this.current();
    // The screen may have stood open overnight.
    if (form.record_date === this.day && !form.mileage) this.edit({ record_date: (this.day = todayKey()) });
    const { drivers, currentUserId } = this.list.current();
    const self = drivers?.find(({ id }) => id === currentUserId);
    if (currentUserId && self) this.chooseDriver(self);
    this.change({ isOpen: true });
  };

  /** A form that was saved already changes its trip: left there, the next trip would overwrite that one. */
  readonly close = (): void => this.change({ isOpen: false, ...(this.current().saved && this.emptied()) });

  readonly handleTakePhoto = async (): Promise<void> => {
    try {
      const photoUri = await photograph('需要相机权限才能拍照');
      if (photoUri) this.edit({ photoUri });
    } catch (error) {
      sayFailed('Failed to take photo:', error, '拍照失败');
    }
  };

  readonly handlePickImage = async (): Promise<void> => {
    try {
      const [photoUri] = await pickFromLibrary(1);
      if (photoUri) this.edit({ photoUri });
    } catch (error) {
      sayFailed('Failed to pick image:', error, '选择图片失败');
    }
  };

  readonly handlePickTollImage = async (): Promise<void> => {
    try {
      const picked = await pickFromLibrary();
      this.edit({ tollPhotoUris: [...this.current().form.tollPhotoUris, ...picked] });
    } catch (error) {
      sayFailed('Failed to pick toll image:', error, '选择图片失败');
    }
  };

  readonly handleAddRecord = async (): Promise<void> => {
    const { form, isSaving, saved: open } = this.current();
    if (isSaving) return;
    if (!form.driver) return showAlert('错误', '请选择驾驶员');
    if (!hasMileage(form)) return showAlert('错误', INVALID_MILEAGE);
    this.change({ isSaving: true });
    try {
      const { photos, hasUnsent } = await keepPhotos(form);
      const { trip } = tripOf(form, this.list.current().settings);
      const operator = await this.list.operator;
      const saved = open ?? (await this.findArrived());
      const stored = saved
        ? await amend(saved, { ...trip, ...photos, updated_by: operator })
        : await this.store({ ...trip, ...photos, created_by: operator }, form);
      this.known.add(stored.id);
      noteTrip(stored.id, stored);
      if (hasUnsent) sayPhotosStayed();
      const wasLeft = saved !== null && this.current().saved === null;
      if (wasLeft || JSON.stringify(this.current().form) === JSON.stringify(form)) {
        if (!hasUnsent) showAlert('成功', '记录已保存');
        if (!wasLeft) this.change({ isOpen: false, ...this.emptied() });
      } else {
        sayChangesWait();
        this.change({ isOpen: true, saved: stored });
      }
      void this.list.loadRecords();
    } catch (error) {
      sayFailed('Failed to add record:', error, photoFailure(error, '保存记录失败'));
    }
    this.change({ isSaving: false });
  };

  /** The trip of a save whose answer was lost: it is changed, and not made twice. Null when there is none. */
  private async findArrived(): Promise<FuelRecord | null> {
    if (!this.doubted) return null;
    const arrived = this.arrivedIn(await readFuelRecordsOf(this.doubted.sent.record_date)) ?? null;
    this.doubted = null;
    this.change({ saved: arrived });
    return arrived;
  }

  private async store(trip: NewTrip, form: TripForm): Promise<FuelRecord> {
    const time = Date.now();
    try {
      return await addFuelRecord(trip);
    } catch (error) {
      if (isUnanswered(error)) {
        this.doubted = { sent: trip, form, account: await presentAccount(), time };
        void this.list.loadRecords();
      }
      throw error;
    }
  }

  /**
   * The trip that a save has made whose answer was lost. The way back is often as long as the way there: a trip alike
   * that the list had shown before is another. Where the list was never read, only the time tells them apart.
   */
  private arrivedIn(log: readonly FuelRecord[]): FuelRecord | undefined {
    const { sent, account, time } = this.doubted!;
    const isNew = ({ id, created_at }: FuelRecord) =>
      !this.known.has(id) && (this.hasReadLog || timeOf(created_at) >= time - CLOCKS_DIFFER_MS);
    return log.find((trip) => isNew(trip) && String(trip.created_by) === account && isSentTrip(trip, sent));
  }

  /** The list shows the trip whose answer was lost: it is saved. What was typed since goes to it with the next save. */
  private recognise(log: readonly FuelRecord[]): void {
    if (this.current().isSaving) return;
    const arrived = this.doubted && this.arrivedIn(log);
    if (!this.doubted || arrived) {
      this.known = new Set(log.map(({ id }) => id));
      this.hasReadLog = true;
    }
    if (!arrived) return;
    const isSame = JSON.stringify(this.current().form) === JSON.stringify(this.doubted!.form);
    this.doubted = null;
    if (!isSame) return this.change({ saved: arrived });
    this.change({ isOpen: false, ...this.emptied() });
    showAlert('成功', '记录已保存');
  }
}
