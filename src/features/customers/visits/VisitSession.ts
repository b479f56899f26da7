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
import { PATIENCE_MS, presentId } from '@/records/queue';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';
import { showToast } from '@/ui/feedback/toast';

import { askToLeave } from '../form/askToLeave';
import { type CustomerForm, isUnderContract } from '../form/customerFormState';
import { FormFields, PLACE } from '../form/FormFields';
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
import { asContents } from './visitPhotos';
import { visitProblem } from './visitProblem';

/** What the session needs of the screen that it belongs to. */
interface VisitScreen {
  alert: Pick<AlertOperations, 'showConfirm'>;
  back(): void;
  /** Whether the user still sees the form. */
  isShown(): boolean;
  reveal(field: keyof CustomerForm): void;
  /** Brings the legal person into sight, ready to be typed. */
  scrollToLegalPerson(): void;
}

/**
 * *unread*: the backend does not answer, and the phone knows no such customer or visit. *missing*: there is no such visit.
 * *closed*: the customer is deleted, or the account may see it on the map alone, so that nothing can be saved.
 */
type VisitPhase = 'loading' | 'unread' | 'missing' | 'closed' | 'ready';

interface VisitState {
  phase: VisitPhase;
  customer: FollowupCustomerSummary | null;
  /** False while the backend has not answered: then the form is filled with what was read before. */
  isReached: boolean;
  /** It began with what was entered before the app or the session ended. */
  isRestored: boolean;
  isSaving: boolean;
}

export const CUSTOMER_CLOSED = '该客户已删除或不在你的权限范围内，无法保存拜访';

/** One opened visit form, from the loading to the save. */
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
  /** The user has left the form without an answer: the app, or for the sign-in. */
  private isLeft = false;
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
        const { visitDate, ...start } = startVisitForm(before);
        const place = Object.fromEntries(PLACE.map((field) => [field, start[field]]));
        this.fields.fill({ visitDate, ...(this.hasOwnPlace && place) });
      },
      isNew: () => mode === 'new',
      restored: ensurePersistentUri,
      add: (picked) => this.fields.arrival('sitePhotos', asContents(picked)),
    });
  }

  get isDateLocked(): boolean {
    return this.params.lockVisitDate === 'true';
  }

  /** Where the phone is can be found again. */
  private get isEntered(): boolean {
    return Object.keys(this.fields.entered).some((field) => !(PLACE as readonly string[]).includes(field));
  }

  /** Leaves the form, after a question when something was entered. */
  readonly leave = async (): Promise<void> => {
    const { alert, back } = this.screen;
    if (!this.isEntered || (await askToLeave(alert))) back();
  };

  /** The user has left the app, which may not live until the way back, or the sign-in takes the form's place. */
  readonly interrupt = async (): Promise<void> => {
    this.isLeft = true;
    const { isSaving, phase } = this.current();
    if (this.mode === 'view' || phase === 'loading' || isSaving || this.isSaved) return;
    if (this.isEntered || this.fields.awaited) await this.interruption.keep();
  };

  readonly resume = (): Promise<void> => {
    this.isLeft = false;
    return this.interruption.forget();
  };

  private async restore(): Promise<void> {
    if (!(await this.interruption.restore())) return;
    this.change({ isRestored: true });
    this.hasOwnPlace ||= 'latitude' in this.fields.entered;
    const { lookup } = this.fields.current();
    if (lookup === 'locating') void this.refreshVisitLocation();
    if (lookup === 'located') void this.nameVisitLocation();
  }

  /** The place of the visit is where the customer is, unless somebody knows better. */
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

  /** Customers of a list have an address alone: whoever noted a visit at home would put them there. */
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

  /** For a save: the answer may still be on its way, or was lost. Until then only the interrupted form holds the visit. */
  private async awaitPlace(): Promise<void> {
    this.change({ isSaving: true });
    const place = withTimeout(this.placeByAddress(), PATIENCE_MS, 'no answer').catch(() => undefined);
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
      // It may have been left open overnight.
      if (!this.isEntered) this.fields.fill({ visitDate: startVisitForm(this.params).visitDate });
      // For the save, which asks nothing before it has stored the visit.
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
    // The visit may have arrived, and got another id, since the list was drawn from which it is opened.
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
    // Its first choices would be taken for what is stored, and what follows from them be written over that.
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

  /** A signature brings its contract, unless it is stored already, and there is more to enter below. */
  readonly chooseStatus = (status: string): void => {
    const { fields } = this;
    const stored = [fields.untouched.status, this.current().customer?.status];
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
      // A known place that stays may have been corrected by a colleague meanwhile: the visit doesn't store it again.
      this.hasOwnPlace ||= 'latitude' in taken;
      this.fields.change({ ...taken, lookup: 'located' });
      void this.nameVisitLocation();
    } catch (error) {
      console.warn('[CustomerFollowup] 定位失败:', error);
      this.fields.change({ lookup: 'failed' });
    }
  };

  /** The position counts without its address, which may take long to come. */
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
      // Nothing is written over what was never read.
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
      // While the place was waited for.
      if (this.isLeft) void this.interrupt();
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
      if (this.isLeft) void this.interrupt();
    }
  };

  /** Says what is missing, and shows where. */
  private refuse(problem: Problem): void {
    showToast({ kind: 'error', title: problem.message });
    this.fields.blame(problem);
    if (problem.field.startsWith('legalPerson')) this.screen.scrollToLegalPerson();
    else this.screen.reveal(problem.field);
  }

  private async store(customer: FollowupCustomerSummary): Promise<void> {
    await this.fields.complete();
    const { photoRecordId, photoAlreadyBound } = this.params;
    const { text, isWhole } = await saveVisitForm({
      customer,
      form: this.fields.current(),
      untouched: this.fields.untouched,
      operator: await resolveOperatorName(),
      visitId: this.visitId,
      newId: this.newId,
      hasOwnPlace: this.hasOwnPlace,
      photoRecordId: photoAlreadyBound === 'true' ? undefined : photoRecordId,
    });
    const title = this.mode === 'edit' ? '跟进记录已保存' : '拜访记录已保存';
    showToast({ kind: isWhole ? 'success' : 'warning', title, text });
  }
}

/** For what the form can do without while the user looks on; saving needs it and says so. */
const readOr = <Value>(work: Promise<Value>, otherwise: Value): Promise<Value> =>
  work.catch((error: unknown) => {
    console.error('[CustomerFollowup] 加载失败:', error);
    return otherwise;
  });
