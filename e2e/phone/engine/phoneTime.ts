/** Formats that the phone can't parse: "2026/03/05", "2026.03.05", "… 08:09:10+08". */
const UNREADABLE = /^\d{4}[/.]|:\d\d(\.\d+)?[+-]\d\d$/;
const ISO =
  /^(\d{4})-(\d{1,2})-(\d{1,2})(?:[T ](\d{1,2}):(\d{1,2})(?::(\d{1,2})(?:\.(\d{1,3})\d*)?)?(Z|[+-]\d\d:\d\d)?)?$/;

const minutesOf = (zone: string): number => {
  const [hours = 0, minutes = 0] = zone.replace('Z', '').split(':').map(Number);
  return hours * 60 + (zone.startsWith('-') ? -minutes : minutes);
};

/**
 * Parses a date like the phone's JavaScript engine. It accepts fewer formats than Node.js, but turns 30
 * February into 2 March. A date without a time is always in UTC.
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
