import { PBDicts as F, LangUtil, type TradeRow, textOf } from '@ob/trade';
import { type OpenPopup, Popup, RadioGroup, TextField } from '@ob/ui';
import { useState } from 'react';
import './holding-popups.css';

// What is asked about schemes and baskets. Each answers with what the user wants, or nothing.

const { Lang } = LangUtil;

export function notice(title: string, contentBody: string): void {
  Popup.standardNotice({
    ...{ className: 'OB-Popup popup-notice', title, contentBody, buttons: ['确定'], onBtnClick: () => true },
  });
}

interface Question<Answer> {
  readonly title: string;
  readonly className: string;
  readonly buttons: readonly string[];
  readonly width: number;
  content(tell: (answer: Answer) => void, hearFault: (show: (fault: string) => void) => void): React.ReactNode;
  readonly first: Answer;
  /** Why the answer won't do. '' when it does. */
  faultOf(answer: Answer): string;
}

function question<Answer>({ title, className, buttons, width, content, first, faultOf }: Question<Answer>) {
  return new Promise<Answer | undefined>((resolve) => {
    let answer = first;
    let showFault = (_fault: string) => {};
    const popup: OpenPopup = Popup.show({
      ...{ title, modal: true, className: `OB-Popup ${className}`, style: { width }, buttons: [...buttons] },
      content: content(
        (changed) => {
          answer = changed;
        },
        (show) => {
          showFault = show;
        },
      ),
      onBtnClick(press) {
        if (press === 1) return true;
        const fault = faultOf(answer);
        showFault(fault);
        if (!fault) resolve(answer);
        return !fault;
      },
      popupWillClose: () => resolve(undefined),
    });
    if (popup.isClosed) resolve(undefined);
  });
}

/** Gives the new name. */
export function askSchemeName(scheme: TradeRow): Promise<string | undefined> {
  const old = textOf(scheme[F.FN_SCHEMENAME]);
  return question<string>({
    ...{ title: '组合重命名', className: 'rename_pop', buttons: ['确认', '取消'], width: 460, first: '' },
    content: (tell, hearFault) => <Rename {...{ old, tell, hearFault }} />,
    faultOf: (name) =>
      (!name.trim() && '新修改组合名称不能为空') || (name.trim() === old ? '新修改组合名称不能和原组合名称相同' : ''),
  });
}

interface AskProps<Answer> {
  tell(answer: Answer): void;
  hearFault(show: (fault: string) => void): void;
}

function Rename({ old, tell, hearFault }: AskProps<string> & { old: string }) {
  const [name, setName] = useState('');
  const [fault, setFault] = useState('');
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

const removed: readonly (readonly [label: string, field: string])[] = [
  ['产品名称', F.FN_FUNDNAME],
  ['资产单元', F.FN_PROJECTNAME],
  ['组合代码', F.FN_SCHEMEID],
  ['组合名称', F.FN_SCHEMENAME],
  ['备注', F.FN_REMARK],
];

/** Schemes that have something under way can't be deleted: their remark says so. */
export function askToRemove(schemes: readonly TradeRow[]): Promise<true | undefined> {
  const blocked = schemes.findLast((scheme) => scheme[F.FN_SCHEME_EXIST_NO_FINAL]);
  const reason = textOf(blocked?.[F.FN_REMARK]);
  return question<true>({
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
    faultOf: () => reason,
  });
}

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
  return question<BasketWish>({
    ...{ title: Lang('Export'), className: 'IndexInfo-Settings', buttons: [Lang('Save'), Lang('Abort')], width: 460 },
    first: { indexname: '', righttype: '1' },
    content: (tell, hearFault) => <Basket {...{ count, tell, hearFault }} />,
    faultOf: ({ indexname }) => (indexname.trim() ? '' : '请输入篮子名称'),
  });
}

function Basket({ count, tell, hearFault }: AskProps<BasketWish> & { count: number }) {
  const [wish, setWish] = useState<BasketWish>({ indexname: '', righttype: '1' });
  const [fault, setFault] = useState('');
  hearFault(setFault);
  const change = (part: Partial<BasketWish>) => {
    const changed = { ...wish, ...part };
    setWish(changed);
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
