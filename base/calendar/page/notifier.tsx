/*
 * Draws the calendar's messages from the shared investmentCalendar store and keeps no state of its
 * own, so the observer redraws when the observable values it reads change. A click on a message
 * goes through openMessage, the same path that a card in the reminder strip takes. A failed load
 * shows its fault with a retry above whatever messages are held, and the empty notice stays away
 * then, so that a failure isn't taken for a quiet day.
 */
import { observer } from 'mobx-react-lite';
import { writeDay } from '../../core/common/calendar';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { Events } from '../../core/common/vocabulary/app-constants';
import { PanelButton } from '../../renderer/page/main/panel-button';
import { Button } from '../../ui/page/kit/button';
import { classes } from '../../ui/page/kit/classes';
import { Empty } from '../../ui/page/kit/states';
import { formatHms } from '../common/event';
import { idOf } from '../common/reminders';
import { investmentCalendar, isCalendarEnabled, openCalendar } from './calendar';
import { HighlightText } from './highlight-text';
import { openMessage } from './start';
import './calendar.css';

/** At which time, or on which day before. */
function cameAt({ createdate, createtime }: TradeRow): string {
  const day = textOf(createdate);
  // A message can be from an earlier day, where an hour alone would be taken for today's, so it
  // gets month and day instead.
  return day === investmentCalendar.today ? formatHms(createtime).slice(0, 5) : writeDay(day, 'MM-DD');
}

/** Today's messages of the investment calendar, at their button in the title bar. */
export const CalendarNotifier = observer(function CalendarNotifier() {
  // The list below is turned round with toReversed, which copies: startCalendar hands the same
  // array to the reminders, so its order must stay.
  const { todayMessages: messages, messageFault } = investmentCalendar;
  // Any status but '2' counts as unread; the class of each row uses the same test, so change both
  // together.
  const unread = messages.filter(({ status }) => textOf(status) !== '2').length;
  if (!isCalendarEnabled()) return null;
  return (
    <PanelButton
      icon="calendar"
      title="日历事件提醒"
      count={unread}
      className="calendar-today"
      toggledBy={Events.showCalendarNotifier}
      closedBy={Events.closeCalendarNotifier}
    >
      {(close) => (
        <>
          <header>
            <b>今日日历消息</b>
            <Button
              kind="link"
              onClick={() => {
                close();
                openCalendar();
              }}
            >
              投资日历
            </Button>
          </header>
          {messageFault && (
            <p role="alert">
              消息加载失败：{messageFault}
              <Button kind="link" onClick={() => void investmentCalendar.queryMsgListForLastMonth()}>
                重试
              </Button>
            </p>
          )}
          {messages.length === 0 && !messageFault && <Empty title="今天没有消息" />}
          <ul>
            {messages.toReversed().map((message) => (
              <li key={idOf(message)}>
                <button
                  type="button"
                  className={classes('bare', textOf(message['status']) !== '2' && 'unread')}
                  onClick={() => {
                    close();
                    // This marks the message as read without waiting for the result, then shows
                    // its details.
                    openMessage(message);
                  }}
                >
                  <time>{cameAt(message)}</time>
                  <span>
                    <HighlightText data={textOf(message['title'])} highLight />
                  </span>
                </button>
              </li>
            ))}
          </ul>
        </>
      )}
    </PanelButton>
  );
});
