import type { Ask } from '../../backend/common/ask';
import { processLog } from '../../core/common/process-log';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { asset_path_type } from '../../core/common/vocabulary/codes';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { allPages } from '../../lists/common/paged-rows';
import { counterFunction, counterParams, type KeptAccount } from './counters';

// What an account has borrowed of the securities that the firm keeps for it alone, and what of it falls due.

const BUSINESS = 525594;
const PAGE = 50;
const MOST_ROWS = 10_000;
const NO_PLACE = '柜台未说明其后是否还有记录，可能不完整';
const fields = [
  ...['stock_code', 'stock_name', 'exchange_type', 'due_amount', 'slo_enable_quota', 'short_amount'],
  ...['sipf_current_amount', 'position_str'],
];

export interface SpecialGaps {
  rows: TradeRow[];
  /** Why there may be more of them: '' when these are all. */
  error: string;
}

interface GapQuery {
  asset: KeptAccount | undefined;
  /** Where to go on, and how many pages more to ask for. */
  position_str?: string;
  count?: number;
  request_num?: number;
  /** Of one security alone. */
  stkcode?: string;
}

export async function getPrivateContractInfo(
  ask: Ask,
  { asset, position_str = '', count = 100, request_num = PAGE, stkcode = '' }: GapQuery,
): Promise<SpecialGaps> {
  const gaps: SpecialGaps = { rows: [], error: '' };
  if (!asset) return gaps;
  if (asset.pathtype === asset_path_type.ATP) {
    const { fundacct, pathtype } = asset;
    const params = { businessid: BUSINESS, fundacct, pathtype, query_times: MOST_ROWS, request_num: PAGE };
    const { errcode, errmsg, data } = await ask(PB_LBM.DATAQUERY_CONTRACT_SPECIALFLOW_ATP, params);
    const isWanted = (row: TradeRow) => !stkcode || row['stock_code'] === stkcode;
    // it goes on by itself; as many as one page has may be all that it gave
    const error = data.length === PAGE ? `柜台只返回了前${PAGE}条` : '';
    if (errcode === 0) return { rows: data.filter(isWanted), error };
    processLog.warn('[空头仓][ATP专项缺口数量查询失败]', fundacct, errmsg);
  }
  const funcid = counterFunction(asset);
  if (!funcid) return gaps;
  const counters = { fund_account: asset['exfundacct'], action_in: '1', ...(stkcode && { stock_code: stkcode }) };
  const question = counterParams(asset, { businessid: BUSINESS, counters, fields });
  let size = request_num;
  const readPage = async (position?: string) => {
    const asked = { ...question, request_num: size, position_str: position };
    const { errcode, errmsg, data } = await ask(funcid, asked);
    if (errcode !== 0) throw new Error(errmsg || String(errcode));
    const isFull = data.length >= size;
    const next = isFull ? textOf(data.at(-1)?.['position_str']) || undefined : undefined;
    size = PAGE;
    return { rows: data, next, ...(isFull && !next && { note: NO_PLACE }) };
  };
  const { rows, missing, notes } = await allPages(readPage, { from: position_str, most: count + 1 });
  return { rows, error: [missing, ...notes].filter(Boolean).join('；') };
}

/** One answer an account, in their order. */
export function getAllPrivateContractInfo(ask: Ask, assets: readonly KeptAccount[]): Promise<SpecialGaps[]> {
  return Promise.all(assets.map((asset) => getPrivateContractInfo(ask, { asset })));
}
