import { firmToday, User } from '@ob/renderer';
import { accountNameOf, type Disposable, numberOf, storeEvent, systemClock, type TradeRow, textOf } from '@ob/trade';
import { Checkbox, classes, type OpenPopup, Popup } from '@ob/ui';
import { useState } from 'react';
import { Config } from '../../confirm-popups/page/config';
import { conditionLoads, tradeCacheStore } from '../../data/page/trade-data';
import { conditionPrice } from '../common/condition-list';
import { flagText, isBasket } from '../common/condition-values';
import { isOfDividend, unfinishedOrders } from '../common/unfinished';
import { changeConditions, ordersOf, shownNow } from './condition-actions';

// Orders of earlier days that wait for their user's word. Nothing happens to them unless he gives it, and only to those that
// he was shown.

const { popupKey, settingHandler } = Config.pageConf.conditionOrder;
const CHANGES = 100;
const EXPECTED = 500;
let opened: OpenPopup | undefined;
/** More of them have come while he looked at others, or at another page. */
let hasNews = false;

const unfinished = () => unfinishedOrders(tradeCacheStore.getConditionOrder().values());

/** For whom and on which day they were looked for. */
let lookedFor = '';

/** Once a day and user, when the page is first looked at: it may stay open over night. */
export async function remindOfUnfinished(isSeen: () => boolean): Promise<void> {
  const key = `noRemindToday_${User.PB_USERINFO.uid}`;
  const today = firmToday();
  if (lookedFor === `${key}:${today}`) return;
  lookedFor = `${key}:${today}`;
  const since = systemClock.passed();
  await conditionLoads.complete();
  // who has opened the page expects it; a little later his keys are meant for something else
  const isLate = systemClock.passed() - since > EXPECTED;
  const shown = (settingHandler.getVal(popupKey, true) as TradeRow | undefined)?.[key];
  if (shown === today || !unfinished().length) return;
  settingHandler.save(popupKey, key, today, true);
  if (isSeen()) showUnfinished(unfinished(), isLate);
  else hasNews = true;
}

/**
 * The firm says that some of them have changed, as after a dividend. Who works on another page isn't interrupted: his next
 * key would be taken for an answer.
 */
export function followUnfinished(isSeen: () => boolean): Disposable {
  let soon: Disposable | undefined;
  const renew = async () => {
    await conditionLoads.complete();
    hasNews = true;
    if (isSeen()) tellNews();
  };
  const listening = tradeCacheStore.on(storeEvent.ConditionOrderInstrChange, () => {
    soon?.dispose();
    soon = systemClock.after(CHANGES, () => void renew());
  });
  return {
    dispose() {
      soon?.dispose();
      listening.dispose();
    },
  };
}

/** What has come meanwhile, for who sees the page. */
export function tellNews(): void {
  if (!hasNews || opened) return;
  hasNews = false;
  showUnfinished(unfinished(), true);
}

const keyOf = (order: TradeRow) => textOf(order['kid']);

/** One that comes by itself takes no Enter that was meant for something else. */
function showUnfinished(waiting: readonly TradeRow[], disableEnter = false): void {
  if (!waiting.length || opened) return;
  const orders = shownNow(waiting);
  // whose price has changed with a dividend waits for the wrong one
  let chosen: ReadonlySet<string> = new Set(orders.filter((order) => !isOfDividend(order)).map(keyOf));
  const buttons = () => {
    const left = orders.length - chosen.size;
    const parts = [chosen.size && `启动${chosen.size}条`, left && `删除${left}条`];
    return [parts.filter(Boolean).join('，'), { label: `全部删除`, kind: 'danger' }, '稍后处理'] as const;
  };
  const popup = Popup.show({
    ...{ title: '未完成条件单', modal: true, disableEnter, className: 'unfinished-conditions', style: { width: 900 } },
    buttons: [...buttons()],
    content: (
      <Unfinished
        orders={orders}
        chosen={chosen}
        onChange={(next) => {
          chosen = next;
          popup.setButton([...buttons()]);
        }}
      />
    ),
    async onBtnClick(press) {
      if (press === 2) return true;
      // another window may have answered meanwhile
      const waiting = orders.filter((order) => unfinishedOrders(ordersOf([order])).length > 0);
      const isChosen = (order: TradeRow) => press !== 1 && chosen.has(keyOf(order));
      const [started, deleted] = [waiting.filter(isChosen), waiting.filter((order) => !isChosen(order))];
      if (started.length) await changeConditions('active', started);
      if (deleted.length) await changeConditions('delete', deleted);
      return true;
    },
    popupWillClose() {
      opened = undefined;
      tellNews();
    },
  });
  // another one keeps it from opening: they are told when the page is looked at next
  if (popup.isClosed) hasNews = true;
  else opened = popup;
}

interface UnfinishedProps {
  orders: readonly TradeRow[];
  chosen: ReadonlySet<string>;
  onChange(chosen: ReadonlySet<string>): void;
}

function Unfinished({ orders, chosen: given, onChange }: UnfinishedProps) {
  const [chosen, setChosen] = useState(given);
  const choose = (next: ReadonlySet<string>) => {
    setChosen(next);
    onChange(next);
  };
  return (
    <>
      <p>以下条件单等待您确认。勾选的将重新启动，其余的将删除；关闭窗口则保持不变，可稍后在列表中处理。</p>
      <div className="rows">
        <table>
          <thead>
            <tr>
              <th>
                <Checkbox
                  label="全选"
                  checked={chosen.size === orders.length}
                  indeterminate={chosen.size > 0 && chosen.size < orders.length}
                  onChange={(isAll) => choose(new Set(isAll ? orders.map(keyOf) : []))}
                />
              </th>
              {['产品/账户', '代码', '名称', '买卖方向', '价格', '数量', '触发条件', '备注'].map((title) => (
                <th key={title}>{title}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {orders.map((order) => (
              <tr key={keyOf(order)} className={classes(isOfDividend(order) && 'error')}>
                <td>
                  <Checkbox
                    label={`启动${textOf(order['stkname'])}`}
                    checked={chosen.has(keyOf(order))}
                    onChange={(isOn) =>
                      choose(
                        new Set(isOn ? [...chosen, keyOf(order)] : [...chosen].filter((kid) => kid !== keyOf(order))),
                      )
                    }
                  />
                </td>
                <td>{accountNameOf(tradeCacheStore.asset(order['projectid']))}</td>
                <td>{textOf(isBasket(order) ? order['stkid'] : order['stkcode'])}</td>
                <td>{textOf(order['stkname'])}</td>
                <td>{flagText(order)}</td>
                <td>{conditionPrice(tradeCacheStore, order)}</td>
                <td className="data">{numberOf(order['qty']) || ''}</td>
                <td>{textOf(order['param_value'])}</td>
                <td className="remark">{textOf(order['remark'])}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </>
  );
}
