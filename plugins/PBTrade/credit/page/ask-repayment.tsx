import { bsFlagConst, PBDicts as F, LangUtil, numberOf, type TradeRow } from '@ob/trade';
import { extendConfig, Popup, PopupRows, toast } from '@ob/ui';
import type { ReactNode } from 'react';
import type { Confirmation, ConfirmLine } from '../../confirm-popups/common/confirmation';
import type { PopupConfig } from '../../confirm-popups/common/popup-config';
import { repaymentFault, repaymentRemark, returnRemark } from '../../confirm-popups/common/repayments';
import { tradeCacheStore } from '../../data/page/trade-data';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { orderWithConfirm } from '../../workflow/page/order-with-confirm';
import { repayRequest } from '../common/repay';
import './repay.css';

// Pays off loans and gives back borrowed securities. The rows are an offer: the user types what goes back of each.

const { Lang } = LangUtil;

export interface RepaymentKind {
  readonly title: string;
  /** Securities go back, not money. */
  readonly isReturn: boolean;
  remarkOf(row: TradeRow): string;
}

export const cash: RepaymentKind = { title: '现金还款', isReturn: false, remarkOf: repaymentRemark };
export const securities: RepaymentKind = { title: '现券还券', isReturn: true, remarkOf: returnRemark };

interface Question {
  readonly kind: RepaymentKind;
  readonly config: PopupConfig;
  readonly rows: readonly TradeRow[];
  /** What the user has to know of them all. */
  readonly tips?: string;
  /** Whose debts are shown, and what fills all quantities at once. */
  bar(confirmation: Confirmation, close: () => void): ReactNode;
}

/** More than there is, or is owed. */
const faultOf = (row: TradeRow) => (row['bsflag'] === bsFlagConst.XJHK ? repaymentFault(row) : returnRemark(row));

export async function askToRepay({ kind, config, rows, tips = '', bar }: Question): Promise<void> {
  const { title, remarkOf } = kind;
  let shown: Confirmation | undefined;
  await orderWithConfirm({
    ...{ config, title, caption: title, rows, tips, remarkOf, isOptional: true, requestOf: repayRequest },
    panel(confirmation, close) {
      shown = confirmation;
      return bar(confirmation, close);
    },
    async allows(agreed) {
      const fault = agreed.map(faultOf).find(Boolean);
      if (fault) toast({ type: 'error', content: fault });
      return !fault && agreesTo(agreed, kind, config, shown?.filter);
    },
    send: (request) => orderRulesRegistry.crdt.instrOrderMulti(request),
  });
}

const Grid = extendConfig()({
  cssClassForCell: ({ label, row }, grid) => (grid.props.reflection as PopupConfig).cssClassForCell?.(label, row) ?? '',
});
/** What helped to find the quantity. */
const settled = new Set<string>([F.FN_DUE_AMOUNT, F.FN_SHORT_AMOUNT, F.FN_REMARK]);

/** What has gone back can't be fetched again. The user sees all that is sent, those rows too that a filter hides. */
async function agreesTo(
  rows: readonly TradeRow[],
  { isReturn }: RepaymentKind,
  config: PopupConfig,
  filter: Confirmation['filter'],
): Promise<boolean> {
  const hidden = rows.filter((row) => !(filter?.(row) ?? true)).length;
  if (!isReturn && !hidden) return true;
  const name = isReturn ? '还券' : '还款';
  const { idx } = await Popup.showAsync({
    ...{
      title: `${name}确认`,
      modal: true,
      comesByItself: true,
      className: 'confirm-popup reStockConfirm',
      style: { width: 860 },
    },
    ...{ buttons: [Lang('Save'), Lang('Abort')], onBtnClick: () => true },
    content: (
      <>
        <p>
          本次{name}指令共<b>{rows.length}</b>条，
          {hidden > 0 ? (
            <>
              其中<b>{hidden}</b>条{name}指令在当前筛选条件下未全部展示，确定后将全部{name}
            </>
          ) : (
            `确定后将对以下已设置${name}数量的指令进行${name}`
          )}
        </p>
        <PopupRows count={rows.length}>
          <Grid
            name="ReturnConfirmContent"
            mode="full"
            headers={config.columns.filter(({ title }) => !settled.has(title)).map((column) => ({ ...column }))}
            data={rows.map((row, index) => config.dataForRow!(row, index, tradeCacheStore))}
            reflection={config}
            flatten
            {...{ selectable: true, sortable: true, keySupport: true, paginationVisible: false }}
          />
        </PopupRows>
      </>
    ),
  });
  return idx === 0 || idx === 'enter';
}

/** All that can go back of a security, or what has to be back today. */
export const mostOf = (row: TradeRow) => Math.min(numberOf(row['unrepaid_contract_qty']), numberOf(row['stkholdqty']));
export const gapOf = (row: TradeRow) => Math.min(numberOf(row['short_amount']), mostOf(row));

/** Fills all rows at once, those too that a filter hides. */
export function fillQuantities(confirmation: Confirmation, quantityOf: (line: ConfirmLine, index: number) => number) {
  for (const [index, line] of confirmation.lines.entries()) {
    confirmation.edit(line, 'qty', String(Math.max(0, quantityOf(line, index) || 0)));
    confirmation.typedIn(line);
  }
  // the next Enter is meant for the whole
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
