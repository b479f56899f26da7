import { usageCounts, type UsageCounts } from '@/core/storage/usageCounts';

import { REGION_CUSTOM } from './regions';

/** Region at the end of every list, however often it is used. */
const LAST_REGION = '其他地区';

const usage = usageCounts('region_usage_counts_v1');

/** Returns how often each top-level region was chosen. */
export const getRegionUsageCounts = (): Promise<UsageCounts> => usage.read();

export async function recordRegionUsage(region: string): Promise<void> {
  if (!region || region === REGION_CUSTOM) return;
  await usage.add(region).catch(() => undefined);
}

/** Sorts the most used regions first; regions used equally often keep their order. */
export function sortRegionsByUsage(regions: readonly string[], counts: UsageCounts): string[] {
  const uses = (region: string) => Math.max(0, Number(counts[region]) || 0);
  const others = regions.filter((region) => region !== LAST_REGION);
  return [
    ...others.sort((one, other) => uses(other) - uses(one)),
    ...regions.filter((region) => region === LAST_REGION),
  ];
}
