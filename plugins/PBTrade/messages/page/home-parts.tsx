/*
 * Draws two parts of the home page: the messages, and the to-do list with its counts and links.
 * The list is put together at each render from what the shared stores hold, so changes in the
 * trade cache have to cause a new render; its events do that, throttled. Contracts about to end
 * need queries first, so an effect loads them and keeps them in state. While the to-do part isn't
 * shown, it neither listens nor asks.
 */
import { CacheStore, firmToday, host, User, useEvents } from '@ob/renderer';
import { PB_MENU, storeEvent, systemClock, throttle, toldOf } from '@ob/trade';
import { Empty } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useReducer, useState } from 'react';
import { useRecordsNote } from '../../data/page/records-note';
import { newIssues, tradeCacheStore } from '../../data/page/trade-data';
import { rowHost } from '../../lists/page/list-host';
import { expiringOf, getPayAmountFundInfo, heldFutures } from '../common/reminders';
import { contractsEnding, paymentsDue, subscriptionsOf, type TodoGroup, waitingInstructions } from '../common/todo';
import { Messages } from './messages';
import './home-parts.css';

// What the home page shows of the trade.

/** Of each kind so many are named. */
const NAMED = 3;
/** However much happens, the list is made anew so often at most, in ms. */
const PAUSE = 1000;

export function HomeMessages() {
  // State and not a plain ref: the element exists only after the first render, and setting it
  // renders Messages again with its toolbar.
  const [toolbar, setToolbar] = useState<Element | null>(null);
  return (
    <>
      <header>
        <b>消息</b>
        <div ref={setToolbar} className="home-messages-tools" />
      </header>
      <Messages place="HomeMessages" isNarrow toolbar={toolbar} />
    </>
  );
}

/** What waits for the user, and where it is done. */
export const HomeTodo = observer(function HomeTodo({ isShown }: { isShown: boolean }) {
  // The number itself isn't used; raising it renders the part again, which reads the cache anew.
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const [ending, setEnding] = useState<readonly TodoGroup[]>([]);
  const [fault, setFault] = useState('');
  const note = useRecordsNote();
  useEvents(host.loginInfo.onTradeLoginChange);
  useEffect(() => {
    if (!isShown) return;
    // Nothing was heard while the part was hidden, so it is drawn once before it listens again.
    draw();
    const changed = throttle(draw, systemClock, PAUSE);
    const listening = [
      tradeCacheStore.on(storeEvent.CalcInstrChange, () => changed()),
      // what was won has to be paid for today, and may be told last
      tradeCacheStore.on(storeEvent.IPOMateHitChange, () => changed()),
      tradeCacheStore.onOwnRecords(() => changed()),
    ];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [isShown]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is held is known when the records are there
  useEffect(() => {
    if (!isShown) return;
    let isOver = false;
    void futuresEnding().then((told) => {
      // The part was hidden or the note changed meanwhile: a late answer may not replace that of a
      // newer call.
      if (isOver) return;
      // An empty list counts as an answer and clears the groups; undefined sets the fault and
      // leaves the earlier groups standing.
      setFault(told ? '' : '期货合约到期日加载失败');
      if (told) setEnding(told);
    });
    return () => {
      isOver = true;
    };
  }, [isShown, note]);
  const posts = User.posts();
  // The order here is the order on the page. Kinds with nothing to do add no group.
  const groups = [
    ...waitingInstructions(
      tradeCacheStore.ownRecords(tradeCacheStore.getInstr().values()),
      User.PB_USERINFO.uid,
      posts,
      rowHost,
    ),
    ...paymentsDue(getPayAmountFundInfo(tradeCacheStore.getIpoMateHit(), tradeCacheStore.getAsset())),
    ...subscriptionsOf(newIssues.today ?? []),
    ...ending,
  ];
  // Rows beyond NAMED count too: a kind with five rows adds 5, though 3 are drawn.
  const count = groups.reduce((all, { rows }) => all + rows.length, 0);
  // who has no page for it isn't asked about it again
  const allotmentFault = User.hasMenu(PB_MENU.IPO_INST) && newIssues.allotmentFault;
  const faults = [newIssues.fault, allotmentFault, fault].filter(Boolean);
  return (
    <>
      <header className="home-todo-head">
        <b>待办</b>
        {count > 0 && <i>{count}</i>}
        <span className="gap" />
        <span title={note}>{note || '点击进入办理'}</span>
      </header>
      <div className="home-todo">
        {faults.length > 0 && <p className="fault">{faults.join('；')}</p>}
        {groups.map(({ title, menuid, hint, rows }) => (
          <section key={title}>
            <button type="button" className="bare kind" onClick={() => void host.router.navigateTo(menuid)}>
              <b>{title}</b>
              <i>{rows.length}</i>
              <span>{hint}</span>
            </button>
            {rows.slice(0, NAMED).map(({ key, when, text, value }) => (
              <button key={key} type="button" className="bare" onClick={() => void host.router.navigateTo(menuid)}>
                <span className="when">{when}</span>
                <span className="text" title={text}>
                  {text}
                </span>
                <span>{value}</span>
              </button>
            ))}
          </section>
        ))}
        {!count && !note && !faults.length && <Empty title="暂无待办" />}
      </div>
    </>
  );
});

/** Nothing when the firm hasn't told when they end. */
async function futuresEnding(): Promise<TodoGroup[] | undefined> {
  const held = heldFutures(tradeCacheStore.ownRecords(tradeCacheStore.getStkhold().values()));
  // With no futures held neither query is needed. This is no failure, so the answer is an empty
  // list and not undefined.
  if (!held.length) return [];
  const [isLoaded, { errcode, data }] = await Promise.all([
    CacheStore.queryFuturesInfoAll(),
    CacheStore.qryTradeCalendar().then(toldOf),
  ]);
  // Both answers are needed to count the days left, and an empty list would say that nothing ends.
  if (!isLoaded || errcode) return undefined;
  // A contract whose date isn't known gives undefined, and expiringOf leaves it out.
  const expiryOf = (market: string, stkcode: string) => CacheStore.futuresInfo.get(market, stkcode)?.expiredate;
  return contractsEnding(expiringOf(held, expiryOf, data, firmToday()));
}
