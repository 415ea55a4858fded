/*
 * Lists the schemes of a basket preview with their market value and floating profit, and lets the
 * user tick them. The rows come from preview.schemes, the worths from the shared holdingWorths,
 * which has to be watched while the list is open. Ticks start from preview.chosenSchemes; after
 * that the ticked keys flow back through preview.chooseSchemes.
 */
import {
  accountNameOf,
  DisposableStore,
  PBDicts as F,
  type ListDescription,
  type TradeRow,
  toDisposable,
  UNPRICED,
} from '@ob/trade';
import { GridSelected, ListPanel, newList, View } from '@ob/ui';
import { reaction } from 'mobx';
import { useEffect, useMemo, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import { createCatalog } from '../../lists/page/filter-host';
import { followedSource } from '../../order-entry/page/followed-rows';
import { holdingWorths } from '../../query-panels/page/holding-lists';
import type { BasketPreview } from '../common/basket-preview';
import { schemeWorth } from '../common/scheme-worth';

const worthOf = (scheme: TradeRow) => schemeWorth(scheme, (holding) => holdingWorths.of(holding));

const describe = (preview: BasketPreview): ListDescription<SearchFilterKey> => ({
  name: 'MinstrSchemeList',
  source: followedSource(
    () => preview.schemes,
    ({ rows }) => {
      const watching = new DisposableStore();
      // A worth is worked out from holdings when a cell is read and isn't part of the scheme row.
      // A change in the holdings therefore pushes the same schemes again, so that the cells are
      // worked out anew.
      watching.add(holdingWorths.onChange(() => rows.push(preview.schemes)));
      watching.add(holdingWorths.watch());
      return watching;
    },
  ),
  columns: [
    { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', width: 190, sortable: true },
    { title: F.FN_SCHEMEID, label: '组合编号', width: 84, sortable: true },
    { title: F.FN_SCHEMENAME, label: '组合名称', width: 130, sortable: true },
    { title: F.FN_STKMKTVALUE, label: '市值', width: 120, dataType: 'money', sortable: true },
    { title: F.FN_FLOATPROFIT, label: '浮动盈亏', width: 110, dataType: 'money', sortable: true },
  ],
  values: {
    [F.FN_FUNDNAME_PROJECTNAME]: (row) => accountNameOf(tradeCacheStore.asset(row[F.FN_PROJECTID])),
    [F.FN_STKMKTVALUE]: (row) => worthOf(row)?.value ?? UNPRICED,
    [F.FN_FLOATPROFIT]: (row) => worthOf(row)?.profit ?? UNPRICED,
  },
  orders: {
    // Sorting needs a number where the cell shows UNPRICED. A scheme without a worth counts as 0,
    // so by profit it stands between the losses and the gains.
    [F.FN_STKMKTVALUE]: (row) => worthOf(row)?.value ?? 0,
    [F.FN_FLOATPROFIT]: (row) => worthOf(row)?.profit ?? 0,
  },
  filters: [],
  sort: { sortKey: F.FN_SCHEMEID, asc: false },
  empty: '勾选的账户没有组合',
});

/** The schemes of the ticked accounts. What is ticked here is ordered for them alone. */
export function SchemePicker({ preview }: { preview: BasketPreview }) {
  const [ticks] = useState(() => new GridSelected());
  const page = useMemo(() => newList(describe(preview), createCatalog({ tabIndex: 'MinstrScheme' })), [preview]);
  useEffect(() => {
    // The earlier choice is restored before onTicks is attached, so restoring it isn't reported
    // back as a new choice.
    ticks.addRows(preview.chosenSchemes, true);
    const heard = ticks.onTicks(() => preview.chooseSchemes(ticks.keys));
    const end = toDisposable(
      reaction(
        () => preview.schemes.length,
        () => preview.chooseSchemes(ticks.keys),
      ),
    );
    return () => {
      // A new preview brings a new page, so this also ends the page of the preview before it,
      // while the ticks object lives on.
      heard.dispose();
      end.dispose();
      page.dispose();
    };
  }, [preview, ticks, page]);
  return (
    <View height={150} className="MinstrScheme">
      <ListPanel {...{ page, ticks }} toolbar={null} hasTicks />
    </View>
  );
}
