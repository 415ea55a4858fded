/*
 * Draws the lines of a confirmation as a grid with tick boxes, cells to type into, a risk column
 * and a row of totals. `GridRows` turns lines into plain rows, and the extended `Grid` then puts
 * live cells over some of their values. What the user ticks, types or chooses goes back through
 * the confirmation's methods, and MobX reactions bring the changed line into the grid again. A
 * line's `kid` is also its index in `lines`, which several lookups rest on. `GridRows` fills
 * itself when it is built, but keeps in step only between `follow` and the clean-up that it
 * returns.
 */
import {
  add,
  captionOf,
  type Disposable,
  PBDicts as F,
  riskLevel,
  systemClock,
  type TradeRow,
  textOf,
  tradingRiskOperation,
} from '@ob/trade';
import {
  extendConfig,
  type GridColumn,
  GridData,
  GridEditCell,
  type GridRow,
  GridSelected,
  NumberField,
  Select,
  ToolTip,
} from '@ob/ui';
import { reaction, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useMemo } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { type Confirmation, type ConfirmLine, contractsOf } from '../common/confirmation';
import type { CellPart, ConfirmColumn, PopupConfig, RowChoice } from '../common/popup-config';
import { trying } from '../common/risk-trial';
import { sideText } from '../common/row-values';

interface ConfirmGridProps {
  config: PopupConfig;
  confirmation: Confirmation;
}

/** The rows of a confirmation. Ticked ones go out, and what the risk rules hold back stays in sight. */
export const ConfirmGrid = observer(function ConfirmGrid({ config, confirmation }: ConfirmGridProps) {
  // `Total` recognises the first column by identity, so the grid and the totals have to be given
  // the very same column objects.
  const columns = useMemo(() => columnsOf(config, confirmation), [config, confirmation]);
  const rows = useMemo(() => new GridRows(config, confirmation), [config, confirmation]);
  // `follow` hands back its own clean-up, so React ends the reactions when the grid goes away or
  // gets other rows.
  useEffect(() => rows.follow(), [rows]);
  useEffect(
    () =>
      reaction(
        () => rows.map.selected.focus,
        (kid) =>
          runInAction(() => {
            // The test for null is needed: `Number(null)` is 0, so losing the focus would
            // otherwise make the first line the current one.
            confirmation.current = kid === null ? undefined : confirmation.lines[Number(kid)];
          }),
      ),
    [rows, confirmation],
  );
  // `reflection` is how the methods of `Grid` reach the config and the confirmation, since they
  // are defined outside this component. A confirmation that goes out as a whole has no tick boxes.
  return (
    <Grid
      headers={columns}
      data={rows.data}
      map={rows.map}
      reflection={{ config, confirmation }}
      flatten={config.flatten ?? false}
      // of a basket the one security that is asked about is named
      autoCollapse={config.autoCollapse && confirmation.lines.length > 1}
      {...(config.group && { group: config.group })}
      {...{ checkable: !config.isWhole, autoChecked: true, sortable: true, selectable: true, keySupport: true }}
      sort={heldLast}
      paginationVisible={false}
      totals={(column) => <Total {...{ column, columns, confirmation }} />}
    />
  );
});

/** All that is said of a row: the trial and the rules may say the same. */
export function remarkOf(config: PopupConfig, line: ConfirmLine, index: number): string {
  const told = textOf(config.dataForRow!(line.row, index, tradeCacheStore)[F.FN_REMARK]);
  // The set drops a repeated text and the filter drops what is missing or blank: 'A' and 'A' give
  // 'A', 'A' and nothing give 'A', 'A' and 'B' give 'A；B'.
  return [...new Set([line.verdict?.reason, told])].filter(Boolean).join('；');
}

/**
 * The risk column goes right before the remark, or to the end where there is no remark: code,
 * price, remark become code, price, risk, remark. Without the test for a negative index,
 * `splice(-1, …)` would put it before the last column. `filter` has made a new array, so the
 * columns of the config stay as they are. A column's own `maxWidth` wins over its `width`, as it
 * is spread later.
 */
function columnsOf({ columns }: PopupConfig, { canTry }: Confirmation): GridColumn[] {
  const shown: ConfirmColumn[] = columns.filter(({ hide }) => !hide);
  const remark = shown.findIndex(({ title }) => title === F.FN_REMARK);
  const risk: ConfirmColumn = { title: F.FN_RISK_OPERATION, label: '风控', width: 84, sortable: false };
  if (canTry) shown.splice(remark < 0 ? shown.length : remark, 0, risk);
  // what there is to say gets the room that is left
  return shown.map((column) => (column.title === F.FN_REMARK ? { ...column } : { maxWidth: column.width, ...column }));
}

/** Milliseconds for which rows take up the page at once. */
const SLICE = 20;

/**
 * Kept outside the component so that each render passes the same object. Rows of groups set
 * `isLast` to false themselves.
 */
const heldLast = { sortKey: 'isLast', asc: true };

/** Holds what the rows show in step with the confirmation, and its ticks with the grid's. */
class GridRows {
  /**
   * Rows are held apart from their ticks: `data` has what the cells show, `map.selected` the ticks
   * and the focus by `kid`.
   */
  readonly data = new GridData();
  readonly map = { selected: new GridSelected() };

  constructor(
    private readonly config: PopupConfig,
    private readonly confirmation: Confirmation,
  ) {
    // at once: what changes before they are announced would change places
    this.showAll();
  }

  private isShown({ row }: ConfirmLine): boolean {
    // The filter is asked about the raw row, not the line. With no filter set the call gives
    // undefined, and the line is shown.
    return this.confirmation.filter?.(row) ?? true;
  }

  private showAll(): void {
    const { lines } = this.confirmation;
    // one that comes back is ticked as it was, and not because it is new
    for (const line of lines) if (this.isShown(line)) this.map.selected.addRows([line.kid], line.goesOut);
    this.data.replaceAll(lines.flatMap((line, index) => (this.isShown(line) ? [this.rowOf(line, index)] : [])));
  }

  follow(): () => void {
    const { selected } = this.map;
    const { lines } = this.confirmation;
    // The confirmation's ticks are set before anything listens to `onTicks`, so that this first
    // alignment isn't taken for ticking by the user.
    for (const { kid, goesOut } of lines) selected.set(kid, goesOut);
    const ticks = selected.onTicks((kids) =>
      runInAction(() => {
        for (const kid of kids) {
          const line = lines[Number(kid)]!;
          // The comparison with `goesOut` ends a circle: `tick` may change `goesOut`, whose
          // reaction sets the tick in the grid, and if that is reported here again both sides
          // already agree.
          const isTicked = selected.isTicked(kid);
          // a row that is only out of sight goes out all the same
          if (this.isShown(line) && isTicked !== line.goesOut) this.confirmation.tick(line, isTicked);
        }
      }),
    );
    // Grows while the slices below run. The clean-up goes through whatever has been gathered by
    // then.
    const ends: (() => void)[] = [
      reaction(
        () => this.confirmation.filter,
        () => this.showAll(),
      ),
    ];
    // The first line that isn't followed yet, shared by the slices. If the first slice gets
    // through 800 of 3000 lines, the next one starts at index 800.
    let next = 0;
    let later: Disposable | undefined;
    // there may be thousands: the user reads the first of them meanwhile
    const followMore = (isLate: boolean) => {
      const since = systemClock.passed();
      while (next < lines.length && systemClock.passed() - since < SLICE) {
        ends.push(...this.followLine(lines[next]!, next, isLate));
        next++;
      }
      // Going through the clock gives the page a turn between two slices. Once the last line is
      // followed nothing is left to dispose of.
      later = next < lines.length ? systemClock.after(0, () => followMore(true)) : undefined;
    };
    followMore(false);
    // A waiting slice has to be dropped as well, or it would add reactions after `ends` had been
    // run through, and nobody would end those.
    return () => {
      later?.dispose();
      ticks.dispose();
      for (const end of ends) end();
    };
  }

  /** `isLate`: it may have changed since it was first shown. */
  private followLine(line: ConfirmLine, index: number, isLate: boolean): (() => void)[] {
    // The first reaction tracks whatever `rowOf` reads, so a new verdict or an edited value pushes
    // a fresh row. For a line that is filtered out nothing is pushed; `showAll` builds its row
    // anew when the filter changes. The second reaction carries `goesOut` over to the tick, shown
    // or not.
    const options = { fireImmediately: isLate };
    return [
      reaction(
        () => this.rowOf(line, index),
        (row) => this.isShown(line) && this.data.push([row]),
        options,
      ),
      reaction(
        () => line.goesOut,
        (goesOut) => this.map.selected.set(line.kid, goesOut),
        options,
      ),
    ];
  }

  /**
   * The order of the spreads matters: the state of the line, the joined remark and the risk level
   * replace whatever the config's `dataForRow` gave under the same names. The config must have
   * that method. The level stays a plain value here, and the grid covers it with a `RiskCell`.
   */
  private rowOf(line: ConfirmLine, index: number): GridRow {
    const { row, verdict, isHeld, isLast, isUnfit, isEmpty, kid } = line;
    return {
      ...this.config.dataForRow!(row, index, tradeCacheStore),
      ...{ kid, isHeld, isLast, isUnfit },
      isFaint: isHeld || isEmpty,
      [F.FN_REMARK]: remarkOf(this.config, line, index),
      [F.FN_RISK_OPERATION]: verdict?.level ?? '',
    };
  }
}

const Grid = extendConfig()({
  dataForRow(row, _position, grid) {
    const { config, confirmation } = grid.props.reflection as ConfirmGridProps;
    // Relies on `kid` being the index in `lines`. The cells below are given the line itself, so
    // they can follow its changes without the row being built again.
    const line = confirmation.lines[Number(row['kid'])]!;
    const view = { ...row, [F.FN_RISK_OPERATION]: <RiskCell line={line} /> };
    for (const { title, hasParts } of config.columns) {
      if (hasParts) Object.assign(view, { [title]: partsOf(row[title] as readonly CellPart[]) });
    }
    // another quantity may do
    if (row['isUnfit']) return view;
    for (const column of config.columns) {
      const choices = column.choice?.options(line.row) ?? [];
      // With one choice or none there is nothing to pick, and the column is treated by its `edits`
      // instead.
      if (choices.length > 1) {
        const cell = <RowChoiceCell {...{ confirmation, line, column, choices }} />;
        Object.assign(view, { [column.title]: cell });
        continue;
      }
      const field = column.edits;
      // A price can be typed only where the line has one of its own; otherwise the plain value
      // stays.
      if (!field || (field === 'price' && !line.hasOwnPrice)) continue;
      if (field === 'bsflag' || field === 'contract') {
        const options = field === 'bsflag' ? sidesOf(row) : contractsOf(row);
        const { label } = column;
        // A single side or contract stays as text, since a list with one entry offers nothing.
        if (options.length > 1)
          Object.assign(view, { [column.title]: <ChoiceCell {...{ confirmation, line, field, options, label }} /> });
        continue;
      }
      // The defaults step in only for null or undefined: a price with `digits` 3 gets three
      // decimals, one without gets two. Fields other than the price go by `qtydigits`, or get
      // none.
      const decimals = Number((field === 'price' ? row['digits'] : row['qtydigits']) ?? (field === 'price' ? 2 : 0));
      const { label } = column;
      const placeholder = field === 'qty' ? textOf(row['placeholder']) : '';
      const cell = <EditCell {...{ confirmation, line, field, decimals, label, placeholder }} />;
      Object.assign(view, { [column.title]: cell });
    }
    return view;
  },
  dataForGroup(group, _key, grid) {
    const { config } = grid.props.reflection as ConfirmGridProps;
    // `isLast` comes after the spread, so a group isn't sorted behind the others on account of its
    // children.
    return { ...(config.dataForGroup?.(group.childs) ?? group), isLast: false };
  },
  cssClassForCell({ label, row }, grid) {
    const { config } = grid.props.reflection as ConfirmGridProps;
    if (label === F.FN_RISK_OPERATION) return 'text-left';
    if (label === F.FN_REMARK && row['isHeld']) return 'red text-left';
    // In a faint row the first class gives way to 'held', unless it begins with 'data': 'red
    // text-right' becomes 'held text-right', while 'data-x red' stays. An empty text has nothing
    // to match and stays empty.
    return row['isFaint'] && label !== F.FN_REMARK
      ? (config.cssClassForCell?.(label, row) ?? '').replace(/^(?!data)\S+/, 'held')
      : (config.cssClassForCell?.(label, row) ?? '');
  },
  cssClassForRow({ row }, grid) {
    const { config } = grid.props.reflection as ConfirmGridProps;
    // Tested before `isFaint`, because a held row is faint too and would otherwise never be marked
    // as refused.
    if (row['isHeld']) return 'held refused';
    return row['isFaint'] ? 'held' : (config.cssClassForRow?.(row) ?? '');
  },
  isDisabledCheck: (row) => Boolean(row['isFaint']),
});

const partsOf = (parts: readonly CellPart[]) =>
  parts.map(({ text, colour }, index) => (
    // they never change places
    // biome-ignore lint/suspicious/noArrayIndexKey: see above
    <span key={index}>
      {index > 0 && '|'}
      <span className={colour}>{text}</span>
    </span>
  ));

interface ChoiceCellProps extends Pick<EditCellProps, 'confirmation' | 'line' | 'label'> {
  field: 'bsflag' | 'contract';
  options: readonly { readonly value: string; readonly label: string }[];
}

/**
 * A row without a list of sides gives an empty one, and its cell then stays plain text.
 */
const sidesOf = ({ bsflagOptions }: TradeRow): ChoiceCellProps['options'] =>
  Array.isArray(bsflagOptions) ? bsflagOptions.map((value: string) => ({ value, label: sideText(value) })) : [];

const ChoiceCell = observer(({ confirmation, line, field, options, label }: ChoiceCellProps) => (
  <GridEditCell className="side">
    <Select
      aria-label={label}
      options={options}
      value={textOf(line.row[field === 'bsflag' ? field : 'stkcode'])}
      onChange={(chosen) => {
        // A pick is complete at once, so `typedIn` follows `edit` directly. A cell that is typed
        // into calls it when the focus leaves. For a contract the value shown is the row's
        // `stkcode`.
        confirmation.edit(line, field, chosen);
        confirmation.typedIn(line);
      }}
    />
  </GridEditCell>
));

interface RowChoiceCellProps extends Pick<EditCellProps, 'confirmation' | 'line'> {
  column: ConfirmColumn;
  choices: readonly RowChoice[];
}

const RowChoiceCell = observer(({ confirmation, line, column: { label, choice }, choices }: RowChoiceCellProps) => (
  <GridEditCell className="side">
    <Select
      aria-label={label}
      options={choices}
      value={choice!.value(line.row)}
      onChange={(chosen) => {
        // The confirmation is given the row behind the choice, not its value. The lookup finds one
        // because the values offered come from the same list.
        confirmation.choose(line, choices.find(({ value }) => value === chosen)!.row);
        confirmation.typedIn(line);
      }}
    />
  </GridEditCell>
));

/**
 * Text typed for the field goes before the row's value. An emptied field holds '', which `??`
 * keeps, so the old number doesn't jump back in. An empty line with a placeholder shows the
 * placeholder instead of a number. On a line with a fault, a field without a placeholder is marked
 * only if its value isn't above zero, so the sound ones beside it stay unmarked.
 */
interface EditCellProps {
  confirmation: Confirmation;
  line: ConfirmLine;
  field: 'price' | 'qty' | 'money';
  decimals: number;
  label: string;
  /** What can be typed, where nothing else is asked for. */
  placeholder: string;
}

/** A value that can be typed over. */
const EditCell = observer(({ confirmation, line, field, decimals, label, placeholder }: EditCellProps) => (
  <GridEditCell>
    <NumberField
      aria-label={label}
      placeholder={placeholder}
      value={line.typed[field] ?? (placeholder && line.isEmpty ? '' : initial(line.row[field], decimals))}
      decimals={decimals}
      invalid={line.fault !== '' && !line.isEmpty && (placeholder !== '' || !(Number(line.row[field]) > 0))}
      onChange={(text) => confirmation.edit(line, field, text)}
      onFocus={({ target }) => target.select()}
      onBlur={() => confirmation.typedIn(line)}
    />
  </GridEditCell>
));

function initial(value: unknown, decimals: number): string {
  return Number(value).toFixed(decimals);
}

const RiskCell = observer(({ line: { verdict } }: { line: ConfirmLine }) => {
  if (!verdict) return null;
  const { level, count, details, reason } = verdict;
  // A level without a caption is shown in grey as not tried.
  const { text, color } = captionOf(tradingRiskOperation, level) ?? { text: '未试算', color: 'gray' };
  const caption = `${text}${count ? ` ${count}` : ''}`;
  // With neither fired rules nor a reason there is nothing to unfold, so the tooltip is left out.
  if (!count && !reason) return <span className={color}>{caption}</span>;
  return (
    <ToolTip title={<RiskDetail {...{ details, reason }} />}>
      <span className={`${color} told`}>{caption}</span>
    </ToolTip>
  );
});

export function RiskDetail({ details, reason }: { details: readonly TradeRow[]; reason: string }) {
  // Without single rules to list, the reason itself becomes the text of the tooltip.
  if (!details.length) return reason;
  return details.map((detail, index) => (
    // the rules have no key of their own in the answer, and never change places
    // biome-ignore lint/suspicious/noArrayIndexKey: see above
    <div key={index}>{`${textOf(detail[F.FN_RISK_FACTOR_INDEX])}：${textOf(detail[F.FN_RISK_EXPLAIN])}`}</div>
  ));
}

interface TotalProps {
  column: GridColumn;
  columns: readonly GridColumn[];
  confirmation: Confirmation;
}

const Total = observer(({ column, columns, confirmation }: TotalProps) => {
  const { lines, chosen } = confirmation;
  if (column === columns[0]) {
    return (
      <>
        已选 <b>{chosen.length}</b> / {lines.length}
      </>
    );
  }
  if (column.title === F.FN_RISK_OPERATION) return <Verdicts lines={lines} />;
  // `isSum` isn't a flag but the name of the row's field to add up. Columns without such a name
  // have no total.
  const field = column['isSum'];
  if (typeof field !== 'string') return null;
  // Sums the ticked lines only. `|| 0` keeps a value that isn't a number from spoiling the sum:
  // 100, undefined and 200 give 300. With money, 1234.5 reads 1,234.50.
  const total = chosen.reduce((all, { row }) => add(all, Number(row[field]) || 0), 0);
  return <b>{total.toLocaleString('en', { minimumFractionDigits: field === 'money' ? 2 : 0 })}</b>;
});

/** How many the rules let pass, warned of and held back. */
const Verdicts = observer(({ lines }: { lines: readonly ConfirmLine[] }) => {
  // Counts go over all lines, ticked or not, unlike the sums beside them.
  const count = (...levels: string[]) => lines.filter(({ verdict }) => levels.includes(verdict?.level ?? '')).length;
  const told = [
    ['通过', 'green', count(riskLevel.pass, riskLevel.norisk)],
    ['预警', 'yellow', count(riskLevel.warn, riskLevel.partWarn)],
    // the others of a basket go out
    ['部分禁止', 'yellow', count(riskLevel.partBan)],
    ['禁止', 'red', count(riskLevel.ban)],
  ] as const;
  // `trying` is one shared object, so comparing by identity is enough. Nothing is shown until at
  // least one line has a real answer.
  if (lines.every(({ verdict }) => !verdict || verdict === trying)) return null;
  return told.map(
    ([text, color, number]) =>
      number > 0 && (
        <span key={text}>
          {text} <b className={color}>{number}</b>
        </span>
      ),
  );
});
