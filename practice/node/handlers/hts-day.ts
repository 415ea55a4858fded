/*
 * Lists today's orders or matches of one HTS account, page by page. The businessid decides which
 * of the two is read from the exchange; rows are filtered in the exchange's own fields, then
 * turned into the counter's form, then filtered by flag and cut to a page.
 */
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { asset_path_type } from '../../../base/core/common/vocabulary/codes';
import { htsMarkets, htsMatch, htsOrder } from '../../common/hts-day';
import type { Project } from '../../common/seed-projects';
import { type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';

const HTS_ORDERS = 611002;
const HTS_MATCHES = 611003;

/** What the HTS counter has of today. Nothing where another question was asked. */
export function htsDay(params: TradeRow, asked: TradeRow, project: Project, { exchange }: Firm): Reply | undefined {
  const businessid = numberOf(params['businessid']);
  // Undefined isn't a refusal: it comes before any check of the account, so that the caller can
  // try other answers.
  if (businessid !== HTS_ORDERS && businessid !== HTS_MATCHES) return undefined;
  if (project.pathtype !== asset_path_type.hts) return refuse(-1, '资金账户不在HTS柜台');
  const { jys, wth, stkcode, type } = texts(asked, 'jys', 'wth', 'stkcode', 'type');
  if (jys && !Object.values(htsMarkets).includes(jys)) return refuse(-1, `交易所(jys)不正确：${jys}`);
  const isMeant = (row: TradeRow) =>
    row['projectid'] === project.projectid &&
    (!jys || htsMarkets[textOf(row['market'])] === jys) &&
    (!wth || row['orderlocalid'] === wth) &&
    (!stkcode || row['stkcode'] === stkcode);
  // Filtering has to come before the conversion, because isMeant reads projectid and market as the
  // exchange keeps them.
  const rows =
    businessid === HTS_ORDERS
      ? [...exchange.orders.values()].filter(isMeant).map((order) => htsOrder(project, order))
      : [...exchange.matches.values()].filter(isMeant).map((match) => htsMatch(project, match));
  // Type '1' leaves out rows whose order_flag is '1'; any other type keeps them all.
  const wanted = rows.filter(({ order_flag }) => type !== '1' || order_flag !== '1');
  const from = numberOf(params['position_str']) || 0;
  const page = wanted.slice(from, from + (numberOf(params['request_num']) || wanted.length));
  // The index runs on across pages: with position_str 20 and request_num 10 the rows get 21 to 30,
  // and the last one, 30, is the position to ask from next. Without request_num the page takes all
  // that is left.
  return { sets: [page.map((row, index) => ({ ...row, browindex: from + index + 1 }))] };
}
