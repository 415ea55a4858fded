import {
  type Event,
  PBDicts as F,
  isFtMarket,
  LangUtil,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Popup } from '@ob/ui';
import { withColumns } from '../../confirm-popups/common/popup-config';
import type { PopupKey } from '../../confirm-popups/common/popup-keys';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { topInfoOf } from '../../confirm-popups/page/top-info';
import { tradeCacheStore } from '../../data/page/trade-data';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { cancelInstructions } from '../common/cancel';
import { checkNextPersons } from './divergence';
import { followOutcomes, tellOutcomes } from './tell-outcomes';

const { Lang } = LangUtil;

const isOfFutures = (row: TradeRow) => isFtMarket(textOf(row[F.FN_MARKET]));

/** The keys of instructions that pushes have changed. */
export const changedInstructions: Event<Iterable<string>> = (listener) =>
  tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => listener(changed.keys()));

/**
 * What "撤单" does with ticked instructions, whatever list they stand in. Gives those that are cancelled. `isAsked`: the
 * user has to see them first, though he wants no question.
 */
export async function cancelWithConfirm(
  datas: readonly TradeRow[],
  entry: PopupKey = datas.every(isOfFutures) ? 'stockCancelFutures' : 'stockCancelInstr',
  isAsked = false,
): Promise<readonly TradeRow[]> {
  const config = Config.pageConf[entry];
  const outcomes = await cancelInstructions(
    {
      ...{ clock: systemClock, rules: orderRulesRegistry.instr.common },
      record: (kid) => tradeCacheStore.getInstr(String(kid)),
      onRecords: changedInstructions,
      sending: (rows, answers) => followOutcomes('撤单', rows.length, answers),
      isSilent: () => !isAsked && config.settingHandler.getVal(entry)?.noLongerRemind === true,
      checkNextPersons: (rows) => checkNextPersons(rows, 'cancel'),
      confirm: (question) =>
        openConfirmation({
          ...question,
          config: withColumns(config, (columns) => columns.filter(({ title }) => isNeeded(title, question.rows))),
          title: Lang('撤单确认'),
          topInfo: topInfoOf(question.rows),
          placed: { kind: 'danger' },
        }),
    },
    datas,
  );
  if (outcomes) return tellOutcomes('撤单', outcomes);
  Popup.standardNotice({
    className: 'OB-Popup popup-notice',
    title: Lang('InstrStockCancelMessageTitle'),
    contentBody: Lang('InstrStockCancelInstrStockNull'),
    buttons: [Lang('Save')],
    onBtnClick: () => true,
  });
  return [];
}

/** Only some accounts have several shareholder cards, and name one. */
function isNeeded(title: string, rows: readonly TradeRow[]): boolean {
  return title !== F.FN_SECUID || rows.some((row) => row[F.FN_SECUID]);
}
