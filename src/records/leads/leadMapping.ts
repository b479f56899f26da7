import { firstFilled, firstGiven, firstPresent } from '@/records/base/fields';
import type { Lead, NetLead } from '@/records/base/leadTypes';
import { isEncrypted } from '@/records/base/piiCrypto';

/**
 * The backend's lead in the app's form. It calls the name shown `shopSignName` and the registered one `customerName`;
 * every field of the result has a value, whatever was sent.
 */
export function normNetLead(netLead: NetLead): Lead {
  const textOr = <Default>(other: Default, ...names: string[]) =>
    (firstFilled(netLead, ...names) ?? other) as string | Default;
  const text = (...names: string[]) => textOr('', ...names);
  /** Here 0 is a value. */
  const price = (...names: string[]) => (firstGiven(netLead, ...names) ?? '') as string | number;
  const number = (...names: string[]) => (firstPresent(netLead, ...names) ?? null) as number | null;
  const phone = String(firstPresent(netLead, 'contactPhone', 'contact_phone', 'phone') || '');

  return {
    id: netLead.id as string,
    customer_name: text('shopSignName', 'customer_name'),
    name: text('shopSignName', 'name', 'customer_name'),
    company_name: text('customerName', 'company_name'),
    // Encrypted with another phone's key: nobody here can read it.
    phone: isEncrypted(phone) ? '' : phone,
    address: text('address'),
    region: text('region'),
    contact_person: text('contactName', 'contact_person'),
    legal_person: text('legalPerson', 'legal_person'),
    latitude: number('lat', 'latitude'),
    longitude: number('lng', 'longitude'),

    customer_status: textOr('待跟进', 'customerStatus', 'customer_status'),
    entry_status: textOr('未入市', 'entryStatus', 'entry_status', 'marketStatus', 'market_status'),
    market_status: textOr('未入市', 'marketStatus', 'market_status'),
    follow_up_tag: text('followUpTag', 'follow_up_tag'),
    last_note: text('lastNote', 'last_note', 'remark'),
    remark: text('remark'),
    notes: text('remark', 'notes'),

    meter_number: text('meterNumber', 'meter_number'),
    power_station: text('powerStation', 'power_station'),
    industry_type: text('industryType', 'industry_type'),
    electricity_usage: price('electricityUsage', 'electricity_usage', 'usageKwhRaw'),
    usage_raw_kwh: number('usageRawKwh', 'usage_raw_kwh'),
    usage_monthly_kwh: number('usageMonthlyKwh', 'usage_monthly_kwh'),
    usage_period: text('usagePeriod', 'usage_period'),

    price_mode: textOr('固定价', 'priceMode', 'price_mode'),
    fixed_price: price('fixedPrice', 'fixed_price'),
    peak_price: price('peakPrice', 'peak_price'),
    flat_price: price('flatPrice', 'flat_price'),
    valley_price: price('valleyPrice', 'valley_price'),

    status: textOr('未联系', 'status', 'call_status'),
    followup_notes: text('followupNotes', 'followup_notes'),
    last_contact_time: text('lastContactTime', 'last_contact_time'),
    next_contact_time: text('nextContactTime', 'next_contact_time'),
    appointment_date: textOr(null, 'appointmentDate', 'appointment_date'),
    visit_type: textOr(null, 'visitType', 'visit_type'),

    owner_user_id: textOr(null, 'ownerUserId', 'owner_user_id'),
    owner_name: text('ownerName', 'owner_name'),
    created_by: text('createdBy', 'created_by'),
    created_at: text('createdAt', 'created_at'),
    updated_at: text('updatedAt', 'updated_at'),
    converted_to: text('convertedTo', 'converted_to'),
    converted_at: text('convertedAt', 'converted_at'),

    credit_code: text('creditCode', 'credit_code'),
    registered_capital: text('registeredCapital', 'registered_capital'),
    registered_address: text('registeredAddress', 'registered_address'),
    lead_status: text('leadStatus', 'lead_status'),
    source: text('source'),
    team_id: textOr(null, 'teamId', 'team_id'),
    group_id: textOr(null, 'groupId', 'group_id'),
    restricted: netLead.restricted === true,
  };
}
