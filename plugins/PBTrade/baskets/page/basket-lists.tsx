/*
 * Shows the tabs below the basket forms: the preview of what would be sent, then the day's lists,
 * holdings, templates and messages. A template taken in one of the template tabs arrives as an
 * action of the dispatcher, fills the form and brings the preview tab to the front. In the preview
 * the rows come from BasketPreview, while the ticks run both ways between it and the grid. The
 * switches above the grid write to the preview's filter.
 */
import { AppDispatcher, useActions } from '@ob/renderer';
import {
  ActionTypes,
  type BusinessType,
  PBDicts as F,
  filterCombineFunc,
  isSuspended,
  opTypeConst,
  textOf,
  toDisposable,
} from '@ob/trade';
import { Checkbox, GridSelected, ListPanel, newList } from '@ob/ui';
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useMemo, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { createCatalog } from '../../lists/page/filter-host';
import type { OrderModel } from '../../order-entry/common/order-model';
import { followedSource } from '../../order-entry/page/followed-rows';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseAs, makeUpInstructions, stopChases } from '../../workflow/page/list-actions';
import { priceOf } from '../common/basket-choice';
import { previewOf } from '../common/basket-orders';
import type { BasketPreview } from '../common/basket-preview';
import type { PreviewFilter } from '../common/preview-exclusions';
import { basketPreview } from '../common/preview-list';
import { editableCells } from './basket-cells';
import { BasketTemplates, EtfTemplates, type TakenTemplate } from './basket-templates';
import './baskets.css';

// The lists below the forms for baskets: what would go out, and what has become of it.

const PREVIEW = 'MinstrPreview';
/**
 * These tabs do not depend on the order, so they are made once for all; only the preview tab is
 * made for each order.
 */
const dayTabs: readonly DayTab[] = [
  ...dayTabsOf('minstr', filterCombineFunc, {
    label: '篮子指令',
    actions: [cancelAs('stockMinstrCancelInstr'), chaseAs('stockMinstrAdditionOrder'), stopChases, makeUpInstructions],
  }),
  {
    ...{ id: 'InstrHoldQry', label: '持仓' },
    content: (toolbar) => <HoldingTabs toolbar={toolbar} />,
  },
  {
    ...{ id: 'BasketTemplateList', label: '篮子模板' },
    content: (toolbar) => <BasketTemplates toolbar={toolbar} />,
  },
  {
    ...{ id: 'EtfTemplateList', label: 'ETF模板' },
    content: (toolbar) => <EtfTemplates toolbar={toolbar} />,
  },
  monitorTab,
  messageTab('MsgQry'),
];

interface BasketListsProps {
  order: OrderModel | undefined;
  isShown: boolean;
  tab: BusinessType | undefined;
}

export function BasketLists({ order, isShown }: BasketListsProps) {
  const preview = previewOf(order);
  useActions(({ type, data }) => {
    // A page that is not shown leaves the action alone, as does one that has no order yet.
    if (type !== ActionTypes.MINSTR_BASKET_TEMPLET_POSITION || !isShown || !order) return;
    const { templetType, code } = data as TakenTemplate;
    // Taking a template also sets the direction to buying, whatever it was before. The focus then
    // goes to the number, the next thing to fill in.
    order.form.set({ opType: opTypeConst.Buy, templetType, stock: code.val });
    order.form.focus('num');
    AppDispatcher.handleViewAction({ type: ActionTypes.INSTR_SKIP_TAB_POSITION, tab: PREVIEW });
  });
  // Kept between renders, so the tabs are new only when the order or its preview is another one.
  // Without a preview the first tab stays but draws nothing.
  const tabs = useMemo(() => {
    const isMargin = order?.business.type === 'minstr_margin';
    const content = (toolbar: Element | null) => preview && <Preview {...{ preview, isMargin, toolbar }} />;
    return [{ id: PREVIEW, label: '指令预览', isOpen: true, content }, ...dayTabs];
  }, [preview, order]);
  // The key makes React build the tabs afresh when the business type changes, so no state of the
  // normal basket's tabs is carried over to the margin one.
  return <DayTabs key={order?.business.type} tabs={tabs} isShown={isShown} />;
}

const switches: readonly (readonly [keyof PreviewFilter, string])[] = [
  ['filterStopCheckBox', '隐藏停牌'],
  ['excludeDailyLimit', '剔除涨停'],
  ['excludeDownLimit', '剔除跌停'],
  ['excludMustCashReplace', '剔除必须现金替代'],
];
/**
 * Shown after the common switches, and only for margin baskets.
 */
const onMargin: typeof switches = [
  ['excludeTarget', '剔除非标的'],
  ['uncltrlInputCheckBox', '非标担保买入'],
];

interface PreviewProps {
  preview: BasketPreview;
  isMargin: boolean;
  toolbar: Element | null;
}

const Preview = observer(function Preview({ preview, isMargin, toolbar }: PreviewProps) {
  // The grid's ticks are created once and outlive the page object below, which is rebuilt when the
  // preview or the kind of basket changes.
  const [ticks] = useState(() => new GridSelected());
  const page = useMemo(() => {
    // Hiding suspended securities affects only what the grid shows. They stay in preview.rows, and
    // followTicks goes on setting their ticks.
    const shown = () => preview.rows.filter((row) => !preview.filter.filterStopCheckBox || !isSuspended(row));
    const source = followedSource(shown, () => toDisposable(followTicks(preview, ticks)));
    const list = basketPreview({
      ...{ source, isMargin, drawings: editableCells(preview), actions: [] },
      account: (projectid) => tradeCacheStore.asset(projectid),
      price: () => priceOf(preview.values),
    });
    return newList(list, createCatalog({ tabIndex: list.name }));
  }, [preview, isMargin, ticks]);
  // Runs for the old page whenever a new one takes its place, and on leaving, so no page goes on
  // following the preview.
  useEffect(() => () => page.dispose(), [page]);
  const { filter, fault, isLoading } = preview;
  const tools = (
    <>
      {(fault || isLoading) && <em role="status">{fault || '篮子成分加载中…'}</em>}
      {[...switches, ...(isMargin ? onMargin : [])].map(([name, label]) => (
        <Checkbox key={name} checked={filter[name]} onChange={(isOn) => preview.setFilter({ [name]: isOn })}>
          {label}
        </Checkbox>
      ))}
    </>
  );
  return <ListPanel {...{ page, toolbar, tools, ticks }} hasTicks />;
});

/** The grid's boxes say what goes out, and change it. */
function followTicks(preview: BasketPreview, ticks: GridSelected): () => void {
  // Set while show writes to the grid. Ticks heard in that time come from the preview itself; sent
  // back as the user's, they would change the preview again.
  let isTold = false;
  const show = () => {
    isTold = true;
    const isChosen = (row: (typeof preview.rows)[number]) => Boolean(row[F.FN_EX_INSTR_CHECKED]);
    const keys = (isTicked: boolean) =>
      preview.rows.filter((row) => isChosen(row) === isTicked).map(({ kid }) => textOf(kid));
    // Every row goes through one of the two rounds. If a is chosen and b is not, the first round
    // adds and ticks a, the second adds b and unticks it, so a tick left over from before is
    // cleared as well.
    for (const isTicked of [true, false]) {
      const all = keys(isTicked);
      ticks.addRows(all, isTicked);
      ticks.setAll(all, isTicked);
    }
    isTold = false;
  };
  // Runs once at the start, so the grid agrees with the preview before the user touches it, and
  // again when preview.rows gives another value.
  const end = reaction(() => preview.rows, show, { fireImmediately: true });
  const heard = ticks.onTicks((kids) => {
    const isKnown = new Map(preview.rows.map((row) => [textOf(row['kid']), row]));
    // Keeps only rows that the preview still has and whose tick differs from it. If a and b are
    // reported, and b is ticked in both places already, only a is passed on.
    const changed = kids.filter((kid) => {
      const row = isKnown.get(kid);
      return row && ticks.isTicked(kid) !== Boolean(row[F.FN_EX_INSTR_CHECKED]);
    });
    if (!isTold && changed.length) preview.tick(changed, (kid) => ticks.isTicked(kid));
  });
  // Both directions have to end together; either one left running would keep tying the grid to a
  // preview that it no longer shows.
  return () => {
    end();
    heard.dispose();
  };
}
