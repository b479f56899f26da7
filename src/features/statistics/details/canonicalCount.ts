import { trimmedText } from '@/records/base/fields';

export interface StatItem {
  label: string;
  count: number;
}

/**
 * Counts values by label. The given labels come first, even with 0, then other values as they occur. Empty
 * values don't count.
 */
export function countByLabel(labels: readonly string[], values: Iterable<string>): StatItem[] {
  const counts = new Map(labels.map((label) => [label, 0]));
  for (const value of values) if (value) counts.set(value, (counts.get(value) ?? 0) + 1);
  return [...counts].map(([label, count]) => ({ label, count }));
}

/** Counts the given options in their order, then the other values, most frequent first. */
export function countByCanonicalOptions(
  values: readonly unknown[],
  options: readonly { value: string }[],
): StatItem[] {
  const items = countByLabel(
    options.map(({ value }) => value),
    values.map(trimmedText),
  );
  return [
    ...items.slice(0, options.length),
    ...items.slice(options.length).sort((a, b) => b.count - a.count),
  ];
}
