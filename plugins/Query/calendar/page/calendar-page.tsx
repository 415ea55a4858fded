/*
 * Lays out the calendar: a header that turns months, filters and searches, the row of categories,
 * the month grid, and the panes beside it. What is shown stands in the shared `investmentCalendar`
 * store, which the parts read and change without passing it to each other. Only the search word is
 * state of the page; it goes down trimmed to the grid and the list panel. Being shown starts the
 * queries, and the route decides which tab of the list panel is opened.
 */
import { host, investmentCalendar, type MenuPageProps, showCalendarEventDialog, useEvents } from '@ob/renderer';
import { leavesOf, PB_MENU, processLog, shiftMonth } from '@ob/trade';
import { Button, Icon, MultipleCombobox, TextField, TreeField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useState } from 'react';
import { CalendarDayDetail } from './day-detail';
import { CalendarDetailPanel } from './detail-panel';
import { InvestmentCalendarMonth } from './month';
import './calendar-page.css';

const store = investmentCalendar;

/** The market's days and the user's own: a month, the day that was chosen, and what came lately. */
export default observer(function CalendarPage({ isShown }: MenuPageProps) {
  const [keyword, setKeyword] = useState('');
  useEvents(host.router.onChange);
  const { current } = host.router;
  // The first part of the path is skipped and the second names the tab. Another menu's route, or a
  // path without a second part, falls back to 'Event'.
  const [, place = 'Event'] = current.menuid === PB_MENU.INVESTMENT_CALENDAR ? current.paths : [];
  const isHere = isShown && current.menuid === PB_MENU.INVESTMENT_CALENDAR;
  useEffect(() => {
    // Another menu's route reads as 'Event' above. Without this check, leaving the page would
    // switch the tab back to the calendar.
    if (!isHere) return;
    const isEvent = place === 'Event';
    processLog.info(`[Query][InvestmentCalendar][Calendar][tab][event change]:${isEvent ? '日历' : '消息'}`);
    store.setActiveDetailPanel(isEvent ? 'event' : 'msg');
  }, [isHere, place]);
  // As an effect event this reads the store at the time of the call and is no dependency, so the
  // effect below runs when `isShown` changes and not when the message list fills. Events are asked
  // for each time; messages only while there are none.
  const look = useEffectEvent(() => {
    void store.queryEventListByDate();
    if (!store.msgList.length) void store.queryMsgListForLastMonth();
  });
  useEffect(() => {
    if (isShown) look();
  }, [isShown]);
  const { selectedDate, today, failedMonths, lacksTypes, isLoading, products, projectidOption } = store;
  const turn = (months: number) => store.selectDate(shiftMonth(selectedDate, months));
  /** To the next day on which something has the word in it, and from the last one to the first. */
  function findNext(): void {
    const word = keyword.trim();
    // An empty word is in every title, which is why `word` is checked again before a day is shown.
    // An event that lasts several days is found on its first day only.
    const days = store.eventList.flatMap(({ title, begindate }) =>
      String(title).includes(word) ? [String(begindate)] : [],
    );
    days.sort();
    // Days are eight digits, so their order as text is their order in time. With hits on 20260105
    // and 20260120 and 20260110 selected, the next is 20260120; from there nothing is later and
    // `days[0]` leads back to 20260105. Without hits it is undefined and nothing happens.
    const next = days.find((day) => day > selectedDate) ?? days[0];
    if (word && next) store.showDay(next);
  }
  // Missing event types are told before failed months, as without them no event can be shown, but
  // not while loading is still under way. Emptying the choice of products selects all of them
  // again.
  return (
    <div className="investment-calendar">
      <header>
        <button type="button" className="tm-icon-button" title="上个月" aria-label="上个月" onClick={() => turn(-1)}>
          <Icon name="left" size={14} />
        </button>
        <h2>
          {selectedDate.slice(0, 4)}年{Number(selectedDate.slice(4, 6))}月
        </h2>
        <button type="button" className="tm-icon-button" title="下个月" aria-label="下个月" onClick={() => turn(1)}>
          <Icon name="right" size={14} />
        </button>
        <Button size="s" onClick={() => store.showDay(today)}>
          今天
        </Button>
        <TreeField
          several
          aria-label="关注的事件类型"
          placeholder="未关注任何事件"
          options={store.eventData}
          value={store.userConfig.evSettingCheckedKeys}
          onChange={(evSettingCheckedKeys) => store.updateConcernedInfo({ evSettingCheckedKeys })}
        />
        <MultipleCombobox
          aria-label="产品"
          options={products}
          value={projectidOption}
          all={{ value: '@', label: '全部产品' }}
          onSelect={(options) => store.selectProjectIdOption(options.length ? options : products)}
        />
        <TextField
          aria-label="搜索事件"
          placeholder="搜索事件"
          value={keyword}
          suffix={<Icon name="search" size={14} />}
          onChange={({ target }) => setKeyword(target.value)}
          onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && findNext()}
        />
        <span className="gap" />
        <Button kind="main" size="s" onClick={() => showCalendarEventDialog({ defaultDate: selectedDate })}>
          新建事件
        </Button>
      </header>
      <Categories />
      {(failedMonths.length > 0 || (lacksTypes && !isLoading)) && (
        <p role="alert">
          {lacksTypes
            ? '事件类型加载失败，日历无法显示事件'
            : `${failedMonths.map((month) => `${month.slice(0, 4)}年${Number(month.slice(4))}月`).join('、')}的事件加载失败，未显示在日历中`}
          <Button kind="link" busy={isLoading} onClick={() => void store.queryEventListByDate()}>
            重试
          </Button>
        </p>
      )}
      <div className="panes" data-day={store.sidebarDetailVisible}>
        <InvestmentCalendarMonth keyword={keyword.trim()} />
        {store.sidebarDetailVisible && <CalendarDayDetail />}
        <CalendarDetailPanel keyword={keyword.trim()} />
      </div>
    </div>
  );
});

/** Of what he follows, the categories that are shown just now. */
const Categories = observer(function Categories() {
  const { concernedEventData, selectedSubEventTypes = [] } = store;
  return (
    <div className="categories" role="group" aria-label="显示的类别">
      {concernedEventData.map((category) => {
        const types = leavesOf([category]).map(({ event_type }) => event_type);
        // One selected type is enough for the category to count as on, so a click on a partly
        // selected category takes away the rest of its types too.
        const isOn = types.some((type) => selectedSubEventTypes.includes(type));
        // The types of other categories outlive the click. For a category with types 1 and 2 while
        // 2 and 5 are selected, a click leaves 5, and the next one gives 5, 1, 2.
        const others = selectedSubEventTypes.filter((type) => !types.includes(type));
        return (
          <button
            key={category.value}
            type="button"
            className={category.className}
            aria-pressed={isOn}
            onClick={() => store.selectSubEventTypes(isOn ? others : [...others, ...types])}
          >
            <i />
            {category.label}
          </button>
        );
      })}
    </div>
  );
});
