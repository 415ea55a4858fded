/*
 * Draws the orders of a condition draft as an editable table, with the fault of a line below it,
 * and a field for the offset from a followed price. Values come from the draft's table; a change
 * to a line goes through `draft.touched` and then into a handler of the table, and the observers
 * draw again. A line is locked while the draft is sending and once it is settled. The offset field
 * is exported and knows neither draft nor table: it reports number and unit together.
 */
import {
  accountOption,
  buildStkid,
  ConditionOffsetType,
  Deci,
  Dict,
  PriceMode,
  type RowAccount,
  right_type_val,
  textOf,
} from '@ob/trade';
import { Button, classes, NumberField, PriceField, QuantityField, Select, StockField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { searchSecurities } from '../../order-entry/page/order-host';
import type { ConditionDraft } from '../common/condition-draft';
import { type EditedOrder, formatPriceText, formatQuantityText, signedOffset } from '../common/condition-table';
import { BASKET, getStockFilter } from '../common/condition-values';
import { conditionAccounts, conditionDesk } from './condition-desk';

const types = Object.entries(Dict.conditionInstrType).map(([value, label]) => ({ value, label }));
const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;

interface TableProps {
  draft: ConditionDraft;
  /** One order is changed: there are no others, and it stays with its account. */
  readOnly: boolean;
}

/** The orders that wait for the condition, a line each. */
export const ConditionOrderCreateTable = observer(function ConditionOrderCreateTable({ draft, readOnly }: TableProps) {
  const { table } = draft;
  // Worked out once when the table appears: the lines share one list, and the accounts aren't
  // filtered anew whenever something is typed.
  const [accounts] = useState(() => conditionAccounts().map((account) => accountOption(account as RowAccount)));
  return (
    <div className="condition-orders">
      <table>
        <thead>
          <tr>
            {['产品/账户', '指令类型', '证券/篮子', '买卖方向', '价格模式', '价格类型', '价格/偏移'].map((title) => (
              <th key={title}>{title}</th>
            ))}
            <th>{table.isTPAMT ? '金额' : '数量'}</th>
            <th />
          </tr>
        </thead>
        <tbody>
          {table.rows.map((row, index) => (
            <Line key={row.kid} {...{ draft, row, index, accounts, readOnly }} />
          ))}
        </tbody>
      </table>
      {!readOnly && (
        <Button kind="link" disabled={draft.isSending} onClick={() => table.addOrder()}>
          添加条件单
        </Button>
      )}
    </div>
  );
});

interface LineProps extends TableProps {
  row: EditedOrder;
  /**
   * Place in `table.rows`, by which the table's handlers find the line. React's key is the `kid`
   * instead, so removing a line doesn't mix up those after it.
   */
  index: number;
  accounts: readonly { value: string; label: string }[];
}

/**
 * A line with an outcome shows one of these words where it could otherwise have the button that
 * removes it.
 */
const states = { done: '已提交', refused: '失败', unknown: '结果未知', kept: '未提交' } as const;

const Line = observer(function Line({ draft, row, index, accounts, readOnly }: LineProps) {
  const { table } = draft;
  // Holds for the whole line. Some fields add a condition of their own, such as the account, which
  // `readOnly` fixes.
  const disabled = draft.isSending || draft.isSettled(row);
  const fault = draft.faultOf(row);
  const state = draft.stateOf(row);
  const { PriceModeObjArr, PriceTypeMarketArr, PriceTypeFollowArr } = table.pricesOf(row);
  // Two modes have kinds of price to choose from. For a limit price the lookup gives undefined, so
  // the list is empty and the select isn't drawn.
  const priceTypes = { [MARKET_PRICE]: PriceTypeMarketArr, [FOLLOW_PRICE]: PriceTypeFollowArr }[row.price_mode] ?? [];
  const security = table.securityOf(row);
  // Serves the price and an offset in yuan; as long as no security is known it is 2.
  const decimals = security?.precision ?? 2;
  /** What is changed of it is another order than the one that was refused. */
  const change = (act: () => void) => {
    // The draft is told first, with the row as it was drawn, since `act` may put another object in
    // its place: `save` hands over a copy.
    draft.touched(row);
    act();
  };
  // The table takes whole rows, so the changed fields are laid over the present ones: `save({
  // price_type })` hands on quantity, side and price as they were.
  const save = (more: Partial<EditedOrder>) => change(() => table.save(index, { ...row, ...more }));
  // A fault takes a second table row across the 9 columns: seven titles, the amount and the tools.
  // With `table.isTPAMT` a limit price is the one mode offered and the line is measured by `amt`
  // in yuan, otherwise by `qty`. A price of 0 is shown as an empty field.
  return (
    <>
      <tr className={classes(fault && 'faulty', state)}>
        <td className="account">
          <Select
            aria-label="产品/账户"
            options={accounts}
            disabled={disabled || readOnly}
            value={row.projectid}
            onChange={(projectid) => change(() => table.handleChangeAsset(projectid, index, row))}
          />
        </td>
        <td className="type">
          <Select
            aria-label="指令类型"
            options={types}
            disabled={disabled || table.isAtLimit}
            value={row.instr_type}
            onChange={(type) => change(() => table.handleChangeInstrType(index, row, type))}
          />
        </td>
        <td className="security">
          <Traded {...{ draft, row, index }} disabled={disabled || (table.isAtLimit && table.formula !== '')} />
        </td>
        <td className="side">
          <Select
            aria-label="买卖方向"
            options={table.flagsOf(row)}
            disabled={disabled}
            value={row.bsflag}
            onChange={(flag) => change(() => table.handleChangeBsFlag(index, row, flag))}
          />
        </td>
        <td className="mode">
          <Select
            aria-label="价格模式"
            options={table.isTPAMT ? PriceModeObjArr.filter(({ value }) => value === LIMIT_PRICE) : PriceModeObjArr}
            disabled={disabled}
            value={row.price_mode}
            onChange={(mode) => change(() => table.handleChangePriceMode(index, row, mode))}
          />
        </td>
        <td className="kind">
          {priceTypes.length > 0 && (
            <Select
              aria-label="价格类型"
              options={priceTypes}
              disabled={disabled}
              value={row.price_type}
              onChange={(price_type) => save({ price_type })}
            />
          )}
        </td>
        <td className="price">
          {table.isPriced(row) && (
            <PriceField
              aria-label={row.price_mode === LIMIT_PRICE ? '价格' : '保护价格'}
              placeholder={row.price_mode === LIMIT_PRICE ? '价格' : '保护价格'}
              decimals={decimals}
              disabled={disabled}
              value={Number(row.price) ? row.price : ''}
              onChange={(price) => save({ price: formatPriceText(price, { decimals }) })}
            />
          )}
          {row.price_mode === FOLLOW_PRICE && !table.isAtLimit && (
            <ConditionPriceOffset
              decimals={row.offsettype === ConditionOffsetType.rate ? 2 : decimals}
              disabled={disabled}
              offset={row.offset}
              offsettype={row.offsettype}
              onChange={(offset, offsettype) => save({ offset, offsettype })}
            />
          )}
        </td>
        <td className="amount">
          <QuantityField
            aria-label={table.isTPAMT ? '金额' : '数量'}
            decimals={0}
            unit={table.isTPAMT ? '元' : row.instr_type === BASKET ? '份' : undefined}
            disabled={disabled}
            value={table.isTPAMT ? row.amt : row.qty}
            onChange={(text) => save({ [table.isTPAMT ? 'amt' : 'qty']: formatQuantityText(text) })}
          />
        </td>
        <td className="tools">
          {state ? (
            <span className="state">{states[state]}</span>
          ) : (
            !readOnly &&
            table.rows.length > 1 && (
              <Button kind="link" disabled={disabled} onClick={() => table.remove(row.kid)}>
                删除
              </Button>
            )
          )}
        </td>
      </tr>
      {fault && (
        <tr className="reason">
          <td colSpan={9} role="alert">
            {fault}
          </td>
        </tr>
      )}
    </>
  );
});

interface TradedProps {
  draft: ConditionDraft;
  row: EditedOrder;
  index: number;
  disabled: boolean;
}

/** A security, or one of the baskets that say how much of each is bought. */
const Traded = observer(function Traded({ draft, row, index, disabled }: TradedProps) {
  const { table } = draft;
  // Baskets and securities both end here with the same four fields. An emptied field gives four
  // empty strings, so nothing of the former security is handed on.
  const choose = (stock: Parameters<typeof table.handleChangeStock>[1]) => {
    draft.touched(row);
    table.handleChangeStock(index, stock, row);
  };
  if (row.instr_type === BASKET) {
    // Baskets with another `righttype` are left out. The chosen `indexid` goes into `stkid` while
    // code and market stay empty, which is why the desk asks for no quote for such a row.
    const baskets = tradeCacheStore
      .getBasketInfo()
      .filter((basket) => textOf(basket['righttype']) === right_type_val.QUANTITY_MODE)
      .map((basket) => ({ value: textOf(basket['indexid']), label: textOf(basket['indexname']) }));
    return (
      <Select
        aria-label="篮子"
        options={baskets}
        disabled={disabled}
        value={row.stkid}
        onChange={(stkid) =>
          choose({ stkid, stkcode: '', market: '', stkname: baskets.find(({ value }) => value === stkid)?.label ?? '' })
        }
      />
    );
  }
  const { stkcode, market, stkname } = row;
  return (
    <StockField<ChosenSecurity>
      aria-label="证券"
      disabled={disabled}
      value={stkcode ? { stkcode, market, name: stkname } : undefined}
      search={(text) =>
        searchSecurities(text, {
          // A hit that the cache doesn't know is turned down, since the filter made from this row
          // works on the cached security and not on the hit.
          admits(one) {
            const security = conditionDesk.cache.stock(one.market, one.stkcode);
            return security !== undefined && getStockFilter(conditionDesk.cache, row)(security);
          },
        })
      }
      onChange={(stock) =>
        choose(
          stock
            ? {
                ...{ stkid: buildStkid(stock.market, stock.stkcode), stkcode: stock.stkcode },
                ...{ market: stock.market, stkname: stock.name },
              }
            : { stkid: '', stkcode: '', market: '', stkname: '' },
        )
      }
    />
  );
});

interface OffsetProps {
  /**
   * Signed text such as '-0.05', to be read in the unit that `offsettype` says.
   */
  offset: string;
  offsettype: string;
  decimals: number;
  disabled: boolean;
  /**
   * Gets number and unit with each call, also when just one of them changed, so that the owner can
   * store the pair in one step.
   */
  onChange(offset: string, offsettype: string): void;
}

/** How far from what it follows: above or below, in yuan or per cent. */
export function ConditionPriceOffset({ offset, offsettype, decimals, disabled, onChange }: OffsetProps) {
  // of 0 nothing but the mark says on which side it shall be
  const [direction, setDirection] = useState<'+' | '-'>(() => (new Deci(offset).gte(0) ? '+' : '-'));
  // The input shows the size without its sign, which the two marks carry: '-0.05' gives '0.05'.
  const size = offset.replace(/^-/, '');
  const isRate = offsettype === ConditionOffsetType.rate;
  // The mark is read from the offset when the field appears, and moves by this alone afterwards. A
  // size that is already entered is handed on again with the new side.
  const turn = (next: '+' | '-') => {
    setDirection(next);
    onChange(signedOffset(size, next), offsettype);
  };
  // The unit button hands the number on unconverted: 0.05 yuan becomes 0.05 per cent. A size of 0
  // leaves the input empty with its placeholder, and a typed size takes the side of the pressed
  // mark.
  return (
    <span className="OffsetPrice">
      {(['+', '-'] as const).map((mark) => (
        <button
          key={mark}
          type="button"
          className="mark"
          aria-pressed={direction === mark}
          aria-label={mark === '+' ? '向上偏移' : '向下偏移'}
          disabled={disabled}
          onClick={() => turn(mark)}
        >
          {mark === '+' ? '+' : '−'}
        </button>
      ))}
      <NumberField
        aria-label="偏移量"
        decimals={decimals}
        disabled={disabled}
        value={Number(size) ? size : ''}
        placeholder="0"
        onChange={(text) => onChange(signedOffset(text, direction), offsettype)}
      />
      <button
        type="button"
        className="unit"
        aria-label="偏移单位"
        disabled={disabled}
        onClick={() => onChange(offset, isRate ? ConditionOffsetType.num : ConditionOffsetType.rate)}
      >
        {isRate ? '%' : '元'}
      </button>
    </span>
  );
}
