/*
 * Takes a desk's plan through the questions that come before sending, and then sends it and
 * reports the outcomes. Each check that fails ends the run before anything goes out: no accounts,
 * no rows, a bond notice declined, or the workflow check not passed. The shared record of
 * subscriptions does the sending, so that the desks know what is under way.
 */
import { vaildNextFlow } from '@ob/renderer';
import { bsFlagConst, LangUtil, systemClock, textOf } from '@ob/trade';
import { confirm, followOutcomes, ShowMessageBox, tellOutcomes } from '@ob/ui';
import { onThisDay } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy, withoutCompliance } from '../../confirm-popups/page/send-order';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { subscribing } from '../common/subscribed';
import { issueDesks, type OpenDesk } from './issue-desks';

const { ipoAddOrder } = Config.pageConf;
const say = (text: string) => ShowMessageBox(LangUtil.Lang('Hint'), text);
const WON = '一旦新债中签成功，将在中签日日终为您预冻结资金用于新债缴款，请您知悉。';

/** Subscribes for the ticked accounts to what is ticked, in one go. The quantities are in order. */
export async function subscribe({ desk, accounts }: OpenDesk): Promise<void> {
  const { kind, word, ipoInstrInput } = desk;
  const { subscribed } = issueDesks();
  if (!accounts.accounts.length) return say('请勾选需进行申购的账户!');
  const { rows, left } = desk.plan();
  if (!rows.length) return say('账户的申购配额为0!');
  const today = onThisDay(withoutCompliance);
  if (kind === 'ipo_bond') {
    const isMeant = await confirm({
      title: '可转债申购提示',
      message: WON,
      confirmText: '确定',
      cancelText: '再想一想',
    });
    if (!isMeant) return;
  }
  const markets = [...new Set(ipoInstrInput.map(({ market }) => textOf(market)))].join();
  // Accounts with at least one row free of errors, each once. An account with two good rows and a
  // flagged one counts once; one with flagged rows only is left out.
  const going = new Set(rows.flatMap(({ isHasError, projectid }) => (isHasError ? [] : [projectid])));
  const assets = [...going].map((projectid) => ({ projectid }));
  // If all rows are flagged there is no account to check, and the rows still go on to the next
  // step.
  if (assets.length && !(await vaildNextFlow(assets, bsFlagConst.XGSG, markets))) return;
  // what may have gone out before is only sent by who has seen it
  const isDoubtful = rows.some((row) => row['isDoubtful']);
  const way = subscribing(subscribed, systemClock);
  // A copy is changed for doubtful rows, so the shared setting stays as it is for the next
  // subscription.
  const send = sendOrderBy({
    ...{ ...withoutCompliance, entry: isDoubtful ? { ...ipoAddOrder, hasRemind: false } : ipoAddOrder },
    requestOf: way.requestOf,
    send: (request) => orderRulesRegistry.ipo.instrOrderMulti(request),
    sendRows(host, chosen, requestOf) {
      // The same promise is followed and returned, so the rows go out once while their progress is
      // shown.
      const sending = way.sendRows(host, chosen, requestOf);
      followOutcomes('申购', chosen.length, sending);
      return sending;
    },
  });
  // Accounts without a quota are missing from the rows, so their number is told here: 3 left out
  // gives a hint that starts with 3.
  const tips = left ? `${left}个账户没有可用的申购额度，未列入` : '';
  const sendAll = () => send({ datas: rows }, { businessType: kind, tips });
  tellOutcomes(`${word}申购`, await today(sendAll)(rows, ''));
}
