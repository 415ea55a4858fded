/*
 * Builds, for each kind of order business, the part of a list's description that differs: cell
 * values, classes, widths and an adjust step that adds or replaces fields of a row. The kinds
 * share one set of values from orderValues, and the agreed kind extends the one for shares. Its
 * adjust step also merges the order with the instruction it came from, which the host looks up by
 * id. In these merges the later spread wins, so their order decides which source a field is taken
 * from.
 */
import { formatPercent } from '../../core/common/format';
import { isRepurchaseBusinessType } from '../../core/common/trade/flags';
import { getBuySellAndDirection } from '../../core/common/trade/futures';
import { getPassthroughParameFromInstr, OriParamValue } from '../../core/common/trade/ori-param-value';
import { isRecord, numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { Dict } from '../../core/common/vocabulary/captions';
import { FixedIncomeType } from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { BusinessType } from '../../core/common/vocabulary/trade-types';
import {
  changeDataByBond,
  futuresSideClass,
  isSHFixIncomeClickMatch,
  isSZFixIncomeClickMatch,
  lendingTexts,
  lendingWidths,
  type RowKind,
  settlementOf,
} from './instr-kinds';
import { orderPrice } from './list-orders';
import { orderCellClass, orderValues } from './order-rows';
import type { RowHost } from './row-host';

// How the orders of each business differ from those of shares. A kind is a part of a list's description.

export interface OrderKindHost extends RowHost {
  instruction(kid: unknown): TradeRow | undefined;
}

const width = (pixels: number) => ({ width: pixels, minWidth: pixels });

/**
 * The business type matters to the agreed kind alone; the other kinds come out the same whatever
 * is passed.
 */
export function orderKinds(host: OrderKindHost, businessType = '') {
  const values = orderValues(host);
  const stock: RowKind = {
    ...{ values, cellClass: orderCellClass },
    // Fields from changeDataByBond replace those of the same name from settlementOf.
    adjust: (row) => ({ ...settlementOf(row, host), ...changeDataByBond(row) }),
    widths: {
      ...{ [F.FN_SECUID]: width(180), [F.FN_ORDERLOCALID]: width(120), [F.FN_COUNTER_ORDER_TIME_S]: width(120) },
    },
  };
  return {
    stock,
    bondLending: {
      ...{ values, cellClass: orderCellClass },
      // The price is written after the lending texts and so wins over theirs. A price that is no
      // number is formatted as 0.
      adjust: (row) => ({
        ...lendingTexts(row, host),
        [F.FN_ORDERPRICE_S]: formatPercent(numberOf(orderPrice(row)) || 0),
      }),
      widths: {
        ...lendingWidths,
        ...{ [F.FN_ORDERLOCALID]: width(128), [F.FN_COUNTER_ORDER_TIME_S]: width(128) },
      },
    },
    futures: {
      values,
      // Contract code and name are copied to the fields that futures columns read, and the one
      // buy/sell flag is split into a side and a direction.
      adjust(row) {
        const { buysell, direction } = getBuySellAndDirection(textOf(row[F.FN_BSFLAG]));
        return {
          ...{ [F.FN_EX_CONTRACT_ID]: row[F.FN_STKCODE], [F.FN_EX_CONTRACT_NAME]: row[F.FN_STKNAME] },
          ...{ [F.FN_EX_FT_BSFLAG]: buysell, [F.FN_EX_TRADE_FLAG]: direction },
          [F.FN_HEDGEFLAG_S]: (Dict.ftHedgeFlagToCn as Record<string, string>)[textOf(row[F.FN_HEDGEFLAG])] ?? '',
        };
      },
      cellClass: (field, row) =>
        field === F.FN_EX_FT_BSFLAG || field === F.FN_EX_TRADE_FLAG
          ? futuresSideClass(row, field)
          : orderCellClass(field, row),
    },
    /** Orders whose terms stand in their instruction. */
    agreed: { ...stock, adjust: (row) => ({ ...stock.adjust!(row), ...termsOf(row, host, businessType) }) },
  } satisfies Record<string, RowKind>;
}

/** Businesses on the platforms of the exchanges for bonds. */
export const fixedIncomePlatforms = new Set<string>([
  ...['fileFixedIncome', BusinessType.sh_fixedincome, BusinessType.sz_fixedincome, BusinessType.bj_fixedincome],
]);

/**
 * Collects what an order shows of its agreed terms. The order's own data comes first for seat and
 * contract number, and the instruction fills the gaps. On the fixed income platforms the
 * instruction's passthrough parameters are left out, though single fields are still read from it
 * further down.
 */
function termsOf(row: TradeRow, host: OrderKindHost, businessType: string): TradeRow {
  const instr = host.instruction(row[F.FN_INSTRKID]);
  const isPlatform = fixedIncomePlatforms.has(businessType);
  const terms: TradeRow = {
    ...(!isPlatform &&
      instr && {
        ...getPassthroughParameFromInstr(instr),
        [F.FN_REPUR_EX_ENTRUST_PROP_INSTR]: instr[F.FN_REPUR_EX_ENTRUST_PROP_INSTR],
      }),
    ...(isRepurchaseBusinessType(businessType) && {
      [F.FN_PATHTYPE]: host.dict('pathtype', textOf(row[F.FN_PATHTYPE])),
    }),
  };
  // The rate from the instruction goes before the one on the order. An empty or zero rate becomes
  // an empty text instead of a percentage.
  const rate = terms[F.FN_REPUR_EX_PRICE] ?? row[F.FN_REPUR_EX_PRICE];
  terms[F.FN_REPUR_EX_PRICE] = rate ? formatPercent(numberOf(rate), 3) : '';
  const direct = OriParamValue.getVal(row[F.FN_PARAMVALUE])['straightrptinfo'];
  // Parameters without a record under this key count as empty, so number and seat then come from
  // the row's own fields.
  const agreed = isRecord(direct) ? direct : {};
  const [number, seat] = [agreed['contractno'] || row[F.FN_CONTRACTNO], agreed['targetseat'] || row[F.FN_TARGETSEAT]];
  // Without an instruction there is nothing to fill gaps with, and the code below reads its fields
  // unguarded.
  if (!instr) return { ...terms, [F.FN_CONTRACTNO]: number, [F.FN_TARGETSEAT]: seat };
  terms[F.FN_TARGETSEAT] = seat || instr[F.FN_TARGETSEAT];
  // Either sign is enough: the type on the instruction or the match told by the order itself.
  const isClick = textOf(instr[F.FN_FIXIDINCOME_TYPE]) === FixedIncomeType.click || isSHFixIncomeClickMatch(row);
  if (isClick) {
    const taken = instr[F.FN_REPUR_CBPCONFER_ID] || instr[F.FN_CONTRACTNO];
    // A click deal shows the instruction's confer id, or else its contract number, as the entrust
    // number, and blanks the confer id. The contract number stays the order's own, with no
    // fallback to the instruction.
    return { ...terms, [F.FN_CONTRACTNO]: number, [F.FN_REPUR_ENTRUST_NO]: taken, [F.FN_REPUR_CBPCONFER_ID]: '' };
  }
  return {
    ...terms,
    ...(isSZFixIncomeClickMatch(row) && { [F.FN_REPUR_ENTRUST_NO]: instr[F.FN_EXEC_ID] }),
    [F.FN_CONTRACTNO]: number || instr[F.FN_CONTRACTNO],
    [F.FN_REPUR_CBPCONFER_ID]: row[F.FN_REPUR_CBPCONFER_ID] || instr[F.FN_REPUR_CBPCONFER_ID],
    [F.FN_TARGET_SEC_UID]: instr[F.FN_TARGET_SEC_UID],
  };
}
