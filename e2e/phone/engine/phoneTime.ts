/** "2026/03/05", "2026.03.05", "… 08:09:10+08" */
const UNREADABLE = /^\d{4}[/.]|:\d\d(\.\d+)?[+-]\d\d$/;
const ISO =
  /^(\d{4})-(\d{1,2})-(\d{1,2})(?:[T ](\d{1,2}):(\d{1,2})(?::(\d{1,2})(?:\.(\d{1,3})\d*)?)?(Z|[+-]\d\d:\d\d)?)?$/;

const minutesOf = (zone: string): number => {
  const [hours = 0, minutes = 0] = zone.replace('Z', '').split(':').map(Number);
  return hours * 60 + (zone.startsWith('-') ? -minutes : minutes);
};

/**
 * A text as the phone's engine reads it. It takes fewer than Node.js, but carries over what does not exist: 30 February is
 * 2 March. A bare day is one of UTC, however it is written.
 */
export function phoneTime(text: string, parse: (text: string) => number): number {
  if (UNREADABLE.test(text)) return Number.NaN;
  const match = ISO.exec(text);
  if (!match) return parse(text);
  const [, year, month, day, hour, minute = '0', second = '0', fraction = '0', zone] = match;
  const fields = [hour ?? 0, minute, second, fraction.padEnd(3, '0')].map(Number);
  const parts = [Number(year), Number(month) - 1, Number(day), ...fields] as const;
  if (hour !== undefined && !zone) return new Date(...(parts as unknown as [number, number])).getTime();
  return Date.UTC(...(parts as unknown as [number, number])) - minutesOf(zone ?? 'Z') * 60_000;
}
