import { formatDate } from '../../../base/core/common/date';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { marketType, marketTypeForHS, stkType_const } from '../../../base/core/common/vocabulary/codes';
import { PB_MENU } from '../../../base/core/common/vocabulary/menus';
import type { Securities, Security } from '../securities';
import type { Project } from '../seed-projects';

// Short lists that a terminal loads beside the login: securities with a warning, the calendar, how orders are split.

const exchanges = new Map(
  Object.entries(marketTypeForHS).map(([name, code]) => [marketType[name as keyof typeof marketType] as string, code]),
);

/** As the risk lists name a security. */
const risky = ({ market, code, name }: Security, kind = '1'): TradeRow => ({
  ...{ stock_code: code, stock_name: name, market, exchange_type: exchanges.get(market) },
  key_monitor_stock_type: kind,
});

export function reitsRows(securities: Securities): TradeRow[] {
  return securities.of(({ stktype }) => stktype === stkType_const.reits).map((security) => risky(security));
}

/** Shares whose codes end in 66. */
export function monitoredRows(securities: Securities): TradeRow[] {
  const watched = securities.of(({ code, stktype }) => stktype === stkType_const.gp && code.endsWith('66'));
  return watched.map((security, index) => risky(security, index % 2 ? '2' : '1'));
}

const reasons = ['连续三日涨幅偏离30%', '换手率异常', '单日大额申报撤单'];

/** As the exchanges tell users of them, in words. */
export function watchedRows(securities: Securities, now: number): TradeRow[] {
  const day = (days: number) => formatDate('yyyy-MM-dd', now + days * 86_400_000);
  return monitoredRows(securities)
    .filter((_row, index) => index % 8 === 0)
    .map(({ stock_code, stock_name, market }, index) => ({
      ...{ stock_code, stock_name, exchange_type: market === marketType.sh ? '沪' : '深' },
      ...{ key_monitor_stock_type: reasons[index % reasons.length] },
      ...{ monitor_start_date: day(-1 - index), monitor_end_date: day(9 - index) },
    }));
}

/** Their board secretary is a client of a few projects. */
export function secretaryRows(projects: readonly Project[]): TradeRow[] {
  return projects
    .filter(({ projectid }) => projectid % 130 === 100)
    .map(({ projectid }) => ({ projectid, stkcode: '600000', market: marketType.sh }));
}

const events = [
  ['1', '股票', '11', '新股', '1101', '新股申购', PB_MENU.IPO_INST],
  ['1', '股票', '12', '权益', '1201', '分红派息', PB_MENU.PREFERRED_STOCK_DIVIDEND],
  ['1', '股票', '12', '权益', '1202', '配股缴款', PB_MENU.DATAQUERY_SECURITYINFO_STOCKALLOTMENTPAYMENT],
  ['2', '债券', '21', '转债', '2101', '转债申购', PB_MENU.IPO_INST],
  ['3', '基金', '31', '基金', '4114', '基金分红', PB_MENU.INVESTMENT_CALENDAR],
  ['8', '非交易事件', '81', '节假日', '8101', '休市安排', PB_MENU.INVESTMENT_CALENDAR],
  ['9', '自定义事件', '91', '自定义', '9101', '自定义事件', PB_MENU.INVESTMENT_CALENDAR],
] as const;

export const eventTypeRows: readonly TradeRow[] = events.map(
  ([category, top, subbusitype, middle, subeventtype, title, goto_menuid]) => ({
    ...{ category, subbusitype, subeventtype, is_remind: '1', goto_menuid },
    translate: { category: top, subbusitype: middle, subeventtype: title },
  }),
);

/** What the user's organisation has set for two kinds of securities; the terminal knows the rest. */
export const orderSplitRows: readonly TradeRow[] = ['StockZB', 'Fund'].flatMap((subfuncname, sno) =>
  Object.entries({ isopen: '0', splitmode: '1', baseqty: '500000.0000', fixqty: '500000.0000' }).map(
    ([paramname, paramvalue]) => ({ sno: sno + 1, subfuncname, paramname, paramvalue }),
  ),
);

/** Why the firm doesn't split by these values, or ''. */
export function splitFault(row: TradeRow): string {
  const { subfuncname, isopen, splitmode } = row;
  const [base, fixed, least, most] = ['baseqty', 'fixqty', 'minqty', 'maxqty'].map((name) => numberOf(row[name]));
  const at = `subfuncname=${textOf(subfuncname)}`;
  if (!textOf(subfuncname)) return 'subfuncname不能为空';
  if (isopen !== '0' && isopen !== '1') return `${at} isopen不正确`;
  if (isopen === '0') return '';
  if (!(base! >= 10_000)) return `${at} baseqty不正确`;
  if (splitmode === '1') return fixed! >= 200 && fixed! <= base! && fixed! % 100 === 0 ? '' : `${at} fixqty不正确`;
  if (splitmode !== '2') return `${at} splitmode不正确`;
  return least! >= 200 && least! <= most! && most! <= base! ? '' : `${at} minqty、maxqty不正确`;
}

/** What the numbers of refusals are called in files for other programs. */
export const businessErrorRows: readonly TradeRow[] = [{ errno: '-1', errname: '999', errmsg: '业务处理失败' }];
