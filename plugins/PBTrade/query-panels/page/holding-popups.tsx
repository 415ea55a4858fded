/*
 * Asks in a popup for the name and kind of a basket. The form keeps its own copy of the wish to
 * draw from, and tells askInPopup the whole of it with each change. Faults come back through
 * hearFault and are drawn below the table.
 */
import { LangUtil } from '@ob/trade';
import { type AskProps, askInPopup, RadioGroup, TextField } from '@ob/ui';
import { useState } from 'react';

const { Lang } = LangUtil;

/** What a basket is to be called that holdings are made into, or nothing. */
export interface BasketWish {
  readonly indexname: string;
  /** "1" by quantity, "2" by weight. */
  readonly righttype: string;
}

const kinds = [
  { value: '1', label: '数量' },
  { value: '2', label: '权重' },
];

export function askForBasket(count: number): Promise<BasketWish | undefined> {
  return askInPopup<BasketWish>({
    ...{ title: Lang('Export'), className: 'IndexInfo-Settings', buttons: [Lang('Save'), Lang('Abort')], width: 460 },
    first: { indexname: '', righttype: '1' },
    content: (tell, hearFault) => <Basket {...{ count, tell, hearFault }} />,
    // The name is trimmed for this test, so one made of blanks alone counts as missing.
    faultOf: ({ indexname }) => (indexname.trim() ? '' : '请输入篮子名称'),
  });
}

function Basket({ count, tell, hearFault }: AskProps<BasketWish> & { count: number }) {
  // Has to start as `first` does in askForBasket: nothing is told before the first change, so
  // another default would be shown here without being known there.
  const [wish, setWish] = useState<BasketWish>({ indexname: '', righttype: '1' });
  const [fault, setFault] = useState('');
  hearFault(setFault);
  // Merges first and tells the result, because `wish` keeps its old values until the next render.
  // With '1' chosen, a click on '2' tells righttype '2' at once, together with the name typed so
  // far.
  const change = (part: Partial<BasketWish>) => {
    const changed = { ...wish, ...part };
    setWish(changed);
    // A fault is about what was entered before, so the next edit takes it away.
    setFault('');
    tell(changed);
  };
  return (
    <div className="holding-popup">
      <table>
        <tbody>
          <tr>
            <th>篮子名称</th>
            <td>
              <TextField
                autoFocus
                aria-label="篮子名称"
                value={wish.indexname}
                onChange={({ target }) => change({ indexname: target.value })}
              />
            </td>
          </tr>
          <tr>
            <th>篮子类型</th>
            <td>
              <RadioGroup
                label="篮子类型"
                options={kinds}
                value={wish.righttype}
                onChange={(righttype) => change({ righttype })}
              />
            </td>
          </tr>
          <tr>
            <th>成分证券</th>
            <td>{count} 只</td>
          </tr>
        </tbody>
      </table>
      <span className="fault" role="alert">
        {fault}
      </span>
    </div>
  );
}
