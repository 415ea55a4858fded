/*
 * Turns a trading request and its answer into messages for the notice centre. `noticesOf` picks a
 * builder by the answer's function id; the builder reads the error, takes securities from the
 * request, the cache or the risk results, and wraps each message as a notice. Messages on
 * instructions and failed batches pass through `instrNotice`, which lets a fixed list of fields
 * through, while reminders go through `tip`. `fundNotice` stands apart, because its data is pushed
 * and has no request. Nothing is stored between calls: cache, ids and time all come from the
 * context.
 */
import { errorOf, getDatasetValue, tableRows } from '../dataset';
import { formatDate } from '../date';
import { Dict } from '../vocabulary/captions';
import { PB_GSDT_InstrType, PriceMode } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { PB_LBM, PB_MSG } from '../vocabulary/function-ids';
import { PBDicts as F } from '../vocabulary/pbdicts';
import { bsFlagConst } from '../vocabulary/trade-types';
import type { TradeCache } from './cache';
import { parseStkid } from './markets';
import { isRecord, numberOf, type TradeRow, textOf } from './row';

// The messages that a user finds in the notice centre after a trading request was answered.

export interface Notice {
  topic: 'instr' | 'risk' | 'tips';
  subType: string;
  message: TradeRow;
}

/**
 * All that the builders need besides request and answer. Handing it in lets a test fix ids and
 * time.
 */
export interface NoticeContext {
  cache: Pick<TradeCache, 'asset'> & {
    /** The last instruction with this number. */
    instruction(instrsno: unknown): TradeRow | undefined;
    /**
     * Asked only when `instruction` finds nothing for a submission.
     */
    conditionOrder(strategySno: unknown): TradeRow | undefined;
  };
  /** A new id that sorts by time. */
  newKid(): string;
  now(): Date;
}

const { NOTICE_SUB_TYPE: subType } = PB_MSG;
const PLACED = '指令下达成功';
const REFUSED = '指令下达失败';
const RISK_CHECK = '风控试算';

/**
 * Only risk trials read `results`; the other builders work from request and answer.
 */
type Builder = (context: NoticeContext, request: TradeRow, answer: TradeRow, results?: readonly TradeRow[]) => Notice[];

/**
 * Keyed by the answer's function id. The first group tells of success and failure, the second of
 * failures only. A function that is not listed here leaves no message.
 */
const builders = new Map<number, Builder>([
  ...[
    PB_LBM.INSTR_ORDER_MULTI,
    PB_LBM.HEDGE_INSTR_ORDER,
    PB_LBM.INSTR_SUBMIT,
    PB_LBM.INSTR_MU_NODE_SUBMIT,
    PB_LBM.INSTR_SUBMIT_ERROR,
    PB_LBM.DIRECT_ORDER,
    PB_LBM.REVERSEREPO_ORDER,
    PB_LBM.ALLIN_INSTR_ORDER,
    PB_LBM.MANAGE_CONDITION_ORDER,
  ].map((id): [number, Builder] => [id, instructionNotices]),
  ...[
    PB_LBM.BATCH_INSTR_DISPATCH,
    PB_LBM.BATCH_INSTR_REJECT_DISPATCH,
    PB_LBM.BATCH_ORDER,
    PB_LBM.BATCH_INSTR_REJECT_APPROVE,
    PB_LBM.BATCH_ADDITIONAL_ORDER,
    PB_LBM.BATCH_INSTR_CANCEL,
    PB_LBM.AUTO_ADD_ORDER_STOP,
  ].map((id): [number, Builder] => [id, errorNotice]),
  [PB_LBM.RISK_CHECK, riskNotices],
  [PB_LBM.BATCH_CREATE_INDEX_INFO, createIndexInfoMsg],
  [PB_LBM.SCHEME_MANAGER_FUNC, schemeNotice],
]);

/** The messages for an answer. Most functions leave none, batches only when they failed. */
export function noticesOf(
  context: NoticeContext,
  request: TradeRow | undefined,
  answer: TradeRow | undefined,
  results?: readonly TradeRow[],
): Notice[] {
  // An id that came as text is found too; a missing one becomes NaN and matches no builder.
  const build = builders.get(Number(answer?.['funcid']));
  return build && request && answer ? build(context, request, answer, results) : [];
}

// Instructions

const submits = new Set<number>([
  PB_LBM.INSTR_SUBMIT,
  PB_LBM.INSTR_MU_NODE_SUBMIT,
  PB_LBM.INSTR_SUBMIT_ERROR,
  PB_LBM.DIRECT_ORDER,
]);

/**
 * The order of the checks matters: a request that carries securities gets one message for each
 * row, whichever function it called. Only without them does the function decide where the security
 * is found.
 */
function instructionNotices(context: NoticeContext, request: TradeRow, answer: TradeRow): Notice[] {
  const error = errorOf(answer);
  const outcome: Outcome = error ? { title: REFUSED, remark: error.errmsg } : { title: PLACED, remark: '' };
  if (request['instrstk'] || request['ft_instrstk']) return securityNotices(context, request, answer, outcome);
  // This looks at the request's own id, while the builder was chosen by the answer's. A request
  // without `funcid` is not treated as a submission.
  if (submits.has(Number(request['funcid']))) return submitNotices(context, request, outcome);
  if (Number(answer['funcid']) === PB_LBM.REVERSEREPO_ORDER) {
    // The security lies deep in the request, under `data.jparams.strategy_log`. That log serves as
    // row and as request, since fields such as the scheme are read from it too.
    const params = isRecord(request['data']) ? request['data']['jparams'] : undefined;
    const log = isRecord(params) ? params['strategy_log'] : undefined;
    return isRecord(log) ? [instrNotice(context, securityMessage(context, log, log, outcome))] : [];
  }
  if (Number(answer['funcid']) === PB_LBM.ALLIN_INSTR_ORDER) return allInNotices(context, request, outcome);
  // a good answer may say nothing
  const told = Number(answer['funcid']) === PB_LBM.MANAGE_CONDITION_ORDER && textOf(answer['errmsg']);
  // The answer's text is told as it is, whether it is an error or not, so `outcome` plays no part
  // here.
  const title = '策略信息提醒';
  return told ? [tip({ [F.FN_KID]: context.newKid(), [F.FN_TITLE]: title, [F.FN_REMARK]: told })] : [];
}

/**
 * What the answer says as a whole. `securityNotices` replaces it for a security that was refused
 * by itself.
 */
interface Outcome {
  title: string;
  remark: string;
}

/**
 * One message a security: the answer may refuse some of them. Futures stand for the stocks they came with, and are refused
 * with any of these.
 */
function securityNotices(context: NoticeContext, request: TradeRow, answer: TradeRow, outcome: Outcome): Notice[] {
  const futures = tableRows(request['ft_instrstk']);
  const stocks = tableRows(request['instrstk']);
  // Matched to the rows by position, so empty texts must stay in: with ['', '资金不足'] the first
  // security was placed and the second refused.
  const refusals = getDatasetValue(answer, 0).map(({ errmsg }) => textOf(errmsg));
  const isHedge = futures.length > 0 && stocks.length > 0;
  return (futures.length ? futures : stocks).map((row, index) => {
    // Futures do not line up with the answer's lines when stocks came too, so the first text that
    // is not empty is taken.
    const refusal = isHedge ? refusals.find(Boolean) : refusals[index];
    const own = refusal ? { title: REFUSED, remark: refusal } : outcome;
    return instrNotice(context, securityMessage(context, row, request, own));
  });
}

/**
 * Only the first row of the first dataset is looked at. Without one there is no message.
 */
function submitNotices(context: NoticeContext, request: TradeRow, outcome: Outcome): Notice[] {
  const [first] = Array.isArray(request['data']) ? tableRows(request['data'][0]) : [];
  if (!first) return [];
  const instr = context.cache.instruction(first['instr_no']);
  if (instr) return [instrNotice(context, securityMessage(context, instr, request, outcome))];
  // An order that is not in the cache either still gives a message, with outcome but without
  // security, so that a failure is not lost.
  const order = context.cache.conditionOrder(first['strategy_sno']) ?? {};
  return [instrNotice(context, conditionMessage(context, order, outcome))];
}

function allInNotices(context: NoticeContext, request: TradeRow, outcome: Outcome): Notice[] {
  const order = request['t0_allin_instr'];
  // Without a business source, or without the order itself, nothing is told.
  if (!request[F.FN_BUSI_SOURCE] || !isRecord(order)) return [];
  // its character, or the code of that
  const market = typeof order['market'] === 'number' ? String.fromCharCode(order['market']) : order['market'];
  return [instrNotice(context, securityMessage(context, { ...order, market }, request, outcome))];
}

/**
 * `row` may come from a request or from the cached instruction, which name price and quantity
 * differently, so both names are tried. `price` wins even at 0, because `??` passes over only null
 * and undefined.
 */
function securityMessage(context: NoticeContext, row: TradeRow, request: TradeRow, outcome: Outcome): TradeRow {
  const query = textOf(request['queryparam']).split(',');
  // With `||` a quantity of 0 or an empty one falls through to the amount: no quantity and
  // `instramt` 5000 give 5000 in both fields.
  const quantity = row['instrqty'] || row['qty'];
  return {
    [F.FN_TITLE]: outcome.title,
    [F.FN_REMARK]: outcome.remark,
    [F.FN_PROJECTID]: row['projectid'],
    [F.FN_FUNDID]: context.cache.asset(row['projectid'])?.fundid,
    [F.FN_COMBID]: row['combid'],
    [F.FN_SCHEMEID]: request['schemeid'],
    [F.FN_STKCODE]: row['stkcode'],
    [F.FN_MARKET]: row['market'],
    [F.FN_BSFLAG]: row['bsflag'],
    [F.FN_INSTRTYPE]: request['instrtype'],
    [F.FN_INSTRPRICE]: row['price'] ?? row['instrprice'],
    [F.FN_INSTRQTY]: quantity || row['instramt'] || 0,
    // what is ordered for an amount is told as one
    ...(!quantity && row['instramt'] ? { [F.FN_INSTRAMT]: row['instramt'] } : {}),
    [F.FN_BASTKETID]: query.length === 2 ? query[1] : undefined,
    [F.FN_BUSI_SOURCE]: request[F.FN_BUSI_SOURCE],
  };
}

/**
 * In these modes the order's price is not shown; the message has an empty text instead.
 */
const unpriced = new Set<string>([PriceMode.MARKET_PRICE, PriceMode.FOLLOW_PRICE]);

function conditionMessage(context: NoticeContext, order: TradeRow, outcome: Outcome): TradeRow {
  const stkid = textOf(order['stkid']);
  // 600000SS becomes 600000 in market 1. An id that cannot be taken apart, such as 600000.SH, is
  // kept whole as the code, with an empty market.
  const { market, stkcode } = parseStkid(stkid) ?? { market: '', stkcode: stkid };
  return {
    [F.FN_TITLE]: outcome.title,
    [F.FN_REMARK]: outcome.remark,
    [F.FN_PROJECTID]: order['projectid'],
    [F.FN_FUNDID]: context.cache.asset(order['projectid'])?.fundid,
    [F.FN_BSFLAG]: order['bsflag'],
    [F.FN_INSTRPRICE]: unpriced.has(textOf(order['price_mode'])) ? '' : order['price'],
    [F.FN_INSTRQTY]: order['qty'],
    [F.FN_MARKET]: market,
    [F.FN_STKCODE]: stkcode,
    [F.FN_PRICEMODE]: order['price_mode'],
    [F.FN_PRICETYPE]: order['price_type'],
  };
}

/**
 * A field that a builder adds to its message must be listed here as well, or `instrNotice` drops
 * it. Those that a builder did not set are present as undefined.
 */
const publicFields = [
  F.FN_INSTRSNO,
  F.FN_TITLE,
  F.FN_FUNDID,
  F.FN_PROJECTID,
  F.FN_COMBID,
  F.FN_BASTKETID,
  F.FN_STKCODE,
  F.FN_MARKET,
  F.FN_BSFLAG,
  F.FN_INSTRTYPE,
  F.FN_INSTRPRICE,
  F.FN_INSTRQTY,
  F.FN_INSTRAMT,
  F.FN_PRICEMODE,
  F.FN_PRICETYPE,
  F.FN_BUSI_SOURCE,
];

/** Only these fields of a message leave the window. */
function instrNotice(context: NoticeContext, message: TradeRow, kind: string = subType.INSTR): Notice {
  // The fields written after the spread are set for each notice, with 0 for a missing scheme and
  // an empty text for a missing remark. The kind is kept inside the message as well as beside it.
  return {
    topic: 'instr',
    subType: kind,
    message: {
      ...Object.fromEntries(publicFields.map((field) => [field, message[field]])),
      [F.FN_KID]: context.newKid(),
      [F.FN_SCHEMEID]: message[F.FN_SCHEMEID] || 0,
      [F.FN_REMARK]: message[F.FN_REMARK] || '',
      [F.FN_NOTICE_SUB_TYPE]: kind,
    },
  };
}

/**
 * Names no security, since a batch fails as a whole: the message has the title of its kind and the
 * error text.
 */
function errorNotice(context: NoticeContext, _request: TradeRow, answer: TradeRow): Notice[] {
  const error = errorOf(answer);
  const title = Dict.notice_sub_type[subType.ERROR];
  return error ? [instrNotice(context, { [F.FN_TITLE]: title, [F.FN_REMARK]: error.errmsg }, subType.ERROR)] : [];
}

// Risk trials

function riskNotices(
  context: NoticeContext,
  request: TradeRow,
  answer: TradeRow,
  results: readonly TradeRow[] = [],
): Notice[] {
  const error = errorOf(answer);
  const isSingle = textOf(request['combitype']) === Constants.COMBINATION_TYPE.COMMON_INSTR;
  // Results are used only if the trial itself succeeded and returned some. Otherwise each security
  // of the request gets a message, with the error or with the text for success.
  const rows = !error && results.length ? results : tableRows(request['data']);
  return rows.map((row) => ({
    topic: 'risk',
    subType: subType.CHECK_RISK,
    message: {
      [F.FN_KID]: context.newKid(),
      [F.FN_TITLE]: RISK_CHECK,
      [F.FN_FUNDID]: row['fundid'],
      [F.FN_PROJECTID]: row['projectid'],
      [F.FN_COMBID]: row['combid'],
      [F.FN_NOTICE_REMARK]: error ? error.errmsg : row['summary'] || '风控试算成功',
      [F.FN_INSTRTYPE]: isSingle ? PB_GSDT_InstrType.Single : PB_GSDT_InstrType.Combine,
      [F.FN_NOTICE_DATE]: dateOf(context),
      [F.FN_NOTICE_SUB_TYPE]: subType.CHECK_RISK,
    },
  }));
}

// Reminders

function createIndexInfoMsg(context: NoticeContext, request: TradeRow, answer: TradeRow): Notice[] {
  // The answer's error text replaces the text for success, so there is one reminder either way.
  return [reminder(context, request['instrType'], errorOf(answer)?.errmsg ?? '导成篮子成功!')];
}

function schemeNotice(context: NoticeContext, request: TradeRow, answer: TradeRow): Notice[] {
  const scheme = isRecord(request['schemeInfo']) ? request['schemeInfo'] : {};
  const outcome = errorOf(answer) ? '失败' : '成功';
  const name = textOf(scheme[F.FN_SCHEMENAME]);
  const { MTL_SCHEME_DEL, MTL_SCHEME_MOD } = Constants.SchemeManageAction;
  // Both texts are built beforehand and one is picked by action. Renaming needs the old name from
  // the request, as `schemename` already holds the new one.
  const texts: Record<number, string> = {
    [MTL_SCHEME_DEL]: `{${name}}组合删除${outcome}`,
    [MTL_SCHEME_MOD]: `{${textOf(scheme[F.FN_SCHEME_ORIGIN_NAME])}}组合重命名为{${name}}${outcome}`,
  };
  // An action without a text, such as 4, still gives a reminder, but an empty one.
  return [reminder(context, undefined, texts[numberOf(request['action'])] ?? '')];
}

/**
 * Not tied to one security: the flag is fixed, and the type is that of a combination unless the
 * caller names another.
 */
function reminder(context: NoticeContext, instrType: unknown, remark: string): Notice {
  return tip({
    [F.FN_KID]: context.newKid(),
    [F.FN_INSTRTYPE]: instrType || PB_GSDT_InstrType.Combine,
    [F.FN_BSFLAG]: bsFlagConst.ZQMR,
    [F.FN_NOTICE_DATE]: dateOf(context),
    [F.FN_NOTICE_SUB_TYPE]: subType.IPO_PAY_AMOUNT,
    [F.FN_TITLE]: '消息提醒',
    [F.FN_REMARK]: remark,
  });
}

/** A message of the fund service: all columns of the first row that it pushed. */
export function fundNotice(context: Pick<NoticeContext, 'now'>, table: unknown): Notice | undefined {
  // Further rows are ignored, and an empty table gives no notice.
  const [row] = tableRows(table);
  if (!row) return undefined;
  // The columns are spread first, so that the fields set here win over columns of the same name.
  // The id is the service's own `msgId`, which is why the context needs no `newKid`.
  const message = {
    ...row,
    topic: 'InvestFundMsg',
    [F.FN_NOTICE_SUB_TYPE]: subType.FUND,
    [F.FN_NOTICE_DATE]: dateOf(context),
    [F.FN_NOTICE_REMARK]: row['msg'],
    [F.FN_KID]: row['msgId'],
  };
  return { topic: 'tips', subType: subType.FUND, message };
}

/**
 * Strategy messages and reminders share this topic and kind. Nothing is filtered here, so callers
 * put in only what may be shown.
 */
function tip(message: TradeRow): Notice {
  return { topic: 'tips', subType: subType.IPO_PAY_AMOUNT, message };
}

/**
 * Local time without separators: 9:30:05 on 5 January 2024 is 20240105093005.
 */
function dateOf(context: Pick<NoticeContext, 'now'>): string {
  return formatDate('yyyyMMddhhmmss', context.now());
}
