import { PBDicts as F, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { Floating } from '@ob/ui';
import { useRef, useState } from 'react';
import { ask } from '../../data/page/trade-data';
import { exchangesBonds, pledgedBondsOf } from '../common/pledged-bonds';
import './pledge-bond-info.css';

export interface PledgeBondInfoPopupProps {
  pledgeBondInfoData: readonly TradeRow[];
  /** The cell beside which it stands: below it, or above where there is no room. */
  anchor: Element;
  mouseEnter(): void;
  mouseLeave(): void;
}

/** The bonds that an instruction pledges, and those that it takes back. */
export function PledgeBondInfoPopup(props: PledgeBondInfoPopupProps) {
  const { pledgeBondInfoData, anchor, mouseEnter, mouseLeave } = props;
  const bonds = pledgedBondsOf(pledgeBondInfoData);
  const titles = [bonds.some(({ isIn }) => isIn) && '入质债券', bonds.some(({ isIn }) => !isIn) && '出质债券'];
  return (
    <Floating anchor={anchor} gap={5} className="pledged-bonds" onMouseEnter={mouseEnter} onMouseLeave={mouseLeave}>
      <b>{titles.filter(Boolean).join(' / ')}</b>
      {bonds.map(({ facts }) => (
        <dl key={facts.map(({ value }) => value).join()}>
          {facts.map(({ label, value }) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      ))}
    </Floating>
  );
}

/** For the lists of agreed repos: a click on the cell asks for the bonds, which stay for as long as the mouse does. */
export function pledgedBondsCell(row: TradeRow): object | undefined {
  return exchangesBonds(row) ? <PledgedBondsCell row={row} /> : undefined;
}

function PledgedBondsCell({ row }: { row: TradeRow }) {
  const cell = useRef<HTMLSpanElement>(null);
  const [bonds, setBonds] = useState<readonly TradeRow[]>([]);
  const [isOver, setOver] = useState(false);
  const load = async () => {
    const instrsno = textOf(row[F.FN_INSTRSNO]);
    const { data } = await ask(PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO, { instrsno, ordersno: '' });
    setBonds(data);
  };
  return (
    <span ref={cell} onClick={() => void load()} onMouseEnter={() => setOver(true)} onMouseLeave={() => setOver(false)}>
      {textOf(row[F.FN_REPUR_EX_ENTRUST_PROP_INSTR])}
      {isOver && bonds.length > 0 && cell.current && (
        <PledgeBondInfoPopup
          pledgeBondInfoData={bonds}
          anchor={cell.current}
          mouseEnter={() => setOver(true)}
          mouseLeave={() => setOver(false)}
        />
      )}
    </span>
  );
}
