/*
 * Asks before orders are withdrawn at an ATP or HTS counter. `confirmCancel` first reads the
 * counter's saved setting and answers true at once if the user turned the question off. Otherwise
 * it waits for a modal that lists the rows, and the index of the pressed button becomes the
 * answer. The checkbox in `Question` writes the same setting that the next call reads.
 */
import type { TradeRow } from '@ob/trade';
import { Checkbox, extendConfig, Popup, PopupRows } from '@ob/ui';
import { useState } from 'react';
import { queryHost } from '../../page/query-host';
import { confirmedOrders } from '../common/cancelled-orders';
import type { OutsideCounter } from '../common/outside-counters';
import { keyOf, settings } from './question-settings';

// Before orders are taken back at a counter outside of the firm their user sees which ones, unless he wants that no more.

/** Whether the user wants these orders back. */
export async function confirmCancel(counter: OutsideCounter, rows: readonly TradeRow[]): Promise<boolean> {
  // A counter without a saved entry gives undefined here, so the question is asked.
  if (settings.getVal(keyOf(counter))?.noLongerRemind) return true;
  const { idx } = await Popup.showAsync({
    ...{
      title: '委托撤单确认',
      modal: true,
      closable: true,
      className: 'MultiOperation-PopUp',
      style: { width: 1120 },
    },
    buttons: ['确定', '取消'],
    content: <Question {...{ counter, rows }} />,
    onBtnClick: () => true,
  });
  // 确定 is at index 0. 取消, at 1, gives false, and so does any other value but 'enter'.
  return idx === 0 || idx === 'enter';
}

function listOf(counter: OutsideCounter) {
  const { columns, grid } = confirmedOrders(counter, queryHost);
  return { columns, Grid: extendConfig(grid)() };
}
/**
 * Built once at load: a grid component made anew in a render would be a new type to React and lose
 * its state.
 */
const lists = { ATP: listOf('ATP'), HTS: listOf('HTS') };

function Question({ counter, rows }: { counter: OutsideCounter; rows: readonly TradeRow[] }) {
  const [isSilent, setSilent] = useState(false);
  const { columns, Grid } = lists[counter];
  return (
    <>
      <PopupRows count={rows.length}>
        <Grid
          name={`${counter}CancelPopupGrid`}
          headers={columns}
          data={rows}
          {...{ flatten: true, sortable: true, selectable: true, keySupport: true, paginationVisible: false }}
        />
      </PopupRows>
      <Checkbox
        checked={isSilent}
        onChange={(isOn) => {
          setSilent(isOn);
          // Saved on the tick itself, so it holds even if the user then presses 取消.
          settings.save(keyOf(counter), 'noLongerRemind', isOn);
        }}
      >
        不再提醒
      </Checkbox>
    </>
  );
}
