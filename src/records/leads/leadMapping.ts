import { firstFilled, firstGiven, firstPresent } from '@/records/base/fields';
import { leadFields } from '@/records/base/leadFields';
import type { Lead, NetLead } from '@/records/base/leadTypes';
import { isEncrypted } from '@/records/base/piiCrypto';

/** How each kind of field is read, and what it is without a value. */
const READINGS = {
  text: [firstFilled, ''],
  figure: [firstGiven, ''],
  amount: [firstPresent, null],
  position: [firstPresent, null],
} as const;

const SOURCES = leadFields.map(([name, { net, older = [], kind, otherwise }]) => {
  const [read, empty] = READINGS[kind ?? 'text'];
  return { name, names: [net, name, ...older], read, otherwise: otherwise === undefined ? empty : otherwise };
});

/** A copy of it is filled several times as fast as a record that grows field by field. */
const EMPTY: NetLead = Object.fromEntries(
  ['id', 'restricted', ...SOURCES.map(({ name }) => name)].map((name) => [name, null]),
);

/**
 * The backend's lead in the app's form. It calls the name shown `shopSignName` and the registered one `customerName`;
 * every field of the result has a value, whatever was sent.
 */
export function normNetLead(netLead: NetLead): Lead {
  const lead: Record<string, unknown> = { ...EMPTY };
  for (const { name, names, read, otherwise } of SOURCES) lead[name] = read(netLead, ...names) ?? otherwise;
  const phone = String(firstPresent(netLead, 'contactPhone', 'contact_phone', 'phone') || '');
  // Encrypted with another phone's key: nobody here can read it.
  lead.phone = isEncrypted(phone) ? '' : phone;
  lead.id = netLead.id;
  lead.restricted = netLead.restricted === true;
  return lead as Lead;
}
