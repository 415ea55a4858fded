/*
 * Draws a link in a table cell that fetches the pledged bonds of one contract and floats them
 * beside it. A click runs load, which stores the answer in the state of PledgeCell, and that state
 * alone decides whether the popup is there. PledgedTable knows nothing of the fetching and can be
 * drawn anywhere from a list of bonds.
 */
import { useRef, useState } from 'react';
import { formatMoneyDefault, formatPercent, formatQty } from '../../core/common/format';
import { parseStkid } from '../../core/common/trade/markets';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { isBlankValue } from '../../core/common/trade/validation';
import { Dict } from '../../core/common/vocabulary/captions';
import { Button } from '../../ui/page/kit/button';
import { Floating } from '../../ui/page/kit/floating';
import { readPledge } from './contract-pledge';
import './pledge-cell.css';

/** The bonds that are pledged for a contract. */
export const pledgeCell = (row: TradeRow): object => <PledgeCell contract={row} />;

/** They are asked for when the user wants to see them, and stay for as long as the mouse does. */
function PledgeCell({ contract }: { contract: TradeRow }) {
  // Read while drawing, which works because bonds come only after a click, when the span is
  // already mounted.
  const cell = useRef<HTMLSpanElement>(null);
  // Undefined means closed. An empty answer is still an array, so it opens a popup with the count
  // 0.
  const [bonds, setBonds] = useState<readonly TradeRow[]>();
  const load = async () => {
    const told = await readPledge(contract);
    // After a failure readPledge has already shown a message and answers undefined, so the state
    // is left as it was.
    if (told) setBonds(told);
  };
  return (
    <span ref={cell} onMouseLeave={() => setBonds(undefined)}>
      <Button kind="link" size="s" tabIndex={-1} onClick={() => void load()}>
        查看
      </Button>
      {bonds && <PledgeLibraryInfoPopup bonds={bonds} anchor={cell.current} />}
    </span>
  );
}

function PledgeLibraryInfoPopup({ bonds, anchor }: { bonds: readonly TradeRow[]; anchor: Element | null }) {
  return (
    <Floating anchor={anchor} gap={5} className="pledge-library">
      <b>质押库信息({bonds.length})</b>
      <PledgedTable bonds={bonds} />
    </Floating>
  );
}

/**
 * Both undefined and an empty text mean that the bond tells nothing here.
 */
type Column = readonly [title: string, text: (bond: TradeRow) => string | undefined];

/**
 * The keys are texts at run time, which is why the code goes through textOf first. Any other code
 * gives undefined and an empty cell.
 */
const IN_OUT: Readonly<Record<string, string>> = { 1: '入质', 2: '出质' };
/**
 * A blank amount gives an empty text before any number is made of it; otherwise PledgedTable
 * couldn't tell that nothing was told.
 */
const money = (field: string) => (bond: TradeRow) =>
  isBlankValue(bond[field]) ? '' : formatMoneyDefault(numberOf(bond[field]));
/**
 * Columns stand in this order. An empty stkcode falls back to the one within stkid, whereas an
 * empty stkname stays empty: name is used just where stkname is null or undefined.
 */
const columns: readonly Column[] = [
  ['质押方向', ({ impawn_bs }) => IN_OUT[textOf(impawn_bs)]],
  ['债券代码', ({ stkcode, stkid }) => textOf(stkcode) || parseStkid(textOf(stkid))?.stkcode],
  ['债券简称', ({ stkname, name }) => textOf(stkname ?? name)],
  ['债券性质', ({ stock_property: property }) => Dict.stockPropertyCn[textOf(property)]],
  ['债券数量', ({ impawnqty }) => formatQty(textOf(impawnqty))],
  ['成交金额', money('impawnamt')],
  ['折算比例', ({ exchrate }) => (isBlankValue(exchrate) ? '' : formatPercent(numberOf(exchrate), 2))],
];

/** What is told of none of them has no column. */
export function PledgedTable({ bonds }: { bonds: readonly TradeRow[] }) {
  // One bond with a text is enough to keep a column: if one of three has an exchrate, the other
  // two get empty cells. Without bonds no column is left.
  const shown = columns.filter(([, text]) => bonds.some((bond) => text(bond)));
  return (
    <table>
      <thead>
        <tr>
          {shown.map(([title]) => (
            <th key={title}>{title}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {bonds.map((bond) => (
          <tr key={['stkid', 'impawn_bs', 'stock_property'].map((name) => textOf(bond[name])).join()}>
            {shown.map(([title, text]) => (
              <td key={title}>{text(bond)}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
