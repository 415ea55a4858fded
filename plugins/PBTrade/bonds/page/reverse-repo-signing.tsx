/*
 * Gets the risk agreement on after-close lending signed for the clients behind the given accounts,
 * and answers whether that worked and, if not, why. It first asks who has signed, then fetches the
 * texts for the others, and gives up if either step falls short. The rest is held in one Signing,
 * shared by the popup, its content and signAll: the content ticks agreements, the popup's first
 * button leads on to the next one without a tick, and signing starts once none is left.
 */
import { AgreementFrame, requestSign, signingFault } from '@ob/renderer';
import { agree_stat, oper_type, sign_main_type, signAgreement, type TradeRow, textOf } from '@ob/trade';
import { Checkbox, classes, Icon, Popup } from '@ob/ui';
import { action, makeObservable, observable, observableRef, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import './reverse-repo.css';

// Clients sign once that they know the risk of money that is lent by itself. Several accounts may belong to one client.

const CONSENT = '我已阅读，充分理解并接受盘后逆回购交易风险协议';
/** In ms. */
const SHAKING = 1000;
const agree_id = signAgreement.reverseRepo;
const ofClient = (custid: string) => ({ sign_main_type: sign_main_type.custid, sign_main_id: custid, agree_id });

/** The agreements, which the user has accepted, and which he looks at. */
class Signing {
  /**
   * Holds client ids. The set is observable by itself, so makeObservable doesn't list it; ticks
   * redraw the tabs and the button label.
   */
  readonly agreeList = observable.set<string>();
  selectIdx = 0;
  shake = false;
  /** How many are signed for, while that goes on. */
  done: number | undefined = undefined;

  /**
   * The list must not be empty, since selected reads an entry without a check. signReverseRepo
   * sees to that by returning early when nobody is left to sign.
   */
  constructor(readonly list: readonly TradeRow[]) {
    makeObservable(this, {
      ...{ selectIdx: observableRef, shake: observableRef, done: observableRef },
      ...{ select: action, agree: action, setShake: action },
    });
  }

  get selected(): string {
    return clientOf(this.list[this.selectIdx]!);
  }

  get isSelectedAgreed(): boolean {
    return this.agreeList.has(this.selected);
  }

  /** Who has accepted one goes on to the next. */
  get buttons(): [label: string, cancel: string] {
    // Last means that all the others are accepted, whatever their place. Of clients A, B and C
    // with A and C ticked, the label offers signing as soon as B is selected, even before B is
    // ticked.
    const isLast = this.list.every((one) => clientOf(one) === this.selected || this.agreeList.has(clientOf(one)));
    return [isLast ? '同意并签署' : '下一份', '取消'];
  }

  select(index: number): void {
    this.selectIdx = index;
  }

  agree(isOn: boolean): void {
    if (isOn) this.agreeList.add(this.selected);
    else this.agreeList.delete(this.selected);
  }

  setShake(isOn: boolean): void {
    this.shake = isOn;
  }
}

const clientOf = ({ sign_main_id }: TradeRow) => textOf(sign_main_id);

/** Asks for the signatures that are missing. Whatever wasn't signed keeps the strategies from being started. */
export async function signReverseRepo(projectids: readonly unknown[]): Promise<{ agree: boolean; msg: string }> {
  const fail = (msg: string) => ({ agree: false, msg });
  // Accounts of the same client fall together here: three accounts with one custid lead to one
  // query and one signature.
  const clients = [...new Set(projectids.map((id) => textOf((tradeCacheStore.asset(id) as TradeRow)?.['custid'])))];
  const states = await requestSign(clients.map((id) => ({ ...ofClient(id), oper_type: oper_type.queryStatus })));
  // A single failed query ends the whole attempt, as it leaves open whether that client still has
  // to sign.
  const untold = states.find(({ errcode }) => errcode !== 0);
  if (untold) return fail(`风险协议状态查询失败：${untold.errmsg}`);
  // Answers are matched by position, so requestSign has to keep the order of its requests. A
  // client without a result counts as unsigned.
  const unsigned = clients.filter((_, at) => textOf(states[at]!.results[0]?.[0]?.['agree_stat']) !== agree_stat.sign);
  if (!unsigned.length) return { agree: true, msg: '' };
  const texts = await requestSign(unsigned.map((id) => ({ ...ofClient(id), oper_type: oper_type.queryText })));
  // The client id is written onto each text while positions still match those of unsigned. Once
  // answers without content drop out, they no longer do.
  const list = texts.flatMap(({ errcode, results }, at) => {
    const text = results[0]?.[0];
    return errcode === 0 && text?.['agree_content'] ? [{ ...text, sign_main_id: unsigned[at] }] : [];
  });
  // With three unsigned clients and two texts it ends here: nobody is asked to sign until each
  // text can be shown.
  if (list.length < unsigned.length) {
    return fail(`风险协议获取失败：${texts.find(({ errmsg }) => errmsg)?.errmsg ?? '没有协议内容'}`);
  }
  return askForSignatures(new Signing(list));
}

async function askForSignatures(signing: Signing): Promise<{ agree: boolean; msg: string }> {
  // Stands as the message when the user cancels. Otherwise the answer of signAll replaces it,
  // where an empty text means success.
  let refusal = '未签署盘后逆回购交易风险协议，策略未启用';
  let isSigned = false;
  await Popup.showAsync({
    ...{ title: '盘后逆回购交易风险协议', className: 'signaturePopup', modal: true, style: { width: 760 } },
    buttons: signing.buttons,
    isButtonDisabled: true,
    content: <ReverseRepoAgreementSign signing={signing} />,
    // nobody leaves half of the signatures behind without hearing of it
    popupClosing: () => signing.done !== undefined,
    async onBtnClick(press) {
      if (press === 1) return true;
      // Looks for the first client without a tick, in list order. This is what the button does
      // while it is labelled as going on to the next: it selects that client and shakes the
      // consent.
      const open = signing.list.findIndex((one) => !signing.agreeList.has(clientOf(one)));
      if (open >= 0) {
        signing.select(open);
        signing.setShake(true);
        return false;
      }
      refusal = await signAll(signing);
      isSigned = refusal === '';
      // True after failures as well: their reason travels in refusal.
      return true;
    },
  });
  return { agree: isSigned, msg: refusal };
}

/** One after the other. Gives the reason of the first that failed. */
async function signAll(signing: Signing): Promise<string> {
  const failures: string[] = [];
  // A failure doesn't end the loop. Clients who did sign are then left out by the state query of
  // the next attempt.
  for (const [at, agreement] of signing.list.entries()) {
    // Counts those already dealt with, so it is 0 during the first. Being defined at all is what
    // swaps the agreements for the progress line.
    runInAction(() => (signing.done = at));
    const { agree_version } = agreement;
    const request = { ...ofClient(clientOf(agreement)), agree_version, oper_type: oper_type.sign };
    const [answer] = await requestSign({ ...request, reserve: JSON.stringify({ sign_busi: 'reverserepo' }) });
    const fault = signingFault(answer);
    if (fault) failures.push(`${clientOf(agreement)} ${fault}`);
  }
  runInAction(() => (signing.done = undefined));
  return failures.length ? `${failures.length}个客户的风险协议签署失败：${failures[0]}` : '';
}

/**
 * The two callbacks are optional because askForSignatures creates the element with signing alone.
 */
interface SignProps {
  signing: Signing;
  /** Of the popup around it. */
  setOkBtnDisabled?(isDisabled: boolean): void;
  setButton?(buttons: string[]): void;
}

const ReverseRepoAgreementSign = observer(function ReverseRepoAgreementSign(props: SignProps) {
  const { signing, setOkBtnDisabled, setButton } = props;
  const { list, selectIdx, isSelectedAgreed, shake, done } = signing;
  const tabs = useRef<HTMLDivElement>(null);
  const consent = useRef<HTMLDivElement>(null);
  const [label] = signing.buttons;
  // The popup was given its labels when it opened, so a label that changes with the ticks has to
  // be pushed to it.
  useEffect(() => setButton?.([label, '取消']), [label, setButton]);
  // Runs again when another client is selected, so the button works just while the agreement on
  // view is ticked.
  useEffect(() => setOkBtnDisabled?.(!isSelectedAgreed), [isSelectedAgreed, setOkBtnDisabled]);
  useEffect(() => {
    if (!shake) return;
    consent.current?.querySelector('input')?.focus();
    // Resetting the flag lets a later press shake again. The cleanup drops the timer if the
    // component goes first.
    const ending = setTimeout(() => signing.setShake(false), SHAKING);
    return () => clearTimeout(ending);
  }, [shake, signing]);
  // Has to stay below the hooks: React needs the same hooks on each render, and done changes
  // between renders.
  if (done !== undefined) {
    return (
      <p className="signing-progress" role="status">
        正在为您进行电子签名数字证书，请稍后！第<b>{done}</b>个 / 共 {list.length}个
      </p>
    );
  }
  const go = (index: number) => {
    // Wraps at both ends. With 3 clients, down from index 2 gives 5 % 3 = 2 for index 2 + 0 and 6
    // % 3 = 0 for 2 + 1; up from 0 gives 2 % 3 = 2. Without the added length, -1 % 3 would stay
    // -1.
    signing.select((index + list.length) % list.length);
    tabs.current?.querySelectorAll<HTMLElement>('[role=tab]')[signing.selectIdx]?.focus();
  };
  return (
    <div className="risk-agreements">
      <div ref={tabs} role="tablist" aria-orientation="vertical" aria-label="客户">
        {list.map((one, index) => (
          <button
            key={clientOf(one)}
            type="button"
            role="tab"
            aria-selected={index === selectIdx}
            tabIndex={index === selectIdx ? 0 : -1}
            onClick={() => signing.select(index)}
            onKeyDown={({ key }) => {
              if (key === 'ArrowDown') go(selectIdx + 1);
              if (key === 'ArrowUp') go(selectIdx - 1);
            }}
          >
            {signing.agreeList.has(clientOf(one)) && <Icon name="check" />}
            {clientOf(one)}-{accountNameOf(clientOf(one))}
          </button>
        ))}
      </div>
      <section role="tabpanel">
        <AgreementFrame title="盘后逆回购交易风险协议" html={textOf(list[selectIdx]!['agree_content'])} />
        <div ref={consent} className={classes(shake && 'shake')}>
          <Checkbox checked={isSelectedAgreed} onChange={(isOn) => signing.agree(isOn)}>
            {CONSENT}
          </Checkbox>
        </div>
      </section>
    </div>
  );
});

function accountNameOf(custid: string): string {
  const accounts = tradeCacheStore.getAsset() as unknown as readonly TradeRow[];
  // The first account found names the client, even if he has several.
  const own = accounts.find((account) => textOf(account['custid']) === custid);
  return textOf(own?.['fundacctfullname'] || own?.['projectname']);
}
