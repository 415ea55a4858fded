/*
 * Asks the user to confirm the reverse repo orders that strategies want placed today, and sends
 * the confirmed ones. The events wired in startReverseRepo call look on the reminders, which can
 * open the popup by themselves. The popup passes its list through ordersOfToday, shows what is
 * left in the shared confirmation and hands confirmed rows to send. Popup and reminders share the
 * flag isAsking, and the popup, its panel and send share one algorithm selection, which is set up
 * from the first open order before anything is shown.
 */
import { firmClock, firmToday, host, MsgManager, PB_MENU, User } from '@ob/renderer';
import {
  answerTo,
  formatDate,
  type LbmAnswer,
  opTypeConst,
  outcomeIn,
  type RowOutcome,
  riskLevel,
  storeEvent,
  systemClock,
  type TradeRow,
} from '@ob/trade';
import { Checkbox, followOutcomes, isHasPopup, ShowMessageBox, tellOutcomes } from '@ob/ui';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { AlgorithmField } from '../../algorithms/page/algorithm-field';
import type { Confirmation } from '../../confirm-popups/common/confirmation';
import { onThisDay } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { orderHost } from '../../confirm-popups/page/send-order';
import { tellTrouble } from '../../data/page/tell-trouble';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { algoAuthFault } from '../../disclosures/page/algo-auth-check';
import { tabRequests } from '../../rules/common/order-request';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { RepoReminders } from '../common/repo-reminders';
import {
  beginWith,
  RepoOrderTerms,
  reckonRepo,
  repoFault,
  repoOrderOf,
  repoRowsOf,
} from '../common/reverse-repo-orders';
import {
  nextOperator,
  orderAlgorithm,
  ordersOfToday,
  repos,
  reverseRepoStore,
  spanFrom,
  tellOrders,
} from './reverse-repo-desk';
import './reverse-repo.css';

// Orders that strategies want to place today, and that their user has to confirm.

const CAPTION = '盘后逆回购';
/** Under which it is kept on which day the user wanted to hear no more. */
const SILENT = 'reverseRepoSilentOn';
/**
 * The stored value is a day, not a yes or no, so the silence ends by itself: tomorrow firmToday
 * gives another day and the two no longer match.
 */
const isSilent = () => host.privateStorage.getItem(SILENT) === firmToday();

/** A second question would be about the same orders. */
let isAsking = false;

/** The user reviews, changes and sends them. What he leaves stays unconfirmed. */
export async function ReverseRepoOrderPopup({
  list,
  comesByItself = false,
}: {
  list: readonly TradeRow[];
  comesByItself?: boolean;
}) {
  // No await lies between this check and the line that sets isAsking, so two calls can't both get
  // past it. An await put in between would let them.
  if (isAsking) return;
  const open = ordersOfToday.offer(list);
  if (!open.length) return ShowMessageBox(CAPTION, '没有待确认的逆回购委托');
  beginWith(orderAlgorithm, open[0]!);
  runInAction(() => {
    // The span starts at the firm's present time, since the user may confirm long after the
    // strategy went off.
    orderAlgorithm.algorithms.span = spanFrom(formatDate('hhmmss', new Date(firmClock.now())));
  });
  const terms = new RepoOrderTerms(orderAlgorithm, algoAuthFault);
  isAsking = true;
  const outcomes = await openConfirmation({
    ...{ config: Config.pageConf.reverseRepoOrder, title: `${CAPTION}确认`, label: '下单', terms, comesByItself },
    rows: repoRowsOf(open, repos()),
    ...{ reckon: reckonRepo, remarkOf: () => '', faultOf: repoFault },
    panel: (confirmation) => <OrderPanel confirmation={confirmation} />,
    footer: <SilentToday />,
    async tryRow(row) {
      // One row goes in as a trial, so the first request and the first answer are the ones that
      // belong to it.
      const request = tabRequests([row], { isTrial: true, algorithm: terms.algorithm?.selectStore })[0]!;
      return (await orderRulesRegistry.bond.trade.instrOrderMulti(request))[0] as LbmAnswer;
    },
    confirmed: onThisDay(orderHost)((rows) => {
      // The orders go out side by side, not in turn, and followOutcomes gets the promise while
      // they are still under way.
      const sent = Promise.all(rows.map(send));
      followOutcomes(CAPTION, rows.length, sent);
      // whatever was answered: what the firm has written down counts
      void sent.finally(tellOrders);
      return sent;
    }),
  }).finally(() => (isAsking = false));
  if (outcomes) tellOutcomes(CAPTION, outcomes);
}

async function send(row: TradeRow): Promise<RowOutcome> {
  // Reads the shared selection at the moment of sending, so what the user chose in the panel goes
  // out without being passed along.
  const order = repoOrderOf(row, orderAlgorithm, nextOperator(row));
  const answer = await answerTo((callback) => tradeRequestService.reverseRepoOrder(order, callback));
  return outcomeIn({ ...row, opType: opTypeConst.BondAntiRepo }, answer);
}

/** Whom the orders are left to, and which of them don't go out. */
const OrderPanel = observer(function OrderPanel({ confirmation }: { confirmation: Confirmation }) {
  // One banned line is enough for the notice; lines that have no verdict don't count.
  const isBanned = confirmation.lines.some(({ verdict }) => verdict?.level === riskLevel.ban);
  return (
    <div className="reverse-repo-terms">
      <AlgorithmField selection={orderAlgorithm} />
      {isBanned && <p className="reverse-repo-fault">禁止类证券明细将不下达</p>}
    </div>
  );
});

function SilentToday() {
  // Handed over as a function, isSilent reads the storage at the first render alone. After that,
  // state and storage are written together on each change.
  const [isOn, setOn] = useState(isSilent);
  return (
    <Checkbox
      className="rollCheckBox"
      checked={isOn}
      onChange={(next) => {
        setOn(next);
        host.privateStorage.setItem(SILENT, next ? firmToday() : '');
      }}
    >
      当日不再提醒
    </Checkbox>
  );
}

const reminders = new RepoReminders({
  ...{ clock: systemClock, orders: ordersOfToday, isSilent },
  mayLend: () => User.hasMenu(PB_MENU.REVERSERREPO) && Boolean(host.loginInfo.getTradeLoginId()),
  // Another popup that is open counts as busy too, not just this one.
  isBusy: () => isAsking || isHasPopup(),
  ask: (list) => void ReverseRepoOrderPopup({ list, comesByItself: true }),
  tellFailed: (count, reasons) =>
    tellTrouble(`${CAPTION}：${count}笔到时未能下单${reasons && `（${reasons}）`}，详见今日提醒`),
});

/** Strategies go off at the firm: here their orders are asked for, also those that came while nobody was there. */
export function startReverseRepo(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  // The events call look without its object, so it has to keep working when it is taken off
  // reminders like this.
  const { look } = reminders;
  owned.add(tradeCacheStore.on(storeEvent.ReverseRepoOrderChange, look));
  owned.add(tradeCacheStore.on(storeEvent.LoadingFinished, look));
  owned.add(MsgManager.on(MsgManager.event.lineBack, look));
  owned.add(
    host.loginInfo.onTradeLoginChange(() => {
      // Strategies and orders belong to the login. Both stores are emptied when it changes, so
      // that the next user doesn't see those of the one before.
      ordersOfToday.clear();
      reverseRepoStore.clear();
    }),
  );
}
