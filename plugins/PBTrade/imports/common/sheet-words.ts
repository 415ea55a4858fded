import { Dict, isBlankValue, marketType, type TradeRow, textOf } from '@ob/trade';

// What people write into sheets, and the codes that it stands for.

const { sz, sh, NT, ggt, szgt } = marketType;
const codesOfMarkets: Readonly<Record<string, string>> = {
  ...{ 沪市: sh, 上交所: sh, 上海: sh, 深市: sz, 深交所: sz, 深圳: sz, 京市: NT, 北交所: NT, 北京: NT },
  ...{ 沪港通: ggt, 深港通: szgt },
};

export const marketOf = (text: unknown): string => codesOfMarkets[textOf(text)] ?? '';

/** The code that a caption of a dictionary stands for. */
export function codeOf(dictionary: Readonly<Record<string, unknown>>, text: unknown): string {
  const wanted = textOf(text);
  return Object.entries(dictionary).find(([, caption]) => caption === wanted)?.[0] ?? '';
}

export const priceModeOf = (text: unknown): string => codeOf(Dict.price_mode, text || '限价');

export const isNumber = (value: unknown): boolean => !isBlankValue(value) && Number.isFinite(Number(value));

const DIGITS = 6;

/** Spreadsheets take 000001 for a number unless they are told that it is a text. Codes in Hong Kong have five digits. */
export function wholeCode(code: unknown, market: string): string {
  const text = textOf(code);
  const digits = market === ggt || market === szgt ? DIGITS - 1 : DIGITS;
  return market && /^\d+$/.test(text) ? text.padStart(digits, '0') : text;
}

/** Who the other side is, by the codes that the exchange knows. */
export const partnerText = ({ trdrivaltrader, trdrivalinvestor, trdrivalcompany }: TradeRow): string =>
  [trdrivaltrader, trdrivalinvestor || trdrivalcompany].map(textOf).filter(Boolean).join(' ');
