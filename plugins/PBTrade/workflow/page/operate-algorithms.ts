import { User, vaildNextFlow, WorkflowStore } from '@ob/renderer';
import {
  algoStatusSets,
  PBDicts as F,
  flagAndMarketOf,
  getAlgoBtnStatus,
  getAlgoStatus,
  isAlgoInstr,
  type LbmAnswer,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { followOutcomes, tellOutcomes } from '@ob/ui';
import type { PopupKey } from '../../confirm-popups/common/popup-keys';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { algoManager } from '../../data/page/trade-requests';
import { AlgoOperations } from '../common/algo-operations';
import { checkNextPersons } from './divergence';

export type AlgoOperation = 'stop' | 'restart';
export const algoOperationCaptions: Readonly<Record<AlgoOperation, string>> = { stop: '暂停算法', restart: '重启算法' };

export const algoOperations = new AlgoOperations();

/** An instruction, or a basket that one algorithm carries out. */
export const wholeOf = (rows: readonly TradeRow[]): TradeRow =>
  rows.length > 1 ? { ...rows[0], instrDetail: rows } : (rows[0] ?? {});

/** What the user may do with the algorithm of his instruction now. */
export function algoOperationOf(rows: readonly TradeRow[]): AlgoOperation | undefined {
  const whole = wholeOf(rows);
  if (!isAlgoInstr(whole)) return undefined;
  const { stop, disableStop, restart, disabledRestart } = getAlgoBtnStatus(whole, User.PB_USERINFO.uid);
  if (restart && !disabledRestart) return 'restart';
  return stop && !disableStop ? 'stop' : undefined;
}

const ended = new Set<unknown>(algoStatusSets.finished);
const waiting = new Set<string>(algoStatusSets.waiting);

/** Whether he may tell it something else. */
export function canEditAlgorithm(rows: readonly TradeRow[]): boolean {
  const whole = wholeOf(rows);
  if (!isAlgoInstr(whole)) return false;
  const { edit, disableEdit } = getAlgoBtnStatus(whole, User.PB_USERINFO.uid);
  return edit && !disableEdit && !editFault(rows);
}

/** Why its parameters can't be changed any more, or not yet; "" when they can. */
export function editFault(rows: readonly TradeRow[]): 'ended' | 'waiting' | '' {
  if (rows.some((row) => waiting.has(textOf(row[F.FN_EX_INSTRSTATUS])))) return 'waiting';
  return ended.has(getAlgoStatus(wholeOf(rows))) ? 'ended' : '';
}

/** Each business has its own, as it has for cancelling. */
const questions: Readonly<Partial<Record<PopupKey, Readonly<Record<AlgoOperation, PopupKey>>>>> = {
  stockMinstrCancelInstr: { stop: 'minstrQXAlgoBatchStop', restart: 'minstrQXAlgoBatchRestart' },
  fileTradeCancelInstr: { stop: 'fileQXAlgoBatchStop', restart: 'fileQXAlgoBatchRestart' },
  fundCancel: { stop: 'fundQXAlgoBatchStop', restart: 'fundQXAlgoBatchRestart' },
  bondCancel: { stop: 'bondQXAlgoBatchStop', restart: 'bondQXAlgoBatchRestart' },
  multiFundCancel: { stop: 'multi_fund_tradeQXAlgoBatchStop', restart: 'multi_fund_tradeQXAlgoBatchRestart' },
  intentionCancelOrder: { stop: 'intentionQXAlgoBatchStop', restart: 'intentionQXAlgoBatchRestart' },
  stockOptionCancelOrder: { stop: 'stockOptionQXAlgoBatchStop', restart: 'stockOptionQXAlgoBatchRestart' },
};
const standard = { stop: 'singleInstrQXAlgoBatchStop', restart: 'singleInstrQXAlgoBatchRestart' } as const;

/**
 * What became of it shows in the firm's pushes; a refusal is told at once. `cancelling` is the question that the list asks
 * before it cancels.
 */
export async function operateAlgorithm(
  rows: readonly TradeRow[],
  operation: AlgoOperation,
  cancelling?: PopupKey,
  isAsked = false,
): Promise<void> {
  const caption = algoOperationCaptions[operation];
  const config = Config.pageConf[((cancelling && questions[cancelling]) ?? standard)[operation]];
  const operate = async () => {
    const to = await nextPersonOf(rows);
    if (!to) return;
    const whole = wholeOf(rows);
    await sendToAlgorithm(caption, rows, () =>
      operation === 'stop' ? algoManager.stopAlogo(whole, to.next) : algoManager.restartAlogo(whole, to.next),
    );
  };
  if (!isAsked && config.settingHandler.getVal(config.popupKey)?.noLongerRemind) return operate();
  await openConfirmation({
    ...{ config, title: `${caption}确认`, rows, placed: { label: caption } },
    async confirmed() {
      void operate();
      return [];
    },
  });
}

/** To whom the user hands what is asked of an algorithm, where that is his choice. Nothing when he has thought better of it. */
export async function nextPersonOf(rows: readonly TradeRow[]): Promise<{ readonly next: unknown } | undefined> {
  const [first = {}] = rows;
  const projectid = first[F.FN_PROJECTID];
  const way = flagAndMarketOf(first);
  if (!(await checkNextPersons(rows, 'algo')) || !(await vaildNextFlow({ projectid }, ...way))) return undefined;
  return { next: WorkflowStore.getNextId(projectid, ...way) };
}

/** Gives the rows for which it was done. */
export async function sendToAlgorithm(
  caption: string,
  rows: readonly TradeRow[],
  send: () => Promise<readonly LbmAnswer[]>,
): Promise<readonly TradeRow[]> {
  const outcomes = await algoOperations.run(caption, rows, () => {
    const sent = send();
    followOutcomes(caption, rows.length, sent);
    return sent;
  });
  return tellOutcomes(caption, outcomes);
}
