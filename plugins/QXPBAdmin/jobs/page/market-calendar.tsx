/*
 * Draws a run of months as tables, marks each day by whether the chosen group of markets trades on
 * it, and sends changes to single days or adds further working days up to a chosen year. Answers
 * are gathered in one map from day to row, and a cell's state is worked out from that map and the
 * chosen group while drawing, so switching the group recolours what is already there. After a
 * change is sent the calendar is queried again, so the screen follows the answer and not the
 * click. Busy state and fault notice are shared by queries and changes.
 */
import { firmToday, type MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type TradeRow, textOf, weeksOf, writeDay } from '@ob/trade';
import { Button, Floating, FormRow, Icon, MonthField, Popup, Select, ShowMessageBox, toast, Veil } from '@ob/ui';
import { type MouseEvent, useCallback, useEffect, useRef, useState } from 'react';
import { formDefinitionApi } from '../../page/admin-host';
import { change as send } from '../../page/requests';
import {
  type DayState,
  dayStates,
  isMonthOffered,
  type MarketGroup,
  marketGroups,
  rangeOf,
  readCalendar,
  stateOf,
  yearsAfter,
} from '../common/market-calendar';
import './market-calendar.css';

const heads = ['一', '二', '三', '四', '五', '六', '日'];
const whole = { tryUpOneDataset: false, keepDatasetWithEmpty: true } as const;

interface OpenMenu {
  readonly day: string;
  readonly state: DayState;
  readonly at: { readonly x: number; readonly y: number };
}

/** On which days markets trade. */
export default function MarketCalendar({ isShown }: MenuPageProps) {
  const [markets, setMarkets] = useState<MarketGroup>(marketGroups[0].value);
  // Months are written as six digits and days as eight, so "20240315" gives "202403" here, and a
  // cell can later take its day number from slice(6).
  const [start, setStart] = useState(() => firmToday().slice(0, 6));
  const [days, setDays] = useState<ReadonlyMap<string, TradeRow>>(new Map());
  const [max, setMax] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [fault, setFault] = useState('');
  const [menu, setMenu] = useState<OpenMenu>();
  // Numbers the queries. It is a ref because raising it must not draw anything, and a running
  // query has to see the newest value.
  const asked = useRef(0);
  const { months } = rangeOf(start);

  const query = useCallback(async (from: string) => {
    const turn = ++asked.current;
    setBusy(true);
    const { begindate, enddate } = rangeOf(from);
    const answer = await formDefinitionApi.callLBMAsync(
      ADMIN_PAGE_LBM.MARKET_PHYDATE_QUERY,
      { begindate, enddate },
      { ...whole, isQuery: true },
    );
    // If the start month changes twice quickly, turn 1 comes back to find 2 here and leaves
    // without touching anything. It must not clear the busy state either, since turn 2 is still on
    // its way.
    if (turn !== asked.current) return;
    setBusy(false);
    setFault(answer.errcode ? '查询失败，显示的可能不是最新设置' : '');
    if (answer.errcode) return;
    const read = readCalendar(answer.data as TradeRow[][]);
    // Merged, not replaced: later entries win in a Map, so days read again get their new row,
    // while days from ranges looked at earlier stay known. That also means a day missing from a
    // new answer keeps its old row.
    setDays((known) => new Map([...known, ...read.days.map((row) => [textOf(row['phydate']), row] as const)]));
    if (read.max) setMax(read.max);
  }, []);
  useEffect(() => {
    // This is also what loads a newly chosen start month, so the month field needs no query of its
    // own.
    if (isShown) void query(start);
  }, [isShown, start, query]);
  useEffect(() => {
    if (!menu) return;
    const close = () => setMenu(undefined);
    // A click that reaches the window closes the menu. Clicks on the day cells and inside the menu
    // are stopped before they get here.
    addEventListener('click', close);
    return () => removeEventListener('click', close);
  }, [menu]);

  async function change(funcid: number, params: TradeRow): Promise<void> {
    setBusy(true);
    const { refusal, errmsg } = await send(funcid, params);
    if (refusal) ShowMessageBox('提示', refusal);
    else toast({ type: 'success', content: errmsg });
    // Runs after a refusal too. It also ends the busy state begun above, which nothing else in
    // this function does.
    await query(start);
  }

  function openMenu(event: MouseEvent, day: string, state: DayState): void {
    event.preventDefault();
    // The state is kept as it was when the menu opened, and it later decides which action is sent
    // for the day.
    setMenu({ day, state, at: { x: event.clientX + 5, y: event.clientY + 5 } });
  }

  function addDays(): void {
    if (!max) {
      ShowMessageBox('提示', '未获取到已设置的当前最大工作日，请检查是否数据请求异常');
      return;
    }
    const years = yearsAfter(max);
    // Starts at the same first year that YearChoice shows, so confirming without touching the list
    // sends what is displayed. yearsAfter has to return at least one year.
    let endyear = years[0]!.value;
    let isSending = false;
    Popup.show({
      title: '追加工作日',
      className: 'Standard',
      style: { width: 400 },
      buttons: ['确定', '取消'],
      content: (
        <YearChoice
          {...{ years, max }}
          onChange={(year) => {
            endyear = year;
          }}
        />
      ),
      async onBtnClick(press) {
        if (press === 1) return true;
        isSending = true;
        // Stays marked as sending until the query after the change is done as well. The finally
        // matters: if the change threw and the mark remained, popupClosing would go on answering
        // true.
        await change(ADMIN_PAGE_LBM.MARKET_PHYDATE_ADDMUTI, { endyear, markets }).finally(() => {
          isSending = false;
        });
        return true;
      },
      // who leaves while it is on its way would take it for given up
      popupClosing: () => isSending,
    });
  }

  return (
    <div className="universal-query">
      <div className="universal-page market-calendar">
        <div className="bar">
          <FormRow label="市场">
            <Select
              value={markets}
              options={marketGroups}
              onChange={(next) => {
                setMarkets(next);
                // The effect above doesn't depend on the market, so a fresh query has to be asked
                // for here. Its dates are the same for either group.
                void query(start);
              }}
            />
          </FormRow>
          <FormRow label="起始日期">
            <MonthField
              value={start}
              keepsValue
              isDisabled={(month) => !isMonthOffered(month, new Date().getFullYear())}
              onChange={setStart}
            />
          </FormRow>
          <span>当前设置到： {max && writeDay(max)}</span>
        </div>
        <Veil
          loading={isBusy}
          tip="数据加载中..."
          stale={
            fault && (
              <>
                {fault}
                <Button size="s" onClick={() => void query(start)}>
                  重试
                </Button>
              </>
            )
          }
          className="months"
        >
          {months.map((month) => (
            <Month key={month} month={month} stateIn={(day) => stateOf(days.get(day), markets)} onMenu={openMenu} />
          ))}
        </Veil>
        <footer className="bar">
          操作说明：
          <span className="open">交易日（右键菜单设置）</span>
          <span className="closed">非交易日（右键菜单设置）</span>
          <span className="unset">交易日未设置</span>
          <Button className="bg-blue last" disabled={isBusy} onClick={addDays}>
            追加工作日
          </Button>
        </footer>
        {menu && (
          <DayMenu
            {...menu}
            onChange={() => {
              const { day: phydate, state } = menu;
              setMenu(undefined);
              void change(ADMIN_PAGE_LBM.MARKET_PHYDATE_CRUD, { action: dayStates[state].action, markets, phydate });
            }}
          />
        )}
      </div>
    </div>
  );
}

interface MonthProps {
  month: string;
  stateIn(day: string): DayState;
  onMenu(event: MouseEvent, day: string, state: DayState): void;
}

const Month = ({ month, stateIn, onMenu }: MonthProps) => (
  <table aria-label={writeDay(month, 'YYYY年MM月')}>
    <caption>{writeDay(month, 'YYYY年MM月')}</caption>
    <thead>
      <tr>
        {heads.map((head) => (
          <th key={head}>{head}</th>
        ))}
      </tr>
    </thead>
    <tbody>
      {weeksOf(month).map((week) => (
        <tr key={week[0]}>
          {week.map((day) => {
            // Weeks reach into the neighbouring months. "20240229" doesn't start with "202403", so
            // March gets an empty cell there and its days stay under the right weekday.
            if (!day.startsWith(month)) return <td key={day} />;
            const state = stateIn(day);
            return (
              <td
                key={day}
                className={state}
                data-day={day}
                onClick={(event) => event.stopPropagation()}
                onContextMenu={(event) => onMenu(event, day, state)}
              >
                {day.slice(6)}
              </td>
            );
          })}
        </tr>
      ))}
    </tbody>
  </table>
);

/** Only one of its lines does something. The others leave it open. */
function DayMenu({ day, state, at, onChange }: OpenMenu & { onChange(): void }) {
  // The place of the ticked line within items. Choosing that line calls nothing, and the others
  // share one onChange, because the action follows from the state and not from the line.
  const { items, current } = dayStates[state];
  return (
    <Floating anchor={at} gap={0} className="day-menu" role="menu" onClick={(event) => event.stopPropagation()}>
      {items.map((item, index) => (
        <button
          key={item}
          type="button"
          role="menuitemradio"
          className="bare"
          aria-checked={index === current}
          onClick={() => index !== current && onChange()}
        >
          <span className="tick">{index === current && <Icon name="check" size={12} />}</span>
          {item}
        </button>
      ))}
      <b>{writeDay(day)}</b>
    </Floating>
  );
}

interface YearChoiceProps {
  years: ReturnType<typeof yearsAfter>;
  max: string;
  onChange(year: string): void;
}

function YearChoice({ years, max, onChange }: YearChoiceProps) {
  // Its own copy, needed to redraw the list: the caller keeps the year in a plain variable, which
  // draws nothing when it changes.
  const [year, setYear] = useState(years[0]!.value);
  return (
    <>
      <p>当前设置到： {writeDay(max)}</p>
      <FormRow label="追加到">
        <Select
          value={year}
          options={years}
          onChange={(next) => {
            setYear(next);
            onChange(next);
          }}
        />
      </FormRow>
    </>
  );
}
