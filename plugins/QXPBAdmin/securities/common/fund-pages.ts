/*
 * Describes the query pages for ETFs, their constituents and products as data, and turns one ETF
 * row into labelled facts. Grids get dictionaries and percent scaling through their column
 * definitions, while the facts are multiplied and named directly. Both follow the same
 * `dictionaries` and `fractions`, so a new coded or fractional ETF field has to be entered there
 * to read alike in both.
 */
import { captionText, Dict, FundTradeStateCn, mul, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import type { LbmoutField } from '../../forms/common/definitions';
import { writtenPage } from '../../forms/common/written-page';
import { constituentFields, etfFields, fundDictionaries } from './fund-fields';

// ETFs with their baskets, and products, as the firm knows them.

const markets = '0|深圳;1|上海;8|沪港通;G|深港通;9|北京';
const isYes = '0|否;1|是';
/**
 * Builds the same 'code|text;code|text' form as the lists above, so no text may contain either
 * separator.
 */
const tradeStates = Object.entries(FundTradeStateCn)
  .map(([code, { text }]) => `${code}|${text}`)
  .join(';');
const dictionaries: Readonly<Record<string, string>> = {
  ...{ market: markets, stkmic: markets, chaneltype: '900001', publish: isYes, rtgsflag: isYes },
  ...{ phycrtredp: isYes, tradestate: tradeStates, ex_tradestate: tradeStates },
  etftype: Object.keys(Dict.ETFType)
    .map((code) => `${code}|${captionText(Dict.ETFType, code)}`)
    .join(';'),
};

/** The firm tells fractions, their captions say percents. */
const fractions = new Set(['maxcashratio', 'overpricerate', 'dispricerate']);

/**
 * Every name must be a key of `captions`, and the columns keep the order of `names`. For example,
 * ofname gets width 16, ofcode 12, and updatedate a date format. Scale 2 shows 0.1 as 10.
 */
const columns = (captions: Readonly<Record<string, string>>, names = Object.keys(captions)): LbmoutField[] =>
  names.map((fieldname) => ({
    ...{ fieldname, displayname: captions[fieldname]!, dictitem: dictionaries[fieldname] ?? '' },
    ...{ displaywidth: fieldname.endsWith('name') ? 16 : 12, scale: fractions.has(fieldname) ? 2 : 0 },
    ...(fieldname.endsWith('date') && { displayformat: 'Y-M-D' }),
  }));

/**
 * The grid's selection from etfFields; `etfFacts` goes through all of them.
 */
const listed = [
  'market',
  'ofcode',
  'ofname',
  'etftype',
  'chaneltype',
  'tradeunit',
  'totalrecordnum',
  'tradestate',
  'updatedate',
];

export const etfPage = writtenPage({
  ...{ key: 'EtfBaseInfo', title: 'ETF基本信息', columns: columns(etfFields, listed), hasExport: true },
  query: { caption: '查询', funcid: PB_LBM.QUERY_ETF_BASE_INFO },
  tree: { field: 'market', title: '全部市场' },
});

export const constituentsPage = writtenPage({
  ...{ key: 'EtfConstituents', title: 'ETF成分股', columns: columns(constituentFields), hasExport: true },
  query: { caption: '查询', funcid: PB_LBM.QUERY_ETF_DETAIL_INFO_SIMPLE },
});

/** All that is known of one, in its order. */
export function etfFacts(row: TradeRow, nameOf: (dictitem: string, code: unknown) => string) {
  const said = (field: string) => {
    const told = textOf(row[field]);
    // '0.5' becomes '50'. An empty value is not multiplied, so it ends as '-' and not as a number.
    const value = fractions.has(field) && told ? textOf(mul(told, 100)) : told;
    const dictitem = dictionaries[field];
    // A code that the dictionary can't name is shown as it is.
    return (dictitem && nameOf(dictitem, value)) || value;
  };
  return Object.entries(etfFields).map(([field, label]) => ({ field, label, value: said(field) || '-' }));
}

const productCaptions = {
  ...{ fundid: '产品代码', fundname: '产品名称', fullname: '产品全称', fundcode: '备案编码', orgid: '所属机构' },
  ...{ fundtype: '产品类型', status: '状态', operation_tags: '运营标识', opendate: '成立日期', enddate: '到期日期' },
};

/**
 * `columns` looks names up in the ETF dictionaries, so each dictitem is replaced here: status, for
 * instance, takes its entry from fundDictionaries, or none.
 */
export const productPage = writtenPage({
  ...{ key: 'FundBaseInfo', title: '产品信息', hasExport: true },
  columns: columns(productCaptions).map((column) => ({
    ...column,
    dictitem: column.fieldname === 'orgid' ? '@org' : (fundDictionaries[column.fieldname] ?? ''),
  })),
  query: { caption: '查询', funcid: PB_LBM.CACHE_FUND },
});
