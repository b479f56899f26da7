import type { Lead } from '@/records/base/leadTypes';
import { getCachedCustomers, getLocalOutcallCustomers } from '@/records/leads';

/** A lead as it is offered for a lookup. */
export interface LeadChoice {
  /** Its id. */
  value: string;
  /** Its name. */
  label: string;
  detail?: string;
  tag?: string;
}

/** The cached copies first, each under its lead where there is one, then the other leads. */
export async function loadLeadChoices(): Promise<LeadChoice[]> {
  const [leads, copies] = await Promise.all([
    getLocalOutcallCustomers().catch(() => []),
    getCachedCustomers(),
  ]);
  const merged = new Map<string, LeadChoice>();
  const put = ({ id, phone, region }: Lead, name: string | null | undefined) => {
    if (!id) return;
    const value = String(id);
    const copy = merged.get(value);
    merged.set(value, {
      value,
      label: String(name || copy?.label || ''),
      detail: phone === undefined ? copy?.detail : (phone ?? ''),
      tag: region === undefined ? copy?.tag : (region ?? ''),
    });
  };
  for (const copy of copies) put(copy, copy.name);
  for (const lead of leads) put(lead, lead.name || lead.customer_name);
  return [...merged.values()];
}

/** Those with a name that contains the text, in any letter case. */
export function choicesNamed(choices: readonly LeadChoice[], text: string): LeadChoice[] {
  const wanted = text.toLowerCase();
  return choices.filter(({ label }) => label && label.toLowerCase().includes(wanted));
}
