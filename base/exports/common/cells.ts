/*
 * Turns table rows into what an export writes. cellsOf chooses one function for each column
 * through cellOf and then applies these to row after row, giving numbers where they are exact and
 * texts elsewhere. formatExportData is a separate path: it returns whole rows whose shown fields
 * are replaced by formatted texts, separators included.
 */
import { getFlowText } from '../../core/common/trade/flow-point';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { formatWithDatatype } from '../../ui/common/grid/format-value';
import type { GridColumn } from '../../ui/common/grid/types';
import type { Cell } from './export-file';

type CellOf = (row: TradeRow) => Cell;

/** Writes a row as the cells of its columns: what people read, without the marks that only help the eye. */
export function cellsOf(columns: readonly GridColumn[], hasMilliseconds: boolean): (row: TradeRow) => Cell[] {
  // The rule for a column is chosen once, here, and not again for each row.
  const cells = columns.map((column) => cellOf(column, hasMilliseconds));
  return (row) => cells.map((cell) => cell(row));
}

/** How far something has come. */
const percents = new Set<string>([F.FN_MATCHQTY_INSTRQTY, F.FN_MATCHQTY_ORDERQTY, F.FN_BOND_USEAGE_RATE]);
/** Fields that some lists fill with a drawing: what it shows. */
const behindDrawings: Readonly<Record<string, (row: TradeRow) => unknown>> = {
  [F.FN_FUNDNAME_PROJECTNAME_FORMAT]: (row) => row[F.FN_FUNDNAME_PROJECTNAME],
  [F.FN_EX_FLOWTYPE_LOG]: getFlowText,
  [F.FN_EX_FLOWTYPE_S]: getFlowText,
};
/**
 * These become numbers if no digit is lost. The amounts below stay texts, which keeps the last
 * zero of '1234567.50'.
 */
const counted = new Set<unknown>(['number', 'qty', 'nullableNumber']);
const amounts = new Set<unknown>(['price', 'money', 'moneyFormat', 'customPrice', 'customPriceForSimpleOrderPrice']);

/** A time of day with thousandths of a second. */
const exactTime = /^([01]\d|2[0-3]):[0-5]\d:[0-5]\d.\d{3}$/;
/** 1,234,567 but not 600000,600004. */
const separators = /(?<=\d),(?=\d{3}(?!\d))/g;

/**
 * The first rule that fits wins, and titles are checked before data types. A remark must leave
 * early, or '减仓1,000股' would lose its comma at the end.
 */
function cellOf(column: GridColumn, hasMilliseconds: boolean): CellOf {
  const { title, dataType } = column;
  const held = (row: TradeRow) => {
    const value = row[title];
    // An object is a drawing, so its text is taken from behindDrawings, or is empty if the field
    // isn't there. Null is an object here too and ends up empty.
    return typeof value === 'object' ? (behindDrawings[title]?.(row) ?? '') : value;
  };
  if (title === F.FN_CUSTID_S) return (row) => textOf(row[F.FN_CUSTID]) || textOf(row[title]).replaceAll(' ', '');
  if (title === F.FN_REMARK) return (row) => textOf(held(row));
  if (column.isProgress || percents.has(title)) {
    return (row) => {
      const text = textOf(held(row));
      // The sign is added only after a digit: 40 becomes '40%', while an empty text or one that
      // already ends in '%' stays.
      return !/\d$/.test(text) ? text : `${text}%`;
    };
  }
  if (counted.has(dataType)) {
    return (row) => {
      const value = held(row);
      // Whole numbers skip the formatter. 0.1 + 0.2 goes through it and is rounded as shown, so
      // the cell holds 0.3.
      if (Number.isSafeInteger(value)) return value as number;
      const text = formatWithDatatype(column, value, undefined, row).replaceAll(',', '');
      return isExactNumber(text) ? Number(text) : text;
    };
  }
  if (amounts.has(dataType)) {
    return (row) => formatWithDatatype(column, held(row), undefined, row).replaceAll(',', '');
  }
  return (row) => {
    const text = formatWithDatatype(column, held(row), undefined, row);
    if (!hasMilliseconds && exactTime.test(text)) return text.slice(0, 8);
    // '1,200/3,000,000' becomes '1200/3000000'. In '600000,600004' more than three digits follow
    // the comma, so it stays.
    return text.includes(',') ? text.replace(separators, '') : text;
  };
}

/** A spreadsheet keeps 15 digits. */
function isExactNumber(text: string): boolean {
  // The check for blank text comes first because Number('') is 0. Leading zeros and decimals count
  // as digits too; with 16 of them the cell stays a text.
  return text.trim() !== '' && Number.isFinite(Number(text)) && text.replace(/\D/g, '').length <= 15;
}

/** Rows with the texts that their columns show. */
export function formatExportData(
  columns: readonly GridColumn[],
  rows: readonly TradeRow[],
  mapper?: (row: TradeRow, index: number) => TradeRow | undefined,
): TradeRow[] {
  if (!Array.isArray(rows)) return [];
  return rows.map((row, index) => {
    // The mapper gets a copy, so it may change the row in place and return nothing, or return
    // another one.
    const copy = { ...row };
    const mapped = mapper?.(copy, index) ?? copy;
    // All texts are worked out from the mapped row before any is put into it, so a formatter that
    // looks at other fields still finds their raw values.
    const texts = columns.map((column) => [column.title, formatWithDatatype(column, mapped[column.title], [], mapped)]);
    return { ...mapped, ...Object.fromEntries(texts) };
  });
}
