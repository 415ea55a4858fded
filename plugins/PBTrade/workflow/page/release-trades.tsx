/*
 * Releases trades that were made on the fixed income platform: it checks the chosen rows, has the
 * user confirm them with a number and a reason, and sends them. Two module variables, shared by
 * every list that uses the action, hold back repeated clicks and a second check while one is
 * running. The terms typed into the panel and the confirmation share one object.
 */
import { ANSWER_LIMIT, type ListAction, raceTimeout, systemClock } from '@ob/trade';
import { FormRow, followOutcomes, ShowMessageBox, TextField, tellOutcomes, tellWhile, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { exceptCome } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { tradeCacheStore } from '../../data/page/trade-data';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { isSZFixedIncomeTradeCancel, LATE, ReleaseTerms, releaseAll, releaseDoubt } from '../common/trade-release';
import './release-trades.css';

/** So long after a click the next ones are its echo. */
const QUIET = 3000;
/**
 * Minus infinity makes the first click infinitely late, so it can't be taken for an echo.
 */
let pressed = Number.NEGATIVE_INFINITY;
let isChecking = false;

/** For the lists of Shenzhen's platform for fixed income. */
export const releaseTrades: ListAction = {
  ...{ id: 'tradeCancel', action: 'trade-cancel', caption: '交易解除' },
  log: ['[InstrStockQry.tradeCancel]', '[今日指令-交易解除]'],
  async run(datas) {
    // Has to be worked out before pressed is renewed. Ignored clicks renew it too: of clicks at 0,
    // 2000 and 4000 ms the last two are dropped, and one at 7000 ms counts again.
    const isEcho = systemClock.passed() - pressed < QUIET;
    pressed = systemClock.passed();
    // Copies, so that a field replaced in the list's own rows later doesn't change what is being
    // confirmed.
    const rows = datas.filter((row) => !isSZFixedIncomeTradeCancel(row)).map((row) => ({ ...row }));
    if (isEcho || isChecking) return undefined;
    if (!rows.length) return void ShowMessageBox('提示', '没有选中可解除交易的指令');
    const { szFixedIncome } = orderRulesRegistry.bond;
    // Set before the question goes out and cleared however it ends, by answer, timeout or failure.
    // Left set, it would block the action until the page is loaded again.
    isChecking = true;
    // a question that comes when nobody expects it any more isn't asked, and who is told to try again can
    const checking = raceTimeout(szFixedIncome.validateTradeCancel(rows), ANSWER_LIMIT).finally(() => {
      isChecking = false;
    });
    tellWhile('交易解除：正在查询证券交易信息…', checking);
    if (!(await checking)) {
      return void toast({ type: 'warning', content: `交易解除：${LATE}，请重试`, duration: 8000 });
    }
    const terms = new ReleaseTerms();
    const { cameSince } = releaseDoubt(tradeCacheStore, rows);
    const outcomes = await openConfirmation({
      ...{
        config: Config.pageConf.bondTradeCancel,
        title: '交易解除确认',
        rows,
        terms,
        // Worked out at each call, while cameSince was taken once, before the confirmation opened.
        doubt: () => releaseDoubt(tradeCacheStore, rows).text,
        placed: { label: '确定', isOfTrades: true },
      },
      panel: <ReleaseFields terms={terms} />,
      confirmed: exceptCome(cameSince, (chosen) => {
        const sent = releaseAll({ clock: systemClock, cache: tradeCacheStore, rules: szFixedIncome }, chosen);
        followOutcomes('交易解除', chosen.length, sent);
        return sent;
      }),
    });
    // Without outcomes there is nothing to tell, and the empty value is passed on as it is.
    return outcomes && tellOutcomes('交易解除', outcomes);
  },
};

const ReleaseFields = observer(({ terms }: { terms: ReleaseTerms }) => (
  <div className="release-terms">
    <FormRow label="约定编号">
      <TextField
        aria-label="约定编号"
        autoFocus
        value={terms.tradeCancelNo}
        onChange={({ target }) => terms.set({ tradeCancelNo: target.value })}
      />
    </FormRow>
    <FormRow label="解除原因">
      <TextField
        aria-label="解除原因"
        value={terms.tradeCancelReason}
        onChange={({ target }) => terms.set({ tradeCancelReason: target.value })}
      />
    </FormRow>
  </div>
));
