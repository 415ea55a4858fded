import {
  type CameSince,
  type Clock,
  type Doubt,
  inTheEnd,
  type LbmAnswer,
  numberOf,
  outcomeIn,
  processLog,
  sleep,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';
import { sidesOf, type UntoldInstrs } from '../../data/common/untold-instrs';
import type { OrderAbout, RowOutcome } from '../../order-entry/common/contracts';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { AlgoSelection } from '../../rules/common/order-form';
import { type RequestWishes, tabRequests } from '../../rules/common/order-request';
import { type ComplianceResult, withCompliance } from './compliance';
import type { PopupConfig } from './popup-config';

// The way of an order from the form's rows to the firm: compliance, then the user's yes unless he wants no question, then
// one request a row.

export interface SendOrderHost {
  readonly entry: PopupConfig;
  /** What some securities ask of who buys them is signed. */
  isSigned?(rows: readonly TradeRow[], businessType?: string): Promise<boolean>;
  checkCompliance(orderData: readonly TradeRow[]): Promise<ComplianceResult>;
  /** Tells the compliance service that rows are sent. */
  trace(rows: readonly TradeRow[]): void;
  send(request: InstrOrderRequest): Promise<readonly LbmAnswer[]>;
  /** What became of a row in the end: also when the user was told before that it is unknown. */
  answered?: ((outcome: RowOutcome) => void) | undefined;
  /** What the firm shall hold a row against, where its user doesn't want all of it. */
  checksOf?(row: TradeRow): string | undefined;
  /** A row as its business sends it. Without: as single securities are sent. */
  requestOf?(row: TradeRow, wishes: RequestWishes): InstrOrderRequest;
  /** Another one than before once a night has passed, or the firm has published its day: what was reckoned is old then. */
  day?(): string;
  /** Why nothing can go out any more, or ''. Asked after the yes, and before the last look at what may be there already. */
  faultNow?(): Promise<string>;
  /** Sends what was agreed to, where that isn't all at once. */
  sendRows?: typeof sendRows;
  /** Asks the user, and calls `confirmed` at once when he says yes. Nothing comes back when he doesn't. */
  confirm(question: OrderQuestion): Promise<readonly RowOutcome[] | undefined>;
  /** What is chosen in the confirmation itself, instead of in a form before it. */
  algorithm?(): AlgoSelection | undefined;
  /** As users know the account of a row. */
  accountOf?(row: TradeRow): string;
  /** What the confirmation would have said, for who has turned it off. */
  hint?(text: string): void;
  /** That the firm may have the same already, as it hasn't answered for that. */
  doubtAbout?(rows: readonly TradeRow[]): Doubt<TradeRow>;
  /** Some of it went out. */
  sent(): void;
}

export interface OrderQuestion {
  readonly rows: readonly TradeRow[];
  readonly tips: string;
  /** That the firm may have the same already, as things stand; or ''. */
  doubt(): string;
  /** Whom the orders are left to, and what it was told; and of what nothing is ordered. */
  readonly items: readonly { readonly label: string; readonly value: string }[];
  /** What a changed row comes to. */
  readonly reckon: OrderAbout['reckon'];
  tryRow(row: TradeRow): Promise<LbmAnswer | undefined>;
  confirmed(rows: readonly TradeRow[], remark: string): Promise<readonly RowOutcome[]>;
}

/** A question that nobody can turn on again is always asked, whatever was chosen when it still could be turned off. */
export const isSilenced = ({ popupKey, settingHandler, hasRemind }: PopupConfig): boolean =>
  hasRemind === true && Boolean(settingHandler.getVal(popupKey)?.noLongerRemind);

export const CAME_SINCE = '此前结果未知的同账户、同证券、同方向指令或条件单已到达，本次未下达，请核对';

/** The user has agreed to a repetition of what might never have arrived, and it has. */
export const cameBefore = (row: TradeRow, reason = CAME_SINCE): RowOutcome => ({
  row,
  state: 'refused',
  reason,
  isUnsent: true,
});

/** Rows that stay here after the yes. Who has marked them as sent hears it, or they couldn't be sent again. */
function hold(rows: readonly TradeRow[], reason: string, answered: SendOrderHost['answered']): RowOutcome[] {
  const held = rows.map((row) => cameBefore(row, reason));
  for (const outcome of held) answered?.(outcome);
  return held;
}

/** What is done after the yes, without the rows that have turned out to be there while their user read that they might. */
export const exceptCome =
  (
    cameSince: CameSince<TradeRow> | undefined,
    confirmed: OrderQuestion['confirmed'],
    reason = CAME_SINCE,
    answered?: SendOrderHost['answered'],
  ): OrderQuestion['confirmed'] =>
  async (chosen, remark) => {
    const came = cameSince?.(chosen) ?? [];
    const kept = hold(came, reason, answered);
    const rest = came.length ? chosen.filter((row) => !came.includes(row)) : chosen;
    return rest.length ? [...(await confirmed(rest, remark)), ...kept] : kept;
  };

const unlessFaulty = (
  faultNow: SendOrderHost['faultNow'],
  confirmed: OrderQuestion['confirmed'],
): OrderQuestion['confirmed'] =>
  faultNow
    ? async (chosen, remark) => {
        const fault = await faultNow();
        return fault ? keep(chosen, fault) : confirmed(chosen, remark);
      }
    : confirmed;

export const NEXT_DAY = '确认期间已是新的交易日，价格、数量和涨跌停可能已不同，本次未下达，请重新下达';

/**
 * Begins before anything is asked: any question may stand there overnight, and what was reckoned until then is the day before's. What
 * it gives sends on the same day only.
 */
export function onThisDay(host: Pick<SendOrderHost, 'day' | 'answered'>) {
  const begun = host.day?.();
  return (confirmed: OrderQuestion['confirmed']): typeof confirmed =>
    async (chosen, remark) =>
      host.day?.() === begun ? confirmed(chosen, remark) : hold(chosen, NEXT_DAY, host.answered);
}

export const PLACED_SINCE = '确认期间已有同账户、同证券、同方向的新指令，本次未下达，请按最新数量重新下达';

/**
 * For quantities that bring something to where it should be. They were reckoned before their user was asked: what anybody has placed
 * since would bring it there, too.
 */
export function placedSince(cache: Pick<TradeCacheStore, 'getInstr' | 'untold'>): CameSince<TradeRow> {
  const before = new Set(cache.getInstr().keys());
  // these have been reckoned with, though their records come later
  const awaited = new Set(cache.untold.rows.flatMap(sidesOf));
  return (rows) => {
    const since = [...cache.getInstr()].flatMap(([kid, instr]) => (before.has(kid) ? [] : sidesOf(instr)));
    const sides = new Set(since.filter((side) => !awaited.has(side)));
    return rows.filter((row) => sidesOf(row).some((side) => sides.has(side)));
  };
}

/**
 * That the firm may have the same already, as it hasn't answered for that. `isReckoned`: the rows come from debts or holdings, which
 * don't show yet what has just gone out.
 */
export function doubtOfOrders(untold: UntoldInstrs, rows: readonly TradeRow[], isReckoned = false): Doubt<TradeRow> {
  const { length } = untold.doubtfulIn(rows, isReckoned);
  // it is asked with every order until its user says there that the first one never arrived
  const where = untold.lost.length ? '；未到达的，在“待核实指令”中确认后不再询问' : '';
  const text = length ? `${length}笔与此前结果未知的指令账户、证券、方向相同，可能重复，请先核对${where}` : '';
  return { text, cameSince: untold.watchDoubts(isReckoned) };
}

/** Answers with what became of each row, also of those that weren't sent. */
export async function orderConfirm(
  host: SendOrderHost,
  { datas = [], params }: InstrOrderRequest,
  { tips = '', algorithm, reckon, businessType, left, placedSince }: Partial<OrderAbout> = {},
): Promise<readonly RowOutcome[]> {
  const { isDescribed } = host.entry;
  const wanted = datas.filter(({ qty, money }) => isDescribed || numberOf(qty) > 0 || numberOf(money) > 0);
  const empty = keep(
    datas.filter((row) => !wanted.includes(row)),
    '数量为0',
  );
  if (!wanted.length) return empty;
  const today = onThisDay(host);
  if (host.isSigned && !(await host.isSigned(wanted, businessType)))
    return [...empty, ...keep(wanted, '未签署风险揭示书')];
  const { isCancelOrder, riskData } = await host.checkCompliance(wanted);
  if (isCancelOrder) return [...empty, ...keep(wanted, '已取消')];
  const rows = withCompliance(wanted, riskData);

  const storeNow = () => (host.algorithm ? host.algorithm() : algorithm)?.selectStore;
  const requestOf = (row: TradeRow, wishes: { remark?: string; isTrial?: boolean }): InstrOrderRequest => {
    const told = { ...wishes, algorithm: storeNow(), checks: host.checksOf?.(row) };
    const request = host.requestOf?.(row, told) ?? tabRequests([row], { ...told, hasCompliance: true })[0];
    return { ...request, params: { ...params, ...request!.params } };
  };
  const confirmed = async (chosen: readonly TradeRow[], remark: string): Promise<readonly RowOutcome[]> => {
    // its time may have run out under the question: without its parameters all would go out at once, as an ordinary order
    const fault = textOf(storeNow()?.error);
    if (fault) return hold(chosen, fault, host.answered);
    // the requests first: each of them is on its way before anything else is done
    const sending = (host.sendRows ?? sendRows)(host, chosen, (row) => requestOf(row, { remark }));
    host.trace(chosen);
    host.sent();
    left?.();
    return sending;
  };

  const { text, cameSince } = host.doubtAbout?.(rows) ?? {};
  const doubt = () => host.doubtAbout?.(rows).text ?? '';
  const doubtless = exceptCome(cameSince, confirmed, CAME_SINCE, host.answered);
  const rest = exceptCome(placedSince, doubtless, PLACED_SINCE, host.answered);
  const agreed = today(unlessFaulty(host.faultNow, rest));
  // who wants no question has to say that he means it once more
  const isSilent = isSilenced(host.entry) && !text;
  processLog.info('[orderConfirm]', { popupKey: host.entry.popupKey, isSilent });
  if (isSilent) {
    const unfit = rows.filter(({ isHasError }) => isHasError);
    const fit = rows.filter((row) => !unfit.includes(row));
    // nobody sees them in a confirmation
    const unsaid = [tips, ...leftOut(host, empty).map(({ label, value }) => `${label}${value}`)]
      .filter(Boolean)
      .join('；');
    if (unsaid) host.hint?.(unsaid);
    const refused = unfit.map((row) => ({ row, state: 'refused', reason: textOf(row['remark']) }) as const);
    return [...empty, ...refused, ...(fit.length ? await agreed(fit, '') : [])];
  }
  const tryRow = async (row: TradeRow) => (await host.send(requestOf(row, { isTrial: true })))[0];
  const items = [...(algorithm?.selectStore?.items ?? []), ...leftOut(host, empty)];
  const outcomes = await host.confirm({ ...{ rows, tips, doubt, items, reckon }, tryRow, confirmed: agreed });
  // who says no doesn't know what has come while he read: he is asked before he sends the same, also when he wants no question
  if (!outcomes) cameSince?.(rows);
  return [...empty, ...(outcomes ?? keep(rows, '已取消'))];
}

type Pace = { readonly pace?: undefined } | { readonly pace: number | undefined; readonly clock: Clock };

let waiting = 0;
/** Rows that go out after others, each at its time: who leaves now leaves them behind. */
export const countWaiting = (): number => waiting;

/**
 * One request a row, all at once or `pace` milliseconds after each other. Each gets its outcome, whatever becomes of the
 * others.
 */
export function sendRows(
  host: Pick<SendOrderHost, 'send' | 'answered'> & Pace,
  rows: readonly TradeRow[],
  requestOf: (row: TradeRow) => InstrOrderRequest,
): Promise<RowOutcome[]> {
  const sending = rows.map(async (row, at): Promise<RowOutcome> => {
    if (host.pace && at) {
      waiting++;
      await sleep(host.clock, at * host.pace);
      waiting--;
    }
    try {
      const [answer] = await host.send(requestOf(row));
      const outcome = outcomeIn(row, answer);
      if (host.answered) void inTheEnd(outcome).then(host.answered);
      return outcome;
    } catch (error) {
      processLog.error('[sendRows] it is unknown whether this row went out', row, error);
      return outcomeIn(row, undefined);
    }
  });
  return Promise.all(sending);
}

const MOST_NAMES = 3;

/** The question has no rows for these. */
function leftOut({ accountOf }: SendOrderHost, kept: readonly RowOutcome[]): OrderQuestion['items'] {
  const reasons = [...new Set(kept.map(({ reason }) => reason))].join('，');
  const names = [...new Set(kept.map(({ row }) => accountOf?.(row) ?? ''))].filter(Boolean);
  const shown = `${names.slice(0, MOST_NAMES).join('、')}${names.length > MOST_NAMES ? '等' : ''}`;
  return kept.length ? [{ label: '不下单', value: `${kept.length}笔${shown && `（${shown}）`}：${reasons}` }] : [];
}

export function keep(rows: readonly TradeRow[], reason: string): RowOutcome[] {
  return rows.map((row) => ({ row, state: 'kept', reason: textOf(row['remark']) || reason }));
}
