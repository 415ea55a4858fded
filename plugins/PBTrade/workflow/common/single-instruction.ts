/*
 * Turns a form's values into a request: the fields of the security become a dataset of one row
 * under `instrstk`, next to the fields that hold for the whole request.
 */
import { getPbPriceType, isFtMarket, isRecord, type TradeRow, textOf, toDataset } from '@ob/trade';

/**
 * Taken from `params` by name. `schemeid` is also in the security's row, but there it comes from
 * `input`.
 */
const copied = [
  ...['instrflag', 'instrtype', 'instrsubtype', 'bsflagctrl', 'targettype', 'targetvalue', 'businclass', 'remark'],
  ...['instrsource', 'offsettype', 'offset', 'queryparam', 'newscheme', 'schemeid', 'schemename', 'td_close'],
];

/** The request for an instruction of one security, from a form's values and what holds for the whole request. */
export function createInstrStockDataSingle(input: TradeRow, params: TradeRow): TradeRow {
  const { fund, pricemode, pricetype, price, qty, amt, stkcode, hedgeflag, bsflag, algostatus, algoparam } = input;
  const market = textOf(input['market']);
  // A fund that is no record leaves both ids undefined instead of throwing.
  const account = isRecord(fund) ? fund : {};
  const realpricetype = isFtMarket(market) ? getPbPriceType(textOf(pricemode), textOf(pricetype), market) : pricetype;
  // Its keys become the columns and its values the row, so both stay in the same order. With `||`,
  // an empty text gets the default just as a missing value does.
  const row = {
    ...{ projectid: account['projectid'], combid: account['combid'], pricemode, realpricetype, price },
    ...{ instrqty: qty, instramt: amt || 0, market, stkcode, hedgeflag: hedgeflag || '0', bsflag },
    ...{ algostatus: algostatus || '1', algoparam: JSON.stringify(algoparam ?? {}) },
    ...{ schemeid: input['schemeid'] || 0, applyqty1: input['applyqty1'] || 0 },
  };
  return {
    ...Object.fromEntries(copied.map((name) => [name, params[name]])),
    instrstk: toDataset(Object.keys(row), [Object.values(row)]),
  };
}
