import { firstNonEmpty, firstNonNull, firstTruthy } from '@/records/base/fields';
import { leadFields } from '@/records/base/leadFields';
import type { Lead, NetLead } from '@/records/base/leadTypes';
import { isEncrypted } from '@/records/base/piiCrypto';

/** For each kind of field: how it is read, and its default. */
const READINGS = {
  text: [firstTruthy, ''],
  figure: [firstNonEmpty, ''],
  amount: [firstNonNull, null],
  position: [firstNonNull, null],
} as const;

const SOURCES = leadFields.map(([name, { net, older = [], kind, otherwise }]) => {
  const [read, empty] = READINGS[kind ?? 'text'];
  return { name, names: [net, name, ...older], read, otherwise: otherwise === undefined ? empty : otherwise };
});

/** Copying this object is several times as fast as adding the fields one by one. */
const EMPTY: NetLead = Object.fromEntries(
  ['id', 'restricted', ...SOURCES.map(({ name }) => name)].map((name) => [name, null]),
);

/**
 * Converts a lead from the backend's format. The backend calls the displayed name `shopSignName` and the
 * registered one `customerName`. Missing fields get their defaults.
 */
export function normNetLead(netLead: NetLead): Lead {
  const lead: Record<string, unknown> = { ...EMPTY };
  for (const { name, names, read, otherwise } of SOURCES) lead[name] = read(netLead, ...names) ?? otherwise;
  const phone = String(firstNonNull(netLead, 'contactPhone', 'contact_phone', 'phone') || '');
  // Encrypted with another phone's key, so it can't be read here.
  lead.phone = isEncrypted(phone) ? '' : phone;
  lead.id = netLead.id;
  lead.restricted = netLead.restricted === true;
  return lead as Lead;
}
