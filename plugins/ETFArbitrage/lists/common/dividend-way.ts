import { numberOf, PB_LBM, TIMED_OUT, type Told, type TradeRow, textOf } from '@ob/trade';

// What becomes of the dividends of a fund: more shares, or money. A change waits until the fund's company has confirmed it.

export const dividendWays = [
  { value: '0', label: '红利再投' },
  { value: '1', label: '现金分红' },
] as const;
const labelOf = (value: string | undefined) => dividendWays.find((way) => way.value === value)?.label;

/** "0,1": the way now, and the one that was asked for. */
export function dividendText(value: unknown): string {
  const [now, asked] = textOf(value).split(',');
  if (asked !== undefined) return labelOf(asked) ? `${labelOf(asked)}(待确认)` : '-';
  return labelOf(now) ?? '-';
}

/** Asked for while another is confirmed. */
export const waitingWay = (before: unknown, asked: string): string => `${textOf(before).split(',')[0] || '0'},${asked}`;

/** On which a choice begins. */
export function firstChoice(value: unknown): string {
  const last = textOf(value).split(',').at(-1);
  return labelOf(last) ? last! : '0';
}

/** Some products have no such choice. */
export function hasDividendWay({ secutype, assetstype }: TradeRow): boolean {
  const kind = numberOf(secutype);
  return !(kind > 6000 && kind < 7000 && textOf(assetstype) === '2');
}

export const dividendRequest = (row: TradeRow, fundacct: unknown, dividend_way: string) =>
  [PB_LBM.BONUS_WAY, { fundacct: textOf(fundacct), prod_code: row['stkcode'], dividend_way }] as const;

/** What users are told of the answer. */
export function dividendOutcome(row: TradeRow, way: string, { errcode, errmsg, data }: Told): string {
  const fund = `“${textOf(row['stkcode'])} ${textOf(row['stkname'])}”`;
  if (errcode === TIMED_OUT) return `${fund}基金分红设置没有应答，结果未知，请稍后以持仓所示为准。`;
  if (errcode !== 0) return `${fund}基金分红设置失败,失败原因:${errmsg}。`;
  const day = textOf(data[0]?.['effective_date']);
  const date = /^\d{8}$/.test(day) ? `${day.slice(4, 6)}月${day.slice(6)}日` : '';
  return `${fund}基金分红设置为“${labelOf(way)}”成功${date && `，预计在${date}生效`}。`;
}
