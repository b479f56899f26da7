import { pricingModeOf, storedRemark } from '@/records/base/customerFields';
import { type Fields, firstNonEmpty, firstText, isSet, trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { readSitePhotos } from '@/records/base/sitePhotos';
import { dayOf } from '@/records/base/times';
import type { Customer, Visit } from '@/records/base/types';
import { isDraftStatus, visitMoment } from '@/records/customers';
import { leadMonthlyKwh, normalizeElectricityUsage } from '@/records/vocabulary/usage';
import { FORMAL_CUSTOMER_STATUS_OPTIONS, normalizePricingMode } from '@/records/vocabulary/vocabularies';

import { CUSTOM_REGION, type FormChanges, GREEN_POWER_PERCENT } from './customerFormState';
import { regionNamedIn } from './formRules';

/** The form's fields from a stored customer, a draft or a telephone lead. */

/** Returns the value of a choice, which may be stored as a whole option. */
function choice(value: unknown): string {
  if (value === null || typeof value !== 'object') return value == null ? '' : String(value);
  return firstText(value as Fields, 'value', 'label', 'name');
}

const text = (record: Fields, ...names: string[]): string => String(firstNonEmpty(record, ...names) ?? '');

/** Returns the number as text; empty for 0, which stands for no number. */
const amount = (record: Fields, ...names: string[]): string => {
  const value = firstNonEmpty(record, ...names);
  return value == null || Number(value) === 0 ? '' : String(value);
};

const position = (record: Fields, ...names: string[]): number | null => {
  const value = Number(firstNonEmpty(record, ...names) ?? NaN);
  return Number.isFinite(value) ? value : null;
};

export const isDraft = ({ isDraft: marked, status }: Customer): boolean =>
  Boolean(marked) || isDraftStatus(status);

/** Separates the account numbers that an imported list has in one cell. */
const ACCOUNT_SEPARATOR = /[\n/／、,，;；]|(?<=\d{10})\s+/;

const onePrice = (customer: Customer): string =>
  amount(customer, 'contract_price') || amount(customer, 'fixed_price');

export function formFromCustomer(customer: Customer): FormChanges {
  const draft = isDraft(customer);
  // Recording a visit for a draft replaces its draft status.
  const status = isDraftStatus(customer.status) ? customer.draft_intended_status || '暂存' : customer.status;
  const region = text(customer, 'route');
  const greenPower = customer.green_power_percent;
  const chosenMode = choice(customer.pricing_mode);
  // A draft has the prices of both modes, so they don't tell which one applies.
  const pricingMode = draft ? chosenMode : pricingModeOf({ ...customer, pricing_mode: chosenMode });
  return {
    shopSignName: text(customer, 'shop_sign_name'),
    companyName: text(customer, 'company_name'),
    businessType: choice(customer.business_type),
    region,
    customRegion: draft && region === CUSTOM_REGION ? text(customer, 'custom_region') : '',
    address: text(customer, 'address', 'shop_address'),
    latitude: position(customer, 'lat', 'latitude'),
    longitude: position(customer, 'lng', 'longitude'),
    sitePhotos: readSitePhotos(customer.site_photos),

    contactName: text(customer, 'contact_person', 'contact_name'),
    department: text(customer, 'department'),
    phone: text(customer, 'contact_phone', 'phone'),
    wechat: text(customer, 'wechat'),
    legalPersonName: text(customer, 'legal_person_name'),
    legalPersonPhone: text(customer, 'legal_person_phone'),

    visitType: choice(customer.visit_type),
    status: choice(status) || '待跟进',
    contractDate: text(customer, 'contract_date'),
    contractExpiryDate: text(customer, 'contract_expiry_date'),
    renewalDate: text(customer, 'renewal_date'),
    renewalStatus: choice(customer.renewal_status),
    contractProcess: choice(customer.contract_process),
    contractProcessDate: text(customer, 'start_date', 'contract_process_date'),
    competitorName: text(customer, 'competitor_info', 'competitor_name'),
    competitorPrice: amount(customer, 'competitor_price'),

    pricingMode: normalizePricingMode(pricingMode) === 'fixed' ? 'fixed' : 'tou',
    fixedPrice: onePrice(customer),
    peakPrice: amount(customer, 'peak_price'),
    flatPrice: amount(customer, 'flat_price'),
    valleyPrice: amount(customer, 'valley_price'),
    sharpPeakPrice: amount(customer, 'sharp_peak_price'),
    deepValleyPrice: amount(customer, 'deep_valley_price'),
    needsGreenPower: isSet(customer.needs_green_power),
    greenPowerPercent: greenPower == null || greenPower === '' ? GREEN_POWER_PERCENT : String(greenPower),
    accountNumbers: text(customer, 'account_number')
      .split(ACCOUNT_SEPARATOR)
      .map((number) => number.trim()),
    monthlyVolume: amount(customer, 'monthly_volume'),

    followUpDate: text(customer, 'follow_up_date'),
    followUpTime: text(customer, 'follow_up_time'),
    content: storedRemark(customer),
  };
}

/** Formats a day as "2026/3/5". */
const shortDay = (value: unknown): string => dayOf(value).replace(/-0?/g, '/');

/** Returns the text that the note shows for a customer without a remark: one visit per line, newest first. */
export const visitHistory = (visits: readonly Visit[]): string =>
  [...visits]
    .sort((one, other) => visitMoment(other) - visitMoment(one))
    .map(({ visitDate, visitType, content }) => {
      const day = visitDate ? shortDay(visitDate) : '';
      return `[${day} ${visitType ?? ''}] ${content ?? ''}`;
    })
    .join('\n');

const FORMAL_STATUSES = FORMAL_CUSTOMER_STATUS_OPTIONS.map(({ value }) => value);

/** Returns the lead's monthly usage in 万度 (10,000 kWh), or its usage range when there is no figure. */
function volumeOf(lead: Lead): string {
  const kwh = leadMonthlyKwh(lead);
  return kwh ? String(Number((kwh / 10_000).toFixed(4))) : normalizeElectricityUsage(lead.electricity_usage);
}

export function formFromLead(lead: Lead): FormChanges {
  const name = trimmedText(lead.customer_name) || trimmedText(lead.name);
  const status = trimmedText(lead.customer_status);
  const address = text(lead, 'address');
  const notes = [
    ['电表户号：', text(lead, 'meter_number')],
    ['供电所：', text(lead, 'power_station')],
    ['备注：', text(lead, 'last_note')],
  ];
  return {
    shopSignName: name,
    companyName: name,
    contactName: text(lead, 'contact_person'),
    phone: text(lead, 'phone'),
    region: text(lead, 'region') || (regionNamedIn(address) ?? ''),
    address,
    legalPersonName: text(lead, 'legal_person'),
    monthlyVolume: volumeOf(lead),
    content: notes.flatMap(([label, value]) => (value ? [`${label}${value}`] : [])).join('\n'),
    status: FORMAL_STATUSES.includes(status) ? status : '待跟进',
    latitude: Number(lead.latitude) || null,
    longitude: Number(lead.longitude) || null,
    ...pricesOf(lead),
  };
}

function pricesOf(lead: Lead): FormChanges {
  switch (lead.price_mode) {
    case '固定价':
    case 'fixed':
      return { pricingMode: 'fixed', fixedPrice: text(lead, 'fixed_price') };
    case '峰平谷':
    case 'tou':
      return {
        pricingMode: 'tou',
        peakPrice: text(lead, 'peak_price'),
        flatPrice: text(lead, 'flat_price'),
        valleyPrice: text(lead, 'valley_price'),
      };
    default:
      return {};
  }
}
