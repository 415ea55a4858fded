/*
 * Renders a small table from a store that React doesn't watch by itself. `FastTable` listens to
 * the store, gathers its changes behind a timer and then renders again, reading rows, selection
 * and checks anew. `Body` turns each row into formatted, memoised cells and reports once they are
 * in the page. Clicks go back to the store through `clickTr` and `check`, and their effect is seen
 * with the next render.
 */
import { memo, useLayoutEffect, useState } from 'react';
import type { Event } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { formatWithDatatype } from '../../common/grid/format-value';
import type { SharedConfig } from '../../common/grid/grid-config';
import { defaultPrimaryID, type GridColumn, type GridRow } from '../../common/grid/types';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';
import { ToolTip, type ToolTipProps } from '../kit/tooltip';

export interface FastTableConfig extends Pick<SharedConfig, 'keyDict'> {
  readonly columns: readonly (GridColumn & { tooltipProps?: Partial<ToolTipProps> })[];
  dataForRow?(row: GridRow): GridRow;
  cssClassForCell?(cell: { label: string; row: GridRow }): string;
}

/** The rows with what is chosen among them. Whoever changes them tells so. */
export interface FastTableStore {
  readonly data: readonly GridRow[];
  /** -1 shows all. */
  readonly limit: number;
  readonly selectedKid: string;
  readonly checkedMap: ReadonlyMap<string, boolean>;
  readonly onChange: Event<unknown>;
  /**
   * `idx` is the position among the drawn rows. It is the position in `data` too, because the
   * limit cuts only from the end.
   */
  clickTr(row: { idx: number; kid: string }): void;
  check(kids: readonly string[], isChecked: boolean): void;
}

export interface FastTableProps {
  name: string;
  config: FastTableConfig;
  store: FastTableStore;
  /** A column of boxes locks rows. */
  uselectable?: boolean;
  lockShortcutKey?: string;
  /** Measures the way from an order to the screen. */
  orderStat?: { renderDone(rows: readonly GridRow[]): void };
  /** Milliseconds between two drawings. */
  renderInterval?: number;
}

/** A few rows that are drawn at once when they change, without the order, the groups and the memory of a grid. */
export function FastTable({ name, config, store, uselectable, lockShortcutKey = '', ...more }: FastTableProps) {
  const { orderStat, renderInterval = 0 } = more;
  // The state's value is never read: each new object differs from the last, which makes React
  // render again.
  const [, draw] = useState({});
  useLayoutEffect(() => {
    let timer: number | undefined;
    const listening = store.onChange(() => {
      // A waiting timer is kept, not restarted, so steady changes can't put off the drawing. With
      // an interval of 100, changes at 0, 30 and 90 ms share one drawing at about 100 ms. Even an
      // interval of 0 waits for a later task, so changes made in one go are drawn together.
      timer ??= window.setTimeout(() => {
        timer = undefined;
        draw({});
      }, renderInterval);
    });
    return () => {
      // A drawing still waiting must not outlive the subscription. If only the store or the
      // interval changed, the effect then starts again with the new one.
      clearTimeout(timer);
      listening.dispose();
    };
  }, [store, renderInterval]);
  const { data, limit, selectedKid, checkedMap } = store;
  const rows = limit === -1 ? data : data.slice(0, limit);
  // Taken from all the data and not from the drawn rows: the header's box also checks or unchecks
  // rows that the limit hides.
  const kids = data.map(kidOf);
  // `every` is true for an empty list, so the length is asked first. With some rows checked and
  // some not, this is false and a click on the header checks them all.
  const isAllChecked = kids.length > 0 && kids.every((kid) => checkedMap.get(kid));
  return (
    <div className="fast-table">
      <table>
        <thead>
          <tr>
            {uselectable && (
              <th className="selector" onClick={() => store.check(kids, !isAllChecked)}>
                锁定{lockShortcutKey}
              </th>
            )}
            {config.columns.map((column) => (
              <HeaderCell key={column.title} column={column} keyDict={config.keyDict} />
            ))}
          </tr>
        </thead>
        <Body {...{ name, config, store, rows, selectedKid, uselectable, orderStat }} />
      </table>
    </div>
  );
}

function HeaderCell({
  column,
  keyDict,
}: { column: FastTableConfig['columns'][number] } & Pick<SharedConfig, 'keyDict'>) {
  const { title, label, tooltipProps } = column;
  return (
    <th className={keyDict?.[title] ?? title} title={label}>
      {label}
      {tooltipProps?.title && (
        <span className="header-tip">
          <ToolTip placement="bottom" {...tooltipProps} title={tooltipProps.title}>
            <Icon name="info" />
          </ToolTip>
        </span>
      )}
    </th>
  );
}

interface BodyProps extends Pick<FastTableProps, 'name' | 'config' | 'store' | 'uselectable' | 'orderStat'> {
  rows: readonly GridRow[];
  selectedKid: string;
}

function Body({ name, config, store, rows, selectedKid, uselectable, orderStat }: BodyProps) {
  const { columns, keyDict, dataForRow, cssClassForCell } = config;
  processLog.info(`[fastTable start render][${name}]`);
  // Without a dependency list this runs after each commit of the body, whether the store or the
  // owner caused it. As a layout effect it runs once the elements are in place and before the
  // browser paints them.
  useLayoutEffect(() => {
    orderStat?.renderDone(rows);
    processLog.info(`[fastTable render done][${name}]`);
  });
  return (
    <tbody>
      {rows.map((stored, idx) => {
        const kid = kidOf(stored);
        // The converted row serves only the texts and classes of the cells. The key, the selection
        // and the check go by the stored row, so `dataForRow` may leave out or change the id.
        const row = dataForRow?.(stored) ?? stored;
        const isChecked = store.checkedMap.get(kid) ?? false;
        return (
          <tr
            key={kid}
            className={classes(kid === selectedKid && 'selected', isChecked && 'checked')}
            onClick={() => store.clickTr({ idx, kid })}
          >
            {uselectable && (
              <td
                className="selector"
                onClick={(event) => {
                  // Otherwise the click would reach the row as well and call `clickTr` in addition
                  // to the check.
                  event.stopPropagation();
                  store.check([kid], !isChecked);
                }}
              >
                <input type="checkbox" aria-label="锁定" checked={isChecked} readOnly />
              </td>
            )}
            {columns.map((column) => {
              // Formatting runs for each cell on every render; what is spared for an unchanged
              // cell is the work below `Cell`.
              const text = formatWithDatatype(column, row[column.title], undefined, row);
              const looks = cssClassForCell?.({ label: column.title, row });
              return (
                <Cell key={column.title} text={text} looks={classes(keyDict?.[column.title] ?? column.title, looks)} />
              );
            })}
          </tr>
        );
      })}
    </tbody>
  );
}

/**
 * Both props are strings, compared by value, so a cell is rendered again only if its text or
 * classes differ. Passing an object made anew on each render would undo this.
 */
const Cell = memo(({ text, looks }: { text: string; looks: string }) => (
  <td className={looks} title={text}>
    {text}
  </td>
));

/**
 * Ids become strings to match the keys of `checkedMap` and `selectedKid`: a row with the number 7
 * is found under '7'. Ids must be unique within the rows, as they are React's keys too.
 */
const kidOf = (row: GridRow) => String(row[defaultPrimaryID]);
