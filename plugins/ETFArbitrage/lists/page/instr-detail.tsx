/*
 * Opens a popup with the facts of one instruction, or of a basket's members, above a list of the
 * user's own orders for them. `showInstruction` hands the members to the component, which builds
 * its list from `ordersOf` and disposes of it when it goes.
 */
import {
  chasedItems,
  PBDicts as F,
  FilterCatalog,
  isOneOf,
  type ListDescription,
  orderQuery,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Button, InstrFacts, ListPanel, newList, Popup } from '@ob/ui';
import { useEffect, useMemo } from 'react';
import { isOwnRecord } from '../common/day-lists';
import { dayHost } from './list-host';
import './lists.css';

/** The user's own orders of some instructions. */
function ordersOf(members: readonly TradeRow[]): ListDescription {
  const kids = new Set(members.map((row) => textOf(row[F.FN_KID])));
  // Members may share a number, and the condition needs it once: 7, 7 and 9 become 7 and 9.
  const numbers = [...new Set(members.map((row) => row[F.FN_INSTRSNO]))];
  const isOwn = isOwnRecord(dayHost.uid());
  const list = orderQuery(dayHost, 'default', {
    name: 'order.query.etf_arbitrage.detail',
    condition: isOneOf(F.FN_INSTRSNO, numbers),
    exportName: '指令委托明细',
  });
  // The condition asks by instruction number; here a row must also belong to one of the members by
  // its key, be the user's own and pass the query's own test.
  const accepts = (row: TradeRow) => kids.has(textOf(row[F.FN_INSTRKID])) && isOwn(row) && list.accepts!(row);
  return { ...list, accepts, empty: '该指令还没有委托' };
}

/** An instruction, or all of a basket: what it says, and its orders. */
export function showInstruction(list: ListDescription, members: readonly TradeRow[]): void {
  Popup.show({
    ...{ title: '指令委托明细', className: 'etf-instr-detail', style: { width: 940 }, buttons: ['关闭'] },
    onBtnClick: () => true,
    content: <InstrOrderQryDetail {...{ list, members }} />,
  });
}

function InstrOrderQryDetail({ list, members }: { list: ListDescription; members: readonly TradeRow[] }) {
  // The list is rebuilt whenever `members` is another array, even one with the same rows.
  const orders = useMemo(() => newList(ordersOf(members), new FilterCatalog({})), [members]);
  useEffect(() => () => orders.dispose(), [orders]);
  const [first = {}] = members;
  // What was chased is told for a single instruction only; a basket shows none.
  const chase = members.length === 1 ? chasedItems(first).map(({ label, value }) => [label, value] as const) : [];
  return (
    <div className="InstrOrderQryDetail">
      <InstrFacts {...{ list, members }} host={dayHost} more={chase} />
      <section aria-label="委托">
        <ListPanel
          page={orders}
          hasTicks={false}
          tools={
            <Button size="s" onClick={() => orders.reload()}>
              刷新
            </Button>
          }
        />
      </section>
    </div>
  );
}
