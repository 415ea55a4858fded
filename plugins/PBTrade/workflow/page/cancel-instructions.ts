import {
  type Event,
  PBDicts as F,
  isFtMarket,
  isStockOptionFlag,
  LangUtil,
  match_type_const,
  order_status_const,
  type RowOutcome,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { followOutcomes, notice, tellOutcomes, toast } from '@ob/ui';
import { withColumns } from '../../confirm-popups/common/popup-config';
import type { PopupKey } from '../../confirm-popups/common/popup-keys';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { topInfoOf } from '../../confirm-popups/page/top-info';
import { tradeCacheStore } from '../../data/page/trade-data';
import { splitRunner } from '../../options/page/option-desk';
import { Unsettled } from '../../rules/common/unsettled';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { isOfStrategy } from '../../strategies/common/instances';
import { runningInstances } from '../../strategies/page/desk';
import { AskedCancels } from '../common/asked-cancels';
import { type CancelRules, cancelInstructions, planCancel, planStop, tipsOf } from '../common/cancel';
import { checkNextPersons } from './divergence';

const { Lang } = LangUtil;

const isOfFutures = (row: TradeRow) => isFtMarket(textOf(row[F.FN_MARKET]));

/** The keys of instructions that pushes have changed. */
export const changedInstructions: Event<Iterable<string>> = (listener) =>
  tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => listener(changed.keys()));

const { cancelWasteOrder, cancelWasteOrder2 } = match_type_const;
const notTakenBack = new Set<string>([cancelWasteOrder, cancelWasteOrder2]);

/** The key is an instruction's, or an order's. */
function failedCancels(key: string): number {
  const order = tradeCacheStore.getOrder(key);
  const matches = tradeCacheStore.getMatchByInstrkid(order ? order[F.FN_INSTRKID] : key);
  const own = order ? matches.filter((match) => textOf(match[F.FN_ORDERKID]) === key) : matches;
  return own.filter((match) => notTakenBack.has(textOf(match[F.FN_MATCHTYPE]))).length;
}

/** An answer may come for a page that isn't there any more. Dealers take back single orders. */
export const unansweredCancels = new Unsettled(
  (kid) => tradeCacheStore.getInstr(kid) ?? tradeCacheStore.getOrder(kid),
  [F.FN_INSTRSTKSTATUS, F.FN_ALGOSTATUS],
);
export const askedCancels = new AskedCancels(systemClock, failedCancels, unansweredCancels);

const { completeReported, partsComplete } = order_status_const;
const resting = new Set<string>([completeReported, partsComplete]);
/** An order waits at its exchange, and nobody takes it back. */
export const isResting = (order: TradeRow): boolean => resting.has(textOf(order[F.FN_ORDERSTATUS]));

/** Instructions as pushes have them. */
const records = {
  ...{ clock: systemClock, onRecords: changedInstructions, underWay: new Set<string>(), asked: askedCancels },
  record: (kid: unknown) => tradeCacheStore.getInstr(String(kid)),
  isResting: (kid: unknown) => tradeCacheStore.ordersOf(kid).some(isResting),
};

/** It is being taken back, wherever that was wanted: whoever wants it again gets no outcome for it. */
export const isBeingCancelled = (instrKey: unknown): boolean => records.underWay.has(textOf(instrKey));

/** What may be taken back of subscriptions to new issues is another matter than of orders in the market. */
export const cancelRulesOf = (entry: PopupKey | undefined): CancelRules =>
  entry === 'ipoCancelInstr' ? orderRulesRegistry.ipo : orderRulesRegistry.instr.common;

/** What the user has to know before these are cancelled. */
export function cancelTips(instrs: readonly TradeRow[]): string {
  const { stopped, cancelled } = planCancel(orderRulesRegistry.instr.common, instrs);
  return tipsOf(stopped, cancelled);
}

/** Cancels them without a question: whoever calls has asked. */
export function cancelAtOnce(instrs: readonly TradeRow[]): Promise<readonly RowOutcome[] | undefined> {
  tellWhatGoesOn(instrs);
  return cancelInstructions(
    {
      ...{ ...records, rules: orderRulesRegistry.instr.common },
      sending: (rows, answers) => followOutcomes('撤单', rows.length, answers),
      isSilent: () => true,
      checkNextPersons: (rows) => checkNextPersons(rows, 'cancel'),
      confirm: async () => undefined,
    },
    instrs,
  );
}

/** Says what may order the same again, wherever its user takes back what is out of it. */
export function tellWhatGoesOn(datas: readonly TradeRow[]): void {
  const warn = (content: string) => toast({ type: 'warning', content, duration: 8000 });
  const left = splitRunner.taskSize;
  if (left && datas.some((row) => isStockOptionFlag(textOf(row[F.FN_BSFLAG]))))
    warn(`期权拆单还有${left}笔待发送，不在本次撤单之内，发出后请再次撤单`);
  if (!datas.some(isOfStrategy)) return;
  // the firm answers one call after the other: the cancel leaves first
  systemClock.after(0, async () => {
    const count = await runningInstances();
    if (count) warn(`${count}个策略实例仍在运行，撤单后可能再次下单`);
  });
}

interface Taking {
  readonly entry: PopupKey;
  readonly caption: string;
  readonly title: string;
  /** What is said where the button has nothing to do. */
  readonly none: readonly [title: string, text: string];
  readonly planOf: typeof planCancel;
  readonly tips?: string;
  readonly isAsked?: boolean;
}

/**
 * What "撤单" does with ticked instructions, whatever list they stand in. Gives those that are cancelled. `isAsked`: the
 * user has to see them first, though he wants no question.
 */
export function cancelWithConfirm(
  datas: readonly TradeRow[],
  entry: PopupKey = datas.every(isOfFutures) ? 'stockCancelFutures' : 'stockCancelInstr',
  isAsked = false,
): Promise<readonly TradeRow[]> {
  tellWhatGoesOn(datas);
  return takeBack(datas, {
    ...{ entry, caption: '撤单', title: Lang('撤单确认'), planOf: planCancel, isAsked },
    none: [Lang('InstrStockCancelMessageTitle'), Lang('InstrStockCancelInstrStockNull')],
  });
}

/** Ends the automatic chases among them. */
export const stopChasesWithConfirm = (datas: readonly TradeRow[], isAsked = false): Promise<readonly TradeRow[]> =>
  takeBack(datas, {
    ...{ entry: 'stockStopAddition', caption: '停止追单', title: '停止追单' },
    ...{ planOf: planStop, tips: stopTips, isAsked },
    none: ['停止追单', '没有选中可停止追单的指令。'],
  });

const stopTips =
  '执行停止追单后，指令将不再进行自动追单，并将所有未成的委托进行撤单。请确认是否进行停止追单操作？ \n' +
  '不可停止追单指令为非自动追单指令以及自动追单指令的策略状态为【未执行】、【已停止】、【已结束】，不允许进行停止追单操作';

async function takeBack(
  datas: readonly TradeRow[],
  { entry, caption, title, none, planOf, tips, isAsked }: Taking,
): Promise<readonly TradeRow[]> {
  const config = Config.pageConf[entry];
  const outcomes = await cancelInstructions(
    {
      ...{ ...records, rules: cancelRulesOf(entry) },
      sending: (rows, answers) => followOutcomes(caption, rows.length, answers),
      isSilent: () => !isAsked && config.settingHandler.getVal(entry)?.noLongerRemind === true,
      // a chase ends with whoever runs it
      checkNextPersons: async (rows) => planOf === planStop || checkNextPersons(rows, 'cancel'),
      confirm: (question) =>
        openConfirmation({
          ...question,
          config: withColumns(config, (columns) => columns.filter(({ title }) => isNeeded(title, question.rows))),
          ...{ title, ...(tips && { tips }) },
          topInfo: topInfoOf(question.rows),
          placed: { kind: 'danger' },
        }),
    },
    datas,
    planOf,
  );
  if (outcomes) return tellOutcomes(caption, outcomes);
  notice(...none);
  return [];
}

/** Only some accounts have several shareholder cards, and name one. */
function isNeeded(title: string, rows: readonly TradeRow[]): boolean {
  return title !== F.FN_SECUID || rows.some((row) => row[F.FN_SECUID]);
}
