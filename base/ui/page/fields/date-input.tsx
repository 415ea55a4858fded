/*
 * Lets callers hold a day as text while the date field beneath works with `Day` values. The text
 * is parsed on its way in, and a picked day is written back in the same `format` before it is kept
 * and reported. The trade calendar and `disabledDate` can each bar a day.
 */
import { type Day, isDay, writeDay } from '../../../core/common/calendar';
import { isTradeDay } from '../../../core/common/trade/trade-days';
import { CacheStore } from '../../../renderer/page/market';
import { DateField, type DateFieldProps } from './date-field';
import { useValue } from './use-value';

export interface DateInputProps extends Omit<DateFieldProps, 'value' | 'onChange' | 'isDisabled' | 'keepsValue'> {
  /** Written by the `format`, YYYYMMDD unless given. What is no day there counts as none. */
  value?: string;
  onChange?(text: string): void;
  isOnlyTradeDate?: boolean;
  disabledDate?(text: string): boolean;
  allowEmpty?: boolean;
}

/** A day as a text of the caller's own format. */
export function DateInput(props: DateInputProps) {
  const { value, onChange, format = 'YYYYMMDD', isOnlyTradeDate, disabledDate, allowEmpty = true, ...field } = props;
  const [text, setText] = useValue(value, '');
  return (
    <DateField
      {...{ ...field, format }}
      value={dayIn(text, format)}
      keepsValue={!allowEmpty}
      isDisabled={(day) =>
        (isOnlyTradeDate === true && !isTradeDay(CacheStore.data.tradeCalendar, day)) ||
        disabledDate?.(writeDay(day, format)) === true
      }
      onChange={(day) => {
        // A cleared day is '' and skips `writeDay`, so the caller receives ''.
        const written = day && writeDay(day, format);
        setText(written);
        onChange?.(written);
      }}
    />
  );
}

function dayIn(text: string, format: string): Day {
  const part = (name: string) => {
    const at = format.indexOf(name);
    return at < 0 ? '' : text.slice(at, at + name.length);
  };
  const day = part('YYYY') + part('MM') + part('DD');
  // Writing the day back catches what slicing overlooks: under YYYY-MM-DD, "2024/01/05" also
  // yields 20240105, but comes back as "2024-01-05" and so counts as none.
  return isDay(day) && writeDay(day, format) === text ? day : '';
}
