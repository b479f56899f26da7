import { todayKey } from '@/core/lib/dateKeys';
import { spotToSave } from '@/features/maps';
import { definedFields } from '@/records/base/fields';
import { writeSitePhotos } from '@/records/base/sitePhotos';
import type { CustomerFields, CustomerFile } from '@/records/base/types';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';
import {
  SIGNED_ELSEWHERE,
  SIGNED_WITH_US,
  shouldShowFollowUpSchedule,
} from '@/records/vocabulary/vocabularies';

/** Values of the customer form: texts as typed, days as day keys, choices as their stored values. */
export interface CustomerForm {
  shopSignName: string;
  companyName: string;
  businessType: string;
  /** Name of the region, or `CUSTOM_REGION` when `customRegion` holds a typed one. */
  region: string;
  customRegion: string;
  address: string;
  latitude: number | null;
  longitude: number | null;
  /** Accuracy of the position in metres; null for a stored position. */
  reach: number | null;
  /** Address of the position, once another one is typed. `spotOf` tells whether the position still counts. */
  formerAddress: string | null;
  /** Progress of locating the place of a visit. *located*: the position is known, its address not yet. */
  lookup: 'locating' | 'located' | 'failed' | null;
  sitePhotos: readonly string[];

  contactName: string;
  department: string;
  phone: string;
  wechat: string;
  legalPersonName: string;
  legalPersonPhone: string;

  visitType: string;
  visitDate: string;
  status: string;
  contractDate: string;
  contractExpiryDate: string;
  renewalDate: string;
  renewalStatus: string;
  contractProcess: string;
  contractProcessDate: string;
  competitorName: string;
  competitorPrice: string;

  pricingMode: 'tou' | 'fixed';
  fixedPrice: string;
  peakPrice: string;
  flatPrice: string;
  valleyPrice: string;
  /** These two have no input; they are saved as they were loaded. */
  sharpPeakPrice: string;
  deepValleyPrice: string;
  needsGreenPower: boolean;
  greenPowerPercent: string;
  accountNumbers: readonly string[];
  monthlyVolume: string;

  followUpDate: string;
  followUpTime: string;
  syncsCalendar: boolean;
  content: string;

  bills: readonly CustomerFile[];
  contracts: readonly CustomerFile[];
  /** Date recognised in a pasted message; stored in drafts only. */
  appointmentDate: string;
}

export type FormChanges = Partial<CustomerForm>;

/** Value of `region`, also in drafts, when the user has typed a region. */
export const CUSTOM_REGION = '__custom__';
/** Default share of green power, in percent. */
export const GREEN_POWER_PERCENT = '35';

export const newCustomerForm = (visitDate = todayKey()): CustomerForm => ({
  shopSignName: '',
  companyName: '',
  businessType: '',
  region: '',
  customRegion: '',
  address: '',
  latitude: null,
  longitude: null,
  reach: null,
  formerAddress: null,
  lookup: null,
  sitePhotos: [],
  contactName: '',
  department: '',
  phone: '',
  wechat: '',
  legalPersonName: '',
  legalPersonPhone: '',
  visitType: '',
  visitDate,
  status: '待跟进',
  contractDate: '',
  contractExpiryDate: '',
  renewalDate: '',
  renewalStatus: '',
  contractProcess: '',
  contractProcessDate: '',
  competitorName: '',
  competitorPrice: '',
  pricingMode: 'tou',
  fixedPrice: '',
  peakPrice: '',
  flatPrice: '',
  valleyPrice: '',
  sharpPeakPrice: '',
  deepValleyPrice: '',
  needsGreenPower: false,
  greenPowerPercent: GREEN_POWER_PERCENT,
  accountNumbers: [''],
  monthlyVolume: '',
  followUpDate: '',
  followUpTime: '10:30',
  syncsCalendar: true,
  content: '',
  bills: [],
  contracts: [],
  appointmentDate: '',
});

/**
 * Tells whether the customer has signed, with us or with a competitor. The form then asks for the contract and
 * the legal person.
 */
export const isUnderContract = (status: string): boolean =>
  status === SIGNED_WITH_US || status === SIGNED_ELSEWHERE;

/** Returns the name of the region, chosen or typed. */
export const regionOf = ({ region, customRegion }: CustomerForm): string =>
  region === CUSTOM_REGION ? customRegion.trim() : region;

const textOrNull = (text: string): string | null => text.trim() || null;

/** Returns the contact under both names that each field has. */
const contact = (name: string, phone: string): CustomerFields => ({
  contact_name: name,
  contact_person: name,
  phone,
  contact_phone: phone,
});

/**
 * Returns the prices of the modes for which `counts` returns true, and null for all others. An input without
 * a number gives `none`: null deletes the stored price, undefined keeps it.
 */
function pricesIn(
  form: CustomerForm,
  none: null | undefined,
  counts: (mode: CustomerForm['pricingMode']) => boolean,
): CustomerFields {
  const priceIn = (mode: CustomerForm['pricingMode'], text: string) =>
    counts(mode) ? (leadingNumber(text) ?? none) : null;
  return {
    pricing_mode: form.pricingMode,
    contract_price: priceIn('fixed', form.fixedPrice),
    sharp_peak_price: priceIn('tou', form.sharpPeakPrice),
    peak_price: priceIn('tou', form.peakPrice),
    flat_price: priceIn('tou', form.flatPrice),
    valley_price: priceIn('tou', form.valleyPrice),
    deep_valley_price: priceIn('tou', form.deepValleyPrice),
  };
}

/** Returns the prices of the selected mode only; those typed for the other mode are hidden in the form. */
export const pricesFrom = (form: CustomerForm, none: null | undefined): CustomerFields =>
  pricesIn(form, none, (mode) => mode === form.pricingMode);

/** Returns the fields that drafts and finished customers store the same way. */
function detailsOf(form: CustomerForm): CustomerFields {
  const { status, needsGreenPower } = form;
  const isOurs = status === SIGNED_WITH_US;
  const hasSchedule = shouldShowFollowUpSchedule(status);
  const { latitude = null, longitude = null } = spotToSave(form) ?? {};
  return {
    department: textOrNull(form.department),
    wechat: textOrNull(form.wechat),
    visit_type: form.visitType,
    business_type: form.businessType,
    remark: textOrNull(form.content),
    latitude,
    longitude,
    start_date: form.contractProcessDate || null,
    contract_process: form.contractProcess || null,
    renewal_status: form.renewalStatus || null,
    renewal_date: form.renewalDate || null,
    competitor_price: leadingNumber(form.competitorPrice),
    competitor_info: textOrNull(form.competitorName),
    legal_person_name: textOrNull(form.legalPersonName),
    legal_person_phone: textOrNull(form.legalPersonPhone),
    account_number: form.accountNumbers.filter((number) => number.trim()).join(',') || null,
    ...pricesFrom(form, null),
    monthly_volume: leadingNumber(form.monthlyVolume),
    needs_green_power: isOurs && needsGreenPower,
    green_power_percent:
      isOurs && needsGreenPower ? leadingNumber(form.greenPowerPercent || GREEN_POWER_PERCENT) : null,
    follow_up_date: (hasSchedule && form.followUpDate) || null,
    follow_up_time: (hasSchedule && form.followUpTime) || null,
  };
}

/** Returns the fields to store for a finished customer. */
export const customerFrom = (form: CustomerForm): CustomerFields => ({
  ...detailsOf(form),
  ...contact(form.contactName.trim(), form.phone.trim()),
  shop_sign_name: form.shopSignName.trim(),
  company_name: textOrNull(form.companyName),
  route: regionOf(form),
  address: textOrNull(form.address),
  status: form.status,
  contract_date: form.contractDate || null,
  contract_expiry_date: form.contractExpiryDate || null,
  contract_process_date: form.contractProcessDate || null,
  site_photos: form.sitePhotos.length > 0 ? writeSitePhotos(form.sitePhotos) : null,
});

/**
 * Returns the fields to store for a draft: texts as typed, including what the current status or pricing mode
 * hides, since the user may change that back later.
 */
export const draftFrom = (form: CustomerForm): CustomerFields =>
  definedFields({
    ...detailsOf(form),
    ...pricesIn(form, null, () => true),
    needs_green_power: form.needsGreenPower,
    green_power_percent: leadingNumber(form.greenPowerPercent),
    follow_up_date: form.followUpDate || null,
    follow_up_time: form.followUpTime || null,
    ...contact(form.contactName, form.phone),
    shop_sign_name: form.shopSignName,
    company_name: form.companyName,
    route: form.region,
    custom_region: form.customRegion,
    address: form.address,
    status: form.status,
    contract_date: form.contractDate,
    contract_expiry_date: form.contractExpiryDate,
    appointment_date: form.appointmentDate,
    site_photos: writeSitePhotos(form.sitePhotos),
  });
