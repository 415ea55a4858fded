/*
 * Supplies the two dialogs behind renaming and deleting schemes, both run by askInPopup. The
 * rename form passes what is typed to the question and gets back the fault to show, while the
 * delete dialog is a fixed table whose answer is known from the start. Both resolve to undefined
 * when closed without a valid confirmation.
 */
import { useState } from 'react';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { TextField } from '../../ui/page/kit/text-field';
import { type AskProps, askInPopup } from './popup-question';

// What is asked about schemes. Each answers with what the user wants, or nothing.

/** Gives the new name. */
export function askSchemeName(scheme: TradeRow): Promise<string | undefined> {
  const old = textOf(scheme[F.FN_SCHEMENAME]);
  return askInPopup<string>({
    ...{ title: '组合重命名', className: 'rename_pop', buttons: ['确认', '取消'], width: 460, first: '' },
    content: (tell, hearFault) => <Rename {...{ old, tell, hearFault }} />,
    // The checks ignore outer spaces, so with the old name "Alpha" an entry of " Alpha " is
    // refused as unchanged. The answer itself stays untrimmed.
    faultOf: (name) =>
      (!name.trim() && '新修改组合名称不能为空') || (name.trim() === old ? '新修改组合名称不能和原组合名称相同' : ''),
  });
}

function Rename({ old, tell, hearFault }: AskProps<string> & { old: string }) {
  const [name, setName] = useState('');
  const [fault, setFault] = useState('');
  // Hands over the state setter, so that a refused press of the confirm button can show its reason
  // in this form. Repeating it on later renders just stores the setter again.
  hearFault(setFault);
  return (
    <div className="holding-popup">
      <table>
        <tbody>
          <tr>
            <th>原组合名称</th>
            <td>{old}</td>
          </tr>
          <tr>
            <th>修改后名称</th>
            <td>
              <TextField
                autoFocus
                aria-label="修改后名称"
                value={name}
                onChange={({ target }) => {
                  setName(target.value);
                  setFault('');
                  // The question keeps its answer outside React's state, so without this call
                  // confirming would still judge the empty first answer.
                  tell(target.value);
                }}
              />
            </td>
          </tr>
        </tbody>
      </table>
      <span className="fault" role="alert">
        {fault}
      </span>
    </div>
  );
}

/**
 * Column headings and the fields under them, in the order shown.
 */
const removed: readonly (readonly [label: string, field: string])[] = [
  ['产品名称', F.FN_FUNDNAME],
  ['资产单元', F.FN_PROJECTNAME],
  ['组合代码', F.FN_SCHEMEID],
  ['组合名称', F.FN_SCHEMENAME],
  ['备注', F.FN_REMARK],
];

/** Schemes that have something under way can't be deleted: their remark says so. */
export function askToRemove(schemes: readonly TradeRow[]): Promise<true | undefined> {
  // One remark is shown even if several schemes are blocked: the last one's.
  const blocked = schemes.findLast((scheme) => scheme[F.FN_SCHEME_EXIST_NO_FINAL]);
  const reason = textOf(blocked?.[F.FN_REMARK]);
  return askInPopup<true>({
    ...{ title: '组合删除确认', className: 'remove_pop', buttons: ['确认', '取消'], width: 620, first: true },
    content: () => (
      <div className="holding-popup">
        <div className="rows">
          <table>
            <thead>
              <tr>
                {removed.map(([label]) => (
                  <th key={label}>{label}</th>
                ))}
              </tr>
            </thead>
            <tbody>
              {schemes.map((scheme) => (
                <tr key={`${scheme[F.FN_PROJECTID]}_${scheme[F.FN_SCHEMEID]}`}>
                  {removed.map(([label, field]) => (
                    <td key={label}>{textOf(scheme[field])}</td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
        <span className="hint">删除组合后组合内的持仓将归集到总仓内</span>
        {reason && (
          <span className="fault" role="alert">
            {reason}
          </span>
        )}
      </div>
    ),
    // The reason is fixed when the dialog opens, so while there is one, confirming keeps the
    // dialog open and cancelling is the way out.
    faultOf: () => reason,
  });
}
