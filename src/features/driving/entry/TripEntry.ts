import { todayKey } from '@/core/lib/dateKeys';
import { Watched } from '@/core/lib/Watched';
import { currentAccount } from '@/core/session/account';
import { isUnanswered } from '@/records/base/requests';
import { timeOf } from '@/records/base/times';
import {
  addFuelRecord,
  type FuelDriver,
  type FuelRecord,
  matchesSentTrip,
  readFuelRecordsOf,
  updateFuelRecord,
} from '@/records/driving';
import type { KeptInput } from '@/records/forms/keptInput';
import { showAlert } from '@/ui/dialogs';

import { driversInView } from '../list/rows';
import type { TripList } from '../list/TripList';
import { sayFailed, sayPhotosNotUploaded, sayUnsavedChanges } from '../messages';
import {
  type ChangeForm,
  emptyForm,
  hasMileage,
  INVALID_MILEAGE,
  type TripForm,
  tripOf,
} from '../trip/tripForm';
import { keepPhotos, photoFailure, photograph, pickFromLibrary } from '../trip/tripPhotos';
import { updateCachedTrip } from '../tripLog';

interface TripEntryState {
  isOpen: boolean;
  /**
   * The typed trip, which stays when the sheet is closed. Cleared after a save, or when the sheet is closed
   * on a trip that is already saved.
   */
  form: TripForm;
  isSaving: boolean;
  /**
   * The trip already saved from this form, when the form was changed during the save. The next save updates it.
   */
  saved: FuelRecord | null;
}

type NewTrip = Omit<FuelRecord, 'id'>;

interface UnsavedTrip extends Pick<TripEntryState, 'form' | 'saved'> {
  /** A save that got no answer: its trip may have been stored. */
  unanswered: {
    sent: NewTrip;
    form: TripForm;
    account: string;
    /** Ids of the trips that the screen had seen before. */
    known: readonly string[];
    /** Earliest creation time that its trip can have; 0 if `known` has all older trips. */
    since: number;
  } | null;
}

/** Possible difference between the clocks of the phone and the backend. */
const CLOCKS_DIFFER_MS = 60_000;

async function amend(stored: FuelRecord, changes: Partial<NewTrip>): Promise<FuelRecord> {
  await updateFuelRecord(stored.id, changes);
  return { ...stored, ...changes };
}

/** State of the sheet for adding a trip. */
export class TripEntry extends Watched<TripEntryState> {
  private unanswered: UnsavedTrip['unanswered'] = null;
  /** The save in progress. Android may end the app before it is answered. */
  private sending: UnsavedTrip['unanswered'] = null;
  /** Ids of all trips that this screen has seen. */
  private known = new Set<string>();
  private hasReadLog = false;
  private isInCamera = false;
  /** The date that the empty form began with. */
  private day = todayKey();

  constructor(private readonly list: TripList) {
    super({ isOpen: false, form: emptyForm(), isSaving: false, saved: null });
    list.subscribe(this.recognise);
    this.recognise();
  }

  /** Whether leaving the screen would discard typed text or a photo. */
  get hasInput(): boolean {
    const { driver, driver_user_id, vehicle_type, record_date, businessTrip, ...entered } =
      this.current().form;
    return Object.values(entered).flat().some(Boolean);
  }

  readonly edit: ChangeForm = (changes) => this.change({ form: { ...this.current().form, ...changes } });

  /**
   * The input that is kept while the user is in another app: the trip as a whole, since its date and driver
   * belong to it even if the user didn't choose them.
   */
  readonly input: KeptInput<{ trip: UnsavedTrip | null }> = {
    current: () => {
      const { form, saved } = this.current();
      // The next save updates a trip that is already saved, so that one needn't be recognised.
      const unanswered = saved ? null : (this.sending ?? this.unanswered);
      // A photo belongs to the date and driver chosen before it was taken.
      const trip = this.hasInput || this.isInCamera ? { form, saved, unanswered } : null;
      return { form: { trip }, baseline: { trip: null } };
    },
    edit: ({ trip }) => {
      if (!trip) return;
      const { unanswered, ...kept } = trip;
      this.unanswered = unanswered;
      for (const id of unanswered?.known ?? []) this.known.add(id);
      this.change({ ...kept, isOpen: true });
      this.recognise();
    },
    awaitsPhoto: () => this.isInCamera,
    addPhoto: (photoUri) => this.edit({ photoUri }),
  };

  /** Sets the driver; null for none. */
  chooseDriver(driver: FuelDriver | null): void {
    this.edit({ driver: driver?.name ?? '', driver_user_id: driver?.id ?? '' });
  }

  /**
   * Preselects the user, who is usually the driver, or else the first driver. Those of groups that aren't shown
   * don't count: the user wouldn't see who is selected.
   */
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
    this.change({ isOpen: true });
    // A trip that the user has begun keeps its day and driver.
    if (this.hasInput) return;
    // The screen may have been left open overnight.
    if (this.current().form.record_date === this.day) this.edit({ record_date: (this.day = todayKey()) });
    const { drivers, currentUserId } = this.list.current();
    const self = drivers?.find(({ id }) => id === currentUserId);
    if (currentUserId && self) this.chooseDriver(self);
  };

  /**
   * Closes the sheet. A form whose trip is already saved is cleared: otherwise the next trip would overwrite
   * that one.
   */
  readonly close = (): void => this.change({ isOpen: false, ...(this.current().saved && this.emptied()) });

  readonly handleTakePhoto = async (): Promise<void> => {
    this.isInCamera = true;
    try {
      const photoUri = await photograph('需要相机权限才能拍照');
      if (photoUri) this.edit({ photoUri });
    } catch (error) {
      sayFailed('Failed to take photo:', error, '拍照失败');
    }
    this.isInCamera = false;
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
    const { form, isSaving, saved: savedBefore } = this.current();
    if (isSaving) return;
    if (!form.driver) return showAlert('错误', '请选择驾驶员');
    if (!hasMileage(form)) return showAlert('错误', INVALID_MILEAGE);
    this.change({ isSaving: true });
    try {
      const { trip } = tripOf(form, this.list.current().settings);
      const since = this.hasReadLog ? 0 : Date.now() - CLOCKS_DIFFER_MS;
      this.sending = { sent: trip, form, account: await currentAccount(), known: [...this.known], since };
      const { photos, hasUnsent } = await keepPhotos(form);
      const operator = await this.list.operator;
      const saved = savedBefore ?? (await this.findArrived());
      const stored = saved
        ? await amend(saved, { ...trip, ...photos, updated_by: operator })
        : await this.store({ ...trip, ...photos, created_by: operator });
      this.known.add(stored.id);
      updateCachedTrip(stored.id, stored);
      if (hasUnsent) sayPhotosNotUploaded();
      const wasClosed = saved !== null && this.current().saved === null;
      if (wasClosed || JSON.stringify(this.current().form) === JSON.stringify(form)) {
        if (!hasUnsent) showAlert('成功', '记录已保存');
        if (!wasClosed) this.change({ isOpen: false, ...this.emptied() });
      } else {
        sayUnsavedChanges();
        this.change({ isOpen: true, saved: stored });
      }
      void this.list.loadRecords();
    } catch (error) {
      sayFailed('Failed to add record:', error, photoFailure(error, '保存记录失败'));
    }
    this.sending = null;
    this.change({ isSaving: false });
  };

  /**
   * Finds the trip of a save that got no answer, so that it is updated instead of added twice. Null if there is
   * none.
   */
  private async findArrived(): Promise<FuelRecord | null> {
    if (!this.unanswered) return null;
    const arrived = this.arrivedIn(await readFuelRecordsOf(this.unanswered.sent.record_date)) ?? null;
    this.unanswered = null;
    if (arrived) this.known.add(arrived.id);
    this.change({ saved: arrived });
    return arrived;
  }

  private async store(trip: NewTrip): Promise<FuelRecord> {
    try {
      return await addFuelRecord(trip);
    } catch (error) {
      if (isUnanswered(error)) {
        this.unanswered = this.sending;
        void this.list.loadRecords();
      }
      throw error;
    }
  }

  /**
   * Returns the trip of a save that got no answer. The return drive often has the same length, so a similar
   * trip that existed before the save is another one.
   */
  private arrivedIn(log: readonly FuelRecord[]): FuelRecord | undefined {
    const { sent, account, known, since } = this.unanswered!;
    const older = new Set(known);
    const isNew = ({ id, created_at }: FuelRecord) => !older.has(id) && timeOf(created_at) >= since;
    return log.find(
      (trip) => isNew(trip) && String(trip.created_by) === account && matchesSentTrip(trip, sent),
    );
  }

  /**
   * Checks whether the list shows the trip of a save that got no answer. If so, the trip counts as saved, and
   * the next save updates it with changes made since.
   */
  private readonly recognise = (): void => {
    const log = this.list.wholeLog;
    if (!log || this.current().isSaving) return;
    const arrived = this.unanswered && this.arrivedIn(log);
    this.known = new Set(log.map(({ id }) => id));
    this.hasReadLog = true;
    if (!arrived) return;
    const isSame = JSON.stringify(this.current().form) === JSON.stringify(this.unanswered!.form);
    this.unanswered = null;
    if (!isSame) return this.change({ saved: arrived });
    this.change({ isOpen: false, ...this.emptied() });
    showAlert('成功', '记录已保存');
  };
}
