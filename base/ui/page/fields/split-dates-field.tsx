import { useState } from 'react';
import { type Day, shiftDay, shiftMonth, sideOf, writeDay } from '../../../core/common/calendar';
import { Icon } from '../kit/icons';
import { ToolTip } from '../kit/tooltip';
import { DateRangeField, type DateRangeFieldProps } from './date-field';

export interface SplitDateTipProps {
  beginDate: Day;
  endDate: Day;
  /** From this day on another system has the records. */
  splitDate: Day;
  isDayPickerOpen: boolean;
}

/** Says which days can be asked about together: by itself as long as others are chosen. */
export function SplitDateTip({ beginDate, endDate, splitDate, isDayPickerOpen }: SplitDateTipProps) {
  const [isOpen, setOpen] = useState(false);
  if (isOpen && isDayPickerOpen) setOpen(false);
  const isAcross = Boolean(beginDate && endDate) && sideOf({ begin: beginDate, end: endDate }, splitDate) === 'across';
  return (
    <ToolTip
      trigger="event"
      placement="bottom"
      open={!isDayPickerOpen && (isAcross || isOpen)}
      title={<SplitDateRule splitDate={splitDate} />}
    >
      <button
        type="button"
        className="tm-icon-button"
        aria-label="日期区间说明"
        onClick={() => setOpen(!isDayPickerOpen && !isOpen)}
        onBlur={() => setOpen(false)}
      >
        <Icon name="info" />
      </button>
    </ToolTip>
  );
}

function SplitDateRule({ splitDate }: Pick<SplitDateTipProps, 'splitDate'>) {
  const [before, after] = [shiftMonth(splitDate, -1), shiftMonth(splitDate, 1)];
  const examples = [
    [before, shiftDay(splitDate, -1), true],
    [splitDate, after, true],
    [before, after, false],
  ] as const;
  return (
    <div className="tm-split-rule">
      仅支持单独筛选{writeDay(splitDate)}之前的数据，
      <br />或{writeDay(splitDate)}之后的数据，不可跨度筛选。
      <ul>
        {examples.map(([begin, end, isAllowed]) => (
          <li key={begin + end} className={isAllowed ? 'allowed' : 'refused'}>
            {writeDay(begin)} - {writeDay(end)} <b>{isAllowed ? '✓' : '✕'}</b>
          </li>
        ))}
      </ul>
    </div>
  );
}

/** From one day to another, both before the day that divides the records or both from it on. */
export function SplitDatesField({ splitDate, ...field }: DateRangeFieldProps & { splitDate: Day }) {
  const [isDayPickerOpen, setDayPickerOpen] = useState(false);
  const { begin, end } = field.value;
  return (
    <span className="tm-split-dates">
      <DateRangeField {...field} onOpenChange={setDayPickerOpen} />
      {splitDate && !field.disabled && (
        <SplitDateTip beginDate={begin} endDate={end} {...{ splitDate, isDayPickerOpen }} />
      )}
    </span>
  );
}
