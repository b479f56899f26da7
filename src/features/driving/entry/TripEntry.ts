import { Watched } from '@/core/lib/Watched';
import {
  addFuelRecord,
  type FuelDriver,
  type FuelRecord,
  readFuelRecords,
  updateFuelRecord,
} from '@/records/driving';
import { showAlert } from '@/ui/dialogs';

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
import { keepPhotos, photograph, pickFromLibrary } from '../trip/tripPhotos';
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

const essentials = (trip: NewTrip) =>
  JSON.stringify([trip.record_date, trip.driver_name, trip.mileage, trip.vehicle_type]);

async function amend(stored: FuelRecord, changes: Partial<NewTrip>): Promise<FuelRecord> {
  await updateFuelRecord(stored.id, changes);
  return { ...stored, ...changes };
}

/** The sheet in which a trip is written down. */
export class TripEntry extends Watched<TripEntryState> {
  /** The trip of the last save that failed, with all that were stored before it. */
  private doubted: { essentials: string; before: readonly FuelRecord[] } | null = null;

  constructor(private readonly list: TripList) {
    super({ isOpen: false, form: emptyForm(), isSaving: false, saved: null });
  }

  readonly edit: ChangeForm = (changes) => this.change({ form: { ...this.current().form, ...changes } });

  /** Null for none. */
  chooseDriver(driver: FuelDriver | null): void {
    this.edit({ driver: driver?.name ?? '', driver_user_id: driver?.id ?? '' });
  }

  presetFirstDriver(): void {
    const [first] = this.list.current().drivers;
    if (first && !this.current().form.driver) this.chooseDriver(first);
  }

  readonly open = (): void => {
    const { drivers, currentUserId } = this.list.current();
    const self = drivers.find(({ id }) => id === currentUserId);
    if (currentUserId && self) this.chooseDriver(self);
    this.change({ isOpen: true });
  };

  /** The form of a stored trip is not left for the next one, which would take its place. */
  readonly close = (): void =>
    this.change({ isOpen: false, ...(this.current().saved && { form: emptyForm(), saved: null }) });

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
    const { form, isSaving, saved } = this.current();
    if (isSaving) return;
    if (!form.driver) return showAlert('错误', '请选择驾驶员');
    if (!hasMileage(form)) return showAlert('错误', INVALID_MILEAGE);
    this.change({ isSaving: true });
    try {
      const { photos, hasUnsent } = await keepPhotos(form);
      const { trip } = tripOf(form, this.list.current().settings);
      const operator = await this.list.operator;
      const stored = saved
        ? await amend(saved, { ...trip, ...photos, updated_by: operator })
        : await this.store({ ...trip, ...photos, created_by: operator });
      noteTrip(stored.id, stored);
      if (hasUnsent) sayPhotosStayed();
      const wasLeft = saved !== null && this.current().saved === null;
      if (wasLeft || JSON.stringify(this.current().form) === JSON.stringify(form)) {
        if (!hasUnsent) showAlert('成功', '记录已保存');
        if (!wasLeft) this.change({ isOpen: false, form: emptyForm(), saved: null });
      } else {
        sayChangesWait();
        this.change({ isOpen: true, saved: stored });
      }
      void this.list.loadRecords();
    } catch (error) {
      sayFailed('Failed to add record:', error, '保存记录失败');
    }
    this.change({ isSaving: false });
  };

  /** A save whose answer was lost may have arrived: the next try then completes that trip and makes no second one. */
  private async store(trip: NewTrip): Promise<FuelRecord> {
    if (this.doubted?.essentials === essentials(trip)) {
      const known = new Set(this.doubted.before.map(({ id }) => id));
      const arrived = (await readFuelRecords()).find(
        (other) => !known.has(other.id) && essentials(other) === essentials(trip),
      );
      if (arrived) {
        const completed = await amend(arrived, trip);
        this.doubted = null;
        return completed;
      }
    } else {
      // Without the whole log an earlier trip of the same length could be taken for this one.
      const before = this.list.wholeLog;
      this.doubted = before && { essentials: essentials(trip), before };
    }
    const added = await addFuelRecord(trip);
    this.doubted = null;
    return added;
  }
}
