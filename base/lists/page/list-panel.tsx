import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, type ReactNode, useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { systemClock } from '../../core/common/clock';
import { LangUtil } from '../../core/common/lang';
import { SAME_PRESS } from '../../core/common/presses';
import { throttle } from '../../core/common/throttle';
import { isDetailKey, openStockDetail, quotedStock } from '../../core/common/trade/quoted-stock';
import type { TradeRow } from '../../core/common/trade/row';
import { useShortcuts } from '../../core/page/use-shortcuts';
import type { ExportFileSpec } from '../../exports/common/export-file';
import { ExportButton } from '../../exports/page/export-button';
import { transformExportFileName } from '../../exports/page/export-method';
import { OldRows } from '../../exports/page/old-rows';
import type { Form } from '../../ui/common/form/form';
import type { GridSelected } from '../../ui/common/grid/selected';
import type { GridSearch } from '../../ui/common/grid/types';
import { FormView, SubmitButton } from '../../ui/page/form/form-view';
import type { GridClass } from '../../ui/page/grid/extend-config';
import { extendConfig } from '../../ui/page/grid/extend-config';
import { openSetting } from '../../ui/page/grid/panel-grids';
import { isOnMovedRow, isTickUnseen } from '../../ui/page/grid/row-view';
import type { TreeGrid } from '../../ui/page/grid/tree-grid';
import { Button } from '../../ui/page/kit/button';
import { Icon } from '../../ui/page/kit/icons';
import { enterField } from '../../ui/page/kit/text-field';
import { toast } from '../../ui/page/kit/toast';
import { ToolTip } from '../../ui/page/kit/tooltip';
import { Veil } from '../../ui/page/kit/veil';
import type { ListAction, ListDescription } from '../common/list';
import { fileRowsOf } from '../common/list-file';
import type { Condition } from '../common/list-filter';
import { gridConfigOf, QUOTED, ROWS, viewOf } from '../common/list-look';
import type { ListPage } from '../common/list-page';
import type { Refreshing } from '../common/refreshing';
import { sheetWithTotals, totalsOf } from '../common/totals';
import { ListFilters } from './filter-controls';
import { pricedColumns } from './priced-columns';
import { RefreshTools } from './refresh-tools';
import { SearchBar } from './search-bar';
import { startOperation } from './start-operation';
import { SummaryBar } from './summary-bar';
import './lists.css';

/** Milliseconds between two questions while a condition is being typed. */
const TYPING = 200;
/** Pixels at the end of a name, with which its charts are opened. */
const SIGN = 22;

export interface ListPanelProps {
  page: ListPage;
  /** Where its filters and buttons stand: above the rows unless given, nowhere when null. */
  toolbar?: Element | null;
  /** Between the filters and the buttons. */
  tools?: ReactNode;
  /** Lets fewer rows through than the page's own filters. */
  search?: GridSearch | undefined;
  /** Which rows are ticked, for who reads it where the list isn't. */
  ticks?: GridSelected;
  /** New rows come ticked. */
  autoChecked?: boolean;
  /** Rows can be ticked. Those of reports can't, unless something can be done with them. */
  hasTicks?: boolean;
  /** One row always has the focus: the first, and when it goes the next. */
  hasCurrent?: boolean;
  /** Gets the row with the focus, however the user came to it; of a group its members instead. */
  onFocus?(row: TradeRow | undefined, members: readonly TradeRow[]): void;
  /** For who folds its groups. */
  onGrid?(grid: TreeGrid | null): void;
}

/** A list as its description says. While nobody sees it, it costs nothing. */
export const ListPanel = observer(function ListPanel(props: ListPanelProps) {
  const {
    page,
    toolbar,
    tools,
    ticks,
    hasCurrent = false,
    autoChecked = false,
    onFocus,
    search: rowSearch = page.search,
  } = props;
  const { list, note, form, progress } = page;
  const panel = useRef<HTMLDivElement>(null);
  const [grid, setGrid] = useState<TreeGrid | null>(null);
  const tellGrid = useRef(props.onGrid);
  const takeGrid = useCallback((made: TreeGrid | null) => {
    setGrid(made);
    tellGrid.current?.(made);
  }, []);
  const [Grid] = useState(() => gridOf(list));
  const actions = (list.actions ?? []).filter(({ isShown }) => isShown?.() !== false);
  /** What was done last, when, and which of its rows are still ticked. */
  const last = useRef<{ id: string; at: number; rows: readonly unknown[]; current: readonly unknown[] }>(undefined);
  const run = async ({ id, run: act, log, caption, takesCurrent }: ListAction) => {
    if (!grid || !startOperation(...log, panel.current)) return;
    const ticked = grid.item.selected;
    const isUnticked = !ticked.length && takesCurrent === true;
    const current = isUnticked ? grid.item.focused.map(({ kid }) => kid) : [];
    const press = { id, at: systemClock.passed(), rows: ticked.map(({ kid }) => kid), current };
    const { current: before } = last;
    // it finds them done with, and is meant neither for those that are left nor for the row with the focus
    const isSame = before?.id === id && press.at - before.at < SAME_PRESS;
    if (isSame && press.rows.every((kid) => before.rows.includes(kid))) {
      // a quick hand may have gone on to it, or the list has
      const isOther = before.current.length > 0 && current.some((kid) => !before.current.includes(kid));
      if (isOther) toast({ type: 'warning', content: `刚对另一行执行过${caption}，当前行未执行，如需执行请再按一次` });
      return;
    }
    last.current = press;
    const done = await act(isUnticked ? grid.item.focused : ticked, page, isUnticked || isTickUnseen(panel.current));
    if (done) grid.map.selected.removeRows(done.map((row) => String(row['kid'])));
    const over = new Set(done?.map(({ kid }) => kid));
    press.rows = press.rows.filter((kid) => !over.has(kid));
    // he has said no, or was told why not
    if (!over.size && last.current === press) last.current = undefined;
  };
  useShortcuts(
    Object.fromEntries(actions.flatMap((action) => (action.key?.() ? [[action.key(), () => void run(action)]] : []))),
  );

  useEffect(() => {
    const seeing = new ResizeObserver(([entry]) => page.see(Boolean(entry?.contentRect.width)));
    seeing.observe(panel.current!);
    return () => {
      seeing.disconnect();
      page.see(false);
    };
  }, [page]);

  useEffect(() => {
    // whoever goes through tabs by keys, or types elsewhere, goes on there
    if (!list.beginsIn || page.hasAsked || document.activeElement?.matches(':focus-visible')) return;
    enterField(panel.current?.querySelector<HTMLElement>(`.list-query input[name="${list.beginsIn}"]:enabled`));
  }, [list, page]);

  const openFocused = (event: KeyboardEvent<HTMLElement>) => {
    if (!isDetailKey(event) || !grid || grid.map.selected.focus === null) return;
    event.preventDefault();
    openStockDetail(stockOf(grid.map.selected.map.get(grid.map.selected.focus)?.data, list));
  };

  const focused = useEffectEvent((row: TradeRow | undefined, members: readonly TradeRow[]) => onFocus?.(row, members));
  useEffect(() => {
    if (!grid) return;
    const { selected } = grid.map;
    return reaction(
      () => ({
        key: selected.focus,
        row: selected.focus === null ? undefined : selected.map.get(selected.focus)?.data,
      }),
      ({ row }) => focused(row, row ? [] : grid.item.focused),
      {
        ...{ fireImmediately: true, equals: (before, now) => before.key === now.key && before.row === now.row },
        // a list that is behind catches up while it is drawn, when its owner can't be told yet
        scheduler: queueMicrotask,
      },
    );
  }, [grid]);

  // keys of its rows may be the same as before, and mean others
  useEffect(() => {
    if (!grid) return;
    return reaction(
      () => page.questions,
      () => {
        grid.grid.setSelection(null);
        grid.grid.scrollTo(0);
      },
    );
  }, [grid, page]);

  const [search] = useState(() => throttle((condition: Condition) => page.ask(condition), systemClock, TYPING));
  const bar = (
    <>
      {form && <h2 className="list-title">{list.title ?? list.exportName}</h2>}
      {page.questions > 0 && page.asked && list.askedFor && (
        <span className="list-asked">{list.askedFor(page.asked)}</span>
      )}
      {list.searchList ? (
        <SearchBar searchList={list.searchList} configStoreKey={list.name} useFilterMenu onChange={search} />
      ) : (
        <ListFilters catalog={page.catalog} search={page.search} />
      )}
      <span className="list-tools">
        {list.refreshing && <RefreshTools refreshing={list.refreshing} hasButton={!form} />}
        {tools}
        {actions.map((action) => (
          <Button
            key={action.id}
            id={action.id}
            size="s"
            title={action.tip}
            data-action={action.action}
            disabled={action.needsTicks === true && !grid?.sums.ticked[ROWS]}
            onClick={() => void run(action)}
          >
            {captionOf(action)}
            {action.isCounted && grid && <small>({grid.sums.ticked[ROWS] ?? 0})</small>}
          </Button>
        ))}
        {actions.map(
          ({ id, help }) =>
            help && (
              <ToolTip key={id} title={help} placement="bottom">
                <Icon name="help" />
              </ToolTip>
            ),
        )}
        {list.exportName && grid && (
          <ExportButton files={() => [fileOf(page, grid, rowSearch)]}>
            <OldRowsOf page={page} />
          </ExportButton>
        )}
        <button
          type="button"
          className="tm-icon-button"
          aria-label="栏目设置"
          title="栏目设置"
          onClick={() => openSetting(panel)}
        >
          <Icon name="columns" />
        </button>
      </span>
    </>
  );
  const told = note && (
    <>
      <span>{note}</span>
      {page.again && (
        <Button size="s" onClick={page.again}>
          重试
        </Button>
      )}
    </>
  );
  return (
    <div ref={panel} className="list-panel" onKeyDown={openFocused}>
      {form && <QueryForm form={form} name={list.name} refreshing={list.refreshing} />}
      {toolbar === undefined ? <header className="list-bar">{bar}</header> : toolbar && createPortal(bar, toolbar)}
      <Veil className="list-rows" {...{ [page.isTrue ? 'note' : 'stale']: told }}>
        <Grid
          ref={takeGrid}
          name={list.name}
          headers={pricedColumns(list.columnsFor?.(page.asked) ?? list.columns)}
          data={page.rows}
          search={rowSearch}
          {...(ticks && { map: { selected: ticks } })}
          sort={list.sort}
          // what was asked for stands as it was answered
          isUseKidSort={!form}
          flatten={!list.group}
          group={list.group}
          paginationVisible={false}
          // nothing was found is another answer than nothing is known; why that is stands above
          empty={
            page.again ? '没有取得记录' : note || (page.hasAsked ? list.empty : (list.unasked ?? '选好条件后按“查询”'))
          }
          onTableSort={(sort) => page.sortBy(sort)}
          onScrollToBottom={() => {
            // what comes next stands at the end, where the user looks for it
            if (page.more() && grid?.store.sortMap.length) grid.store.unsort();
          }}
          checkable={props.hasTicks ?? (!form || actions.length > 0)}
          autoChecked={autoChecked}
          hasCurrent={hasCurrent}
          selectable
          sortable
          keySupport
          enableDbclickOnParent={Boolean(list.openGroup)}
          onClick={(_view, raw, event) => {
            if (!(event instanceof MouseEvent) || !isOnQuoteSign(event)) return;
            event.preventDefault();
            openStockDetail(stockOf(raw, list));
          }}
          onDblClick={(_view, raw, event) => {
            const { children } = raw;
            const isKey = event instanceof KeyboardEvent;
            const isMoved = event instanceof MouseEvent && isOnMovedRow(event);
            if (Array.isArray(children)) list.openGroup?.(children as TradeRow[], isKey, isMoved);
            else list.open?.(raw, isKey, isMoved);
          }}
        />
      </Veil>
      {progress?.reading && (
        <p className="list-reading" role="status">
          <span className="tm-spinner" />
          {progress.reading}
        </p>
      )}
      {grid && <SummaryBar grid={grid} page={page} />}
    </div>
  );
});

const OldRowsOf = observer(function OldRowsOf({ page }: { page: ListPage }) {
  // what is asked of the firm is asked anew for a file
  return !page.note || page.isTrue || page.again ? null : <OldRows note={page.note} />;
});

/** What the firm is asked for. Enter asks. */
const QueryForm = observer(function QueryForm(props: {
  form: Form;
  name: string;
  refreshing?: Refreshing | undefined;
}) {
  const { form, name, refreshing } = props;
  return (
    <FormView form={form} name={name} className="list-query" oneMessage>
      <SubmitButton form={form} size="s" disabled={refreshing?.isLocked ?? false}>
        {refreshing?.left ? (
          `${refreshing.left} S`
        ) : (
          <>
            查询 <small>Enter</small>
          </>
        )}
      </SubmitButton>
    </FormView>
  );
});

/** With the name that the list shows. A group has none. */
function stockOf(row: TradeRow | undefined, list: ListDescription) {
  if (!row || Array.isArray(row['children'])) return undefined;
  return quotedStock({ ...viewOf(list)(row), stkcode: row['stkcode'] });
}

/** The style sheet draws it at the end of a name that is pointed at: rows come and go too fast for a button in each. */
function isOnQuoteSign({ target, clientX }: MouseEvent): boolean {
  const cell = (target as Element).closest(`.GridRow:not(.isGroup) .${QUOTED}`);
  return cell !== null && clientX > cell.getBoundingClientRect().right - SIGN;
}

function captionOf({ caption, key }: ListAction): string {
  const hotkey = key?.();
  return hotkey ? `${LangUtil.Lang(caption)} (${hotkey})` : LangUtil.Lang(caption);
}

/** What the filters let through, in the columns that the user sees. */
function fileOf(page: ListPage, grid: TreeGrid, search: GridSearch): ExportFileSpec {
  const { list } = page;
  const rows = () => page.all((row) => search.onFilter?.(row) ?? true) ?? grid.item.passing;
  return {
    // a report's name says all
    fileName: `${list.query ? '' : transformExportFileName({ fromPBTrade: true })}${list.exportName}`,
    ...fileRowsOf(list, grid.store.columns.shown, rows),
    ...(list.areTotalsExported && {
      sheetMethod: ({ columns, data }) =>
        sheetWithTotals(totalsOf(list, grid.sums[list.areTotalsTicked ? 'ticked' : 'shown']), columns, data.length),
    }),
  };
}

const grids = new WeakMap<object, GridClass>();

/** One kind of grid for a description, or its rows would be drawn anew with every panel. */
function gridOf(list: ListDescription): GridClass {
  const known = grids.get(list) ?? extendConfig(gridConfigOf(list))();
  grids.set(list, known);
  return known;
}
