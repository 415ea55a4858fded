import { type AtpKind, asset_path_type, atpQuestions, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import type { QueryValues } from '../../common/query-form';
import { htsQuestions } from './hts-day';
import { contractsExport } from './outside-contracts';
import { accountOf, askedOf, type OutsideCounter, type OutsideHost } from './outside-counters';

// Whole lists are too much to ask a counter for: the firm writes them, and the download centre has the files.

export type OutsideList = AtpKind | 'contracts';

const interfaces: Readonly<Record<OutsideCounter, Readonly<Record<OutsideList, number>>>> = {
  ATP: {
    orders: PB_LBM.ATP_TRADE_ORDER_TODAY_EXPORT,
    matches: PB_LBM.ATP_TRADE_MATCH_TODAY_EXPORT,
    contracts: PB_LBM.ATP_MARGIN_CONTRACT_EXPORT,
  },
  HTS: {
    orders: PB_LBM.HTS_TRADE_ORDER_TODAY_EXPORT,
    matches: PB_LBM.HTS_TRADE_MATCH_TODAY_EXPORT,
    contracts: PB_LBM.HTS_MARGIN_CONTRACT_EXPORT,
  },
};

/** The counters' own words: one of the messages has a blank that the others haven't. */
export const exportMessage = ([counter, list]: readonly [OutsideCounter, OutsideList]): string =>
  `由于${counter}${counter === 'HTS' && list === 'matches' ? ' ' : ''}全量数据量较大，所需下载时间较长，文件导出进度请在【下载中心】菜单内查阅。`;

/** What the query system is asked to write. */
export function exportRequest(
  host: OutsideHost,
  [counter, list]: readonly [OutsideCounter, OutsideList],
  values: QueryValues,
  { fileType, filePath }: { readonly fileType: string; readonly filePath: string },
) {
  const fundacct = textOf(accountOf(host, values)['fundacct']);
  const body: TradeRow = {
    ...(counter === 'ATP' && { pathtype: asset_path_type.ATP }),
    ...(list === 'contracts' ? contractsExport(counter, values) : dayExport(counter, list, values)),
    ...{ fundacct, downloadFlag: true, fileSuffix: fileType, custPath: filePath },
  };
  return { system_id: PB_LBM.VELTA_QRY, interface_id: interfaces[counter][list], body };
}

function dayExport(counter: OutsideCounter, kind: AtpKind, values: QueryValues): TradeRow {
  const { isOpen, ...asked } = askedOf(values);
  return {
    businessid: (counter === 'ATP' ? atpQuestions : htsQuestions)[kind],
    ...{ ...asked, position_str: '0', return_seq: 2 },
    ...(kind === 'orders' && { order_query_condition: isOpen ? 1 : 0 }),
  };
}
