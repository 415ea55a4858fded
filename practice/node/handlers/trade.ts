/*
 * Takes the trading requests of a logged-in user, from placing, trying, approving and cancelling
 * instructions to ordering them and subscribing to records. A request is split into rows, rows are
 * checked against the user's rights, the exchange acts on them, and `outcome` gathers the results.
 * What places or tries instructions goes through `linesOf`, which attaches an error to a line
 * instead of dropping it, so that results keep the order of the request. An instruction that isn't
 * found is mostly passed on as undefined, for the action to answer. The helpers for codes, rights
 * and traders also serve other handlers.
 */
import { hasTradeRight } from '../../../base/core/common/trade/accounts';
import { parseStkid } from '../../../base/core/common/trade/markets';
import { isRecord, numberOf, recordsIn, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { isBondStkType, isBuyBackStkType, isHKMarket } from '../../../base/core/common/trade/security-kinds';
import {
  ftHedgeFlag,
  instr_sub_type_const,
  marketType,
  numTypeConst,
  PB_GSDT_InstrType,
  PB_TradeRight,
  PriceMode,
  PriceType,
  SchemeManageAction,
} from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { rowsToObjects } from '../../../base/schema/common/convert';
import { isOfContracts } from '../../common/agreements/declared';
import type { Account } from '../../common/exchange/account';
import { isAllotmentPaid } from '../../common/exchange/allotments';
import { isLocking } from '../../common/exchange/covers';
import { dealOf } from '../../common/exchange/deals';
import type { Exchange } from '../../common/exchange/exchange';
import { agreedTermsOf, isWanted } from '../../common/exchange/instr-notes';
import { priceRefusal } from '../../common/exchange/pricing';
import type { InstrLine, InstrRow, Outcome } from '../../common/exchange/rows';
import { taskProgress } from '../../common/exchange/task-progress';
import { bannedBy, trialOf } from '../../common/risk/risk-desk';
import { hasProject, projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { mostOf } from './counters';
import { profitRefusal } from './etf-arbitrage';

/**
 * The functions below read `session.user` without asking whether there is a session.
 */
export type UserCall = Call & { session: Session };

export const tradeHandlers: Handlers = {
  [PB_LBM.INSTR_ORDER_MULTI]: placeInstructions,

  /** Shares and futures: one that is refused holds up all. */
  [PB_LBM.HEDGE_INSTR_ORDER]({ params, session }, firm) {
    const { exchange } = firm;
    if (letter(params.ishedgestategy) !== '1') return refuse(-1, '不是期现指令');
    // Three cases: undefined asks for no new scheme, '' asks for one without naming it and is
    // refused, and any other text is its name.
    const newScheme = letter(params.newscheme) === '1' ? textOf(params.schemename) : undefined;
    if (newScheme === '') return refuse(-1, '组合名称不能为空');
    const lines = linesOf(params, session, firm);
    // All lines are checked before `placeHedge` is called, so a refusal leaves nothing half
    // placed.
    const barred = lines.find(({ errmsg }) => errmsg);
    if (barred) return refuse(-1, barred.errmsg);
    const common = commonFields(params);
    const placed = exchange.placeHedge(
      lines.map(({ line }) => line),
      traderOf(session),
      common,
      newScheme,
    );
    // `index` fits because no line was left out on the way to `placeHedge`.
    return outcome(placed.map((done, index) => ({ projectid: lines[index]!.line.projectid, ...done })));
  },

  [PB_LBM.OB_STRATEGY_MODIFY]({ params, session }, { exchange }) {
    const numbers = recordsIn(params.HedgeParam_Stk_list).map(({ instrsno }) => numberOf(instrsno));
    // One number can stand for several securities, so all lines under it are gathered. Numbers
    // that match nothing add no leg and are left to `changeHedge`.
    const legs = [...exchange.instrs.values()].filter(({ instrsno }) => numbers.includes(instrsno));
    const isCancelled = letter(params.cancelinstrflag) === '1';
    // Cancelling needs the right to give instructions; changing the parameters needs only an
    // account that the user trades.
    const isAllowed = isCancelled ? orders : trades;
    if (legs.some(({ projectid }) => !isAllowed(session, projectid))) return refuse(-1, NO_RIGHT);
    const { errmsg } = exchange.changeHedge(numbers, textOf(params.hedgeparams), isCancelled);
    return errmsg ? refuse(-1, errmsg) : {};
  },

  /** Cancels what is named, and then orders all that the account can: the order tells no quantity. */
  [PB_LBM.ALLIN_INSTR_ORDER]({ params, session, ...call }, firm) {
    const { exchange, securities, prices } = firm;
    const { t0_allin_instr: order } = params;
    if (!isRecord(order)) return refuse(-1, '缺少指令');
    const projectid = numberOf(order.projectid);
    if (!orders(session, projectid)) return refuse(-1, NO_RIGHT);
    const [market, stkcode, bsflag] = [letter(order.market), textOf(order.stkcode), textOf(order.bsflag)];
    const security = securities.get(market, stkcode);
    if (!security) return refuse(-1, '证券代码不存在');
    const named = recordsIn(params.cancel_instr_list).map(
      ({ instrsno, stkid }) => [numberOf(instrsno), textOf(stkid)] as const,
    );
    // An unknown instruction yields undefined, which differs from `projectid`, so it is refused
    // like one of another account. All are checked before the first is cancelled.
    if (named.some((keys) => exchange.instrOf(...keys)?.projectid !== projectid)) return refuse(-1, NO_RIGHT);
    // Cancelled before `mostOf` is asked, so that the quantity is reckoned from the account as the
    // cancellations leave it. They stand even if nothing can be ordered afterwards.
    for (const keys of named) exchange.cancelInstr(...keys, {}, traderOf(session));
    // Serves only to reckon the quantity: an order without a price is measured at the last one,
    // but its own `price` field goes on unchanged.
    const price = numberOf(order.price) || prices.quote(security).last;
    const instrqty = mostOf(firm, projectid, security, bsflag, price);
    if (!(instrqty > 0)) return refuse(-1, '没有可下单的数量');
    const kind = { instrtype: PB_GSDT_InstrType.Single, instrsubtype: instr_sub_type_const.instr };
    // Only the type and this one row are passed on, with `instrqty` replacing whatever the row
    // said. Without `newscheme` and `queryparam`, no scheme is opened and no basket is looked for.
    const placed = { ...kind, instrstkpack_list: [{ ...order, instrqty }] };
    return placeInstructions({ ...call, session, params: placed }, firm);
  },

  [PB_LBM.RISK_PRECALC]({ params, session }, firm) {
    const { exchange } = firm;
    const tag = { precalc_str: textOf(params.risk_precalc_str) };
    const look = exchange.risk.look();
    const results = linesOf(params, session, firm).map(({ line, errmsg }) => {
      // The exchange is asked only about lines in which `linesOf` found no error.
      const unfit = errmsg || exchange.check(line);
      // An unfit line is tried as well, marked by the last argument, so its risk details come back
      // beside the error.
      const said = exchange.risk.tryLine(line, traderOf(session), look, !unfit);
      const { summary, details } = trialOf(said);
      const error = unfit || bannedBy(said);
      return { summary: { ...summary, ...tag, errmsg: error }, details: details.map((row) => ({ ...row, ...tag })) };
    });
    // The first set has one summary for each line, the second the details of all lines in one
    // list. Both carry `precalc_str`, by which the asker can match them to his request.
    return { sets: [results.map(({ summary }) => summary), results.flatMap(({ details }) => details)] };
  },

  [PB_LBM.QUERY_ACCOUNT_TRADE_MONITOR_INSTR]({ session }, { exchange, securities }) {
    // A project without an account adds nothing, as `flatMap` flattens the empty list away.
    const own = projectIds(session.user.projects).flatMap((projectid) => exchange.accounts.get(projectid) ?? []);
    return { body: { errorCode: '0', errorMsg: '', data: taskProgress(own, exchange.instrs.values(), securities) } };
  },

  /** Orders what instructions still want. */
  [PB_LBM.BATCH_ORDER]({ params, session }, { exchange }) {
    const terms = termsOf(params);
    const rows = recordsIn(params.OrderByInsStk_list).map((row) => {
      const [instrsno, qty, price] = [row.instrsno, row.orderqty, row.orderprice].map(numberOf) as [
        number,
        number,
        number,
      ];
      const instr = exchange.findInstr(instrsno, letter(row.market), textOf(row.stkcode));
      // Carrying out an instruction asks for `instr_exec`, where `orders` asks for `instr_order`:
      // a user may have one without the other. An unknown instruction passes, and the exchange
      // answers for it.
      const isOwn =
        !instr || (trades(session, instr.projectid) && isGranted(session, instr.projectid, PB_TradeRight.instr_exec));
      // only who takes any price names none
      const isPriced = price > 0 || letter(row.subpricetype) === PriceType.SUBPIRCETYPE;
      // Asked only of deals of these two kinds; for others a missing price is left to the
      // exchange.
      if (instr && !isPriced && ['trade', 'repo'].includes(dealOf(instr.bsflag)!.kind)) {
        return { instrsno, errmsg: '委托价格必须大于0' };
      }
      return {
        instrsno,
        ...(isOwn
          ? exchange.order(instr, qty, price, traderOf(session), { signature: textOf(row.order_id), terms })
          : { errmsg: NO_RIGHT }),
      };
    });
    return outcome(rows);
  },

  /** Instructions from files may be named by the numbers that their file gave them. */
  [PB_LBM.BATCH_INSTR_CANCEL]({ params, session }, { exchange }) {
    // `flatMap`, because a row that goes by a file's number can stand for several instructions and
    // then gives several results.
    const rows = recordsIn(params.instrcancelstk_list).flatMap((row) => {
      const projectid = numberOf(row.projectid);
      const named = { instrsno: row.instrsno, stkid: row.stkid };
      if (!orders(session, projectid)) return [{ ...named, errmsg: NO_RIGHT }];
      const notes = notesOf(params.ori_paramvalue, row.ori_paramvalue);
      // The instruction's own number goes first; only without one do the file's numbers count.
      if (numberOf(row.instrsno) > 0) {
        return [
          { ...named, ...exchange.cancelInstr(numberOf(row.instrsno), textOf(row.stkid), notes, traderOf(session)) },
        ];
      }
      const { local_report_no } = row;
      // The row's own number is narrower than the group's: `local_group_no` comes from the whole
      // request and is used when the row has no `local_report_no`.
      const number = local_report_no ? { local_report_no } : { local_group_no: params.local_group_no };
      return cancelOfFile(exchange, projectid, number, () => notes).map((done) => ({
        ...named,
        ...done,
        local_report_no,
      }));
    });
    return outcome(rows);
  },

  [PB_LBM.BATCH_ADDITIONAL_ORDER]: onInstructions(({ params, session }, { exchange, securities }, instr, row) => {
    if (!instr) return { errmsg: '指令不存在' };
    const { market, stkcode, bsflag } = instr;
    // The kind is a prefix of parameter names: '' reads `pricemode`, 'bond_' reads
    // `bond_pricemode` and 'hk_' reads `hk_pricemode`.
    const kind = priceKindOf(instr, securities);
    const pricemode = letter(params[`${kind}pricemode`]);
    // A field name, or something falsy. A plain share on `marketType.sh` at market price reads
    // `sh_pricetype`; at another price mode, or as a bond, it falls back to the `pricetype` of its
    // kind.
    const ofMarket = !kind && pricemode === PriceMode.MARKET_PRICE && marketTypeFields[market];
    const pricetype = letter(params[ofMarket || `${kind}pricetype`]);
    const choice = { pricemode, pricetype, price: numberOf(row.price) };
    // Judged by the same `priceRefusal` as new instructions, before the chase changes anything.
    const errmsg = priceRefusal(securities.get(market, stkcode)!, dealOf(bsflag)!, choice);
    return errmsg ? { errmsg } : exchange.chase(instr, choice, traderOf(session));
  }),

  [PB_LBM.AUTO_ADD_ORDER_STOP]: onInstructions(({ params }, { exchange }, instr) =>
    exchange.stopChase(instr, letter(params.cancelflag) === '1'),
  ),

  [PB_LBM.STOP_ALGO_OPERATE]: onAlgorithms((exchange, instr) => exchange.algorithms.operate(instr, true)),
  [PB_LBM.RESTART_ALGO_OPERATE]: onAlgorithms((exchange, instr) => exchange.algorithms.operate(instr, false)),
  [PB_LBM.MODIFY_ALGO_OPERATE]: onAlgorithms((exchange, instr, { algo_paramvalue, modifyprice }) => {
    // The text 'null' stands in for a missing parameter, because `JSON.parse('')` throws; null
    // then fails `isRecord` and gets the error text.
    const params: unknown = JSON.parse(textOf(algo_paramvalue) || 'null');
    return isRecord(params)
      ? exchange.algorithms.change(instr, params, numberOf(modifyprice) || 0)
      : { errmsg: '缺少算法参数' };
  }),

  [PB_LBM.BATCH_INSTR_REJECT_APPROVE]: onInstructions(({ params, session }, { exchange }, instr) =>
    exchange.refuse(instr, textOf(params.remark), traderOf(session)),
  ),

  /** Hedges: their terminal orders them piece by piece. */
  [PB_LBM.BATCH_INSTR_APPROVE]: onInstructions(({ session }, { exchange }, instr) =>
    exchange.pass(instr, traderOf(session)),
  ),

  /** Approvers let instructions pass: the firm knows who comes next. */
  [PB_LBM.BATCH_INSTR_DISPATCH]({ params, session }, { exchange }) {
    const rows = rowsToObjects(params.parampack).map(({ instrsno, stkid }) => {
      const instr = exchange.instrOf(numberOf(instrsno), textOf(stkid));
      // 0 chooses nobody. `CMTL_INSTRANSFER` calls the same method with the person that the
      // request names.
      return { instrsno, stkid, ...exchange.handOn(instr, 0, traderOf(session)) };
    });
    return outcome(rows);
  },

  /** Whole instructions are refused: the request doesn't name their securities. */
  [PB_LBM.BATCH_INSTR_REJECT_DISPATCH]({ params, session }, { exchange }) {
    const asked = rowsToObjects(params.parampack);
    // The map keeps an instruction once even if it is asked for twice, so it isn't refused a
    // second time; the last remark counts.
    const numbers = new Map(asked.map((row) => [numberOf(row.instrsno), textOf(row.remark)]));
    const refused = new Map(
      [...numbers].map(([instrsno, remark]) => {
        const lines = [...exchange.instrs.values()].filter((instr) => instr.instrsno === instrsno);
        const outcomes = lines.map((instr) => exchange.refuse(instr, remark, traderOf(session)));
        // some of them may have gone on before
        const isRefused = outcomes.some(({ errmsg }) => !errmsg);
        // If three lines give an error, '' and an error, the instruction counts as refused. Only
        // when no line went well is the first error told, and without any line the instruction
        // doesn't exist.
        return [instrsno, isRefused ? '' : (outcomes[0]?.errmsg ?? '指令不存在')];
      }),
    );
    // Goes through what was asked and not through the map, so a repeated number gets its answer
    // each time.
    return outcome(asked.map(({ instrsno }) => ({ instrsno, errmsg: refused.get(numberOf(instrsno))! })));
  },

  /** Approvers hand instructions on to whom they choose. */
  [PB_LBM.CMTL_INSTRANSFER]({ params, session }, { exchange }) {
    // Compared as it came, without `letter`: 49 is the character code of '1'.
    if (!HAND_ON.has(params.opertype)) return refuse(-1, '不支持的分发操作');
    const rows = recordsIn(params.transfer_list).map(({ instrsno, stkid, transferoperid, order_id }) => {
      const instr = exchange.instrOf(numberOf(instrsno), textOf(stkid));
      return {
        instrsno,
        stkid,
        ...exchange.handOn(instr, numberOf(transferoperid), traderOf(session), textOf(order_id)),
      };
    });
    return outcome(rows);
  },

  /** Whether the user takes instructions now. */
  [PB_LBM.QUERY_OrderTake]: ({ params, session }, { workflows }) =>
    numberOf(params.userid) === session.user.uid
      ? { sets: [[{ userid: session.user.uid, ordertake: workflows.takingOf(session.user.uid) }]] }
      : refuse(-1, '不能读写其他用户的设置'),
  [PB_LBM.MODIFY_OrderTake]({ params, session }, { workflows }) {
    if (numberOf(params.userid) !== session.user.uid) return refuse(-1, '不能读写其他用户的设置');
    // `setTaking` judges the status itself; a falsy answer means that it wasn't taken.
    return workflows.setTaking(session.user.uid, textOf(params.ordertake)) ? {} : refuse(-1, '接单状态不正确');
  },

  [PB_LBM.SCHEME_MANAGER_FUNC]({ params, session }, { exchange }) {
    const scheme = isRecord(params.mts_schemeinfo) ? params.mts_schemeinfo : {};
    const [projectid, schemeid] = [numberOf(scheme.projectid), numberOf(scheme.schemeid)];
    // Asks no right to give instructions, only that the user trades the account.
    if (!trades(session, projectid)) return refuse(-1, NO_RIGHT);
    // Any other action counts as a change and needs a name. The date below is checked in both
    // cases.
    const isEnded = numberOf(params.action) === SchemeManageAction.MTL_SCHEME_DEL;
    const name = textOf(scheme.schemename);
    if (!isEnded && !name) return refuse(-1, '组合名称不能为空');
    if (!isDay(scheme.modifydate)) return refuse(-1, '修改日期不正确');
    const { errmsg } = exchange.manageScheme(projectid, schemeid, name, isEnded);
    return errmsg ? refuse(-1, errmsg) : {};
  },

  [PB_LBM.BATCH_CANCEL_ORDER]({ params, session }, { exchange }) {
    // The same work as `ORDER_CANCEL`; the rows just arrive in another form and need
    // `rowsToObjects`.
    return withdrawOrders(rowsToObjects(params.withdrawbp), session, exchange);
  },

  [PB_LBM.ORDER_CANCEL]({ params, session }, { exchange }) {
    return withdrawOrders(recordsIn(params.order_list), session, exchange);
  },
};

function withdrawOrders(orders: readonly TradeRow[], session: Session, exchange: Exchange): Reply {
  const rows = orders.map(({ ordersno }) => {
    const order = exchange.orders.get(numberOf(ordersno));
    // An unknown order goes on to `cancelOrder`, so that the exchange words the error.
    const isOwn = !order || trades(session, order.projectid);
    return { ordersno, ...(isOwn ? exchange.cancelOrder(numberOf(ordersno)) : { errmsg: NO_RIGHT }) };
  });
  return outcome(rows);
}

/** Where a chase says which kind of market order each exchange shall get. */
const marketTypeFields: Readonly<Record<string, string>> = {
  [marketType.sz]: 'sz_pricetype',
  [marketType.sh]: 'sh_pricetype',
  [marketType.NT]: 'bj_pricetype',
};

/** Bonds with their repos, and Hong Kong's securities, are chased at prices of their own. */
function priceKindOf({ market, stkcode }: InstrRow, securities: Firm['securities']): string {
  // Comes first, so a bond on a Hong Kong market is still priced as 'hk_'.
  if (isHKMarket(market)) return 'hk_';
  const stktype = securities.get(market, stkcode)?.stktype ?? '';
  return isBondStkType(stktype) || isBuyBackStkType(stktype) ? 'bond_' : '';
}

/** Does the same to each of the listed instructions. */
function onInstructions(
  act: (call: UserCall, firm: Firm, instr: InstrRow | undefined, row: TradeRow) => Outcome,
): (call: UserCall, firm: Firm) => Reply {
  // Rights are settled here, once for all actions. `act` still has to cope with an undefined
  // `instr`, because an unknown instruction is let through. The row's `instrsno` and `stkid` are
  // repeated in its result.
  return (call, firm) => {
    const rows = recordsIn(call.params.objInstrstkpack_list).map((row) => {
      const { instrsno, stkid } = row;
      const instr = firm.exchange.instrOf(numberOf(instrsno), textOf(stkid));
      const isOwn = !instr || trades(call.session, instr.projectid);
      return { instrsno, stkid, ...(isOwn ? act(call, firm, instr, row) : { errmsg: NO_RIGHT }) };
    });
    return outcome(rows);
  };
}

function onAlgorithms(
  act: (exchange: Exchange, instr: InstrRow | undefined, asked: TradeRow) => Outcome,
): (call: UserCall, firm: Firm) => Reply {
  return ({ params, session }, { exchange }) => {
    // The list is nested: an operation holds its securities. Each security becomes a row with the
    // operation's fields copied in, and its own fields win where both have a name.
    const asked = recordsIn(params.master_operate_list).flatMap(({ operatestk_list, ...operation }) =>
      recordsIn(operatestk_list).map((stk): TradeRow => ({ ...operation, ...stk })),
    );
    const rows = asked.map((one) => {
      const { instrsno, stkid } = one;
      const instr = exchange.instrOf(numberOf(instrsno), textOf(stkid));
      const isOwn = !instr || trades(session, instr.projectid);
      return { instrsno, stkid, ...(isOwn ? act(exchange, instr, one) : { errmsg: NO_RIGHT }) };
    });
    return outcome(rows);
  };
}

/** Pushes: who hears them, from where on, and what was missed. */
export const subscriptionHandlers: Handlers = {
  // The reply itself is empty. The status is a push, handed over as `afterwards` instead of being
  // sent while the reply is still being made.
  [PB_LBM.CHECK_CONNECTOR_SUB_STATUS]: ({ session }, { pushes }) => ({
    afterwards: () => pushes.sendJson(session, 'connector.sub.status', [{ status: '1' }]),
  }),

  /** All records of the user's projects, or of those that are named. */
  [PB_LBM.LOAD_INFO_SUB]({ params, session }, { exchange, pushes }) {
    const named = rowsToObjects(params.reportsno).map(({ projectid }) => numberOf(projectid));
    const own = projectIds(session.user.projects);
    // Named projects only narrow the user's own. If none of the named ones is his, the set is
    // empty and not all of his, since the choice goes by `named`.
    const projects = new Set(named.length ? own.filter((projectid) => named.includes(projectid)) : own);
    return {
      sets: [[], [{ pidCounts: String(projects.size), fixuserfilter: 0 }]],
      // The set counted in the reply is the one subscribed to. `void` drops what `subscribe`
      // returns, so nothing here waits for it.
      afterwards: () =>
        void pushes.subscribe(session, projects, exchange.eachRecord(projects), numberOf(params.miniMode) === 1),
    };
  },

  [PB_LBM.FIXED_MSG_LOAD]: ({ params, session }, { pushes }) => ({
    afterwards() {
      // Each `recvid` has its own `lastsno`, so every row is repeated separately.
      for (const { recvid, lastsno } of rowsToObjects(params.reportsno)) {
        pushes.repeat(session, numberOf(recvid), numberOf(lastsno));
      }
    },
  }),
};

/** What a request says of an instruction takes the place of what was said before. */
function notesOf(ofInstr: unknown, ofSecurity: unknown): TradeRow {
  const [ori_param_value_instr, ori_param_value_instr_stk] = [textOf(ofInstr), textOf(ofSecurity)];
  // Spreading '' adds no key, so an empty note is left out of the result instead of standing there
  // as an empty text.
  return {
    ...(ori_param_value_instr && { ori_param_value_instr }),
    ...(ori_param_value_instr_stk && { ori_param_value_instr_stk }),
  };
}

/** All that an account has under a number, as its file gave it, and that can still be taken back. */
export function cancelOfFile(
  exchange: Exchange,
  projectid: number,
  number: TradeRow,
  notes: (instr: TradeRow) => TradeRow,
): Outcome[] {
  // Only the first field counts: `{ local_report_no: 7 }` gives 'local_report_no' and '7'. The
  // default covers an object without fields.
  const [[field, no] = ['', '']] = Object.entries(number).map(([name, value]) => [name, textOf(value)] as const);
  // Without `no &&`, an empty number would match instructions of the account that have nothing in
  // that field, and they would be cancelled.
  const known = [...exchange.instrs.values()].filter(
    (instr) => instr.projectid === projectid && no && textOf(instr[field]) === no,
  );
  // An instruction matched for 300 of 1000 stays, one matched for 1000 of 1000 is left out.
  const open = known.filter((instr) => isWanted(instr) && instr.matchqty !== instr.instrqty);
  // `known` is kept apart from `open` to tell a number that nobody gave from one whose
  // instructions are all finished.
  if (!open.length) return [{ errmsg: known.length ? '指令已撤销或已全部成交' : `没有编号为${no}的指令` }];
  return open.map((instr) => exchange.cancelInstr(instr.instrsno, instr.stkid, notes(instr)));
}

export const NO_RIGHT = '没有该资产单元的交易权限';
export const NOT_FIRST = '您不在该产品工作流的首节点，不能下达指令';
export const NO_PASSWORD = '该资产单元免密状态非正常，不能交易';
/** As a number and as a letter's. */
const HAND_ON = new Set<unknown>([1, 49]);

/**
 * Unlike a hedge, the lines that fit are placed even if others are refused. What concerns the
 * whole request, the basket and the scheme's name, is checked before a scheme is opened or a line
 * placed.
 */
export function placeInstructions({ params, session }: UserCall, firm: Firm): Reply {
  const { exchange } = firm;
  const lines = linesOf(params, session, firm);
  const template = templateOf(params, session, firm);
  if (!template) return refuse(-1, '篮子不存在');
  const fit = lines.filter(({ errmsg }) => !errmsg).map(({ line }) => line);
  const isNew = letter(params.newscheme) === '1';
  const schemename = textOf(params.schemename);
  if (isNew && !schemename) return refuse(-1, '组合名称不能为空');
  // One scheme for each project with a line that fits: lines of projects 5, 5 and 8 open two. A
  // project whose lines are all barred gets none.
  const schemes = new Map(
    isNew
      ? [...new Set(fit.map(({ projectid }) => projectid))].map((id) => [id, exchange.openScheme(id, schemename)])
      : [],
  );
  // A freshly opened scheme takes the place of the one the line named. Without one, the line keeps
  // its own.
  const placed = exchange.place(
    fit.map((line) => ({ ...line, schemeid: schemes.get(line.projectid) ?? line.schemeid })),
    traderOf(session),
    { ...commonFields(params), ...template },
  );
  // `placed` has results for the fitting lines only, in their order. If the second of three lines
  // is barred, the first and third take the two results by `shift` and the second shows its own
  // error. This needs `place` to answer line by line in the given order.
  const rows = lines.map(({ line, errmsg }) => {
    const { projectid, market, stkcode } = line;
    return { projectid, market, stkcode, ...(errmsg ? { errmsg } : placed.shift()!) };
  });
  return outcome(rows);
}

/** The basket or the fund that an instruction was made from. Nothing where the user has no such one. */
function templateOf({ queryparam }: TradeRow, { user }: Session, { baskets, securities }: Firm): TradeRow | undefined {
  const [kind, code = ''] = textOf(queryparam).split(',');
  // Naming no template is fine and adds no fields; only undefined makes the caller refuse.
  if (!kind) return {};
  const etf = parseStkid(code);
  // With '4,77' this is the user's own basket whose `indexid` is '77'. Any other kind reads the
  // code as a security and takes its name.
  const bastketname =
    kind === '4'
      ? baskets.of(user.uid).find(({ indexid }) => indexid === code)?.indexname
      : etf && securities.get(etf.market, etf.stkcode)?.name;
  return bastketname === undefined ? undefined : { bastketid: code, bastketname };
}

/** yyyyMMdd */
function isDay(value: unknown): boolean {
  // If the pattern doesn't match, month and day are undefined, and NaN fails every comparison.
  const [, month, day] = /^20\d\d(\d\d)(\d\d)$/.exec(textOf(value)) ?? [];
  return Number(month) >= 1 && Number(month) <= 12 && Number(day) >= 1 && Number(day) <= 31;
}

/** One line each; the call fails when none of them went well. */
export function outcome(rows: readonly (TradeRow & { errmsg: string })[]): Reply {
  // Has to come first: `every` is true for an empty list, and `rows[0]` would be missing below.
  if (!rows.length) return refuse(-1, '没有指令或委托');
  // With one success among five, the reply carries no error of its own and the rows tell of the
  // other four. If all fail, the first error stands for the call, and the rows are still sent.
  const failed = rows.every(({ errmsg }) => errmsg);
  return { ...(failed && refuse(-1, rows[0]!.errmsg)), sets: [rows] };
}

/**
 * Makes typed lines of a request's rows and says for each why it can't be placed, or ''. Nothing
 * is changed here, so `RISK_PRECALC` can use it to try lines out.
 */
function linesOf(params: TradeRow, session: Session, firm: Firm): { line: InstrLine; errmsg: string }[] {
  const { workflows, exchange, described } = firm;
  // Matched to the lines by position, counted through shares and futures together.
  const madeUp = recordsIn(params.chased_instr_list).map((row) => ({
    instrsno: numberOf(row.instrsno),
    stkid: textOf(row.stkid),
  }));
  const [shares, futures] = [recordsIn(params.instrstkpack_list), recordsIn(params.ft_instrstkpack_list)];
  // Shares come first, so `index >= shares.length` marks a future: with two shares, index 2 is the
  // first future. Fields that only futures have depend on this order.
  return [...shares, ...futures].map((row, index) => {
    // The row's own project goes before the request's.
    const projectid = numberOf(row.projectid) || numberOf(params.projectid);
    // The `||` chains take 0 as not given: `qty` falls back to the target quantity, `schemeid`
    // ends at 0 for no scheme, and a `limitqty` of 0 or none becomes -1. `target` exists only when
    // the request adjusts to a target quantity.
    const line = {
      ...{ projectid, market: letter(row.market), stkcode: textOf(row.stkcode), bsflag: textOf(row.bsflag) },
      ...{ pricemode: letter(row.pricemode), price: numberOf(row.price), amount: numberOf(row.instramt) },
      qty: numberOf(row.instrqty) || numberOf(row.targetqty),
      next: numberOf(params.transferoperid),
      madeUp: madeUp[index],
      unchecked: letter(params.avlcheckflag),
      hedgeflag: letter(row.hedgeflag) || ftHedgeFlag.spec,
      // the futures of a hedge may belong to a scheme of their own
      schemeid:
        (index >= shares.length && numberOf(params.hedge_ft_schemeid)) ||
        numberOf(params.schemeid) ||
        numberOf(row.schemeid) ||
        0,
      ...(letter(params.targettype) === numTypeConst.ADJUST_TO_TARGETQTY && { target: numberOf(row.targetqty) }),
      more: {
        pricetype: letter(row.realpricetype),
        td_close: letter(params.td_close),
        ori_param_value_instr_stk: textOf(row.ori_paramvalue),
        paramvaluestk: textOf(row.paramvalue),
        ...{ algoparam: textOf(row.algoparam), algostatus: letter(row.algostatus), strategy_id: row.strategy_id },
        instrsubtype: (index >= shares.length && letter(params.ftinstrsubtype)) || letter(params.instrsubtype),
        cashgroup_prop: letter(row.cashgroup_prop),
        chaneltype: letter(row.chaneltype),
        ...{
          limitqty: numberOf(row.limitqty) || -1,
          local_report_no: row.local_report_no,
          order_id: row.order_id,
          secuid: row.secuid,
          targetprojectid: row.targetprojectid,
        },
        compact_id_str: textOf(row.compact_id_str),
        ...termsOf(params),
        ...(isOfContracts(textOf(row.bsflag)) && contractTermsOf(params)),
        ...(numberOf(params.advicesno) > 0 && { advicesno: numberOf(params.advicesno) }),
      },
    };
    const { bsflag, market } = line;
    // A function, so that the workflow is asked only when nothing else bars the line.
    const mayPlace = () => workflows.mayPlace({ projectid, bsflag, market, uid: session.user.uid });
    // The first reason wins, in this order: no type, no right, shut for agents.
    const barred =
      !letter(params.instrtype) || !line.more.instrsubtype
        ? '指令没有类型'
        : !orders(session, projectid)
          ? NO_RIGHT
          : isShut(session, exchange.accounts.get(projectid))
            ? NO_PASSWORD
            : '';
    // Then come the place in the workflow, the terms, the profit and last the price, and the first
    // text that isn't empty is kept.
    const errmsg =
      barred ||
      (mayPlace() ? described.refusal(row, params) || profitRefusal(row, firm) || unpriced(line, firm) : NOT_FIRST);
    return { line, errmsg };
  });
}

/**
 * Judges nothing but the price. An unknown security or deal gives '' here and has to be caught
 * elsewhere.
 */
function unpriced(line: InstrLine, { securities }: Firm): string {
  const [security, deal] = [securities.get(line.market, line.stkcode), dealOf(line.bsflag)];
  // shares below options are locked at no price, and issuers name that of what they allot
  const isOffMarket = isLocking(line.bsflag) || isAllotmentPaid(line.bsflag);
  if (!security || !deal || isOffMarket) return '';
  // `priceRefusal` gets the type of price beside the price, while the line keeps it in `more`.
  return priceRefusal(security, deal, { ...line, pricetype: line.more['pricetype'] });
}

/** Of trades that are agreed on, as records have it. */
function termsOf({ bondparam, ...params }: TradeRow): TradeRow {
  // The remark inside `bondparam` is renamed, or the spread below would put it over the request's
  // own `remark`. Other fields of the bond do win over those of the request.
  const { remark: extra_remark, ...bond } = isRecord(bondparam) ? bondparam : {};
  return agreedTermsOf({ ...params, ...bond, extra_remark });
}

/** Of repos and loans. Its amount stands beside what the record counts as matched. */
function contractTermsOf({
  inssubparam_xygh,
  inssubparam_zqjd,
  impawn_list,
  entrust_prop,
  ...params
}: TradeRow): TradeRow {
  const both = [inssubparam_xygh, inssubparam_zqjd].filter(isRecord);
  // If both parts are sent, the one with a `trader_id` is taken, else the first. With neither, the
  // terms are empty.
  const contractterms = both.find(({ trader_id }) => trader_id) ?? both[0] ?? {};
  // `matchamt` is taken only out of the fields that are spread into the record; `contractterms`
  // keeps it.
  const { matchamt: _, remark, ...fields } = contractterms;
  const notes = { extra_remark: remark, xyhg_remark: remark, entrust_prop: entrust_prop ?? params.entrust_prop };
  // The order matters: the notes, the converted `contract_type` and the list of pledges replace
  // raw fields of the same name.
  return {
    ...fields,
    ...notes,
    contract_type: letter(fields['contract_type']),
    contractterms,
    impawn_list: recordsIn(impawn_list),
  };
}

/**
 * What is said once for the whole request and holds for all its instructions; what differs from
 * row to row is in `more` of `linesOf`.
 */
function commonFields(params: TradeRow): TradeRow {
  return {
    instrtype: letter(params.instrtype),
    instrsource: letter(params.instrsource),
    ishedgestategy: letter(params.ishedgestategy),
    ori_param_value_instr: textOf(params.ori_paramvalue),
    paramvalue: textOf(params.paramvalue),
    ...{ investstrategy: params.investstrategy, hedgeuuid: params.hedgeuuid, hedgeparams: params.hedgeparams },
    ...{ offsettype: letter(params.offsettype), offset: numberOf(params.offset) || 0 },
    entrust_prop: params.entrust_prop,
    ...{ local_group_no: params.local_group_no, schemename: params.schemename },
  };
}

/** A code as it is in records. Messages carry it as a number, texts as it is. */
export function letter(code: unknown): string {
  // 49 becomes '1'. 0 means no code and becomes '', because the character with code 0 would be a
  // text that counts as given in checks such as `!letter(…)`.
  if (typeof code === 'number') return code ? String.fromCharCode(code) : '';
  return textOf(code);
}

/**
 * Having a project isn't enough: those in `lookedAt` may be seen but not traded.
 */
export function trades({ user }: Session, projectid: number): boolean {
  return hasProject(user.projects, projectid) && !user.lookedAt.has(projectid);
}

/** Whoever may not place instructions for an account takes none back, either. */
export function orders(session: Session, projectid: number): boolean {
  return trades(session, projectid) && isGranted(session, projectid, PB_TradeRight.instr_order);
}

/**
 * A project without an entry has all rights; an entry can only narrow them.
 */
export const isGranted = ({ user }: Session, projectid: number, right: string): boolean =>
  hasTradeRight(user.tradeRights.get(projectid) ?? PB_TradeRight.all, right);

/** Agents trade without passwords, where they may. */
export function isShut({ user }: Session, account: Account | undefined): boolean {
  // Nobody but agents is ever shut out. For them an unknown account is shut too, since undefined
  // isn't 'open'.
  return user.isAgent === true && account?.project.agency !== 'open';
}

/**
 * Passes on just the number and the name, so the exchange never gets hold of the session.
 */
export function traderOf({ user }: Session) {
  return { uid: user.uid, name: user.name };
}
