import { trimmedText } from '@/records/base/fields';

export interface StatItem {
  label: string;
  count: number;
}

/** The labels from 0 and in their order, then every other value as it is first met. The empty one counts nowhere. */
export function tally(labels: readonly string[], values: Iterable<string>): StatItem[] {
  const counts = new Map(labels.map((label) => [label, 0]));
  for (const value of values) if (value) counts.set(value, (counts.get(value) ?? 0) + 1);
  return [...counts].map(([label, count]) => ({ label, count }));
}

/** The options in their order, then the other values, the most frequent first. */
export function countByCanonicalOptions(
  values: readonly unknown[],
  options: readonly { value: string }[],
): StatItem[] {
  const items = tally(
    options.map(({ value }) => value),
    values.map(trimmedText),
  );
  return [
    ...items.slice(0, options.length),
    ...items.slice(options.length).sort((a, b) => b.count - a.count),
  ];
}
