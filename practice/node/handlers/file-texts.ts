/*
 * Turns the text of an order file into instructions or cancellations and reports the outcome row
 * by row. Both handlers go through one function that parses the file, checks version, columns and
 * rows, and runs the handler's own step only when all of that holds. Placing gathers rows into
 * groups and hands each group on as one instruction, while cancelling takes rows one at a time.
 * The file's local numbers travel in the FileTrade section of ori_paramvalue strings.
 */
import { toStkAlgoParam } from '../../../base/core/common/trade/file-algo-params';
import { getPbPriceType } from '../../../base/core/common/trade/futures';
import { buildStkid, isFtMarket } from '../../../base/core/common/trade/markets';
import { OriParamValue } from '../../../base/core/common/trade/ori-param-value';
import { getInstrStkKeyID } from '../../../base/core/common/trade/record-keys';
import { isRecord, numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import {
  fund_info_fundswitch,
  instr_sub_type_const,
  instrSource,
  PB_GSDT_InstrType,
} from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { switchesOf } from '../../common/base-info/accounts';
import { inParts, readOrderFile } from '../../common/order-file';
import { type Answered, type Handlers, refuse } from '../calls';
import type { Firm } from '../firm';
import { cancelOfFile, NO_RIGHT, orders, placeInstructions, type UserCall } from './trade';

// Order files that terminals hand on as they are. Each row is checked as any instruction is, and the answer comes in parts.
// A row that is sent twice is taken twice.

export const fileTextHandlers: Handlers = {
  [PB_LBM.INSTR_ORDER_MULTI_MIN]: (call, firm) =>
    answered(call, ['projectid', 'local_report_no', 'market', 'stkcode', 'bsflag', 'qty'], (rows) => {
      const groups = new Map<unknown, TradeRow[]>();
      for (const row of rows) {
        // Rows with a group number share a key per project. A row without one is its own key,
        // compared by identity, so it stays alone even beside a row with equal values. The Map
        // keeps the order of first appearance: rows A (group 1), B (none), C (group 1) are placed
        // and answered as A, C, B.
        const key = row['local_group_no'] ? `${row['projectid']},${row['local_group_no']}` : row;
        groups.set(key, [...(groups.get(key) ?? []), row]);
      }
      return [...groups.values()].flatMap((group) => place(call, firm, group));
    }),

  [PB_LBM.INSTR_ORDER_CANCEL_MULTI_MIN]: (call, firm) =>
    answered(call, ['projectid', 'local_cancel_no', 'group_flag', 'local_no'], (rows) =>
      rows.map((row) => cancel(call, firm, row)),
    ),
};

/** Why a row failed, or '' and what became of it. */
interface Told extends TradeRow {
  errmsg: string;
}

function answered(
  { params }: UserCall,
  columns: readonly string[],
  carryOut: (rows: readonly TradeRow[]) => readonly Told[],
): Answered {
  const { headers, rows } = readOrderFile(textOf(params.file_content));
  const version = numberOf(params.version) || 0;
  if (version !== 0 && version !== 30) return refuse(-1, `不支持的文件版本${version}`);
  const missing = columns.filter((name) => !headers.includes(name));
  if (missing.length) return refuse(-1, `文件缺少列${missing.join('、')}`);
  if (!rows.length) return refuse(-1, '文件没有数据行');
  // carryOut has effects, so it runs after all the checks: a file refused above has placed or
  // cancelled nothing.
  const parts = inParts(carryOut(rows));
  // anscnt is the number of parts, not of rows. The row's own fields are spread last and win over
  // these.
  return parts.map((part) => ({
    sets: [
      part.map((row) => ({ anscnt: parts.length, result: row.errmsg ? 0 : 1, errno: row.errmsg ? -1 : 0, ...row })),
    ],
  }));
}

/** One instruction: a row, or all rows of a group. */
function place(call: UserCall, firm: Firm, rows: readonly TradeRow[]): Told[] {
  // The first row speaks for the group: its number, name and algo_type decide the type and subtype
  // for all rows.
  const [first = {}] = rows;
  const { local_group_no = '', local_group_name = '' } = first;
  // Fields already in the caller's FileTrade section are kept; group number and name are added
  // just for a grouped order.
  const ofFile = fileTradeOf(call.params.ori_paramvalue);
  const ori_paramvalue = withFileTrade(call.params.ori_paramvalue, {
    ...ofFile,
    ...(local_group_no ? { local_group_no, local_group_name } : {}),
  });
  const params = {
    instrtype: local_group_no ? PB_GSDT_InstrType.Combine : PB_GSDT_InstrType.Single,
    ...{ instrsource: instrSource.fileOrder, ori_paramvalue, local_group_no },
    instrsubtype: first['algo_type'] ? instr_sub_type_const.algo : instr_sub_type_const.instr,
    instrstkpack_list: rows.map((row) => lineOf(row, String(firm.clock.today))),
  };
  const { errmsg = '', sets = [] } = placeInstructions({ ...call, params }, firm);
  const placed = sets[0] as readonly TradeRow[] | undefined;
  return rows.map((row, at) => {
    // Results are matched by index, so placeInstructions must answer in the order of
    // instrstkpack_list. A row's own errmsg wins, and the overall one stands in where the row has
    // none, as when no set came back.
    const { instrsno, errmsg: refusal = errmsg } = placed?.[at] ?? {};
    const { projectid, local_report_no } = row;
    const told = { projectid, local_report_no, local_group_no, local_group_name, ori_paramvalue };
    if (refusal) return { ...told, errmsg: textOf(refusal) };
    const stkid = buildStkid(textOf(row['market']), textOf(row['stkcode']));
    const key = { instrsno, instrsnomodi: 0, stkid };
    return { ...told, ...key, errmsg: '', instr_no: instrsno, instrstk_no: getInstrStkKeyID(key) };
  });
}

function lineOf(row: TradeRow, today: string): TradeRow {
  const text = (name: string) => textOf(row[name]);
  const strategy_id = text('algo_type');
  const algorithm = strategy_id ? toStkAlgoParam(row, today) : undefined;
  // With an algorithm, its mode and price go before the file's columns, and for futures the price
  // type below is derived from that mode.
  const pricemode = algorithm?.price_mode ?? text('price_mode');
  const [market, price_type] = [text('market'), text('price_type')];
  return {
    ...{ projectid: row['projectid'], market, stkcode: text('stkcode'), bsflag: text('bsflag'), pricemode },
    realpricetype: isFtMarket(market) ? getPbPriceType(pricemode, price_type, market) : price_type,
    ...{ price: Number(algorithm?.price ?? text('price')) || 0, instrqty: Number(text('qty')) || 0 },
    ...{ hedgeflag: text('hedgeflag'), credit_flag: text('credit_flag'), local_report_no: text('local_report_no') },
    ori_paramvalue: withFileTrade('', { local_report_no: text('local_report_no') }),
    strategy_id: numberOf(strategy_id) || 0,
    ...(algorithm && { paramvalue: JSON.stringify({ StkAlgoParam: algorithm.params }) }),
  };
}

function cancel({ params, session }: UserCall, { exchange, projects }: Firm, row: TradeRow): Told {
  const { local_cancel_no, group_flag, local_no } = row;
  const projectid = numberOf(row['projectid']);
  // Flag 1 addresses a group, other values a single row. The flag is checked further down, so the
  // answer to an invalid one names local_report_no.
  const number = group_flag === '1' ? { local_group_no: local_no } : { local_report_no: local_no };
  const told = { projectid: row['projectid'], ...number, ori_paramvalue: params.ori_paramvalue };
  const fundid = projects.find((project) => project.projectid === projectid)?.fundid ?? 0;
  if (!orders(session, projectid)) return { ...told, errmsg: NO_RIGHT };
  if (!switchesOf(fundid).includes(fund_info_fundswitch.permit_fo_instr_cancel)) {
    return { ...told, errmsg: '资产单元不具备文件单撤单权限' };
  }
  if (group_flag !== '0' && group_flag !== '1') return { ...told, errmsg: `批量标识${textOf(group_flag)}不合法` };
  // Merges the cancel number into the notes already there, so that their other FileTrade fields
  // survive.
  const notes = ({ ori_param_value_instr_stk: before }: TradeRow) => ({
    ori_param_value_instr_stk: withFileTrade(before, { ...fileTradeOf(before), local_cancel_no }),
  });
  const refused = cancelOfFile(exchange, projectid, number, notes).find(({ errmsg }) => errmsg);
  return { ...told, errmsg: refused?.errmsg ?? '' };
}

const fileTradeOf = (params: unknown): TradeRow => {
  // A section that is missing or no record reads as {}, so callers can spread it.
  const group = OriParamValue.getVal(textOf(params), OriParamValue.Module.FileTrade);
  return isRecord(group) ? group : {};
};
const withFileTrade = (params: unknown, group: TradeRow): string =>
  OriParamValue.setVal(textOf(params), OriParamValue.Module.FileTrade, group);
