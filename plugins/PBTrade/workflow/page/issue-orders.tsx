/*
 * Orders what cancelled instructions still lack, and buys back what credit accounts have sold
 * short. Both entries turn the ticked rows into order rows and give them to issueOrders, together
 * with a `late` that sorts out, after the user has agreed, what isn't wanted any more. issueOrders
 * builds a host for orderConfirm, whose confirmation is given `allows` for the last questions and
 * `confirmed` for the sending. Rows held back return as outcomes beside those that were sent.
 * `madeUp` outlives the single call, and only instructions it calls 'free' are made up.
 */
import { User, vaildNextFlow, WorkflowStore } from '@ob/renderer';
import {
  CLOSE_POSITION_AMOUNTTYPE,
  type Disposable,
  PBDicts as F,
  isCanIssueOrder,
  isGroupRow,
  LangUtil,
  processLog,
  type RowOutcome,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { followOutcomes, ShowMessageBox, tellOutcomes, toast } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { algoSelection } from '../../algorithms/page/algo-selections';
import { withCompliance } from '../../confirm-popups/common/compliance';
import { withColumns } from '../../confirm-popups/common/popup-config';
import { PriceParamStore } from '../../confirm-popups/common/price-params';
import { PriceTerms } from '../../confirm-popups/common/price-terms';
import { orderConfirm, type SendOrderHost } from '../../confirm-popups/common/send-order';
import { askToSignAgain } from '../../confirm-popups/page/agreement-prompt';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { rowQuotes } from '../../confirm-popups/page/row-quotes';
import { orderHost, signedForWatched } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { isPurchase } from '../../disclosures/common/monitored';
import { algoAuthFault, mayUseAlgorithm } from '../../disclosures/page/algo-auth-check';
import { managersFault } from '../../intentions/common/managers-price';
import { returnKey, returnsOrdered } from '../../rules/common/credit-calc';
import { closingRow, makeUpRow, mayStillMatch, wholeUnits } from '../../rules/common/make-up';
import { algorithms } from '../../rules/page/order-rules';
import { IssueTerms } from '../common/issue-terms';
import { MadeUp } from '../common/made-up';
import { correctedByExchange } from '../common/thrown-out';
import { exchangeHost } from './exchange-host';
import { IssueHeader, IssueParams } from './issue-panel';

const { Lang } = LangUtil;

/**
 * One for the module and not one per call, because a second press has to know what the first has
 * sent.
 */
const madeUp = new MadeUp(systemClock, tradeCacheStore.untold);
const MADE_UP = '已经补过单';
const RETURNED = '已另有买券还券指令，请核对应还数量后再操作';
const ASK_LATER =
  '上次补单没有应答，尚未核实是否已执行。请稍后再试，或点击右上角“重载数据”核实；后台没有记录的，请在右上角“待核实指令”中确认';

/**
 * What "补单" does with ticked instructions: what cancelled ones lack is ordered once. Gives those that were made up. `left`:
 * they are on their way, and nobody is asked any more.
 */
export async function makeUpWithConfirm(
  datas: readonly TradeRow[],
  left?: () => void,
): Promise<readonly TradeRow[] | undefined> {
  const { g_userid: uid } = User.PB_GPARAMS;
  // All that follows, the choice of message included, goes by these: rows that are no group and
  // that this user may make up.
  const instrs = datas.filter((row) => !isGroupRow(row) && isCanIssueOrder(tradeCacheStore, row, Number(uid)));
  const unsent = instrs.filter((instr) => madeUp.stateOf(instr) === 'free');
  // Doubtful ones are held back like those already sent. They matter only for what is said when
  // nothing is left to order.
  const isDoubtful = instrs.some((instr) => madeUp.stateOf(instr) === 'doubtful');
  // An order that may still match could be filled after its rest was ordered again, and the
  // quantity would be traded twice.
  const open = unsent.filter((instr) => !mayStillMatch(tradeCacheStore.ordersOf(instr[F.FN_KID])));
  // Of 5 free instructions of which 2 have orders that may still match, 3 go on to the
  // confirmation and `early` is 2, told in a toast beside it.
  const early = unsent.length - open.length;
  const wait = `${early}条指令的委托尚未撤销完成，仍可能成交，请稍后再补单`;
  if (!open.length) {
    const known = instrs.length ? '所选指令的补单已发送，请以最新指令为准' : '没有选中可补单的指令';
    // Only one reason is told, and what can simply be waited for comes before a missing answer.
    const why = early ? wait : isDoubtful ? ASK_LATER : known;
    ShowMessageBox(Lang('Hint'), why);
    return undefined;
  }
  if (early) toast({ type: 'warning', content: wait, duration: 8000 });
  const outcomes = await issueOrders({
    ...{ action: '补单', title: '补单确认', entry: 'instrIssueOrder', catalog: 'issueOrders', left },
    rows: open.map((instr) => makeUpRow(tradeCacheStore, instr)),
    // a colleague, or another window, may have made them up while the user was reading
    gone: MADE_UP,
    late: (chosen) =>
      chosen.filter((row) => {
        // The store is read again here, as the row still shows what held before the confirmation.
        // An instruction that has gone, may no longer be made up or isn't 'free' any more counts
        // as late.
        const instr = tradeCacheStore.getInstr(row['kid']);
        return !(instr && isCanIssueOrder(tradeCacheStore, instr, Number(uid)) && madeUp.stateOf(instr) === 'free');
      }),
    // Told before the request leaves and not after its reply, so that a second attempt in between
    // finds the instruction taken note of.
    sending: (rows) => madeUp.sending(rows),
    answered: (outcome) => madeUp.answered(outcome),
  });
  return tellOutcomes('补单', outcomes);
}

/** Buys what credit accounts have borrowed and sold, to give it back. Gives the positions for which that was ordered. */
export async function closeShortPositions(positions: readonly TradeRow[]): Promise<readonly TradeRow[] | undefined> {
  const amountType = CLOSE_POSITION_AMOUNTTYPE.expireTotalAmount;
  const rows = positions.filter((row) => !isGroupRow(row)).map((row) => closingRow(tradeCacheStore, row));
  if (!rows.length) {
    ShowMessageBox(Lang('Hint'), '没有选中空头持仓');
    return undefined;
  }
  // Read before the confirmation opens; `late` measures against it what has been ordered since.
  const before = returnsOrdered(tradeCacheStore);
  const outcomes = await issueOrders({
    ...{ action: '平仓', title: '空头仓平仓', entry: 'closePositions', catalog: 'ClosePositions', rows, amountType },
    late(chosen) {
      const now = returnsOrdered(tradeCacheStore);
      const keyOf = ({ projectid, market, stkcode }: TradeRow) => returnKey(projectid, market, stkcode);
      // Only growth counts: 300 before and 300 now lets the row go, 300 before and 500 now keeps
      // it back. A key that is missing on either side counts as 0.
      return chosen.filter((row) => (now.get(keyOf(row)) ?? 0) > (before.get(keyOf(row)) ?? 0));
    },
    gone: RETURNED,
  });
  return tellOutcomes('平仓', outcomes);
}

/**
 * What differs between making up and closing. `entry` picks the page configuration and the stored
 * settings, `catalog` also serves as the business type when an agreement has to be signed again.
 */
interface Issue {
  readonly action: string;
  readonly title: string;
  readonly entry: 'instrIssueOrder' | 'closePositions';
  /** Under which the choice of an algorithm is kept. */
  readonly catalog: 'issueOrders' | 'ClosePositions';
  readonly rows: readonly TradeRow[];
  readonly amountType?: string;
  /** Those of the rows that aren't wanted any more when the user has agreed, and why. */
  late(rows: readonly TradeRow[]): readonly TradeRow[];
  readonly gone: string;
  /**
   * Gets the rows in whole units, after the late ones have been taken out.
   */
  sending?(rows: readonly TradeRow[]): void;
  readonly answered?: SendOrderHost['answered'];
  readonly left?: (() => void) | undefined;
}

/**
 * Sets up the quotes, the terms and the next persons for one confirmation and releases the
 * subscriptions when it ends, however it ends. Rows held back appear in the result as 'kept'.
 */
async function issueOrders(issue: Issue): Promise<readonly RowOutcome[]> {
  const { action, title, entry, catalog, rows, amountType, gone, sending, answered, left } = issue;
  const config = Config.pageConf[entry];
  const { settingHandler } = config;
  const stored = settingHandler.getVal(entry);
  const quotes = rowQuotes(rows);
  const processors = new NextProcessors();
  const prices = new PriceParamStore(tradeCacheStore, rows, stored?.priceParam);
  const selection = algoSelection(catalog);
  const terms = new IssueTerms(
    {
      ...{
        quotes,
        cache: tradeCacheStore,
        selection,
        checks: algorithms,
        authFault: algoAuthFault,
        nextProcessor: processors.of,
      },
      prices: new PriceTerms(tradeCacheStore, prices, quotes, (choices) =>
        settingHandler.save(entry, 'priceParam', choices),
      ),
      // Only the trade type is kept under this name; it is read back just below as the starting
      // choice of the next confirmation.
      save: (tradeType) => settingHandler.save(entry, 'instrOrderStore', { tradeType }),
    },
    (stored?.['instrOrderStore'] as TradeRow | undefined)?.['tradeType'],
  );
  if (amountType) terms.take(amountType);
  // The cash type is a column only when the caller gives an amount type, and the next person only
  // when at least one row has such a step.
  const hidden = new Set<string>([
    ...(amountType ? [] : [F.FN_CASH_TYPE]),
    ...(rows.some(hasNextProcessor) ? [] : [F.FN_EX_NEXT_PROCESSOR]),
  ]);
  // orderHost is spread first, so the signature test, the algorithm and the confirmation given
  // here take the place of its own.
  const host = {
    ...orderHost,
    ...{ entry: config, answered, isSigned },
    // A function, so that a choice made while the confirmation is open still counts.
    algorithm: () => terms.algorithm,
    confirm: ({ rows: asked, doubt, tryRow, confirmed }: Parameters<typeof orderHost.confirm>[0]) =>
      openConfirmation({
        config: withColumns(config, (columns) => columns.filter((column) => !hidden.has(column.title))),
        ...{ title, label: action, rows: asked, doubt, terms },
        header: (confirmation) => <IssueHeader {...{ terms, prices, confirmation }} />,
        panel: <IssueParams {...{ terms, selection }} />,
        // Tried in the quantity that would be sent, not in the one that was typed.
        tryRow: (row) => tryRow(inUnits(row)),
        // an intention that isn't known yet has its price in the instruction
        faultOf: (row) => managersFault(tradeCacheStore, { ...tradeCacheStore.getInstr(row['kid']), ...row }),
        // The first refusal ends the chain and spares the user the questions after it.
        // askToSignAgain answers the other way round from the rest: true means stop.
        allows: async (chosen) => {
          // Read once, so the right and the agreement are asked for the same algorithm even if the
          // choice changes during the waits.
          const { algorithm } = terms;
          if (!(await mayUseAlgorithm(chosen, algorithm)) || !(await mayTurn(chosen))) return false;
          return !(await askToSignAgain(chosen, { algorithm, businessType: catalog })) && mayGoOn(chosen);
        },
        async confirmed(chosen, remark) {
          // Of 3 chosen rows with 1 late, 2 are sent and the third is added to their answers as
          // 'kept'. If all are late, nothing is sent at all.
          const late = issue.late(chosen);
          const kept = late.map((row): RowOutcome => ({ row, state: 'kept', reason: gone }));
          // `includes` compares objects, so `late` has to return the very rows it was given; a
          // copy would be sent in spite of being late.
          const orders = chosen.filter((row) => !late.includes(row)).map(inUnits);
          if (!orders.length) return kept;
          processLog.info('[issueOrders]', `[${terms.tradeType}]`, 'instrsno:', orders.map(madeUpNumber).join());
          sending?.(orders);
          // Not awaited yet, so that followOutcomes can watch the running request. The same
          // promise is awaited below, which keeps it to one request.
          const answers = correctedByExchange(exchangeHost, () => confirmed(orders, remark));
          followOutcomes(action, orders.length, answers);
          return [...(await answers), ...kept];
        },
      }),
  };
  try {
    // The `await` is needed: if the bare promise were returned, `finally` would run at once and
    // take quotes and next persons away from an open confirmation.
    return await orderConfirm(host, { datas: rows }, { left });
  } finally {
    quotes.dispose();
    processors.dispose();
  }
}

/** What is made up was mostly signed for when it was ordered. */
const isSigned: NonNullable<SendOrderHost['isSigned']> = async (rows, businessType) => {
  // Rows with a monitorStockSignStr go to the host's own test, the rest to signedForWatched. Both
  // have to agree, an empty group counts as agreed, and a no to the first leaves the second
  // unasked.
  const signed = rows.filter((row) => row['monitorStockSignStr']);
  const others = rows.filter((row) => !signed.includes(row));
  if (signed.length && !(await orderHost.isSigned!(signed, businessType))) return false;
  return !others.length || signedForWatched(others, businessType);
};

/**
 * With the options ['0S', '0B'] and a bsflag of '0B' the own side is '0S', so mayTurn sees the row
 * as turned. Without a list of options the two are the same and it never does.
 */
const ownFlagOf = ({ bsflag, bsflagOptions }: TradeRow) =>
  Array.isArray(bsflagOptions) ? (bsflagOptions[0] as unknown) : bsflag;

/** What was signed and asked before the question was for the side that the instruction had. These go out on another one. */
async function mayTurn(chosen: readonly TradeRow[]): Promise<boolean> {
  const turned = chosen.filter((row) => row['bsflag'] !== ownFlagOf(row));
  // Only a turn into a purchase from something else is signed for here; a purchase that stays one
  // isn't asked about again.
  const bought = turned.filter((row) => isPurchase(row) && !isPurchase({ bsflag: ownFlagOf(row) }));
  if (bought.length && !(await isSigned(bought))) return false;
  if (!turned.length) return true;
  const { isCancelOrder, riskData } = await orderHost.checkCompliance(turned);
  // Matched by position, so the answer must keep the order of `turned`. The numbers are written
  // into the given rows themselves; on copies they would be lost to the caller, whose rows would
  // keep those for the former side.
  for (const [at, { serialNum, pellmarStatus }] of withCompliance(turned, riskData).entries())
    Object.assign(turned[at]!, { serialNum, pellmarStatus });
  return !isCancelOrder;
}

/** Asks where the next person isn't chosen, or is away. */
async function mayGoOn(rows: readonly TradeRow[]): Promise<boolean> {
  // Gathers the accounts by side and market: three rows of '0B' on market '1' and one of '0S'
  // there make two questions, the first with three accounts.
  const ways = new Map<string, TradeRow[]>();
  for (const row of rows) {
    const way = `${textOf(row['bsflag'])}:${textOf(row['market'])}`;
    ways.set(way, [...(ways.get(way) ?? []), { projectid: row['projectid'] }]);
  }
  // One after the other, so that two questions never stand open together and the first refusal
  // ends them. The split gives side and market back as separate arguments, so neither may contain
  // a colon.
  for (const [way, accounts] of ways) if (!(await vaildNextFlow(accounts, ...way.split(':')))) return false;
  return true;
}

/**
 * A copy, so the row in the confirmation keeps the quantity that stands there.
 */
const inUnits = (row: TradeRow): TradeRow => ({ ...row, qty: wholeUnits(row) });
const madeUpNumber = ({ chased_instr_list: list }: TradeRow) =>
  Array.isArray(list) ? textOf(list[0]?.['instrsno']) : '';

/**
 * Account, side and market are all that the workflow is asked by. The key in NextProcessors is
 * made of the same three, so rows that share a key share the answer; whoever adds a field here
 * must add it there.
 */
const stepOf = ({ projectid, bsflag, market }: TradeRow) => ({
  ...{ asset: tradeCacheStore.asset(projectid) as unknown as TradeRow, bsflag: textOf(bsflag), market: textOf(market) },
});
const hasNextProcessor = (row: TradeRow) => WorkflowStore.hasNextProcessor(stepOf(row));

/** Who gets each row next, as soon as that is known, and when the user has chosen another. Whoever reads it hears. */
class NextProcessors implements Disposable {
  /**
   * Observable, so that a component which read an empty name is drawn again when the name arrives.
   */
  private readonly known = observable.map<string, string>();
  private readonly asked = new Map<string, TradeRow>();
  /**
   * The handler isn't told which rows a new choice touches, so every key asked so far is asked
   * again.
   */
  private readonly choosing = WorkflowStore.onNextChange(() => {
    for (const [key, row] of this.asked) void this.ask(key, row);
  });

  /**
   * An arrow function in a field, because issueOrders passes `processors.of` on without its object
   * and a method would lose `this`.
   */
  readonly of = (row: TradeRow): string => {
    const key = [row['projectid'], row['bsflag'], row['market']].map(textOf).join(':');
    // Noted before the answer is there, so reading the same key at each render sends one request.
    // Until it arrives the name is empty.
    if (!this.asked.has(key)) {
      this.asked.set(key, row);
      void this.ask(key, row);
    }
    return this.known.get(key) ?? '';
  };

  dispose(): void {
    this.choosing.dispose();
  }

  private async ask(key: string, row: TradeRow): Promise<void> {
    const name = await WorkflowStore.getNextProcessor(stepOf(row));
    // After an await MobX no longer counts the code as part of an action, so the write gets one of
    // its own.
    runInAction(() => this.known.set(key, name));
  }
}
