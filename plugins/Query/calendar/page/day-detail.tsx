/*
 * Lists the events of the selected day, opens one in the event dialog, and starts a new one with
 * that day filled in. It keeps no state of its own: the day and its events are read from the store
 * while rendering, so as an observer it follows the selection made in the month grid.
 */
import { HighlightText, investmentCalendar, showCalendarEventDialog } from '@ob/renderer';
import { textOf, timeText, weeksOf } from '@ob/trade';
import { Button, Empty, Icon } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { weekdays } from './month';

const store = investmentCalendar;

/** The events of the chosen day. */
export const CalendarDayDetail = observer(function CalendarDayDetail() {
  const { selectedDate } = store;
  const events = store.eventsOn(selectedDate);
  // The weekday is found by the day's place in the flattened weeks: place 9 gives 9 % 7 = 2, which
  // is 周三. This holds as long as `weekdays` begins with the same day as the weeks do.
  return (
    <aside className="day-detail" aria-label="当天事件">
      <header>
        {weekdays[weeksOf(selectedDate).flat().indexOf(selectedDate) % 7]}
        <b>{Number(selectedDate.slice(6))}</b>
        <button type="button" className="tm-icon-button" aria-label="关闭当天事件" onClick={() => store.closeDay()}>
          <Icon name="close" size={14} />
        </button>
      </header>
      <div className="rows">
        {events.length === 0 && <Empty title="当天暂无事件" />}
        {events.map((event) => (
          <button
            key={textOf(event['eventid'])}
            type="button"
            className={`row ${store.toneOf(event)}`}
            onClick={() => showCalendarEventDialog({ type: 'detail', data: event })}
          >
            <time>{timeText(event)}</time>
            <span>
              {textOf(event['mustdo']) === '1' && <Icon name="warning" size={13} />}
              <HighlightText data={textOf(event['title'])} highLight />
            </span>
          </button>
        ))}
      </div>
      <Button onClick={() => showCalendarEventDialog({ defaultDate: selectedDate })}>
        <Icon name="plus" size={13} />
        新建事件
      </Button>
    </aside>
  );
});
