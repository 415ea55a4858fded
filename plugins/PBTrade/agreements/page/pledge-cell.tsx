/*
 * Draws a link in a contract's row that reads its pledged bonds on a click and shows them in a
 * floating table beside it. `PledgeCell` holds the bonds as its only state: while they are
 * undefined there is no table, and leaving the cell with the mouse makes them undefined again, so
 * the next click reads afresh.
 */
import { Dict, formatQty, PB_LBM, parseStkid, type TradeRow, textOf } from '@ob/trade';
import { Button, Floating, toast } from '@ob/ui';
import { useRef, useState } from 'react';
import { ask } from '../../data/page/trade-data';
import '../../query-panels/page/pledge-bond-info.css';

/** The bonds that are pledged for a contract. */
export const pledgeCell = (row: TradeRow): object => <PledgeCell contract={row} />;

/** They are asked for when the user wants to see them, and stay for as long as the mouse does. */
function PledgeCell({ contract }: { contract: TradeRow }) {
  const cell = useRef<HTMLSpanElement>(null);
  // Undefined means closed. An empty list is a result and opens the table with a count of 0.
  const [bonds, setBonds] = useState<readonly TradeRow[]>();
  const load = async () => {
    // The query has its own names: `trddate` goes out as `clear_date` and `hs_contract_id` as
    // `sno`.
    const { trddate: clear_date, hs_contract_id: sno, projectid } = contract;
    const { errcode, errmsg, data } = await ask(PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO, { clear_date, sno, projectid });
    // A failure leaves the state alone, so no empty table suggests that nothing is pledged.
    if (errcode) toast({ type: 'error', content: `合约质押券读取失败：${errmsg}` });
    else setBonds(data);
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
    <Floating anchor={anchor} gap={5} className="pledged-bonds pledge-library">
      <b>质押库信息({bonds.length})</b>
      <table>
        <thead>
          <tr>
            {['债券代码', '债券简称', '债券性质', '债券数量'].map((title) => (
              <th key={title}>{title}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {bonds.map((bond) => (
            <tr key={textOf(bond['stkid'])}>
              <td>{textOf(bond['stkcode']) || parseStkid(textOf(bond['stkid']))?.stkcode}</td>
              <td>{textOf(bond['stkname'] ?? bond['name'])}</td>
              <td>{Dict.stockPropertyCn[textOf(bond['stock_property'])]}</td>
              <td>{formatQty(textOf(bond['impawnqty']))}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </Floating>
  );
}
