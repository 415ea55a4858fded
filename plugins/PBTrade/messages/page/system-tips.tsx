/*
 * Tells what can be done today: new shares, new bonds, put-back options and reverse repos. An
 * event with the day's data leads to announce, which shows a card for what is still unread; the
 * card, or another event, opens the drawer. The drawer loads its own data when it appears and
 * doesn't use that of the card. Both share the stored settings: the read marks, and whether
 * options are limited to the user's holdings.
 */
import { AppDispatcher, CacheStore, Events, host, PB_MENU, reminderStrip, User } from '@ob/renderer';
import { buildStkid, Dict, formatMoneyDefault, PB_LBM, PBDicts, processLog, type TradeRow, textOf } from '@ob/trade';
import { Button, Checkbox, Empty, type OpenPopup, Popup } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { ordersOfToday } from '../../bonds/page/reverse-repo-desk';
import { ReverseRepoOrderPopup } from '../../bonds/page/reverse-repo-orders';
import { ReverseRepoTipsTable } from '../../bonds/page/reverse-repo-tips';
import { ask, newIssues, tradeCacheStore } from '../../data/page/trade-data';
import type { SystemTips as Tips } from '../common/msg-popup-manager';
import { issuesOfToday, putOptions } from '../common/system-tips';
import { remind } from './remind-settings';
import './system-tips.css';

// A drawer with what can be done today and is easily forgotten.

const isBoundToHoldings = () => remind.get()['isPutOptionBindHold'] !== false;
/**
 * Built anew at each call, so it has the holdings of that moment. Market and code go together into
 * the number; a security held in several rows is in the set once.
 */
const heldNumbers = () =>
  new Set(
    [...tradeCacheStore.getStkhold().values()].map((row) =>
      buildStkid(textOf(row[PBDicts.FN_MARKET]), textOf(row[PBDicts.FN_STKCODE])),
    ),
  );

/**
 * Without this menu the orders are never loaded, so whoever waits for them has to ask this as
 * well.
 */
const mayLend = () => User.hasMenu(PB_MENU.REVERSERREPO);

/**
 * As an observer it is drawn again when observable data that it has read changes. The put-back
 * rows are its own state: undefined until the answer, then the rows or 'failed'.
 */
const SystemTips = observer(function SystemTips({ close }: { close(): void }) {
  // Given as a function, so the setting is read for the first drawing only. A user who has stored
  // nothing starts with the limit on, since only a stored false turns it off.
  const [isBound, setBound] = useState(isBoundToHoldings);
  const [rows, setRows] = useState<readonly TradeRow[] | 'failed'>();
  useEffect(() => {
    void newIssues.load();
    if (mayLend()) void ordersOfToday.load();
    void ask(PB_LBM.QUERY_PUT_BACK_INFO).then(({ errcode, errmsg, data }) => {
      if (errcode) processLog.error('[SystemTips]', errcode, errmsg);
      setRows(errcode ? 'failed' : data);
    });
  }, []);
  const { shares, bonds } = issuesOfToday(newIssues.today ?? []);
  const all = Array.isArray(rows) ? rows : [];
  // Undefined stands for no limit to holdings, which is not the same as an empty set. While the
  // rows load or after a failure, it works on an empty list.
  const options = putOptions(all, isBound ? heldNumbers() : undefined);
  const go = (menuid: number) => {
    close();
    void host.router.navigateTo(menuid);
  };
  const { rows: lent, fault } = ordersOfToday;
  // A fault counts too: the section has to stay so that its refresh button can be reached.
  const hasOrders = Boolean(lent?.length || fault);
  // Nothing to tell may be said only when each answer is there; until then the sections are drawn.
  // The test below takes all rows, not the limited ones: with three options of which none is held,
  // the section stays with a count of 0, and the user can still lift the limit.
  const isKnown = newIssues.today !== undefined && rows !== undefined && rows !== 'failed' && (lent || !mayLend());
  if (isKnown && !shares.length && !bonds.length && !all.length && !hasOrders) return <Empty title="暂无通知" />;
  return (
    <>
      {newIssues.fault && <p className="fault">{newIssues.fault}，请重新打开</p>}
      <Section title="新股申购" count={shares.length} action="一键申购" onAction={() => go(PB_MENU.IPO_PURCHASE)}>
        <Issues rows={shares} unit="股" />
      </Section>
      <Section title="新债申购" count={bonds.length} action="一键申购" onAction={() => go(PB_MENU.IPO_BONDPURCHASE)}>
        <Issues rows={bonds} unit="张" />
      </Section>
      <Section
        {...{ title: '回售转股', count: options.length, action: '回售转股', isKept: true }}
        onAction={() => go(PB_MENU.BOND_PUT_OPTION)}
        more={
          <Checkbox
            checked={isBound}
            onChange={(next) => {
              // Stored for the next opening and for the card, which reads the same setting; the
              // state draws the table now.
              remind.set({ isPutOptionBindHold: next });
              setBound(next);
            }}
          >
            关联持仓
          </Checkbox>
        }
      >
        {rows === 'failed' && <p className="fault">回售转股信息加载失败，请重新打开</p>}
        {options.length > 0 && (
          <table>
            <thead>
              <tr>
                {['债券名称/代码', '回售转股', '回售转股代码', '价格', '起始日期', '结束日期'].map((title) => (
                  <th key={title}>{title}</th>
                ))}
              </tr>
            </thead>
            <tbody>
              {options.map(({ stkid, market, code, kind, orderCode, price, begin, end }) => (
                <tr key={`${stkid} ${kind}`}>
                  <td>
                    {CacheStore.getStockInfo(market, code)?.name} <i>{code}</i>
                  </td>
                  <td>{kind}</td>
                  <td>{orderCode}</td>
                  <td>{formatMoneyDefault(price)}</td>
                  <td>{begin}</td>
                  <td>{end}</td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
      </Section>
      <Section
        {...{ title: '盘后逆回购', count: lent?.length ?? 0, action: '一键下单', isKept: hasOrders }}
        onAction={() => {
          // The drawer goes first, so the order popup doesn't open beside it. Without loaded rows
          // it gets an empty list.
          close();
          void ReverseRepoOrderPopup({ list: ordersOfToday.rows ?? [] });
        }}
        more={
          <Button size="s" onClick={() => void ordersOfToday.load()}>
            刷新
          </Button>
        }
      >
        <ReverseRepoTipsTable />
      </Section>
    </>
  );
});

interface SectionProps {
  title: string;
  count: number;
  action: string;
  onAction(): void;
  more?: ReactNode;
  /** Also when there is nothing in it. */
  isKept?: boolean;
  children: ReactNode;
}

function Section({ title, count, action, onAction, more, isKept, children }: SectionProps) {
  // New shares and bonds vanish when there are none. The put-back section is always kept, as its
  // checkbox may be the reason why it is empty.
  if (!count && !isKept) return null;
  return (
    <section>
      <header>
        <h4>
          {title} ({count})
        </h4>
        {more}
        <Button size="s" onClick={onAction}>
          {action}
        </Button>
      </header>
      {children}
    </section>
  );
}

/**
 * The unit stands behind the most that can be applied for: 股 for shares, 张 for bonds.
 */
function Issues({ rows, unit }: { rows: readonly TradeRow[]; unit: string }) {
  return (
    <table>
      <tbody>
        {rows.map(({ market, stkcode, stkname, lowerprice, applyqtymax }) => (
          <tr key={`${market}:${stkcode}`}>
            <td>
              {textOf(stkname)} <i>{textOf(stkcode)}</i>
            </td>
            <td>{(Dict.outMarketToCn as Readonly<Record<string, string>>)[textOf(market)]}</td>
            <td>{formatMoneyDefault(lowerprice)}元</td>
            <td>
              申购上限: {textOf(applyqtymax)} {unit}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * Indexed by getDay, which begins with Sunday as 0: a Wednesday is 3 and gives 三. The order must
 * stay.
 */
const weekdays = '日一二三四五六';

/**
 * The distance from the window's right edge at which the drawer begins: in a window 1920 wide, at
 * 1400.
 */
const WIDTH = 520;
/** Below the tabs. */
const TOP = 62;
/**
 * The last one opened. It isn't reset on closing, so isClosed has to be asked as well.
 */
let drawer: OpenPopup | undefined;

/**
 * Does nothing while a drawer is open. Opening it takes the card away and marks all three kinds as
 * read, also those that are empty today. The content may refer to popup before it is assigned,
 * because close runs only on a later press.
 */
function showSystemTips(): void {
  if (drawer && !drawer.isClosed) return;
  reminderStrip.close(CARD);
  remind.set({ isReadNewStock: true, isReadNewBond: true, isReadPutOption: true });
  const today = new Date();
  const popup = Popup.show({
    at: { x: innerWidth - WIDTH, y: TOP },
    title: `${today.getMonth() + 1}月${today.getDate()}日 星期${weekdays[today.getDay()]}`,
    className: 'system-tips',
    disabledMaskClick: true,
    content: <SystemTips close={() => popup.close()} />,
  });
  drawer = popup;
}

/**
 * Read only inside functions that run once the module has loaded, so it can stand below
 * showSystemTips.
 */
const CARD = 'system-tips';

/**
 * What of today's he hasn't seen. The drawer would lie over the page on which he begins to work, so a card says what is
 * in it, and he opens it.
 */
function announce({ newStockList, newBondList, putOptionList }: Tips): void {
  // Limited in the same way as in the drawer, so that the card doesn't count options that the
  // drawer leaves out.
  const options = putOptions(putOptionList, isBoundToHoldings() ? heldNumbers() : undefined);
  const read = remind.get();
  const parts = [
    ['新股申购', newStockList, 'isReadNewStock'],
    ['新债申购', newBondList, 'isReadNewBond'],
    ['回售转股', options, 'isReadPutOption'],
  ] as const;
  // A kind is told when it has rows and no mark. With two new shares, one new bond already read
  // and no options, the card says "新股申购 2 只".
  const unread = parts.filter(([, rows, mark]) => rows.length && !read[mark]);
  if (!unread.length) return;
  reminderStrip.show({
    ...{ id: CARD, icon: 'bell', title: '今日提醒', rank: 1, stays: 20_000, onOpen: showSystemTips },
    text: unread.map(([title, rows]) => `${title} ${rows.length} 只`).join('，'),
    // Marks just the kinds that this card named. One that had no rows keeps its mark unset and can
    // still be announced later.
    onClose: () => remind.set(Object.fromEntries(unread.map(([, , mark]) => [mark, true]))),
  });
}

/** Whoever asks for it: the window's menus, other plugins. */
export function offerSystemTips(): void {
  // One event opens the drawer at once, the other brings the day's data and at most shows a card.
  // The registration belongs to the plugin and ends with what it owns.
  const listening = AppDispatcher.register(({ action }) => {
    if (action.type === Events.ShowSystemTips) showSystemTips();
    if (action.type === Events.GetSystemTips) announce(action['data'] as Tips);
  });
  host.pluginStore.ownedBy('PBTrade').add(listening);
}
