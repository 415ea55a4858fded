import { host, reminderStrip } from '@ob/renderer';
import {
  accountNameOf,
  type Disposable,
  DisposableStore,
  formatQty,
  getBsflagName,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { Button, Popup } from '@ob/ui';
import { useEffect, useState } from 'react';
import { requestIdOf } from '../../data/common/trace-marks';
import type { UnknownOrder } from '../../data/common/untold-instrs';
import { keepToday, keptToday } from '../../data/page/kept-today';
import { tellTrouble } from '../../data/page/tell-trouble';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';

// Orders without an answer, of which the firm's records show nothing either. They hold back their quantity until their user
// says that they never got there: he can ask, the terminal can't. The next page goes on with them.

const CARD = 'unknown-orders';
/** Each order has an entry of its own, by its id: baskets have thousands of rows, which are written once. */
const KEY = 'Trade::UnknownOrder::';
const CALLED_OFF = 'Trade::CalledOffOrders';
const TITLE = '待核实指令';
/** They come in hundreds. In ms. */
const BURST = 300;
/** Most are answered sooner. A terminal may be killed, too. In ms. */
const KEPT_EVERY = 2000;
/** So many rows at a time hold up no key. The others have the next turn. */
const ROWS_KEPT = 300;
const { untold } = tradeCacheStore;
/** Those that the next page would find, and those that their user has called off. */
const [kept, calledOff] = [new Set<string>(), new Set<string>()];
/** Those that had no answer at the last turn. */
let waiting: ReadonlySet<string> = new Set();

export function followUnknownOrders(): Disposable {
  const owned = new DisposableStore();
  let planned: Disposable | undefined;
  const follow = () => {
    planned = undefined;
    tell();
    // what is taken of a target is another quantity now: forms reckon anew
    tradeCacheStore.emit(storeEvent.StkholdChange, []);
  };
  owned.add(
    untold.onDoubt(() => {
      if (!planned) planned = systemClock.after(BURST, follow);
    }),
  );
  owned.add(toDisposable(() => planned?.dispose()));
  owned.add(host.loginInfo.onTradeLoginChange(() => void takeOver()));
  owned.add(
    host.wayOut.guard(() => {
      keep(true);
      return true;
    }),
  );
  owned.add(systemClock.every(KEPT_EVERY, () => keep()));
  owned.add(tradeCacheStore.on<readonly TradeRow[]>(storeEvent.InstrChange, tellOfComers));
  void takeOver();
  return owned;
}

/** Whoever has ordered it again meanwhile has to know. */
function tellOfComers(rows: readonly TradeRow[]): void {
  const come = calledOff.size ? rows.filter((row) => calledOff.has(requestIdOf(row))) : [];
  if (!come.length) return;
  for (const row of come) calledOff.delete(requestIdOf(row));
  keepCalledOff();
  tellTrouble(`已确认未到达的指令现已到达，请核对是否重复：${linesOf(come)}`);
}

/** He may have logged in anew by then. */
function keepCalledOff(): void {
  keepToday(CALLED_OFF, { ids: [...calledOff] });
}

/** Also after the session has ended: what was on its way then is what the next page has to know. */
function keep(isLeaving = false): void {
  const orders = untold.unanswered(systemClock.passed());
  const before = waiting;
  waiting = new Set(orders.map(({ id }) => id));
  for (const id of kept) {
    if (waiting.has(id)) continue;
    kept.delete(id);
    host.privateStorage.removeItem(KEY + id);
  }
  let left = ROWS_KEPT;
  for (const { id, kind, rows } of orders) {
    if (kept.has(id) || !(isLeaving || (before.has(id) && left > 0))) continue;
    left -= rows.length;
    kept.add(id);
    keepToday(KEY + id, { kind, rows });
  }
}

async function takeOver(): Promise<void> {
  if (!host.loginInfo.getTradeLoginId()) return;
  await host.privateStorage.wait();
  for (const id of (keptToday(CALLED_OFF)?.['ids'] ?? []) as string[]) calledOff.add(id);
  const known = new Set(untold.unanswered(systemClock.passed()).map(({ id }) => id));
  for (const key of host.privateStorage.keys().filter((key) => key.startsWith(KEY))) {
    const id = key.slice(KEY.length);
    const order = keptToday(key);
    // from now on it goes with its order; one of an earlier day goes at once
    kept.add(id);
    if (!order || calledOff.has(id)) continue;
    untold.restore([{ ...(order as unknown as UnknownOrder), id }], systemClock.passed());
  }
  // their records may have come before
  for (const row of tradeCacheStore.getInstr().values()) untold.arrived(row);
  // a cancel of all is for those that are still to come, too
  for (const { id, rows } of untold.unanswered(systemClock.passed())) {
    if (!known.has(id)) tradeRequestService.recent.sending(id, rows);
  }
  tellOfComers([...tradeCacheStore.getInstr().values()]);
}

function tell(): void {
  const { length } = untold.lost;
  if (!length) return reminderStrip.close(CARD);
  const text = `${length} 笔结果未知，后台没有记录，数量仍按在途计算`;
  reminderStrip.show({ id: CARD, icon: 'warning', rank: 3, title: TITLE, text, onOpen: open });
}

function open(): void {
  const popup = Popup.show({
    ...{ title: TITLE, className: 'MsgQryDetail', style: { width: 680 }, buttons: ['关闭'], onBtnClick: () => true },
    content: <LostOrders close={() => popup.close()} />,
    // the card has gone with the press on it
    popupWillClose: tell,
  });
}

/** What is drawn at once, and named of a basket. */
const [MOST_SEEN, MOST_NAMED] = [200, 3];

function LostOrders({ close }: { close(): void }) {
  const [lost, setLost] = useState(untold.lost);
  /** Records come in hundreds after an outage: a row that is settled stays, or another one would come below the pointer. */
  const [seen, setSeen] = useState(() => lost.slice(0, MOST_SEEN));
  useEffect(() => {
    const listening = untold.onDoubt(() => {
      const { lost } = untold;
      setLost(lost);
      setSeen((seen) => (seen.some((one) => isIn(lost, one)) ? seen : lost.slice(0, MOST_SEEN)));
      if (!lost.length) close();
    });
    return () => listening.dispose();
  }, [close]);
  const release = (gone: readonly UnknownOrder[]) => {
    const ids = gone.map(({ id }) => id);
    for (const id of ids) calledOff.add(id);
    keepCalledOff();
    untold.release(...ids);
  };
  return (
    <>
      <p>
        以下指令未收到应答，后台也没有其记录，但仍可能执行。请先与后台核实，确认未到达的不再计入在途数量，可重新下单。
      </p>
      {seen.length > 1 && <Button onClick={() => release(lost)}>全部 {lost.length} 笔确认未到达</Button>}
      <table>
        <tbody>
          {seen.map((order) => (
            <tr key={order.id}>
              <td>{accountNameOf(tradeCacheStore.asset(order.rows[0]?.['projectid']))}</td>
              <td>{linesOf(order.rows)}</td>
              <td>
                <Button size="s" disabled={!isIn(lost, order)} onClick={() => release([order])}>
                  {isIn(lost, order) || calledOff.has(order.id) ? '确认未到达' : '已有结果'}
                </Button>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}

const isIn = (orders: readonly UnknownOrder[], { id }: UnknownOrder) => orders.some((one) => one.id === id);

const linesOf = (rows: readonly TradeRow[]) =>
  rows.slice(0, MOST_NAMED).map(lineOf).join('、') + (rows.length > MOST_NAMED ? `等 ${rows.length} 只` : '');

function lineOf(row: TradeRow): string {
  const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
  const name = tradeCacheStore.stock(market, stkcode)?.name ?? '';
  return [getBsflagName(row, 'instr'), name, stkcode, formatQty(row['instrqty'])].filter(Boolean).join(' ');
}
