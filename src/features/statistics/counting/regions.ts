import type { Fields } from '@/records/base/fields';
import { placeOf, STATS_REGIONS, type StatsRegion } from '@/records/vocabulary/places';

/**
 * Number of customers by region. `children` has the number by place, in the order in which places first occur.
 */
export type RegionDistribution = Record<StatsRegion, { count: number; children: Map<string, number> }>;

export function countRegions(customers: readonly Fields[]): RegionDistribution {
  const regions = Object.fromEntries(
    STATS_REGIONS.map((region) => [region, { count: 0, children: new Map() }]),
  ) as RegionDistribution;
  for (const customer of customers) {
    const counted = placeOf(customer);
    if (!counted) continue;
    const region = regions[counted.region];
    region.count++;
    region.children.set(counted.place, (region.children.get(counted.place) ?? 0) + 1);
  }
  return regions;
}

const MOST_SHOWN = 5;

/** Returns up to five regions that have customers, largest first. */
export const leadingRegions = (regions: RegionDistribution): StatsRegion[] =>
  STATS_REGIONS.filter((region) => regions[region].count > 0)
    .sort((one, other) => regions[other].count - regions[one].count)
    .slice(0, MOST_SHOWN);
