import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getAppMode } from '@/core/session/connectionMode';
import { saveToGallery, shareDocument } from '@/features/photos';
import { changedFields, type FilledForm, refilled } from '@/records/base/changes';
import {
  deleteFuelRecord,
  type FuelDriver,
  type FuelRecord,
  type FuelSettings,
  getFuelDrivers,
  getFuelSettings,
  readNetHistory,
  type TripChange,
  updateFuelRecord,
} from '@/records/driving';
import { askAuthorNames } from '@/records/people/authorNames';
import { showAlert, showConfirm } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { deletionFailure, sayFailed, sayPhotosNotUploaded, sayUnsavedChanges } from '../messages';
import {
  type ChangeForm,
  emptyForm,
  formOf,
  hasMileage,
  INVALID_MILEAGE,
  type TripForm,
  tripOf,
} from '../trip/tripForm';
import { keepPhotos, photoFailure, photograph, pickFromLibrary } from '../trip/tripPhotos';
import { findCachedTrip, findTrip, readShownLog, updateCachedTrip } from '../tripLog';
import { photoOf, receiptsOf, textOf } from '../values';

export interface TripDetailState extends FilledForm<TripForm> {
  record: FuelRecord | null;
  /**
   * Changes that the backend has recorded, and the names of the people who made them. Null offline and until
   * they are read.
   */
  netHistory: { changes: readonly TripChange[]; names: ReadonlyMap<string, string> } | null;
  /** Null until they are read. */
  settings: FuelSettings | null;
  /** Null until it is known whether there are any. */
  drivers: readonly FuelDriver[] | null;
  isLoading: boolean;
  /** False when the backend didn't answer: the trip is then a cached one, or unknown. */
  isWhole: boolean;
  isEditing: boolean;
  isSaving: boolean;
  deletion: 'running' | 'done' | null;
}

/**
 * Fields that affect the cost. It is only recalculated when one of them changes, so that imported and older
 * trips keep theirs.
 */
const PRICED = ['vehicle_type', 'mileage', 'business_trip', 'highway_mileage'];

const storedPhotos = (trip: FuelRecord) => ({
  photo_uri: trip.photo_uri ?? '',
  photo_local_uri: trip.photo_local_uri ?? '',
  toll_photos: receiptsOf(trip),
});

const sayNoLibrary = (note: string, error: unknown) =>
  sayFailed(note, error, '无法打开相册，请检查系统权限后重试', '选择失败');

/**
 * State of a trip's screen. Shows the trip from the cached log at once, and from a fresh one when that arrives.
 */
export class TripDetail extends Watched<TripDetailState> {
  readonly loads = newestLoad();
  readonly together = [['driver', 'driver_user_id']] as const;
  private isInCamera = false;

  constructor(
    private readonly id: string,
    isEditing: boolean,
  ) {
    const form = emptyForm();
    const idle = { isSaving: false, deletion: null };
    super({
      record: null,
      form,
      baseline: form,
      settings: null,
      netHistory: null,
      drivers: null,
      isLoading: id !== '',
      isWhole: true,
      isEditing,
      ...idle,
    });
  }

  async load(): Promise<void> {
    if (!this.id || this.current().deletion === 'done') return;
    const isNewest = this.loads.start();
    this.change({ isLoading: true });
    try {
      const known = this.current().record ? undefined : await findCachedTrip(this.id);
      if (known && isNewest()) this.show(known);
      const [{ log, isWhole }, settings] = await Promise.all([
        readShownLog(),
        getFuelSettings(),
        this.loadDrivers(),
      ]);
      if (!isNewest()) return;
      this.change({ settings, isWhole });
      const record = findTrip(log, this.id);
      // While the form is being saved it stays as typed. The trip is loaded again afterwards.
      if (record && !this.current().isSaving) this.show(record);
      // The trip was only in the cached log: somebody has deleted it since.
      if (!record && isWhole && known && !this.hasChanges()) this.change({ record: null });
    } catch (error) {
      console.error('加载记录失败:', error);
      if (isNewest()) this.change({ isWhole: false });
    }
    if (isNewest()) this.change({ isLoading: false });
  }

  /** Loads the change history. The trip is shown without it, too. */
  async loadChanges(): Promise<void> {
    if (!this.id || (await getAppMode()) === 'offline') return;
    try {
      const [{ entries }, names] = await Promise.all([readNetHistory(), askAuthorNames()]);
      const changes = entries.filter(({ recordId }) => recordId === this.id);
      this.change({ netHistory: { changes, names: names ?? new Map() } });
    } catch (error) {
      console.warn('加载变更记录失败:', error);
    }
  }

  /** Loads the drivers. If that fails, the previous ones stay. */
  private async loadDrivers(): Promise<void> {
    try {
      this.change({ drivers: (await getFuelDrivers()) ?? this.current().drivers });
    } catch (error) {
      console.error('加载驾驶员列表失败:', error);
    }
  }

  hasChanges(): boolean {
    const { form, baseline } = this.current();
    return JSON.stringify(form) !== JSON.stringify(baseline);
  }

  private show(record: FuelRecord, isEditing = this.current().isEditing): void {
    const read = formOf(record);
    const filled = isEditing ? refilled(this.current(), read, this.together) : { form: read, baseline: read };
    this.change({ ...filled, record, isEditing });
  }

  readonly edit: ChangeForm = (changes) => this.change({ form: { ...this.current().form, ...changes } });

  readonly awaitsPhoto = (): boolean => this.isInCamera;

  readonly addPhoto = (photoUri: string): void => this.edit({ photoUri });

  readonly handleEnterEdit = (): void => this.change({ isEditing: true });

  readonly handleCancelEdit = (): void => {
    const { record } = this.current();
    if (record) this.show(record, false);
  };

  readonly handleSave = async (): Promise<void> => {
    const { record, form, baseline, isSaving } = this.current();
    if (!record || isSaving) return;
    if (!hasMileage(form)) return showToast({ kind: 'warning', title: INVALID_MILEAGE });
    this.change({ isSaving: true });
    try {
      const { photos, hasUnsent } = await keepPhotos(form, record);
      const settings = this.current().settings ?? (await getFuelSettings());
      const written = (typed: TripForm) => {
        const { fuel_cost, per_person_cost, ...trip } = tripOf(typed, settings).trip;
        return { trip: { ...trip, note: typed.note.trim() }, costs: { fuel_cost, per_person_cost } };
      };
      const { trip, costs } = written(form);
      const changed = changedFields(
        { ...trip, ...photos },
        { ...written(baseline).trip, ...storedPhotos(record) },
        [['driver_id', 'driver_name']],
      );
      const changes = { ...changed, ...(PRICED.some((name) => name in changed) && costs) };
      await updateFuelRecord(record.id, changes);

      const saved = { ...record, ...changes };
      updateCachedTrip(record.id, saved);
      const hasChangedSince = ![form, this.current().baseline].includes(this.current().form);
      if (hasChangedSince) this.change({ baseline: form });
      this.show(saved, hasChangedSince);
      if (hasUnsent) sayPhotosNotUploaded();
      if (hasChangedSince) sayUnsavedChanges();
      else if (!hasUnsent) showToast({ kind: 'success', title: '保存成功' });
      void this.load();
      void this.loadChanges();
    } catch (error) {
      console.error('更新记录失败:', error);
      showToast({ kind: 'error', title: photoFailure(error, '保存失败，请重试') });
    }
    this.change({ isSaving: false });
  };

  readonly handleDelete = (): void => {
    const { record, deletion } = this.current();
    if (!record || deletion) return;
    const question = `确定要删除 ${textOf(record.record_date)} 的行车记录吗？\n此操作不可撤销。`;
    showConfirm('确认删除', question, () => void this.remove(record.id), {
      confirmText: '删除',
      danger: true,
    });
  };

  private async remove(id: string): Promise<void> {
    this.change({ deletion: 'running' });
    try {
      await deleteFuelRecord(id);
      this.loads.stop();
      updateCachedTrip(id, null);
      showToast({ kind: 'success', title: '删除成功' });
      this.change({ deletion: 'done' });
    } catch (error) {
      console.error('删除记录失败:', error);
      showToast({ kind: 'error', title: deletionFailure(error, '删除失败，请重试') });
      this.change({ deletion: null });
    }
  }

  readonly handleTakePhoto = async (): Promise<void> => {
    this.isInCamera = true;
    try {
      const photoUri = await photograph('请允许访问相机');
      if (photoUri) this.addPhoto(photoUri);
    } catch (error) {
      console.error('拍照失败:', error);
    }
    this.isInCamera = false;
  };

  readonly handlePickFromLibrary = async (): Promise<void> => {
    try {
      const [photoUri] = await pickFromLibrary(1);
      if (photoUri) this.addPhoto(photoUri);
    } catch (error) {
      sayNoLibrary('选择照片失败:', error);
    }
  };

  readonly handlePickTollImage = async (): Promise<void> => {
    try {
      const picked = await pickFromLibrary();
      this.edit({ tollPhotoUris: [...this.current().form.tollPhotoUris, ...picked] });
    } catch (error) {
      sayNoLibrary('选择高速费照片失败:', error);
    }
  };
}

export async function handleSharePhoto(trip: FuelRecord): Promise<void> {
  try {
    const isShared = await shareDocument({ uri: photoOf(trip), type: 'image' }, '分享行车记录照片');
    if (!isShared) showAlert('提示', '当前设备不支持分享功能');
  } catch (error) {
    sayFailed('分享失败:', error, '请稍后重试', '分享失败');
  }
}

export async function handleSavePhotoToLocal(trip: FuelRecord): Promise<void> {
  try {
    if (await saveToGallery(photoOf(trip))) showToast({ kind: 'success', title: '图片已保存到相册' });
    else showAlert('权限不足', '请允许访问相册以保存图片');
  } catch (error) {
    sayFailed('保存失败:', error, '请稍后重试', '保存失败');
  }
}
