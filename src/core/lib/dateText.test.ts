import { expect, it } from 'vitest';

import { formatDateDisplay, formatDateWithWeekDay, formatDayWithWeekDay } from './dateText';

it.each([
  ['2025-03-07', '2025年3月7日', '2025年3月7日 星期五'],
  // Shows the date as written, whatever day the moment falls on in the phone's time zone.
  ['2025-03-01T20:00:00.000Z', '2025年3月1日', '2025年3月1日 星期六'],
  ['2025/03/01', '2025/03/01', '2025/03/01'],
  ['下-周-三', '下-周-三', '下-周-三'],
  ['', '', ''],
  [null, '', ''],
])('the date %j is shown as %j, and with its weekday as %j', (text, day, withWeekday) => {
  expect(formatDateDisplay(text)).toBe(day);
  expect(formatDateWithWeekDay(text)).toBe(withWeekday);
});

it.each([
  ['2025-03-01T20:00:00.000Z', '2025年3月2日 星期日'],
  ['2025-03-01', '2025年3月1日 星期六'],
  ['昨天', '昨天'],
  [undefined, ''],
])('the local day of %j is shown as %j', (moment, day) => expect(formatDayWithWeekDay(moment)).toBe(day));
