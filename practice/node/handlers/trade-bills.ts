/*
 * Lists bills page by page and lets one bill at a time be corrected. The query filters all bills
 * in memory and counts them before it cuts out the page. The correction checks the bill, its kind,
 * its security and the part that goes with the kind, then builds the row from fixed lists of
 * fields and hands it to `tradeBills.correct` with the user's number.
 */
import { parseStkid } from '../../../base/core/common/trade/markets';
import { isRecord, numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { billParts } from '../../common/trade-bills';
import { type Handlers, type Reply, refuse } from '../calls';
import { letter } from './trade';

/**
 * Compared as whole texts; an empty parameter switches its filter off.
 */
const exact = ['orgid', 'fundacct', 'tradeway', 'tradetype', 'stkid', 'bsdirection'];
const MOST = 1000;

/** Of all bills, whatever their kind. */
const common = [
  ...['tradesno', 'stkid', 'tradedate', 'tradesource', 'tradetype', 'tradeway', 'orgid', 'fundacct', 'moneytype'],
  ...['bsdirection', 'matchqty', 'matchamt', 'matchprice', 'tradefee', 'intramt', 'clearamt', 'remark'],
  ...['maxmatchprice', 'minmatchprice'],
];

export const tradeBillHandlers: Handlers = {
  [PB_LBM.INVESTTRADE_QUERY]({ params }, { tradeBills }): Reply {
    const [page, size] = [numberOf(params['current_page']), numberOf(params['page_size'])];
    // The negated form refuses NaN as well; `page < 1 || size < 1` would let it through.
    if (!(page >= 1 && size >= 1 && size <= MOST)) return refuse(-1, `分页有误：${page}/${size}`);
    // A bound that is missing or 0 leaves its side of the range open.
    const [begin, end] = [numberOf(params['begindate']) || 0, numberOf(params['enddate']) || Number.POSITIVE_INFINITY];
    const remark = textOf(params['remark']);
    const found = tradeBills.all().filter((bill) => {
      const day = Number(bill['tradedate']);
      const isMeant = exact.every((name) => !textOf(params[name]) || textOf(bill[name]) === textOf(params[name]));
      // Both bounds are inclusive. An empty `remark` filters nothing, since every text includes
      // ''.
      return isMeant && day >= begin && day <= end && textOf(bill['remark']).includes(remark);
    });
    // Page 3 at size 20 is `slice(40, 60)`. A page past the end is empty, but the total still
    // tells how many bills there are.
    return { sets: [[{ total_count: found.length }], found.slice((page - 1) * size, page * size)] };
  },

  [PB_LBM.INVESTTRADE_MANAGER]({ params, session }, { tradeBills, securities }): Reply {
    if (textOf(params['cmd']) !== 'U') return refuse(-1, `cmd有误：${textOf(params['cmd'])}`);
    const known = tradeBills.get(params['tradesno']);
    if (!known) return refuse(-1, `票据不存在：${textOf(params['tradesno'])}`);
    const part = billParts[textOf(params['tradetype'])];
    if (!part) return refuse(-1, `tradetype有误：${textOf(params['tradetype'])}`);
    const id = parseStkid(textOf(params['stkid']));
    const security = id && securities.get(id.market, id.stkcode);
    if (!security) return refuse(-1, `证券不存在：${textOf(params['stkid'])}`);
    // Parts are told apart by identity, so one that belongs to another kind is refused even if the
    // right one is there as well.
    const given = Object.values(billParts).filter(({ name }) => isRecord(params[name]));
    if (given.some((one) => one !== part)) return refuse(-1, `${given[0]!.name}与交易类型不符`);
    const own = params[part.name];
    if (!isRecord(own)) return refuse(-1, `缺少${part.name}`);
    // Later spreads win: market, code and name come from the known security, and `tradesno` from
    // the stored bill, whatever the request says of them. Fields the request lacks are set to
    // undefined.
    const bill: TradeRow = {
      ...Object.fromEntries(common.map((name) => [name, params[name]])),
      ...Object.fromEntries(part.fields.map((name) => [name, own[name]])),
      ...{ market: security.market, stkcode: security.code, stkname: security.name, tradesno: known['tradesno'] },
      ...{ direction: letter(params['direction']), hedgeflag: letter(params['hedgeflag']) },
    };
    tradeBills.correct(bill, session.user.uid);
    return { sets: [[]] };
  },
};
