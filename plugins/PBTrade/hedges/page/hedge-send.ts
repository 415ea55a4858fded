import { AppDispatcher, serverClock } from '@ob/renderer';
import {
  ActionTypes,
  chaseItems,
  PBDicts as F,
  flowType_const,
  LangUtil,
  newMessageId,
  numberOf,
  processLog,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { compareShallow } from 'mobx';
import { cameBefore, keep, onThisDay, sendRows } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { doubtAbout, hint, orderHost } from '../../confirm-popups/page/send-order';
import { publicCache } from '../../data/common/public-cache';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { signedForReits } from '../../disclosures/page/disclosures';
import type { RowOutcome } from '../../order-entry/common/contracts';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { hedgeTermsOf } from '../common/hedge-form';
import { CHANGED, type HedgeOrder } from '../common/hedge-order';
import { createHedgeOrderDataMulti, type HedgeRows } from '../common/hedge-request';
import { orderHedge } from '../common/hedge-sending';
import { getHedgeModeBasisTips } from '../common/hedge-texts';
import { chaseFault, chaseOf } from './hedge-chase';

const TAG = '[HedgeOrder]';
const entry = Config.pageConf.hedgeOrder;
const host = { publicCache, requests: tradeRequestService };

/** From the form's button to the firm. A hedge is one order: what becomes of it becomes of all its rows. */
export async function sendHedge(hedge: HedgeOrder, warning: string): Promise<readonly RowOutcome[]> {
  const rows: HedgeRows = {
    stocks: hedge.stocks.rows.filter((row) => numberOf(row[F.FN_INSTRQTY]) > 0),
    futures: hedge.futuresRows,
  };
  const leg = rows.futures[0]!;
  const unfit = chaseFault(hedge);
  if (unfit) return [{ row: leg, state: 'refused', reason: unfit }];
  const pressed = hedge.filledIn;
  const today = onThisDay(orderHost);
  if (!(await signedForReits(rows.stocks, 'hedge'))) return keep([leg], '未签署风险揭示书');
  if (!compareShallow(pressed, hedge.filledIn)) return [{ row: leg, state: 'refused', reason: CHANGED }];
  // as the form is now: what it says while the question is open belongs to the next one
  const now = serverClock.now();
  const chase = chaseOf(hedge);
  const requestOf = createHedgeOrderDataMulti(hedge, orderRulesRegistry.minstr, rows, { now, chase });
  const { basisTips, strategyTips } = getHedgeModeBasisTips(hedgeTermsOf(hedge.values), hedge.futuresSummary.name);
  const flow = textOf(tradeCacheStore.asset(hedge.stockAccount.projectid)?.detail?.[F.FN_FLOWTYPE]);
  const isDirect = flow === flowType_const.FLOWTYPE_DIRECTOR;
  const order = today((_rows, remark) => doOrder(requestOf(textOf(newMessageId()), remark), leg, isDirect));
  const send = (remark: string) => order([leg], remark);
  const ordered = [leg, ...rows.stocks];
  const { text, cameSince } = doubtAbout(ordered);
  if (entry.settingHandler.getVal(entry.popupKey)?.noLongerRemind && !text) {
    if (warning) hint(warning);
    return send('');
  }
  const outcomes = await openConfirmation({
    ...{
      config: entry,
      title: LangUtil.Lang('下单确认'),
      doubt: () => doubtAbout(ordered).text,
      tips: [warning, basisTips, strategyTips].filter(Boolean).join(' '),
      topInfo: chase ? [chaseItems(chase)] : [],
    },
    rows: [{ ...leg, opType: hedge.stockChoice.opType }, ...rows.stocks.map((row) => shownRow(row, hedge))],
    confirmed: async (_rows, remark) => (cameSince(ordered).length ? [cameBefore(leg)] : send(remark)),
  });
  // who says no doesn't know what has come while he read: he is asked before he sends the same, also when he wants no question
  if (!outcomes) cameSince(ordered);
  return outcomes ?? keep([leg], '已取消');
}

/** A row of the basket under the names that confirmations know. */
function shownRow(row: TradeRow, { mode, isClosing }: HedgeOrder): TradeRow {
  return {
    ...{ ...row, price: row[F.FN_INSTRPRICE], qty: row[F.FN_INSTRQTY], hedgeMode: mode, remark: row[F.FN_REMARK] },
    // what is closed takes no money
    money: isClosing ? 0 : row[F.FN_INSTRAMT],
  };
}

/** `isDirect`: nobody else has to say yes to it. */
async function doOrder(request: TradeRow, leg: TradeRow, isDirect: boolean): Promise<readonly RowOutcome[]> {
  processLog.debug(TAG, '[params]', request);
  const instrOrderMulti = async () => [await orderHedge(host, request, isDirect)];
  const sending = sendRows({ send: instrOrderMulti }, [leg], () => ({}));
  systemClock.after(0, () =>
    AppDispatcher.handleViewAction({ type: ActionTypes.HEDGE_SKIP_TAB_POSITION, id: 'HedgeQry' }),
  );
  return sending;
}
