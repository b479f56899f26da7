import { todayKey } from '@/core/lib/dateKeys';
import { spotIn } from '@/core/location/spots';
import { firstTruthy, readStoredList } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { Customer, Visit } from '@/records/base/types';
import { isDraftStatus } from '@/records/customers';

import { type CustomerForm, type FormChanges, newCustomerForm } from '../form/customerFormState';
import { signedContract } from '../form/formRules';
import { formFromCustomer } from '../form/loadedForm';

/**
 * The visit form uses the fields of the customer form, since a visit changes many of them. `sitePhotos` are the
 * photos of the visit; `latitude`, `longitude` and `address` are its place.
 */

/** What the screen needs to know about the customer in addition to the form. */
export interface FollowupCustomerSummary {
  id: string;
  shop_sign_name: string;
  contact_name: string;
  phone: string;
  region: string;
  status: string;
  isDraft: boolean;
  address: string;
  latitude: number | null;
  longitude: number | null;
  /** Set in older records, which hold the id of their calendar event themselves. */
  calendar_event_id?: string;
}

export interface VisitParams {
  /** Id of the customer. */
  id: string;
  visitId: string;
  /** "new" adds a visit, even if `visitId` is given; "edit" edits the given one; otherwise it is only shown. */
  mode: string;
  /** This and the following are set if the visit belongs to a site photo, which knows its day and place. */
  photoVisitDate: string;
  lockVisitDate: string;
  photoLat: string;
  photoLng: string;
  /** Accuracy of the position in metres. */
  photoAccuracy: string;
  photoAddr: string;
  photoRecordId: string;
  photoAlreadyBound: string;
}

type VisitMode = 'new' | 'edit' | 'view';

export function visitMode({ visitId, mode }: Partial<VisitParams>): VisitMode {
  if (mode === 'new' || !visitId) return 'new';
  return mode === 'edit' ? 'edit' : 'view';
}

const DAY = /^\d{4}-\d{2}-\d{2}/;

/** Returns the position of the photo; null if there is none. */
function photoPlace({ photoLat, photoLng, photoAccuracy }: Partial<VisitParams>) {
  const spot = spotIn({ latitude: photoLat, longitude: photoLng, accuracy: Number(photoAccuracy) || 0 });
  return spot && { ...spot, formerAddress: '' };
}

export const startVisitForm = (params: Partial<VisitParams>): CustomerForm => ({
  ...newCustomerForm(DAY.exec(params.photoVisitDate ?? '')?.[0] ?? todayKey()),
  visitType: '实地拜访',
  address: params.photoAddr ?? '',
  ...photoPlace(params),
});

export const hasPhotoPlace = (params: Partial<VisitParams>): boolean => photoPlace(params) !== null;

const OF_CUSTOMER = [
  'contractDate',
  'contractExpiryDate',
  'renewalDate',
  'renewalStatus',
  'contractProcess',
  'contractProcessDate',
  'fixedPrice',
  'contactName',
  'phone',
  'legalPersonName',
  'legalPersonPhone',
  'businessType',
  'pricingMode',
  'peakPrice',
  'flatPrice',
  'valleyPrice',
  'sharpPeakPrice',
  'deepValleyPrice',
  'monthlyVolume',
  'needsGreenPower',
  'greenPowerPercent',
] as const satisfies readonly (keyof CustomerForm)[];

/** Returns the stored values of the customer's fields that a visit can change. */
export function fieldsFromCustomer(customer: Customer): FormChanges {
  // The status isn't needed here; `statusOf` returns it.
  const stored = formFromCustomer({ ...customer, status: null });
  return Object.fromEntries(OF_CUSTOMER.map((field) => [field, stored[field]]));
}

/** Returns the status; for a draft, the one chosen in its form. */
export const statusOf = (customer: Customer | null): string =>
  (isDraftStatus(customer?.status) ? customer?.draft_intended_status : customer?.status) || '待跟进';

export function summaryOf(customer: Customer): FollowupCustomerSummary {
  const text = (...names: string[]) => firstTruthy(customer, ...names) as string | undefined;
  return {
    ...placeOf(customer),
    id: customer.id,
    shop_sign_name: text('shop_sign_name') ?? '',
    contact_name: text('contact_person', 'contact_name') ?? '',
    phone: text('contact_phone', 'phone') ?? '',
    region: text('route', 'region') ?? '',
    status: statusOf(customer),
    isDraft: isDraftStatus(customer.status),
    calendar_event_id: text('calendar_event_id'),
  };
}

const imagesOf = ({ images }: Visit): string[] =>
  (readStoredList(images) ?? []).filter((image) => typeof image === 'string');

const visitDay = (visit: Visit): string =>
  dayOf(visit.visitDate || visit.visit_date || visit.createdAt || visit.created_at);

export function fieldsFromVisit(visit: Visit, customer: Customer | null): FormChanges {
  const day = visitDay(visit);
  return {
    visitType: visit.visitType || visit.visit_type || (visit.type as string) || '实地拜访',
    content: visit.content || '',
    status: visit.status || statusOf(customer),
    ...(day && { visitDate: day }),
    followUpDate: dayOf(visit.nextVisitDate),
    ...(customer?.follow_up_time && { followUpTime: customer.follow_up_time }),
    sitePhotos: imagesOf(visit),
  };
}

/** Returns the place of a customer or visit. A coordinate of 0 counts as missing. */
export const placeOf = ({ latitude, longitude, address }: Customer | Visit) => ({
  latitude: Number(latitude) || null,
  longitude: Number(longitude) || null,
  address: address || '',
});

/** Returns the customer's address with the position of the visit. */
export const customerPlace = (customer: FollowupCustomerSummary | null, form: CustomerForm) => {
  const { latitude, longitude, reach, formerAddress } = form;
  return {
    ...{ address: customer?.address, region: customer?.region },
    ...{ latitude, longitude, reach, formerAddress },
  };
};

/** Returns the contract of a new signature, as in the customer form but with a fixed day for the renewal. */
export const contractOfVisit = (form: CustomerForm, now = new Date()): FormChanges =>
  signedContract(form, `${now.getFullYear() + 1}-11-01`, now);
