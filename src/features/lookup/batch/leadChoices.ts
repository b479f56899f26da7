import type { Lead } from '@/records/base/leadTypes';
import { getCachedCustomers, readLeadList } from '@/records/leads';

/** A lead in the list of the batch lookup. */
export interface LeadChoice {
  /** The lead's id. */
  value: string;
  /** The lead's name. */
  label: string;
  detail?: string;
  tag?: string;
}

/**
 * Returns the leads to choose from: first those with a cached copy, which may no longer exist, then the others.
 * `isWhole` is false when the backend hasn't answered.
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

/** Returns the leads whose name contains the text, ignoring case. */
export function choicesNamed(choices: readonly LeadChoice[], text: string): LeadChoice[] {
  const wanted = text.toLowerCase();
  return choices.filter(({ label }) => label && label.toLowerCase().includes(wanted));
}
