import { removeEntries, textEntry } from '@/core/storage/textEntry';

/** A filter that the lead statistics pass to the lead list, which applies it when it opens. */
export interface InitialLeadFilter {
  entry?: string;
  status?: string;
  tag?: string;
  region?: string;
  power?: string;
  overdue?: boolean;
}

const pending = textEntry('outcall_filter_from_stats');
const entries = {
  entry: textEntry('outcall_filter_entry'),
  status: textEntry('outcall_filter_status'),
  tag: textEntry('outcall_filter_tag'),
  region: textEntry('outcall_filter_region'),
  power: textEntry('outcall_filter_power'),
  overdue: textEntry('outcall_filter_overdue'),
};
const names = Object.keys(entries) as (keyof typeof entries)[];

/** Stores the filter for the lead list, replacing an earlier one. */
export async function storeInitialFilter(filter: InitialLeadFilter): Promise<void> {
  await removeEntries(...Object.values(entries));
  await pending.write('true');
  for (const name of names) {
    const value = filter[name];
    if (value === true || typeof value === 'string') await entries[name].write(value === true ? '1' : value);
  }
}

/** Returns the stored filter, or null. Removes it first, so that it never applies twice. */
export async function takeInitialFilter(): Promise<Required<InitialLeadFilter> | null> {
  if ((await pending.readStrict()) !== 'true') return null;
  const [entry = '', status = '', tag = '', region = '', power = '', overdue] = await Promise.all(
    names.map((name) => entries[name].readStrict()),
  );
  await removeEntries(pending, ...Object.values(entries));
  return { entry, status, tag, region, power, overdue: overdue === '1' };
}
