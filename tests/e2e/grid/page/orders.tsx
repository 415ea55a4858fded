// A grid as a panel shows it, for a test that uses it by mouse and keys.
import { createRef, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { Panel } from '../../../../base/core/page/panel';
import { useShortcuts } from '../../../../base/core/page/use-shortcuts';
import { leaveWakingPresses } from '../../../../base/renderer/page/waking-presses';
import { GridEdit } from '../../../../base/ui/common/grid/edit';
import { GridData } from '../../../../base/ui/common/grid/row-store';
import type { GridColumn } from '../../../../base/ui/common/grid/types';
import { extendConfig, GridEditTextInput } from '../../../../base/ui/page/grid';
import '../../../../base/ui/page/grid/grid.css';
import '../../../../base/ui/page/kit/kit.css';
import '../../../../base/ui/page/tokens.css';

// This runs before anything is rendered, and the order of the statements below matters too: the
// callbacks of both grids name constants declared after them, which works because they are not run
// until the grids draw or are typed into.
leaveWakingPresses();
const columns: GridColumn[] = [
  { title: 'no', label: '委托号' },
  { title: 'price', label: '价格', dataType: 'price' },
  { title: 'note', label: '备注' },
];
/**
 * Row 42 is `o42` with no 1042 and price 42. As the price equals the position, sorting by price
 * ascending keeps the order in which the rows were built.
 */
const data = new GridData(Array.from({ length: 100 }, (_, at) => ({ kid: `o${at}`, no: 1000 + at, price: at })));

/**
 * `note` is no field of the data: each drawn row gets an input there, and what is typed goes to
 * `typed` instead of into the row.
 */
const OrderGrid = extendConfig()({
  dataForRow: (row) => ({ ...row, note: <GridEditTextInput onChange={(text) => typed.push(text)} /> }),
});
const grid = createRef<InstanceType<typeof OrderGrid>>();
const typed: string[] = [];
const opened: unknown[] = [];

/** Instructions with their parts, a button in each row, and a row that is edited by itself. */
let drawn = 0;
/**
 * Twelve rows fall to p0, p1 and p2, four each. Row i7 has no name, so the `slice` in `dataForRow`
 * throws for that row alone. The amounts are inexact on purpose of the arithmetic: 0.1 * 3 is
 * 0.30000000000000004.
 */
const parts = new GridData(
  Array.from({ length: 12 }, (_, at) => ({
    kid: `i${at}`,
    projectid: `p${at % 3}`,
    name: at === 7 ? undefined : `第${at}`,
    amount: 0.1 * at,
  })),
);
const PartGrid = extendConfig()({
  sums: { amount: (row) => row['amount'] },
  dataForGroup: ({ sums }) => ({ ...sums, name: '组合' }),
  dataForRow(row, _, grid) {
    // Counted before the name is read, so a row whose drawing throws is counted as well.
    drawn++;
    const id = String(row['kid']);
    return {
      ...row,
      name: (row['name'] as string).slice(0),
      act: <button onClick={() => pressed.push(id)}>撤单</button>,
      note: grid.isEdit(id) ? (
        <GridEditTextInput autoFocus onChange={(note) => edit.value(id, { note })} />
      ) : (
        (edit.value(id).data?.['note'] ?? '无')
      ),
    };
  },
});
const edit = new GridEdit();
const instructions = createRef<InstanceType<typeof PartGrid>>();
const pressed: string[] = [];
const partColumns: GridColumn[] = [
  { title: 'name', label: '指令' },
  { title: 'amount', label: '金额', dataType: 'price' },
  { title: 'act', label: '操作' },
  { title: 'note', label: '说明' },
];

/**
 * Two of these stand on the page, one in the hidden panel and one in the panel that is seen. The
 * name in what F5 pushes tells which of them has heard the key.
 */
function Keys({ name, children }: { name: string; children?: ReactNode }) {
  useShortcuts({ f5: () => pressed.push(`F5 ${name}`) });
  return children;
}

const sort = { sortKey: 'price', asc: true };
createRoot(document.querySelector('#root')!).render(
  <>
    <div style={{ width: 700, height: 324 }}>
      <OrderGrid
        ref={grid}
        name="orders"
        headers={columns}
        onDblClick={(_, raw) => opened.push(raw['kid'])}
        {...{ data, sort }}
        flatten
        checkable
        sortable
        keySupport
      />
    </div>
    <Panel hidden>
      <Keys name="hidden" />
    </Panel>
    <Panel style={{ width: 700, height: 380, marginTop: 8 }}>
      <Keys name="seen">
        <PartGrid
          ref={instructions}
          name="parts"
          headers={partColumns}
          data={parts}
          edit={edit}
          checkable
          sortable
          keySupport
        />
      </Keys>
    </Panel>
  </>,
);

// `drawn` is handed over as a function because a number would be copied here and stay at its value
// of this moment. The refs go as a whole, since `current` is filled when the grids are mounted.
Object.assign(window, {
  orders: { data, grid, typed, opened },
  parts: { data: parts, grid: instructions, edit, pressed, drawn: () => drawn },
});
