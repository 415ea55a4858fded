// Our grid and AG Grid Community side by side, with the same rows, columns and texts. Ours stands there several times:
// also with closed groups that add up their rows, and over a bar of sums.
import { AllCommunityModule, createGrid, type GridApi, ModuleRegistry, themeQuartz } from 'ag-grid-community';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { formatWithDatatype } from '../../../base/ui/common/grid/format-value';
import { GridData } from '../../../base/ui/common/grid/row-store';
import type { GridColumn, GridRow } from '../../../base/ui/common/grid/types';
import '../../../base/ui/page/grid/grid.css';
import { extendConfig, type GridClass } from '../../../base/ui/page/grid/extend-config';
import type { TreeGrid } from '../../../base/ui/page/grid/tree-grid';
import '../../../base/ui/page/tokens.css';

const ROWS = 100_000;
const CHANGES_A_SECOND = 5000;
/**
 * Milliseconds between two batches; with 5000 changes a second each batch has 5000 * 20 / 1000 =
 * 100.
 */
const STEP = 20;

const columns: GridColumn[] = [
  { title: 'no', label: '委托号' },
  { title: 'unit', label: '资产单元' },
  { title: 'code', label: '代码' },
  { title: 'name', label: '名称' },
  { title: 'side', label: '方向' },
  { title: 'price', label: '价格', dataType: 'price' },
  { title: 'qty', label: '数量', dataType: 'number' },
  { title: 'match', label: '成交数量', dataType: 'number' },
  { title: 'amount', label: '金额', dataType: 'money' },
  { title: 'status', label: '状态' },
  { title: 'time', label: '时间', dataType: 'time' },
];

/**
 * One sequence for all sides, so the numbers a side gets depend on what was shown or changed
 * before it.
 */
let seed = 1;
function random(most: number): number {
  // The product stays far below 2^53, so it is exact, and the seed never becomes 0. The first two
  // seeds are 48271 and 182605794.
  seed = (seed * 48271) % 2147483647;
  return seed % most;
}

/**
 * The order of the two `random` calls decides the values. If row 0 is the first made after
 * loading, 48271 % 500 = 271 gives a quantity of 27200, and 182605794 % 200000 = 5794 a price of
 * 57.94.
 */
function row(index: number): GridRow {
  const qty = (1 + random(500)) * 100;
  const price = random(200_000) / 100;
  return {
    kid: `order${index}`,
    no: String(200_000 + index),
    unit: `云舟量化${index % 40}号`,
    code: String(600_000 + (index % 900)),
    name: `证券${index % 900}`,
    side: index % 2 ? '买入' : '卖出',
    price,
    qty,
    match: 0,
    amount: qty * price,
    status: '已报',
    time: 93_000 + (index % 60),
  };
}

const rows = () => Array.from({ length: ROWS }, (_, index) => row(index));
/**
 * A partial row: the key and two fields. Price is what the grids sort by, so a change can move its
 * row, and `match` goes into the sums. A batch may name the same order twice.
 */
const change = () => ({ kid: `order${random(ROWS)}`, price: random(200_000) / 100, match: random(500) * 100 });

/**
 * What the measurements need of each candidate. `show` has to be finished before the other two are
 * called, since it makes the data or grid they work on; `y` is a distance from the top in pixels,
 * not a step.
 */
interface Side {
  show(): Promise<void>;
  change(changes: GridRow[]): void;
  scrollTo(y: number): void;
}

type Figures = Record<string, unknown>;
const figures = (all: Figures) => ({ amount: all['amount'], match: all['match'] });
const sums = { amount: (each: GridRow) => each['amount'], match: (each: GridRow) => each['match'] };
const add = (all: GridRow[], field: string) => all.reduce((sum, each) => sum + Number(each[field]), 0);

const Grid = extendConfig()({});
/**
 * Reads the totals from `group.sums`, where the next grid goes through all the children at each
 * call; both show the same two figures.
 */
const GroupGrid = extendConfig()({ sums, dataForGroup: (group) => figures(group.sums) });
/** As somebody writes it who doesn't know of `sums`. */
const AddingGrid = extendConfig()({
  dataForGroup: ({ childs }) => ({ amount: add(childs, 'amount'), match: add(childs, 'match') }),
});
const SumGrid = extendConfig()({ sums });

/**
 * An observer, so that it renders again when MobX state it has read changes.
 */
const Bar = observer(({ grid }: { grid: TreeGrid }) => (
  <footer>{JSON.stringify([grid.store.selectedCount, figures(grid.sums.ticked), figures(grid.sums.shown)])}</footer>
));

/**
 * The unit repeats every 40 rows, which makes 40 groups of 2500 rows each.
 */
const groups = { group: (each: GridRow) => ({ id: String(each['unit']), group: true }), autoCollapse: true };
const flat = { flatten: true };
const sort = { sortKey: 'price', asc: false };

function Panel({ Kind, props, data }: { Kind: GridClass; props: object; data: GridData }) {
  // The ref is kept in state because the bar needs the grid's instance: storing it causes the
  // second render, in which the bar appears.
  const [grid, setGrid] = useState<TreeGrid | null>(null);
  return (
    <>
      <Kind ref={setGrid} headers={columns} {...{ data, sort }} {...props} />
      {Kind === SumGrid && grid && <Bar grid={grid} />}
    </>
  );
}

/**
 * The element is made at once but joins the page only in `show`. All of these lie over each other
 * in `#ours`, each with its own data and scroll position.
 */
function own(Kind: GridClass, props: object = flat): Side {
  const place = document.createElement('div');
  place.style.cssText = 'position:absolute;inset:0;display:flex;flex-direction:column';
  let data: GridData;
  let position = 0;
  return {
    async show() {
      data = new GridData(rows());
      document.querySelector('#ours')!.append(place);
      // Without `flushSync` the render could still be pending when `show` begins to look for rows.
      flushSync(() => createRoot(place).render(<Panel {...{ Kind, props, data }} />));
      await shown(() => place.querySelectorAll('.GridRow').length > 5);
    },
    change: (changes) => data.push(changes),
    scrollTo(y) {
      const bar = place.querySelector('.TbodyWrap')!;
      // A wheel event carries a distance, so the last position is subtracted: 2700 and then 5400
      // send 2700 twice. A new run that begins at 0 sends the whole way back as a negative step.
      bar.dispatchEvent(new WheelEvent('wheel', { deltaY: y - position, cancelable: true }));
      position = y;
    },
  };
}

let api: GridApi;
/**
 * The latest full row of each order, since an update of AG Grid replaces a row's data instead of
 * merging into it.
 */
const byKey = new Map<unknown, GridRow>();
const theirs: Side = {
  async show() {
    ModuleRegistry.registerModules([AllCommunityModule]);
    const rowData = rows();
    for (const each of rowData) byKey.set(each['kid'], each);
    const host = document.querySelector<HTMLElement>('#theirs')!;
    api = createGrid(host, {
      rowData,
      theme: themeQuartz.withParams({ fontFamily: 'inherit', fontSize: 12 }),
      rowHeight: 27,
      headerHeight: 27,
      // Lets a transaction find the row to update by its key.
      getRowId: ({ data: each }) => String(each['kid']),
      deltaSort: true,
      animateRows: false,
      asyncTransactionWaitMillis: 100,
      columnDefs: columns.map((column) => ({
        field: column.title,
        headerName: column.label,
        flex: 1,
        sort: column.title === 'price' ? ('desc' as const) : undefined,
        valueFormatter: ({ value }) => formatWithDatatype(column, value),
      })),
    });
    await shown(() => host.querySelectorAll('.ag-row').length > 5);
  },
  change(changes) {
    const update = changes.map((each) => {
      const whole = { ...byKey.get(each['kid']), ...each };
      // Stored inside the loop, so a second change to the same order in this batch builds on the
      // first.
      byKey.set(each['kid'], whole);
      return whole;
    });
    // Transactions are collected for up to 100 ms, about five batches, and then applied together.
    api.applyTransactionAsync({ update });
  },
  scrollTo(y) {
    document.querySelector('#theirs .ag-grid-viewport')!.scrollTop = y;
  },
};

const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));

async function shown(test: () => boolean): Promise<void> {
  // Tests before it waits and has no time limit: it goes on until the rows are there.
  while (!test()) await frame();
}

/** Runs `each` every frame for some seconds; answers the frames a second and the longest. */
async function frames(seconds: number, each: (part: number) => void) {
  // Starts on a frame's own timestamp, so the first interval is a full one too.
  const start = await frame();
  let [last, count, longest] = [start, 0, 0];
  while (last < start + seconds * 1000) {
    // The part done, from 0 to just below 1: 2500 ms into 5 seconds it is 0.5.
    each((last - start) / seconds / 1000);
    const now = await frame();
    longest = Math.max(longest, now - last);
    last = now;
    count++;
  }
  // Divides by the time that really passed, as the last frame may end after the seconds asked for;
  // 300 frames in 5000 ms give 60.
  return { rate: (count * 1000) / (last - start), longest };
}

let stored = new GridData();
const sides = {
  ours: own(Grid),
  groups: own(GroupGrid, groups),
  adding: own(AddingGrid, groups),
  bar: own(SumGrid, { ...flat, checkable: true, autoChecked: true }),
  /** What the rows cost before any grid sees them. */
  store: {
    async show() {
      stored = new GridData(rows());
    },
    change: (changes) => stored.push(changes),
    scrollTo() {},
  } satisfies Side,
  theirs,
};

// The caller outside picks a side by its key in `sides`. `hide` acts on all of our own grids at
// once and leaves AG Grid's place alone.
Object.assign(window, {
  show: (side: keyof typeof sides) => sides[side].show(),
  async hide(isHidden: boolean) {
    document.querySelector<HTMLElement>('#ours')!.style.display = isHidden ? 'none' : 'flex';
    // what the grids do about it is nobody's running cost
    for (let count = 0; count < 5; count++) await frame();
  },
  rest: (_side: keyof typeof sides, seconds: number) => frames(seconds, () => {}),
  async change(side: keyof typeof sides, seconds: number) {
    const changes = (CHANGES_A_SECOND * STEP) / 1000;
    // Ticks missed while the page is busy are not made up, so a slow side may get fewer changes
    // than planned.
    const timer = setInterval(() => sides[side].change(Array.from({ length: changes }, change)), STEP);
    const result = await frames(seconds, () => {});
    clearInterval(timer);
    return result;
  },
  // 27 is the row height that AG Grid is given above; halfway through, the target is 1,350,000
  // pixels.
  scroll: (side: keyof typeof sides, seconds: number) =>
    frames(seconds, (part) => sides[side].scrollTo(Math.round(part * ROWS * 27))),
});
