import type { Lead } from '@/records/base/leadTypes';
import { getCachedCustomers, readLeadList } from '@/records/leads';

/** A lead as it is offered for a lookup. */
export interface LeadChoice {
  /** Its id. */
  value: string;
  /** Its name. */
  label: string;
  detail?: string;
  tag?: string;
}

/**
 * The cached copies first, each under its lead where there is one, then the other leads. `isWhole` is false while the
 * backend has not answered.
 */
export async function loadLeadChoices(): Promise<{ choices: LeadChoice[]; isWhole: boolean }> {
  const [{ leads, isWhole }, copies] = await Promise.all([
    readLeadList().catch(() => ({ leads: [], isWhole: false })),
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
  return { choices: [...merged.values()], isWhole };
}

/** Those with a name that contains the text, in any letter case. */
export function choicesNamed(choices: readonly LeadChoice[], text: string): LeadChoice[] {
  const wanted = text.toLowerCase();
  return choices.filter(({ label }) => label && label.toLowerCase().includes(wanted));
}
