import { firmToday, host, reminderStrip } from '@ob/renderer';
import {
  accountNameOf,
  type Disposable,
  DisposableStore,
  formatQty,
  getBsflagName,
  isRecord,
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
import { tellTrouble } from '../../data/page/tell-trouble';
import { tradeCacheStore } from '../../data/page/trade-data';

// Orders without an answer, of which the firm's records show nothing either. They hold back their quantity until their user
// says that they never got there: he can ask, the terminal can't. The next page goes on with them.

const [CARD, KEY] = ['unknown-orders', 'Trade::UnknownOrders'];
const TITLE = '待核实指令';
/** They come in hundreds. In ms. */
const BURST = 300;
/** Most are answered sooner. A terminal may be killed, too. */
const KEPT_EVERY = 2000;
const { untold } = tradeCacheStore;
/** Sent by a page before this one, whose answers nobody hears here. Of these, those that their user has called off. */
const [left, calledOff] = [new Set<string>(), new Set<string>()];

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
    host.wayOut.guard(async () => {
      keep();
      return true;
    }),
  );
  owned.add(systemClock.every(KEPT_EVERY, keep));
  owned.add(tradeCacheStore.on<readonly TradeRow[]>(storeEvent.InstrChange, tellOfComers));
  void takeOver();
  return owned;
}

/** Whoever has ordered it again meanwhile has to know. */
function tellOfComers(rows: readonly TradeRow[]): void {
  const come = calledOff.size ? rows.filter((row) => calledOff.delete(requestIdOf(row))) : [];
  if (come.length) tellTrouble(`已确认未到达的指令现已到达，请核对是否重复：${come.map(lineOf).join('、')}`);
}

let kept = '';

function keep(): void {
  const orders = untold.unanswered(systemClock.passed());
  const ids = orders.map(({ id }) => id).join();
  if (ids === kept || !host.loginInfo.getTradeLoginId()) return;
  kept = ids;
  // most of their columns are empty, and baskets for hundreds of accounts have very many rows
  const told = ([, value]: [string, unknown]) => value !== '' && value !== undefined;
  const short = (row: TradeRow) => Object.fromEntries(Object.entries(row).filter(told));
  const shortened = orders.map((order) => ({ ...order, rows: order.rows.map(short) }));
  host.privateStorage.setItem(KEY, { day: firmToday(), orders: shortened });
}

async function takeOver(): Promise<void> {
  if (!host.loginInfo.getTradeLoginId()) return;
  const stored = await host.privateStorage.getItemAsync(KEY);
  if (!isRecord(stored) || stored['day'] !== firmToday()) return;
  const orders = stored['orders'] as readonly UnknownOrder[];
  for (const { id } of orders) left.add(id);
  untold.restore(orders, systemClock.passed());
  // their records may have come before
  for (const row of tradeCacheStore.getInstr().values()) untold.arrived(row);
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

/** What is drawn at once: others take the places of those that are decided about. */
const [MOST_SEEN, MOST_NAMED] = [200, 3];

function LostOrders({ close }: { close(): void }) {
  const [orders, setOrders] = useState(untold.lost);
  useEffect(() => {
    const listening = untold.onDoubt(() => {
      setOrders(untold.lost);
      // records may have come meanwhile
      if (!untold.lost.length) close();
    });
    return () => listening.dispose();
  }, [close]);
  const release = (gone: readonly UnknownOrder[]) => {
    for (const { id } of gone) {
      if (left.has(id)) calledOff.add(id);
      untold.release(id);
    }
  };
  return (
    <>
      <p>
        以下指令未收到应答，后台也没有其记录，但仍可能执行。请先与后台核实，确认未到达的不再计入在途数量，可重新下单。
      </p>
      {orders.length > 1 && <Button onClick={() => release(orders)}>全部 {orders.length} 笔确认未到达</Button>}
      <table>
        <tbody>
          {orders.slice(0, MOST_SEEN).map((order) => (
            <tr key={order.id}>
              <td>{accountNameOf(tradeCacheStore.asset(order.rows[0]?.['projectid']))}</td>
              <td>
                {order.rows.slice(0, MOST_NAMED).map(lineOf).join('、')}
                {order.rows.length > MOST_NAMED && `等 ${order.rows.length} 只`}
              </td>
              <td>
                <Button size="s" onClick={() => release([order])}>
                  确认未到达
                </Button>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}

function lineOf(row: TradeRow): string {
  const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
  const name = tradeCacheStore.stock(market, stkcode)?.name ?? '';
  return [getBsflagName(row, 'instr'), name, stkcode, formatQty(row['instrqty'])].filter(Boolean).join(' ');
}
