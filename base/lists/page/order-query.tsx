import { type CSSProperties, type Ref, useEffect, useEffectEvent, useImperativeHandle } from 'react';
import { Emitter } from '../../core/common/lifecycle';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { classes } from '../../ui/page/kit/classes';
import { Popup } from '../../ui/page/popup/popup';
import type { ListAction } from '../common/list';
import { isOneOf } from '../common/list-filter';
import type { ListPage } from '../common/list-page';
import { cancellableOrderStatuses } from '../common/order-rows';
import { ListPanel } from './list-panel';

/** Cells tell the panel around them what the user wants with their rows. */
export const queryPanelEvents = new Emitter<{ action: 'cancelInstr'; rows: TradeRow[] }>();

export interface CancelOptions {
  /** False: nothing is asked before orders are cancelled. */
  hasCancelPopup?(): boolean;
  /** Answers the rows that were cancelled. */
  cancel(orders: TradeRow[]): Promise<readonly TradeRow[]>;
}

const isCancellable = (row: TradeRow) => cancellableOrderStatuses.has(textOf(row[F.FN_ORDERSTATUS]));
const newestFirst = [F.FN_ORDERTIME, F.FN_ORDERSNO].map((columnName) => ({ columnName, order: 'DESC' as const }));
const look = { className: 'OBOrderQryPopup OBOrderQryTipsPopup OB-Popup' };

async function tell(text: string): Promise<undefined> {
  const notice = { ...look, title: '提示', contentTitle: text, buttons: ['确定'], onBtnClick: () => true };
  // it stands where a question is expected
  await Popup.standardNotice({ ...notice, comesByItself: true });
}

async function isMeant(question: string): Promise<boolean> {
  const buttons = ['确定', '取消'];
  const popup = { ...look, title: '委托撤单', contentTitle: question, buttons, onBtnClick: () => true };
  const { idx } = await Popup.standardConfirm(popup);
  return idx === 0 || idx === 'enter';
}

/** Takes orders back: the latest of all that the list's conditions let through, or those that are ticked. */
export function cancelActions({ hasCancelPopup = () => true, cancel }: CancelOptions): readonly ListAction[] {
  return [
    {
      ...{ id: 'cancelLatest', action: 'cancel-latest', caption: '撤近' },
      log: ['[OrderQry.cancelLatest]', '[委托-撤近]'],
      async run(_ticked, source) {
        const states = isOneOf(F.FN_ORDERSTATUS, [...cancellableOrderStatuses]);
        const latest = await source?.first?.(states, newestFirst);
        if (!latest) return tell('无需要撤销的未成委托。');
        if (hasCancelPopup() && !(await isMeant('撤销最近一笔委托单，是否继续？'))) return [];
        return cancel([latest]);
      },
    },
    {
      ...{ id: 'cancelInstr', action: 'cancel-order', caption: '撤单' },
      log: ['[OrderQry.cancelInstr]', '[委托-撤单]'],
      async run(rows) {
        if (!rows.length) return tell('请勾选需要撤销的委托。');
        const open = rows.filter(isCancellable);
        if (!open.length) return tell('无需要撤销的未成委托。');
        if (hasCancelPopup() && !(await isMeant(`是否对所选的${open.length}条委托明细进行撤单？`))) return [];
        return cancel(open);
      },
    },
  ];
}

export interface OBOrderQryProps {
  page: ListPage;
  /** Any other has nothing to show yet. */
  dataSource?: string;
  className?: string;
  style?: CSSProperties;
  ref?: Ref<{ load(): void }>;
}

/** A list of orders from the local tables, with what its cells ask for. */
export function OBOrderQry({ page, dataSource = 'sqlite', className, style, ref }: OBOrderQryProps) {
  useImperativeHandle(ref, () => ({ load: () => page.reload() }));
  const run = useEffectEvent((rows: TradeRow[]) => {
    void page.list.actions?.find(({ id }) => id === 'cancelInstr')?.run(rows, page);
  });
  useEffect(() => {
    const listening = queryPanelEvents.event(({ rows }) => run(rows));
    return () => listening.dispose();
  }, []);
  return (
    <div className={classes('OBOrderQry', 'list-panel', className)} style={style}>
      {dataSource === 'sqlite' && <ListPanel page={page} />}
    </div>
  );
}
