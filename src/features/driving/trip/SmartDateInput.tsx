import { DateField, type DateFieldProps, TimeField } from '@/core/fields/DateField';
import { toLocalDateKey } from '@/core/lib/dateKeys';
import { momentText, timeText } from '@/core/lib/dateText';
import { timeOf } from '@/core/lib/moments';

type SmartDateInputProps = Pick<
  DateFieldProps,
  'label' | 'value' | 'onChange' | 'placeholder' | 'error' | 'tight'
> & {
  mode?: 'date' | 'time';
  /** Format in which the value is shown and returned, made of YYYY, MM, DD, HH and mm. */
  displayFormat?: string;
};

const TOKENS = ['YYYY', 'MM', 'DD', 'HH', 'mm'];

function written(moment: number, format: string): string {
  if (Number.isNaN(moment)) return '';
  const parts = momentText(moment).split(/[- :]/);
  return TOKENS.reduce((text, token, at) => text.replaceAll(token, parts[at]!), format);
}

/** Date or time field that accepts a value in any readable format. */
export function SmartDateInput({
  mode = 'date',
  displayFormat,
  value,
  onChange,
  ...field
}: SmartDateInputProps) {
  const isTime = mode === 'time';
  const format = displayFormat ?? (isTime ? 'HH:mm' : 'YYYY-MM-DD');
  const read = (text: string) => timeOf(text) || timeOf(isTime && text ? `1970-01-01T${text}` : text);
  const moment = read(value);
  const Field = isTime ? TimeField : DateField;
  return (
    <Field
      {...field}
      value={isTime ? timeText(moment) : toLocalDateKey(moment)}
      text={written(moment, format)}
      onChange={(picked) => onChange(written(read(picked), format))}
    />
  );
}
