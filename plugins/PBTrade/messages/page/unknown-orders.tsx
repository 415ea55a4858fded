import { host, reminderStrip } from '@ob/renderer';
import { accountNameOf, type Disposable, DisposableStore, storeEvent, systemClock, toDisposable } from '@ob/trade';
import { Button, Popup } from '@ob/ui';
import { useEffect, useState } from 'react';
import { KeptOrders } from '../../data/common/kept-orders';
import type { UnknownOrder } from '../../data/common/untold-instrs';
import { dayStore } from '../../data/page/kept-today';
import { tellTrouble } from '../../data/page/tell-trouble';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';

// Orders without an answer, of which the firm's records show nothing either. They hold back their quantity until their user
// says that they never got there: he can ask, the terminal can't. The next page goes on with them.

const CARD = 'unknown-orders';
const TITLE = '待核实指令';
/** They come in hundreds. In ms. */
const BURST = 300;
const { untold } = tradeCacheStore;
const orders = new KeptOrders({
  ...{ clock: systemClock, cache: tradeCacheStore, store: dayStore, tellTrouble },
  recent: tradeRequestService.recent,
});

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
    host.wayOut.ending(() => {
      orders.keep(true);
      return true;
    }),
  );
  owned.add(orders.start());
  void takeOver();
  return owned;
}

async function takeOver(): Promise<void> {
  if (!host.loginInfo.getTradeLoginId()) return;
  await host.privateStorage.wait();
  orders.takeOver();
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

/** What is drawn at once. */
const MOST_SEEN = 200;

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
  return (
    <>
      <p>
        以下指令未收到应答，后台也没有其记录，但仍可能执行。请先与后台核实，确认未到达的不再计入在途数量，可重新下单。
      </p>
      {seen.length > 1 && <Button onClick={() => orders.callOff(lost)}>全部 {lost.length} 笔确认未到达</Button>}
      <table>
        <tbody>
          {seen.map((order) => (
            <tr key={order.id}>
              <td>{accountNameOf(tradeCacheStore.asset(order.rows[0]?.['projectid']))}</td>
              <td>{orders.linesOf(order.rows)}</td>
              <td>
                <Button size="s" disabled={!isIn(lost, order)} onClick={() => orders.callOff([order])}>
                  {isIn(lost, order) || orders.isCalledOff(order.id) ? '确认未到达' : '已有结果'}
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
