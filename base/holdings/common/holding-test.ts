import type { Security } from '../../core/common/trade/cache';
import { isHeldToday } from '../../core/common/trade/instr-filters';
import { numberOf, textOf } from '../../core/common/trade/row';
import { isStockOptionStkType } from '../../core/common/trade/security-kinds';
import { StockTradeType } from '../../core/common/vocabulary/codes/markets';
import { PBDicts } from '../../core/common/vocabulary/pbdicts';
import type { RowTest } from '../../lists/common/list-filter';

const DELETED = '9';

export interface HoldingTestHost {
  stock(market: string, stkcode: string): Pick<Security, 'stktype' | 'trdid'> | undefined;
  /** What the page shows. */
  readonly filter?: RowTest | undefined;
  /** What its owner shows of that. Without both nothing is shown. */
  readonly filterFunc?: RowTest | undefined;
  /** One account alone. */
  readonly projectid?: unknown;
}

/** The account's whole holdings, or those of its schemes. */
export function holdingTest(host: HoldingTestHost, isCombine: boolean): RowTest {
  const tests = [host.filter, host.filterFunc].filter((test) => test !== undefined);
  return (row) => {
    const isOfScheme = Boolean(numberOf(row[PBDicts.FN_SCHEMEID]));
    if (isOfScheme !== isCombine || (isCombine && textOf(row[PBDicts.FN_SCHEMESTATUS]) === DELETED)) return false;
    if (!tests.length || !tests.every((passes) => passes(row))) return false;
    if (host.projectid !== undefined && textOf(row[PBDicts.FN_PROJECTID]) !== textOf(host.projectid)) return false;
    const security = host.stock(textOf(row[PBDicts.FN_MARKET]), textOf(row[PBDicts.FN_STKCODE]));
    if (isStockOptionStkType(textOf(row[PBDicts.FN_STKTYPE]) || (security?.stktype ?? ''))) return false;
    // what was allotted has to be paid for, whatever there is of it yet
    if (security?.trdid === StockTradeType.JK) return true;
    return isHeldToday(row, isCombine);
  };
}
