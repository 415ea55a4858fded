/*
 * Answers one page of an account's orders or trades at the ATP counter. The businessid chooses
 * between the two maps of the exchange; the rows are then filtered, turned round and cut to a
 * page. An undefined reply means the question was not one of these two, which leaves the caller
 * free to answer it.
 */
import { asset_path_type } from '../../../base/core/common/vocabulary/codes';
import { atpQuestions } from '../../../base/lists/common/atp-day';
import { atpMatch, atpOrder } from '../../common/atp-day';
import type { Project } from '../../common/seed-projects';
import { type Call, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';

const PAGE = 100;

/** Today's orders or trades of an account, the latest first. Nothing where another question was asked. */
export function atpDay({ params }: Call, project: Project, { exchange }: Firm): Reply | undefined {
  const { businessid, market, stkcode, entrust_no, position_str } = texts(
    params,
    ...(['businessid', 'market', 'stkcode', 'entrust_no', 'position_str'] as const),
  );
  const isOfOrders = Number(businessid) === atpQuestions.orders;
  if (!isOfOrders && Number(businessid) !== atpQuestions.matches) return undefined;
  if (project.pathtype !== asset_path_type.ATP) return refuse(-1, '资金账户不在ATP柜台');
  // The position is the count of rows to skip, so only digits pass and an empty one is refused.
  if (!/^\d+$/.test(position_str)) return refuse(-1, `定位串(position_str)不正确：${position_str}`);
  const isMeant = (row: { projectid: number; [field: string]: unknown }) =>
    row.projectid === project.projectid &&
    (!market || row.market === market) &&
    (!stkcode || row.stkcode === stkcode) &&
    (!entrust_no || row.orderlocalid === entrust_no);
  const rows = isOfOrders
    ? [...exchange.orders.values()].filter(isMeant).map((order) => atpOrder(project, order))
    : [...exchange.matches.values()].filter(isMeant).map((match) => atpMatch(project, match));
  const isOpen = Number(params.order_query_condition) === 1;
  const wanted = rows.reverse().filter(({ order_flag }) => !isOpen || order_flag !== '1');
  const from = Number(position_str);
  // total_num counts what is left after filtering but before the cut: with 250 rows, position 200
  // gives the last 50, each saying 250.
  return { sets: [wanted.slice(from, from + PAGE).map((row) => ({ ...row, total_num: wanted.length }))] };
}
