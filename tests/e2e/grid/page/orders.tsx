// A grid as a panel shows it, for a test that uses it by mouse and keys.
import { createRef } from 'react';
import { createRoot } from 'react-dom/client';
import { GridData } from '../../../../base/ui/common/grid/row-store';
import type { GridColumn } from '../../../../base/ui/common/grid/types';
import { extendConfig, GridEditTextInput } from '../../../../base/ui/page/grid';
import '../../../../base/ui/page/grid/grid.css';
import '../../../../base/ui/page/kit/kit.css';
import '../../../../base/ui/page/tokens.css';

const columns: GridColumn[] = [
  { title: 'no', label: '委托号' },
  { title: 'price', label: '价格', dataType: 'price' },
  { title: 'note', label: '备注' },
];
const data = new GridData(Array.from({ length: 100 }, (_, at) => ({ kid: `o${at}`, no: 1000 + at, price: at })));

const OrderGrid = extendConfig()({
  dataForRow: (row) => ({ ...row, note: <GridEditTextInput onChange={(text) => typed.push(text)} /> }),
});
const grid = createRef<InstanceType<typeof OrderGrid>>();
const typed: string[] = [];
const opened: unknown[] = [];

const sort = { sortKey: 'price', asc: true };
createRoot(document.querySelector('#root')!).render(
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
  </div>,
);

Object.assign(window, { orders: { data, grid, typed, opened } });
