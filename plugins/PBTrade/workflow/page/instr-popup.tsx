/*
 * Opens an instruction, or all members of a basket, in a popup with its facts, its orders and what
 * the user may do about it; by preference a double click cancels instead. withDetails puts the
 * openers into a list description, and openInstruction chooses between the list's cancel action
 * and showInstruction. The popup is given keys only: its content and its footer each look the rows
 * up with useInstructions and so follow changes while it is open. The orders stand in a list of
 * their own, which ordersOf describes.
 */
import { CacheStore, firmClock, host, PB_MENU, systemDict, User, useEvents } from '@ob/renderer';
import {
  ApproveResult,
  formatDate,
  isAlgoInstr,
  type ListDescription,
  PBDicts,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Button, Empty, InstrFacts, ListPanel, newList, type OpenPopup, Popup } from '@ob/ui';
import { useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { algoParamsTold } from '../../algorithms/page/algo-selections';
import { tradeCacheStore } from '../../data/page/trade-data';
import { useInstructions } from '../../data/page/use-instructions';
import { todayOrders } from '../../lists/common/today-orders';
import { createCatalog } from '../../lists/page/filter-host';
import { cacheSource, listHost, rowHost } from '../../lists/page/list-host';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { Answer } from '../common/approve';
import { planCancel } from '../common/cancel';
import { InSight } from '../common/in-sight';
import { answerWithConfirm, passCaption } from './approve-instructions';
import { DesignatedContracts } from './designated-contracts';
import { ExchangedBonds } from './exchanged-bonds';
import { actionIn, cancelInstructions, cancellingIn, orderActions } from './list-actions';
import { algoOperationCaptions, algoOperationOf, operateAlgorithm } from './operate-algorithms';
import './instr-popup.css';

const { FN_CACELFLAG, FN_INSTRKID, FN_INSTRSNO, FN_KID, FN_PROJECTID, FN_STRATEGY_ID } = PBDicts;
const { common } = orderRulesRegistry.instr;

/** A list whose instructions and baskets open with a double click. */
export function withDetails<Key extends string>(list: ListDescription<Key>): ListDescription<Key> {
  // The openers hand on `opening` and not `list`, so the popup works with the description that has
  // them in it.
  const opening: ListDescription<Key> = {
    ...list,
    open: (row, ...how) => openInstruction(opening, [row], ...how),
    openGroup: (members, ...how) => openInstruction(opening, members, ...how),
  };
  return opening;
}

/** Some users want a double click to cancel, where they may. Enter, by which others look at an instruction, never does. */
function openInstruction(list: ListDescription, members: readonly TradeRow[], isKey = false, isMoved = false): void {
  const cancels = !isKey && host.prefs.getPref('instrConfig')['isCancelInstrWithDbclick'];
  // The action is looked up in the list itself, so a list without it, or one whose isShown says
  // false, opens the popup instead. An action without isShown counts as shown, since undefined
  // isn't false.
  const button = list.actions?.find(({ id }) => id === cancelInstructions.id);
  if (cancels && button && button.isShown?.() !== false) void button.run([...members], undefined, isMoved);
  else showInstruction(list, members);
}

/** An instruction, or all of a basket: what it says, its orders, and what the user may do about it. */
function showInstruction(list: ListDescription, members: readonly TradeRow[]): void {
  // Rows would stay as they were at the click; keys let the popup read the present ones.
  const kids = members.map((row) => textOf(row[FN_KID]));
  // The footer refers to `popup` before it is assigned. That works because `close` reads it only
  // when it is called, after show has returned.
  const popup: OpenPopup = Popup.show({
    ...{ title: '指令委托明细', className: 'instr-popup InstrStockQry-InstrParamDetail', style: { width: 980 } },
    buttons: ['关闭'],
    onBtnClick: () => true,
    content: <InstrOrderDetail list={list} kids={kids} />,
    footer: <Answers {...{ list, kids }} close={() => popup.close()} />,
  });
}

function InstrOrderDetail({ list, kids }: { list: ListDescription; kids: readonly string[] }) {
  const members = useInstructions(kids);
  // Built once for each `kids` array. showInstruction makes that array once per popup; a parent
  // that made a new one at every render would get a new list each time.
  const orders = useMemo(() => newList(ordersOf(kids), createCatalog({ tabIndex: 'instrOrderQryDetail' })), [kids]);
  // React doesn't release what useMemo made, so a list that is replaced or left has to be disposed
  // of here.
  useEffect(() => () => orders.dispose(), [orders]);
  const [first = {}] = members;
  // Parameters, contracts and exchanged bonds are told for a single instruction only, as no one
  // member could speak for a basket.
  const told = members.length === 1 ? algoParamsTold(first) : [];
  return (
    <>
      <InstrFacts {...{ list, members }} host={rowHost} more={told} />
      {members.length === 1 && <DesignatedContracts instr={first} />}
      {members.length === 1 && <ExchangedBonds instr={first} />}
      <section aria-label="委托">
        <Orders {...{ orders, members }} />
      </section>
    </>
  );
}

/** An account may be taken from the user while he looks: no order is shown then, and not because there is none. */
function Orders({ orders, members }: { orders: ReturnType<typeof newList>; members: readonly TradeRow[] }) {
  useEvents(tradeCacheStore.onOwnRecords);
  // One lost account is enough: with 3 members of which 2 are still the user's own, 2 < 3
  // withholds the whole list and not just the orders of the third.
  const isOld = [...tradeCacheStore.ownRecords(members)].length < members.length;
  if (isOld) return <Empty title="账户权限已变更，以上可能不是最新；委托不再显示，但可能仍在市场" />;
  return <ListPanel page={orders} />;
}

/** Only what would be done if it was pressed. */
function Answers({ list, kids, close }: { list: ListDescription; kids: readonly string[]; close(): void }) {
  const members = useInstructions(kids);
  // One member that can be answered is enough for both buttons; they go when a redraw finds none
  // left.
  const isWaiting = common.calcApproveData({ datas: members }).filterData.length > 0;
  // Made once and kept for as long as the footer stands, so it remembers the rows of earlier
  // renders too.
  const [sight] = useState(() => new InSight(systemClock));
  // Rows count as seen only once they are committed to the screen, hence an effect and not a call
  // while rendering.
  useLayoutEffect(() => {
    for (const row of members) sight.see(row);
  });
  // isSeen is asked at the press and not while rendering. A single member that isn't seen makes
  // the last argument true for the whole basket.
  const answer = (wanted: Answer) =>
    void answerWithConfirm(
      members,
      wanted,
      members.some((row) => !sight.isSeen(row)),
    );
  const { stopped, cancelled } = planCancel(common, members);
  const operation = algoOperationOf(members);
  const mayCancel = User.posts().isFirstPoint;
  const [first = {}] = members;
  // The popup is closed first, or it would lie over the page that is opened next.
  const leave = () => {
    close();
    showPerformance(first);
  };
  return (
    // Enter closes, as it says there, also after the mouse has pressed one of these
    <span className="answers" onMouseDown={(event) => event.preventDefault()}>
      {isWaiting && (
        <>
          <Button size="s" kind="main" onClick={() => answer(ApproveResult.PASS)}>
            {passCaption(members)}
          </Button>
          <Button size="s" onClick={() => answer(ApproveResult.REJECT)}>
            拒绝
          </Button>
        </>
      )}
      {operation && (
        <Button size="s" onClick={() => void operateAlgorithm(members, operation, cancellingIn(list))}>
          {algoOperationCaptions[operation]}
        </Button>
      )}
      {hasPerformancePage(first) && (
        <Button size="s" onClick={leave}>
          算法绩效
        </Button>
      )}
      {mayCancel && stopped.length + cancelled.length > 0 && (
        <Button size="s" onClick={() => void actionIn(list, cancelInstructions).run([...members])}>
          撤单
        </Button>
      )}
    </span>
  );
}

/** The firm names the algorithms whose performance it tells its users. */
function hasPerformancePage(instr: TradeRow): boolean {
  const isTold = isAlgoInstr(instr) && systemDict.nameOf('algoPerformancetype', textOf(instr[FN_STRATEGY_ID])) !== '';
  // Kept as a function so that the accounts are gone through only when the algorithm is told and
  // the menu is there. One account with the right is enough.
  const mayUseAny = () => CacheStore.getAllAssetAlgoright().some(({ algoright }) => algoright);
  return isTold && User.hasMenu(PB_MENU.POST_ANALSYS_ALGO_PERSONAL_HISTORY) && mayUseAny();
}

function showPerformance(instr: TradeRow): void {
  const { [FN_PROJECTID]: projectid, [FN_STRATEGY_ID]: strategy_id, [FN_INSTRSNO]: instrsno } = instr;
  const params = { projectid, strategy_id, instrsno, date: formatDate('yyyy-MM-dd', firmClock.now()) };
  void host.router.navigateTo(PB_MENU.POST_ANALSYS_ALGO_PERSONAL_HISTORY, { params });
}

/** What all orders of one instruction say alike stands above them. */
const ofInstruction = new Set<string>([
  ...[PBDicts.FN_FUNDNAME_PROJECTNAME, PBDicts.FN_STKCODE, PBDicts.FN_STKNAME, PBDicts.FN_BSFLAG_S],
  ...[PBDicts.FN_CUSTID_S, PBDicts.FN_EX_FUNDACCT, PBDicts.FN_INSTRSNO],
]);

export function ordersOf(kids: readonly string[]): ListDescription {
  // Keyed by order, so one that is found under two members is listed once. As a function it asks
  // the store again whenever it is called.
  const all = () =>
    new Map(kids.flatMap((kid) => tradeCacheStore.ordersOf(kid)).map((order) => [textOf(order[FN_KID]), order]));
  const isOwn = new Set(kids);
  const isBasket = kids.length > 1;
  // Starts from the list of today's orders; the fields after the spread below replace its own. A
  // basket keeps all columns, because its members may differ in just those that are dropped for
  // one instruction, and it has another name as its columns are others.
  const list = todayOrders(listHost(cacheSource(all, storeEvent.CalcOrderChange), orderActions));
  return {
    ...list,
    name: `order.query.instrOrderQryDetail${isBasket ? '.basket' : ''}`,
    columns: isBasket ? list.columns : list.columns.filter(({ title }) => !ofInstruction.has(title)),
    // also those of others: who approves wants to see them
    accepts: (row) => isOwn.has(textOf(row[FN_INSTRKID])) && textOf(row[FN_CACELFLAG]) !== 'T',
    filters: [],
    empty: '该指令还没有委托',
    exportName: '指令委托明细',
  };
}
