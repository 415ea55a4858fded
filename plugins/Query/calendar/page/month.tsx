/*
 * Draws the six weeks around the selected date with the events of each day, and lets the arrow
 * keys move the selection. Days and events come from the store; a click shows a day, while a key
 * selects it and takes the focus along. The one state kept here is `room`, the number of lines
 * that a cell can hold, which a ResizeObserver adjusts to the height of the grid.
 */
import { HighlightText, investmentCalendar } from '@ob/renderer';
import { type TradeRow, textOf, timeText, weeksOf, writeDay } from '@ob/trade';
import { classes } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';

const store = investmentCalendar;
export const weekdays = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];
const HEAD = 24;
const LINE = 19;

/** Six weeks. Each day shows as many of its events as fit, and how many more there are. */
export const InvestmentCalendarMonth = observer(function InvestmentCalendarMonth({ keyword }: { keyword: string }) {
  const grid = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState(3);
  useLayoutEffect(() => {
    const box = grid.current!;
    // A sixth of the grid's height less HEAD, in whole lines: 600 pixels give 100 - 24 = 76, and
    // 76 / 19 = 4. One line is left even when the height is 0. HEAD and LINE have to follow the
    // styles of a cell.
    const observer = new ResizeObserver(() => setRoom(Math.max(1, Math.floor((box.clientHeight / 6 - HEAD) / LINE))));
    observer.observe(box);
    return () => observer.disconnect();
  }, []);
  const { selectedDate, today, meaningfulDate } = store;
  const days = weeksOf(selectedDate).flat();
  // Only the selected day can be reached with Tab, so the arrows are how the keyboard gets to the
  // others.
  function press(event: KeyboardEvent): void {
    const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }[event.key];
    const next = step && days[days.indexOf(selectedDate) + step];
    // Other keys have no step, and a step off either end of the six weeks finds no day. The key
    // then keeps its usual effect.
    if (!next) return;
    event.preventDefault();
    store.selectDate(next);
    // The button exists already, since `next` was taken from the days on display.
    grid.current?.querySelector<HTMLElement>(`[data-day="${next}"]`)?.focus();
  }
  return (
    <section className="month" aria-label="月历">
      <div className="weekdays">
        {weekdays.map((name) => (
          <span key={name}>{name}</span>
        ))}
      </div>
      <div ref={grid} className="days" onKeyDown={press}>
        {days.map((day) => {
          const events = store.eventsOn(day);
          // Where not all fit, one line is given up for the count of the rest: with room for 3,
          // five events show 2 and 还有 3 项, but three events show in full. With room for 1, only
          // the count remains.
          const shown = events.length > room ? events.slice(0, room - 1) : events;
          return (
            <button
              key={day}
              type="button"
              data-day={day}
              tabIndex={day === selectedDate ? 0 : -1}
              aria-label={`${writeDay(day)}，${events.length} 个事件`}
              aria-current={day === today ? 'date' : undefined}
              aria-pressed={day === selectedDate}
              className={classes(day.slice(0, 6) !== selectedDate.slice(0, 6) && 'outside')}
              onClick={() => store.showDay(day)}
            >
              <span className="date">
                {Number(day.slice(6))}
                {meaningfulDate.msg.has(Number(day)) && <i title="有消息" />}
              </span>
              {shown.map((event) => (
                <EventLine key={textOf(event['eventid'])} event={event} keyword={keyword} />
              ))}
              {shown.length < events.length && <span className="more">还有 {events.length - shown.length} 项</span>}
            </button>
          );
        })}
      </div>
    </section>
  );
});

function EventLine({ event, keyword }: { event: TradeRow; keyword: string }) {
  const title = textOf(event['title']);
  return (
    <span className={classes('event', store.toneOf(event))} title={`${timeText(event)} ${title}`}>
      <HighlightText data={title} keyword={keyword} date={textOf(event['begindate'])} />
    </span>
  );
}
