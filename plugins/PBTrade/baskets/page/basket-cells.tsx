/*
 * Draws the price and quantity cells of the basket preview, as input fields where a row may still
 * be changed. editableCells gives one drawing for each of the two columns; it chooses by the row
 * between a field, a fixed text and undefined. A field keeps what is typed to itself and hands it
 * to the preview only on Enter or when it loses the focus.
 */
import { Dict, PBDicts as F, PriceMode, type TradeRow, textOf, toFixed } from '@ob/trade';
import { GridEditCell, NumberField } from '@ob/ui';
import { useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { amountOf } from '../../rules/common/basket-quantities';
import type { BasketPreview } from '../common/basket-preview';

interface EditedProps {
  preview: BasketPreview;
  row: TradeRow;
  field: 'price' | 'qty';
  /** The grid puts this cell in its place. */
  number: number;
}

/** A price or quantity of the preview that can be typed over. */
function EditCell({ preview, row, field, number }: EditedProps) {
  const isPrice = field === 'price';
  const security = tradeCacheStore.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
  // Prices take the security's own precision, or two places when the cache does not know it;
  // quantities are whole.
  const decimals = isPrice ? (security?.precision ?? 2) : 0;
  const value = toFixed(number, decimals);
  // Undefined means that nothing is being typed, and the field then shows the number of the
  // preview as it changes.
  const [typed, setTyped] = useState<string>();
  const take = () => {
    // Text equal to the shown value causes no change, so merely passing through a field edits
    // nothing. An emptied field counts as 0, as does text that is no number.
    if (typed !== undefined && typed !== value) preview.change(textOf(row['kid']), { [field]: Number(typed) || 0 });
    setTyped(undefined);
  };
  return (
    <GridEditCell>
      <NumberField
        aria-label={`${textOf(row[F.FN_STKNAME])} ${isPrice ? '价格' : '数量'}`}
        value={typed ?? value}
        decimals={decimals}
        onChange={setTyped}
        onFocus={({ target }) => target.select()}
        onBlur={take}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return;
          event.stopPropagation();
          event.preventDefault();
          take();
        }}
      />
    </GridEditCell>
  );
}

const isAtAnyPrice = (row: TradeRow) => textOf(row[F.FN_PRICEMODE]) === PriceMode.ANY_PRICE;
const isLimited = (row: TradeRow) => textOf(row[F.FN_PRICEMODE]) === PriceMode.LIMIT_PRICE;

/** What has gone out, and the line of an account, are only to be read. */
export const editableCells = (preview: BasketPreview) => ({
  // The key is the row's kid, so half-typed text cannot move to another row that is drawn in the
  // same place.
  [F.FN_INSTRPRICE]: (row: TradeRow) =>
    row['tab'] && !row['isSent'] && isLimited(row) ? (
      <EditCell key={textOf(row['kid'])} {...{ preview, row }} field="price" number={amountOf(row, F.FN_INSTRPRICE)} />
    ) : isAtAnyPrice(row) ? (
      <span>{Dict.price_mode[PriceMode.ANY_PRICE]}</span>
    ) : undefined,
  [F.FN_INSTRQTY]: (row: TradeRow) =>
    row['tab'] && !row['isSent'] ? (
      <EditCell key={textOf(row['kid'])} {...{ preview, row }} field="qty" number={amountOf(row, F.FN_INSTRQTY)} />
    ) : undefined,
});
