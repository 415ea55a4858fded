/*
 * Serves the back office's manual corrections, with each handler wrapped in forAdmins. The queries
 * list accounts, holdings, orders and network links from the firm's live maps. The corrections
 * first check the request against the account, the trading date and the quantities, then hand the
 * change to the account, the exchange or the money desk. Those steps report failure as a text, and
 * an empty text means success, so each handler turns a non-empty one into a refusal with code -1.
 * Security changes go through adjustSecurity, which also announces the changed holding and
 * publishes.
 */
import { mul } from '../../../base/core/common/decimal';
import { buildStkid } from '../../../base/core/common/trade/markets';
import { isRecord, numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM as F } from '../../../base/core/common/vocabulary/admin-function-ids';
import { accountBusiFlag, ftPositionType, match_type_const } from '../../../base/core/common/vocabulary/codes';
import { cardsOf, fundAccountOf } from '../../common/base-info/accounts';
import type { Account } from '../../common/exchange/account';
import { type Handlers, refuse } from '../calls';
import type { Firm } from '../firm';
import { forAdmins } from './back-office';

// Administrators correct the books by hand: money, securities, and trades that nobody told. Traders see it at once.

/** What each kind of adjustment is for, and which way it goes. */
const moneyKinds: Readonly<Record<string, { busiflag?: string; way: 1 | -1; name: string }>> = {
  zjtz: { way: 1, name: '资金调增' },
  zjtj: { way: -1, name: '资金调减' },
  qhzjtz: { busiflag: accountBusiFlag.futures, way: 1, name: '期货资金调增' },
  qhzjtj: { busiflag: accountBusiFlag.futures, way: -1, name: '期货资金调减' },
  xyzjtz: { busiflag: accountBusiFlag.credit, way: 1, name: '信用资金调增' },
  xyzjtj: { busiflag: accountBusiFlag.credit, way: -1, name: '信用资金调减' },
};

/**
 * The balance comes from the account's computed asset row while the available money is read from
 * the account itself, so both reflect the moment of the call. Any business flag other than credit,
 * futures included, gives creditflag '0'.
 */
function assetRow(account: Account): TradeRow {
  const { fundid, fundname, projectid, projectname, busiflag } = account.project;
  const { ext_fund_balance } = account.assetRow();
  return {
    ...{ fundid, fundname, projectid, projectname, creditflag: busiflag === accountBusiFlag.credit ? '1' : '0' },
    ...{ moneytype: '0', fundbal: ext_fund_balance, fundavl: account.available },
  };
}

/** Of one account, what stands under its own name: a scheme has a part of it. */
const holdingRows = (account: Account): TradeRow[] =>
  [...account.holdings.values()]
    .filter(({ schemeid, direction }) => !schemeid && direction === ftPositionType.Long)
    .map((holding) => {
      const { market, stkcode, stkid, stkname, stkholdqty, baseqty, secuid, fundid, projectid, frozen_qty } = holding;
      // What can be sold now is computed by holdingRow rather than stored on the holding.
      // adjustSecurity checks against the same figure, so the list shows the limit that a
      // reduction or a freeze will meet.
      const instrstkavl = account.holdingRow(holding)['t0stkavl'];
      const named = { fundid, projectid, market, stkcode, stkid, stkname, secuid };
      return { ...named, lastqty: baseqty, stkholdqty, instrstkavl, frozenqty: frozen_qty ?? 0 };
    });

/**
 * Tells whether an id passes a filter. An empty text, '0' or '_' means no filter; anything else is
 * a comma-separated list of which one part must equal the id exactly. Asked '12,15', id 15 passes
 * and id 1 does not, because whole parts are compared.
 */
const isOwn = (asked: unknown, id: unknown) =>
  ['', '0', '_'].includes(textOf(asked)) || textOf(asked).split(',').includes(textOf(id));

export const bookCorrectionHandlers: Handlers = {
  [F.ADJUST_ASSET_QUERY]: forAdmins(({ params }, { exchange }) => ({
    sets: [
      [...exchange.accounts.values()]
        .filter(
          ({ project }) => isOwn(params['fundid'], project.fundid) && isOwn(params['projectid'], project.projectid),
        )
        .map(assetRow),
    ],
  })),
  [F.ADJUST_HOLDING_QUERY]: forAdmins(({ params }, { exchange }) => {
    // Holdings are shown for one account at a time, so projectid must be a single number here and
    // not a list as in the asset query.
    const account = exchange.accounts.get(numberOf(params['projectid']));
    return account ? { sets: [holdingRows(account)] } : refuse(-1, '资产单元不存在');
  }),
  [F.FINANCE_ADJUST]: forAdmins(({ params }, { exchange, money }) => {
    const account = exchange.accounts.get(numberOf(params['projectid']));
    // An unknown action type gives undefined here and is refused below, after the account has been
    // checked.
    const kind = moneyKinds[textOf(params['actiontype'])];
    const amount = numberOf(params['effectbal']);
    // An account that exists but belongs to another fund gets the same answer as one that does not
    // exist.
    if (!account || account.project.fundid !== numberOf(params['fundid'])) return refuse(-1, '资产单元不存在');
    if (!kind) return refuse(-1, `业务类型有误：${textOf(params['actiontype'])}`);
    // Only kinds that carry a busiflag are tied to one sort of account: qhzjtz needs a futures
    // account and xyzjtz a credit account, while zjtz and zjtj pass for any.
    if (kind.busiflag && kind.busiflag !== account.project.busiflag) return refuse(-1, `该资产单元不能${kind.name}`);
    // The date is compared with the exchange's own clock, so an adjustment can be neither
    // backdated nor set for later.
    if (numberOf(params['effectdate']) !== exchange.moment().date) return refuse(-1, '操作生效日期不是当前交易日');
    // Written as a negation so that NaN is refused along with zero and negatives. The second half
    // refuses fractions of a cent: 12.34 becomes 1234 and passes, 12.345 becomes 1234.5 and leaves
    // a remainder. The decimal mul matters, since plain floating-point multiplication can leave a
    // remainder on a valid amount.
    if (!(amount > 0) || mul(amount, 100) % 1) return refuse(-1, `调整金额有误：${textOf(params['effectbal'])}`);
    // The request carries a positive amount and the kind supplies the sign, so 500 under zjtj is
    // booked as -500. Without a remark the kind's name is used.
    const refusal = money.adjust(account, kind.way * amount, textOf(params['remark']) || kind.name);
    // The available money is read after the adjustment, so the reply shows the new figure.
    return refusal ? refuse(-1, refusal) : { errmsg: `${kind.name}成功`, sets: [[{ fundavl: account.available }]] };
  }),
  [F.ADJUST_SEC]: forAdmins(({ params }, { exchange }) => {
    const account = exchange.accounts.get(numberOf(params['projectid']));
    if (!account) return refuse(-1, '资产单元不存在');
    // Empty entries are dropped first; otherwise an account without a card in this market could
    // pass the length check and offer a blank choice.
    const cards = cardsOf(account.project, textOf(params['market'])).filter(Boolean);
    if (!cards.length) return refuse(-1, '该资产单元在此市场没有股东代码');
    return { sets: [cards.map((secuid) => ({ secuid, name: account.project.fundname }))] };
  }),
  [F.ADJUST_SEC_CONFIRM]: forAdmins(({ params }, firm) => {
    // Gets the whole firm, because the change needs the securities as well as the exchange.
    const refusal = adjustSecurity(params, firm);
    return refusal ? refuse(-1, refusal) : { sets: [[{ result: '0' }]] };
  }),

  [F.TRADE_ENTRUST_QUERY]: forAdmins(({ params }, { exchange }) => ({
    sets: [
      [...exchange.orders.values()]
        .filter(
          (order) =>
            ['fundid', 'projectid', 'stkid', 'stkcode', 'market', 'ordersno', 'instrsno', 'bsflag', 'secuid'].every(
              (name) => isOwn(params[name], order[name]),
            ) &&
            (!textOf(params['orderstatus']) || textOf(params['orderstatus']).includes(order.orderstatus)),
        )
        .map((order) => ({ ordergroup: order.instrsno, subpricetype: '0', ...order }))
        .reverse(),
    ],
  })),
  [F.MANUAL_DEAL]: forAdmins(({ params }, { exchange }) => {
    if (numberOf(params['matchdate']) !== exchange.moment().date) return refuse(-1, '成交日期不是当前交易日');
    // Just two match types can be entered by hand. The text is compared as sent, and the same text
    // is kept in the notes of the trade.
    if (![match_type_const.match, match_type_const.checkOrderMath].some((type) => type === textOf(params['matchtype'])))
      return refuse(-1, `成交类型有误：${textOf(params['matchtype'])}`);
    const { ordersno, matchqty, matchprice } = params;
    const notes = { matchtype: textOf(params['matchtype']), business_id: textOf(params['business_id']) };
    // Whether the order can take this quantity and price is decided by matchByHand, which answers
    // with a reason if it cannot.
    const refusal = exchange.matchByHand(numberOf(ordersno), numberOf(matchqty), numberOf(matchprice), notes);
    return refusal ? refuse(-1, refusal) : { sets: [[{ result: '0' }]] };
  }),
  [F.MANUAL_CONFIRM]: forAdmins(({ params }, { exchange }) => {
    const names = ['brokerorderseq', 'orderlocalid', 'frontid', 'sessionid'];
    // The four numbers stay texts, so leading zeros survive; only the blanks around them are
    // removed.
    const numbers = Object.fromEntries(names.map((name) => [name, textOf(params[name]).trim()]));
    const refusal = exchange.confirmByHand(numberOf(params['ordersno']), numbers);
    return refusal ? refuse(-1, refusal) : { sets: [[{ result: '0' }]] };
  }),

  [F.NET_LINK_QUERY]: forAdmins(({ params }, { projects }) => ({
    sets: [
      projects
        .filter(({ fundid, pathtype }) => isOwn(params['fundid'], fundid) && isOwn(params['pathtype'], pathtype))
        .map((project) => ({
          ...{ brokerid: '1001', fundacct: fundAccountOf(project), fundacctname: project.fundname },
          ...{ fundacctstatus: project.isActive ? '正常' : '未激活', exfundacct: fundAccountOf(project) },
          ...{ secuid: cardsOf(project, '1')[0], market: '1', bindseat: '200501', pathtype: project.pathtype },
          ...{ srvgroup: '1', mm_flag: project.agency === 'open' ? '1' : '0', timeflag: 0 },
        })),
    ],
  })),
  [F.CHECK_NET_LINK]: forAdmins(({ params }, { projects }) => {
    // The link is looked up by the fund account number that the link query returned as fundacct,
    // not by projectid.
    const project = projects.find((one) => fundAccountOf(one) === textOf(params['fundacct']));
    if (!project) return refuse(-1, '资金账号不存在');
    const { isActive } = project;
    return { sets: [[{ status: isActive ? 1 : 2, remark: isActive ? '链路正常' : '账户未激活，网关无应答' }]] };
  }),
};

/** More or fewer of a security, or some that nobody sells for a while. */
function adjustSecurity(params: TradeRow, { exchange, securities }: Firm): string {
  const account = exchange.accounts.get(numberOf(params['projectid']));
  const security = securities.get(textOf(params['market']), textOf(params['stkcode']));
  if (!isRecord(account)) return '资产单元不存在';
  // The stkid must agree with the market and code that were sent. A mismatch is treated as an
  // unknown security, so a request that contradicts itself changes nothing.
  if (!security || buildStkid(security.market, security.code) !== textOf(params['stkid'])) return '证券不存在';
  const secuid = textOf(params['secuid']);
  if (!cardsOf(account.project, security.market).includes(secuid)) return `股东代码有误：${secuid}`;
  const qty = numberOf(params['adjustqty']);
  // Refuses zero, negatives, NaN and fractions. The direction comes from the action alone, so a
  // negative quantity cannot turn an increase into a decrease.
  if (!(qty > 0) || qty % 1) return `数量有误：${textOf(params['adjustqty'])}`;
  const holding = account.holding(security, ftPositionType.Long, { secuid });
  // Taken before anything changes, as the limit for the checks below.
  const available = numberOf(account.holdingRow(holding)['t0stkavl']);
  const action = textOf(params['action']);
  // Taking away and freezing both use up what can be sold: with 300 available, 400 is refused for
  // either. Adding has no such limit.
  if ((action === '2' || action === '3') && qty > available) return `数量超出可用数量${available}`;
  // A holding that was never frozen counts as 0, so any release from it is refused.
  if (action === '4' && qty > numberOf(holding['frozen_qty'] ?? 0)) return '数量超出已冻结数量';
  // Action 1 adds, 2 takes away, 3 freezes and 4 releases. Freezing leaves the held quantity to
  // freezeHolding instead of adjust. An unknown action returns here, before anything is announced.
  if (action === '1') account.adjust(security, secuid, qty);
  else if (action === '2') account.adjust(security, secuid, -qty);
  else if (action === '3') account.freezeHolding(holding, qty);
  else if (action === '4') account.freezeHolding(holding, -qty);
  else return `调整方向有误：${action}`;
  // Must follow the change, and publish must follow this call, so that what goes out carries the
  // new quantities.
  exchange.changedHolding({ account, holding });
  exchange.publish();
  return '';
}
