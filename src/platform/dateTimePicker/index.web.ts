import { askOnPage } from '../web/pageDialog.web';
import type { DateChoice, TimeChoice } from './types';

const two = (value: number) => String(value).padStart(2, '0');
const dayOf = (date: Date) => `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
const timeOf = (date: Date) => `${two(date.getHours())}:${two(date.getMinutes())}`;

const FIELD_STYLE =
  'font:inherit;padding:12px;border:1px solid #E5E7EB;border-radius:10px;outline-color:#3B82F6';

type Limits = Partial<Pick<HTMLInputElement, 'value' | 'min' | 'max'>>;

/** Shows the browser's date or time field in a dialog. Returns its text; an empty string when cancelled. */
async function ask(type: 'date' | 'time', limits: Limits, signal?: AbortSignal): Promise<string> {
  const field = document.createElement('input');
  Object.assign(field, { type, required: true, ariaLabel: type === 'date' ? '日期' : '时间' }, limits);
  field.style.cssText = FIELD_STYLE;
  const title = document.createElement('strong');
  title.append(type === 'date' ? '选择日期' : '选择时间');
  const content = document.createDocumentFragment();
  content.append(title, field);
  const isConfirmed = await askOnPage({ content, confirm: '确定', cancel: '取消', signal });
  return isConfirmed ? field.value : '';
}

export async function pickDate({ value, minimum, maximum, signal }: DateChoice): Promise<Date | null> {
  const limits = { min: minimum ? dayOf(minimum) : '', max: maximum ? dayOf(maximum) : '' };
  const [year, month, day] = (await ask('date', { value: dayOf(value), ...limits }, signal))
    .split('-')
    .map(Number);
  if (!year || !month || !day) return null;
  const chosen = new Date(value);
  chosen.setFullYear(year, month - 1, day);
  return chosen;
}

export async function pickTime({ value, signal }: TimeChoice): Promise<Date | null> {
  const [hours, minutes] = (await ask('time', { value: timeOf(value) }, signal)).split(':').map(Number);
  if (hours === undefined || minutes === undefined || Number.isNaN(minutes)) return null;
  const chosen = new Date(value);
  chosen.setHours(hours, minutes, 0, 0);
  return chosen;
}
