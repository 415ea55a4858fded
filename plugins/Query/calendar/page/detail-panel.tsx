/*
 * Shows either messages or the selected month's events under two tabs, grouped by day. The store
 * holds the active tab and both sets of rows; the panel turns the tab into `isMessage` for one
 * list that serves both. That list is keyed by the tab, so switching mounts a new one instead of
 * reusing the old. A click on a row opens the message or the event's dialog.
 */
import { HighlightText, investmentCalendar, openMessage, showCalendarEventDialog } from '@ob/renderer';
import { formatHms, processLog, type TradeRow, textOf, timeText, writeDay } from '@ob/trade';
import { Button, classes, Empty, TabStrip } from '@ob/ui';
import { observer } from 'mobx-react-lite';

const store = investmentCalendar;
const tabs = [
  { id: 'msg', label: '消息' },
  { id: 'event', label: '日历' },
] as const;

/** What came in the last month, and what stands in the one that is looked at. */
export const CalendarDetailPanel = observer(function CalendarDetailPanel({ keyword }: { keyword: string }) {
  const { activeDetailPanel } = store;
  return (
    <section className="detail-panel" aria-label="消息与日历">
      <TabStrip
        label="消息与日历"
        tabs={tabs}
        value={activeDetailPanel}
        onChange={(kind) => {
          const label = tabs.find(({ id }) => id === kind)!.label;
          processLog.info(`[Query][InvestmentCalendar][Calendar][tab][click]:${label}`);
          store.setActiveDetailPanel(kind);
        }}
      />
      <CalendarEventList key={activeDetailPanel} isMessage={activeDetailPanel === 'msg'} keyword={keyword} />
    </section>
  );
});

interface ListProps {
  isMessage: boolean;
  keyword: string;
}

/** By day: messages from the newest on, events in their order. */
const CalendarEventList = observer(function CalendarEventList({ isMessage, keyword }: ListProps) {
  const { msgList, eventList, selectedDate, messageFault } = store;
  const month = selectedDate.slice(0, 6);
  // An event belongs to each month that it touches, not just to the one in which it begins: from
  // 20260128 to 20260203 it is listed in both 202601 and 202602. Six digits compare as text in the
  // order of time.
  const isOfMonth = ({ begindate, enddate }: TradeRow) =>
    textOf(begindate).slice(0, 6) <= month && textOf(enddate).slice(0, 6) >= month;
  // Rows are grouped under this day. An event that began in an earlier month therefore stands
  // under its first day, outside the month that is looked at.
  const dayOf = (row: TradeRow) => textOf(row[isMessage ? 'createdate' : 'begindate']);
  // `toReversed` makes a copy, so the store's own list keeps its order. The messages within one
  // day are turned round by it as well.
  const rows = isMessage ? msgList.toReversed() : eventList.filter(isOfMonth);
  // This array is made anew in each rendering, which is why it may be reversed in place for
  // messages below.
  const days = [...new Set(rows.map(dayOf))].sort();
  return (
    <div className="rows">
      {isMessage && messageFault && (
        <p role="alert">
          消息加载失败：{messageFault}
          <Button kind="link" onClick={() => void store.queryMsgListForLastMonth()}>
            重试
          </Button>
        </p>
      )}
      {rows.length === 0 && !(isMessage && messageFault) && (
        <Empty title={isMessage ? '近一个月没有消息' : '本月暂无事件'} />
      )}
      {(isMessage ? days.reverse() : days).map((day) => (
        <section key={day}>
          <h3>{writeDay(day)}</h3>
          {rows
            .filter((row) => dayOf(row) === day)
            .map((row) => (
              <button
                key={textOf(row['msgid'] ?? row['eventid'])}
                type="button"
                className={classes('row', store.toneOf(row), isMessage && textOf(row['status']) !== '2' && 'unread')}
                onClick={() => (isMessage ? openMessage(row) : showCalendarEventDialog({ type: 'detail', data: row }))}
              >
                <time>{isMessage ? formatHms(row['createtime']).slice(0, 5) : timeText(row)}</time>
                <span>
                  <HighlightText data={textOf(row['title'])} highLight={!keyword} keyword={keyword} date={day} />
                </span>
              </button>
            ))}
        </section>
      ))}
    </div>
  );
});
