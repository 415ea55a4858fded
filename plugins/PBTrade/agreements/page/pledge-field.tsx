/*
 * Edits a change of pledge in one table: above, the bonds in pledge with a quantity to take out of
 * each, below, lines for bonds that come in. The field keeps no state of its own: `takeOut` and
 * `setIn` build a new `PledgeChange` from `value` and pass it to `onChange`, and the next render
 * shows it. What is in pledge comes from outside and is never changed here. `pledgeable` is the
 * search for the incoming lines, and other forms can use it for their market.
 */
import { formatQty, isBondStkType, isReitsStkType, marketType, parseStkid, type TradeRow, textOf } from '@ob/trade';
import { Button, QuantityField, Select, StockField } from '@ob/ui';
import type { ComponentProps } from 'react';
import { searchSecurities } from '../../order-entry/page/order-host';
import { isPledgedAs, MOST_PLEDGED, type PledgeChange, type PledgedBond, properties } from '../common/pledge';

/**
 * What StockField gives for a chosen stock, without the two ways in which it says that there is
 * none.
 */
type Stock = Exclude<ComponentProps<typeof StockField>['value'], '' | undefined>;

/** What can be pledged in a market. */
export const pledgeable =
  (market: string) =>
  (text: string): ReturnType<typeof searchSecurities> =>
    searchSecurities(text, {
      // The market has to match as well as the kind: a bond or a REIT of another market isn't
      // offered.
      admits: (one) =>
        one.market === market && (isBondStkType(one.stktype, one.stkcode) || isReitsStkType(one.stktype)),
    });
const inShenzhen = pledgeable(marketType.sz);

/**
 * A line that was just added, and what a line goes back to when its stock is cleared. Several
 * lines can hold this same object, so it must never be changed in place; `setIn` copies it.
 */
const nothing: PledgedBond = { stkid: '', stkcode: '', name: '', qty: '', property: '00' };

interface PledgeFieldProps {
  value: PledgeChange;
  onChange(change: PledgeChange): void;
  /** What is in pledge. Undefined while nobody knows. */
  pledged: readonly TradeRow[] | undefined;
  /** Nobody will. */
  isMissing: boolean;
}

/** The bonds that are pledged for a loan: what of them goes out, and what comes in. */
export function PledgeField({ value, onChange, pledged, isMissing }: PledgeFieldProps) {
  // Finds the line by its place and not by its bond, because two empty lines are alike. Fields
  // that `change` leaves out stay: choosing a stock keeps the quantity typed before, while
  // clearing it with `nothing` resets the quantity and property too.
  const setIn = (at: number, change: Partial<PledgedBond>) =>
    onChange({ ...value, in: value.in.map((bond, index) => (index === at ? { ...bond, ...change } : bond)) });
  const takeOut = (row: TradeRow, qty: string) => {
    const [stkid, property] = [textOf(row['stkid']), textOf(row['stock_property'])];
    // The old entry of this row goes first, then the new one is added if there is a quantity.
    // Typing 5 and then 50 leaves one entry with 50, and emptying the field leaves none, so `out`
    // holds only what really goes.
    const others = value.out.filter((bond) => !isPledgedAs(bond, row));
    const bond = { stkid, stkcode: codeOf(row), name: textOf(row['name']), qty, property };
    onChange({ ...value, out: qty ? [...others, bond] : others });
  };
  // The row without data tells three cases apart: failed, read but empty, and still reading.
  // Incoming lines can be typed in all of them. The limit on the button counts both directions
  // together, lines that are still empty included.
  return (
    <div className="pledge-field">
      <table>
        <thead>
          <tr>
            {['质押券代码', '质押券名称', '质押券证券类别', '质押数量', '质押券性质', '出质数量'].map((title) => (
              <th key={title}>{title}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {pledged?.map((row) => (
            <tr key={`${textOf(row['stkid'])}:${textOf(row['stock_property'])}`}>
              <td>{codeOf(row)}</td>
              <td>{textOf(row['name'])}</td>
              <td>{isReitsStkType(textOf(row['stktype'])) ? '基金' : '债券'}</td>
              <td className="data">{formatQty(textOf(row['impawnqty']))}</td>
              <td>{properties.find((one) => one.value === textOf(row['stock_property']))?.label}</td>
              <td>
                <QuantityField
                  aria-label={`${codeOf(row)}出质数量`}
                  decimals={0}
                  unit="张"
                  value={value.out.find((bond) => isPledgedAs(bond, row))?.qty ?? ''}
                  onChange={(qty) => takeOut(row, qty)}
                />
              </td>
            </tr>
          ))}
          {!pledged?.length && (
            <tr>
              <td colSpan={6} className="none">
                {isMissing ? '质押券读取失败，请重新打开' : pledged ? '暂无数据' : '质押券读取中…'}
              </td>
            </tr>
          )}
          {value.in.map((bond, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place until a bond stands in it
            <tr key={at} className="coming">
              <td colSpan={3}>
                <StockField<Stock>
                  aria-label="入质质押券"
                  value={bond.stkcode ? { market: marketType.sz, stkcode: bond.stkcode, name: bond.name } : undefined}
                  search={inShenzhen}
                  onChange={(stock) =>
                    setIn(
                      at,
                      stock ? { stkid: `${stock.stkcode}SZ`, stkcode: stock.stkcode, name: stock.name } : nothing,
                    )
                  }
                />
              </td>
              <td>
                <QuantityField
                  aria-label="入质数量"
                  decimals={0}
                  unit="张"
                  value={bond.qty}
                  onChange={(qty) => setIn(at, { qty })}
                />
              </td>
              <td>
                <Select
                  aria-label="入质券性质"
                  options={properties}
                  value={bond.property}
                  onChange={(property) => setIn(at, { property })}
                />
              </td>
              <td>
                <Button kind="link" onClick={() => onChange({ ...value, in: value.in.toSpliced(at, 1) })}>
                  删除
                </Button>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <Button
        kind="link"
        disabled={value.in.length + value.out.length >= MOST_PLEDGED}
        onClick={() => onChange({ ...value, in: [...value.in, nothing] })}
      >
        添加入质券
      </Button>
    </div>
  );
}

/**
 * A `stkid` that can't be parsed is shown whole, so the row still says which bond it is.
 */
const codeOf = (row: TradeRow): string => parseStkid(textOf(row['stkid']))?.stkcode ?? textOf(row['stkid']);
