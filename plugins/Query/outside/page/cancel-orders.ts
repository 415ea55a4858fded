import { api, CacheStore } from '@ob/renderer';
import {
  ANSWER_LIMIT,
  hasAccountRight,
  inTheEnd,
  inTimeOrLater,
  type LbmAnswer,
  type ListAction,
  PB_LBM,
  PB_TradeRight,
  type RowOutcome,
  systemClock,
  type TradeRow,
  textOf,
  unsentReason,
} from '@ob/trade';
import { followOutcomes, Popup, tellOutcomes, toast } from '@ob/ui';
import { queryHost } from '../../page/query-host';
import { cancelOutside } from '../common/cancel-orders';
import { isOpen, type OutsideCounter, pastDayOf } from '../common/outside-counters';
import { confirmCancel } from './cancel-question';

/** Whoever presses again before the answers are there would send the same orders twice. */
const underWay = new Set<OutsideCounter>();

/** Takes the ticked orders back. `reload`: reads their list again. */
export const cancelOutsideOrders = (counter: OutsideCounter, reload: () => void): ListAction => ({
  ...{ id: `cancel${counter}Orders`, action: 'cancel-order', caption: '撤单', needsTicks: true, isCounted: true },
  log: ['[CounterCancelFlow]', `[${counter}-撤单]`],
  async run(rows) {
    if (!rows.length || !areOfToday(rows)) return undefined;
    if (underWay.has(counter)) {
      toast({ type: 'warning', content: '上一次撤单还在等待应答，本次未发送' });
      return undefined;
    }
    underWay.add(counter);
    try {
      return await cancel(counter, rows, reload);
    } finally {
      underWay.delete(counter);
    }
  },
});

function areOfToday(rows: readonly TradeRow[]): boolean {
  const day = pastDayOf(rows, queryHost.businessDate());
  if (day === undefined) return true;
  toast({ type: 'error', content: `列表是${day}的委托，请重新查询后再撤单，本次未发送` });
  return false;
}

async function cancel(counter: OutsideCounter, rows: readonly TradeRow[], reload: () => void) {
  const open = rows.filter(isOpen);
  if (!open.length) return void toast({ type: 'warning', content: '所选委托均已结束，没有可撤的委托' });
  if (!(await mayCancel(counter, open))) return undefined;
  // the question may have stood there overnight
  if (!(await confirmCancel(counter, open)) || !areOfToday(open)) return undefined;
  const sent = cancelOutside(counter, open, {
    fundacct: (projectid) => textOf(CacheStore.asset(projectid)?.['fundacct']),
    today: queryHost.businessDate,
    send: (request) => inTimeOrLater(systemClock, withdraw(request)),
  });
  followOutcomes('撤单', open.length, sent);
  const outcomes = await sent;
  tellOutcomes('撤单', outcomes);
  // those that went through before a refusal have changed, too
  reload();
  if (outcomes.some(({ later }) => later)) void Promise.all(outcomes.map(inTheEnd)).then(reload);
  // what is unknown mustn't go out again with the next press
  return outcomes.filter(isSettled).map(({ row }) => row);
}

/** Until then an answer is expected, long after users were told that none has come. */
const HEARD = 60_000;

async function withdraw(request: TradeRow): Promise<LbmAnswer> {
  const limits = { timeout: HEARD, givesUpAfter: ANSWER_LIMIT };
  const { errcode, errmsg, jdata } = await api.callBizAsync(PB_LBM.ATP_STOCK_ORDER_WITHDRAW, request, limits);
  if (jdata?.isUnsent) return { ...jdata, errmsg: unsentReason(errmsg) };
  return jdata ?? { errcode, errmsg };
}

const isSettled = ({ state }: RowOutcome) => state === 'done' || state === 'unknown';

/** The firm decides in the end: who has no right to place instructions is warned. */
async function mayCancel(counter: OutsideCounter, rows: readonly TradeRow[]): Promise<boolean> {
  const accountOf = (row: TradeRow) => CacheStore.asset(row['projectid']) as TradeRow | undefined;
  const row = rows.find(
    (one) => !hasAccountRight(accountOf(one) ?? {}, CacheStore.data.fund, PB_TradeRight.instr_order),
  );
  if (!row) return true;
  const account = accountOf(row);
  const name = textOf(counter === 'ATP' ? row['fundacctname'] : account?.['fundacctfullname']);
  const { idx } = await Popup.standardConfirm({
    ...{ title: '委托撤单', buttons: ['继续撤单', '取消'], closable: true },
    content: `您产品账户${name}不具备指令下达权限，不允许进行撤单，继续撤单可能导致撤单失败。请联系您的客户经理。`,
    onBtnClick: () => true,
  });
  return idx === 0 || idx === 'enter';
}
