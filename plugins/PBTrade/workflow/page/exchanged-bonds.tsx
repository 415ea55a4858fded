/*
 * Asks for the bonds of one instruction and shows them as label and value pairs, with a line of
 * text standing in while there are none. The answer is kept with the number it was asked for, so a
 * switch to another instruction goes back to the loading text at once.
 */
import { answerFault, PBDicts as F, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { useEffect, useState } from 'react';
import { ask } from '../../data/page/trade-data';
import { exchangesBonds, pledgedBondsOf } from '../common/pledged-bonds';
import './exchanged-bonds.css';

interface Told {
  readonly of: string;
  readonly bonds: readonly TradeRow[];
  readonly fault: string;
}

/** Of an agreed repo whose pledge is changed: the bonds that come in, and those that go out for them. */
export function ExchangedBonds({ instr }: { instr: TradeRow }) {
  const instrsno = exchangesBonds(instr) ? textOf(instr[F.FN_INSTRSNO]) : '';
  const [told, setTold] = useState<Told>();
  useEffect(() => {
    if (!instrsno) return;
    // Cleared by the cleanup, so an answer that comes after the instruction changed or the
    // component went away is dropped.
    let isWanted = true;
    void ask(PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO, { instrsno, ordersno: '' }).then(({ errcode, errmsg, data }) => {
      if (isWanted) setTold({ of: instrsno, bonds: data, fault: answerFault({ errcode, errmsg }) });
    });
    return () => {
      isWanted = false;
    };
  }, [instrsno]);
  if (!instrsno) return null;
  // Until the new answer comes the state still holds the previous instruction's bonds; comparing
  // the numbers hides them.
  const known = told?.of === instrsno ? told : undefined;
  const fault = known?.fault && `读取失败：${known.fault}`;
  return (
    <div className="exchanged-bonds" role="group" aria-label="质押券变更">
      <h3>质押券变更</h3>
      {!known?.bonds.length && <p>{fault || (known ? '未登记换入或换出的债券' : '读取中…')}</p>}
      {pledgedBondsOf(known?.bonds ?? []).map(({ facts }) => (
        <dl key={facts.map(({ value }) => value).join()}>
          {facts.map(({ label, value }) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      ))}
    </div>
  );
}
