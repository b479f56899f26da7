import { newestLoad, withTimeout } from '@/core/lib/async';
import { makeId } from '@/core/lib/ids';
import { Watched } from '@/core/lib/Watched';
import { refreshLocation } from '@/core/location/location';
import { spotIn } from '@/core/location/spots';
import { geocodePlace, placeFoundAt, reverseGeocode } from '@/features/maps';
import { resolveOperatorName } from '@/records/base/operatorNames';
import { withoutSealed } from '@/records/base/sealedText';
import type { Customer, Visit } from '@/records/base/types';
import { getLocalVisits, isCustomerGone, readShownVisits, storedCustomers } from '@/records/customers';
import { ensurePersistentUri } from '@/records/files/persistentUri';
import { FORM_WAIT_MS, presentId } from '@/records/queue';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';
import { showToast } from '@/ui/feedback/toast';

import { askToLeave } from '../form/askToLeave';
import { type CustomerForm, type FormChanges, isUnderContract } from '../form/customerFormState';
import { FormFields, PLACE_FIELDS } from '../form/FormFields';
import { Interruption } from '../form/Interruption';
import type { Problem } from '../form/saving/validation';
import { saveVisitForm } from './saveVisit';
import {
  contractOfVisit,
  customerPlace,
  fieldsFromCustomer,
  fieldsFromVisit,
  type FollowupCustomerSummary,
  hasPhotoPlace,
  placeOf,
  startVisitForm,
  statusOf,
  summaryOf,
  visitMode,
  type VisitParams,
} from './visitForm';
import { embedPictures } from './visitPhotos';
import { visitProblem } from './visitProblem';

/** What the session needs from its screen. */
interface VisitScreen {
  alert: Pick<AlertOperations, 'showConfirm'>;
  back(): void;
  /** Tells whether the user still sees the form. */
  isShown(): boolean;
  reveal(field: keyof CustomerForm): void;
  /** Scrolls to the name of the legal person and focuses it. */
  scrollToLegalPerson(): void;
}

/**
 * *unread*: the backend doesn't answer, and the customer or visit isn't cached. *missing*: the visit doesn't
 * exist. *closed*: nothing can be saved, since the customer is deleted or only visible on the map.
 */
type VisitPhase = 'loading' | 'unread' | 'missing' | 'closed' | 'ready';

interface VisitState {
  phase: VisitPhase;
  customer: FollowupCustomerSummary | null;
  /** False while the form shows cached data because the backend hasn't answered. */
  isReached: boolean;
  /** The form contains entries from before the app or the session ended. */
  isRestored: boolean;
  isSaving: boolean;
}

export const CUSTOMER_CLOSED = '该客户已删除或不在你的权限范围内，无法保存拜访';

/** An open visit form, from loading to saving. */
export class VisitSession extends Watched<VisitState> {
  readonly mode;
  readonly fields: FormFields;
  private readonly loads = newestLoad();
  /** The stored visit behind the form. */
  private visitId: string | null = null;
  private readonly newId = makeId('local_visit', 9);
  private hasOwnPlace: boolean;
  private placing: Promise<void> | null = null;
  private readonly interruption: Interruption<Partial<VisitParams>>;
  /** The user has left the app, or the sign-in screen has replaced the form. */
  private isAway = false;
  private isSaved = false;

  constructor(
    private params: Partial<VisitParams>,
    private readonly screen: VisitScreen,
  ) {
    super({ phase: 'loading', customer: null, isReached: true, isRestored: false, isSaving: false });
    const mode = visitMode(params);
    this.mode = mode;
    this.fields = new FormFields(startVisitForm(params));
    this.hasOwnPlace = hasPhotoPlace(params);
    const { id, visitId, photoRecordId } = params;
    this.interruption = new Interruption(this.fields, {
      ids: ['visit', id, visitId, mode, photoRecordId],
      params,
      reopen: (before) => {
        this.params = before;
        this.hasOwnPlace = hasPhotoPlace(before);
        const start = startVisitForm(before);
        this.fields.fill({ visitDate: start.visitDate, ...(this.hasOwnPlace && placeIn(start)) });
      },
      hasOwnDate: () => {
        const { content, sitePhotos } = this.fields.current();
        return mode === 'new' && (content.trim() !== '' || sitePhotos.length > 0);
      },
      restored: ensurePersistentUri,
      add: (picked) => this.fields.addPicked('sitePhotos', embedPictures(picked)),
    });
  }

  get isDateLocked(): boolean {
    return this.params.lockVisitDate === 'true';
  }

  /** Whether entries would be lost. The position doesn't count, since it can be found again. */
  private get isEntered(): boolean {
    return Object.keys(this.fields.entered).some(
      (field) => !(PLACE_FIELDS as readonly string[]).includes(field),
    );
  }

  /** Leaves the form; asks first if entries would be lost. */
  readonly leave = async (): Promise<void> => {
    const { alert, back } = this.screen;
    if (!this.isEntered || (await askToLeave(alert))) back();
  };

  /** Called when the user leaves the app or must sign in. Keeps the entries, since Android may end the app. */
  readonly interrupt = async (): Promise<void> => {
    this.isAway = true;
    const { isSaving, phase } = this.current();
    if (this.mode === 'view' || phase === 'loading' || isSaving || this.isSaved) return;
    if (this.isEntered || this.fields.awaited) await this.interruption.keep();
  };

  readonly resume = (): Promise<void> => {
    this.isAway = false;
    return this.interruption.forget();
  };

  private async restore(): Promise<void> {
    if (!(await this.interruption.restore())) return;
    this.change({ isRestored: true });
    const { entered } = this.fields;
    // Taking the phone's position also changes the address. A new position alone was looked up for the address.
    this.hasOwnPlace ||= 'latitude' in entered && ('address' in entered || 'lookup' in entered);
    const { lookup } = this.fields.current();
    if (lookup === 'locating') void this.refreshVisitLocation();
    if (lookup === 'located') void this.nameVisitLocation();
  }

  /** Fills in a record's place, unless the visit has its own. With `isBetter` it replaces what is known. */
  private fillPlace(record: Customer | Visit, isBetter: boolean): void {
    if (this.hasOwnPlace) return;
    const [present, stored] = [this.fields.current(), placeOf(record)];
    const [first, second] = isBetter ? [stored, present] : [present, stored];
    this.fields.fill({
      latitude: first.latitude ?? second.latitude,
      longitude: first.longitude ?? second.longitude,
      address: first.address || second.address,
    });
  }

  private get isPlaced(): boolean {
    const { latitude, longitude } = this.fields.current();
    return Boolean(latitude && longitude);
  }

  /**
   * Looks up the position of a customer with an address only, as in imported lists. Otherwise a visit recorded
   * at home would place the customer there.
   */
  private placeByAddress(): Promise<void> {
    return (this.placing ??= this.lookUpAddress().finally(() => (this.placing = null)));
  }

  private async lookUpAddress(): Promise<void> {
    const { customer } = this.current();
    if (!customer || this.isPlaced) return;
    const spot = await geocodePlace(customer.address, customer.region);
    // The user may have taken the position meanwhile.
    if (spot && !this.isPlaced) this.fields.change(spot);
  }

  /**
   * Waits for the position before a save, since the lookup may be pending or have failed. Until the visit is
   * stored, its entries are kept in case Android ends the app.
   */
  private async awaitPlace(): Promise<void> {
    this.change({ isSaving: true });
    const place = withTimeout(this.placeByAddress(), FORM_WAIT_MS, 'no answer').catch(() => undefined);
    await Promise.all([place, this.interruption.keep()]);
    await this.interruption.forget();
    this.change({ isSaving: false });
  }

  /** Runs when the screen is opened and each time the user comes back to it. */
  readonly load = async (): Promise<void> => {
    const { id, visitId } = this.params;
    if (!id) return;
    const isNewest = this.loads.start();
    if (['unread', 'missing'].includes(this.current().phase)) this.change({ phase: 'loading' });
    if (this.mode === 'new') {
      // The form may have been left open overnight.
      if (!this.isEntered) this.fields.fill({ visitDate: startVisitForm(this.params).visitDate });
      // Cached for the save, which requests nothing before it has stored the visit.
      void getLocalVisits(id, { withImages: false }).catch(() => undefined);
    }
    const [{ customer, isReached }, { visits, isWhole }] = await Promise.all([
      readOr(storedCustomers.readCustomer(id), { customer: null, isReached: false }),
      this.mode === 'new'
        ? { visits: [], isWhole: true }
        : readOr(readShownVisits(id, visitId), { visits: [], isWhole: false }),
    ]);
    const isClosed = !customer && isReached && (await isCustomerGone(id).catch(() => false));
    if (!isNewest()) return;
    if (customer) this.fillCustomer(customer);
    if (isClosed) this.change({ customer: null });
    // Since the list was drawn, the visit may have been uploaded and given another id.
    const visit = visitId && visits.find((one) => presentId(String(one.id)) === presentId(visitId));
    if (visit) this.fillVisit(visit, customer);
    if (this.mode === 'new' ? customer : this.mode === 'edit' && visit) await this.restore();
    if (!isNewest()) return;
    this.change({ isReached: isReached && isWhole, phase: this.phaseAfter(isClosed, isReached && isWhole) });
    if (this.mode === 'new') void this.placeByAddress();
  };

  private phaseAfter(isClosed: boolean, isReached: boolean): VisitPhase {
    if (isClosed && this.mode !== 'view') return 'closed';
    if (this.mode !== 'new' && !this.visitId) return isReached ? 'missing' : 'unread';
    // Without the customer, the form's defaults would count as stored values and overwrite the real ones.
    return this.mode === 'view' || this.current().customer ? 'ready' : 'unread';
  }

  private fillCustomer(customer: Customer): void {
    const shown = withoutSealed(customer);
    this.fields.fill(fieldsFromCustomer(customer));
    if (!this.visitId) this.fields.fill({ status: statusOf(customer) });
    this.fillPlace(shown, false);
    this.change({ customer: summaryOf(shown) });
  }

  private fillVisit(visit: Visit, customer: Customer | null): void {
    const { visitDate, ...fields } = fieldsFromVisit(visit, customer);
    this.fields.fill(this.isDateLocked ? fields : { ...fields, visitDate });
    this.fillPlace(visit, true);
    this.visitId = String(visit.id);
  }

  /** Selects a status. A new signature fills in its contract, and the form scrolls to the added fields. */
  readonly chooseStatus = (status: string): void => {
    const { fields } = this;
    const stored = [fields.baseline.status, this.current().customer?.status];
    fields.change({ status });
    if (!stored.includes(status)) fields.suggest(contractOfVisit(fields.current()));
    if (isUnderContract(status)) this.screen.scrollToLegalPerson();
  };

  readonly refreshVisitLocation = async (): Promise<void> => {
    this.fields.change({ address: '', lookup: 'locating' });
    try {
      const found = await refreshLocation();
      if (found.isFallback) throw new Error('no position');
      const place = customerPlace(this.current().customer, this.fields.current());
      const taken = placeFoundAt(place, spotIn(found)!);
      // A known place that stays isn't stored again, since a colleague may have corrected it meanwhile.
      this.hasOwnPlace ||= 'latitude' in taken;
      this.fields.change({ ...taken, lookup: 'located' });
      void this.nameVisitLocation();
    } catch (error) {
      console.warn('[CustomerFollowup] 定位失败:', error);
      this.fields.change({ lookup: 'failed' });
    }
  };

  /** Looks up the address of the position. That may take long, so the position counts without it. */
  private async nameVisitLocation(): Promise<void> {
    const { latitude, longitude } = this.fields.current();
    const address = await reverseGeocode(latitude!, longitude!);
    const isAddress = address && address !== `${latitude},${longitude}`;
    const present = this.fields.current();
    const isThere = present.latitude === latitude && present.longitude === longitude;
    if (isAddress && isThere && present.lookup === 'located') this.fields.change({ address, lookup: null });
  }

  readonly handleSave = async (): Promise<void> => {
    if (this.current().isSaving) return;
    const { customer, phase } = this.current();
    if (!customer || phase !== 'ready') {
      // Saving could overwrite data that was never loaded.
      const text = phase === 'closed' ? CUSTOMER_CLOSED : '客户或拜访记录未能加载，请检查网络后重试';
      showToast({ kind: 'error', title: '保存失败', text });
      return this.load();
    }
    if (!this.isPlaced) await this.awaitPlace();
    const { entered } = this.fields;
    const problem = visitProblem(this.fields.current(), {
      isPhoneTyped: 'phone' in entered,
      isPlanned: this.visitId === null || 'status' in entered,
    });
    if (problem) {
      // The user may have left while the position was being looked up.
      if (this.isAway) void this.interrupt();
      return this.refuse(problem);
    }
    this.change({ isSaving: true });
    try {
      await this.store(customer);
      this.isSaved = true;
      if (this.screen.isShown()) this.screen.back();
    } catch (error) {
      console.error('[CustomerFollowup] 保存失败:', error);
      showToast({ kind: 'error', title: '保存失败', text: (error as Error | null)?.message });
    } finally {
      this.change({ isSaving: false });
      if (this.isAway) void this.interrupt();
    }
  };

  /** Shows an error and scrolls to the field that caused it. */
  private refuse(problem: Problem): void {
    showToast({ kind: 'error', title: problem.message });
    this.fields.showProblem(problem);
    if (problem.field.startsWith('legalPerson')) this.screen.scrollToLegalPerson();
    else this.screen.reveal(problem.field);
  }

  private async store(customer: FollowupCustomerSummary): Promise<void> {
    await this.fields.complete();
    const form = this.fields.current();
    const { photoRecordId, photoAlreadyBound } = this.params;
    const isCall = form.visitType === '电话拜访' && !hasPhotoPlace(this.params);
    const isUserPosition = isCall && (this.hasOwnPlace || this.visitId !== null);
    const { text, isWhole } = await saveVisitForm({
      customer,
      form,
      baseline: this.fields.baseline,
      operator: await resolveOperatorName(),
      visitId: this.visitId,
      newId: this.newId,
      hasOwnPlace: this.hasOwnPlace,
      isAtCustomer: !isUserPosition,
      photoRecordId: photoAlreadyBound === 'true' ? undefined : photoRecordId,
    });
    const title = this.mode === 'edit' ? '跟进记录已保存' : '拜访记录已保存';
    showToast({ kind: isWhole ? 'success' : 'warning', title, text });
  }
}

const placeIn = (form: CustomerForm): FormChanges =>
  Object.fromEntries(PLACE_FIELDS.map((field) => [field, form[field]]));

/** Returns `otherwise` on failure: the form can be shown without the data, and saving reports the problem. */
const readOr = <Value>(work: Promise<Value>, otherwise: Value): Promise<Value> =>
  work.catch((error: unknown) => {
    console.error('[CustomerFollowup] 加载失败:', error);
    return otherwise;
  });
