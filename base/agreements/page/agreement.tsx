import { type ReactNode, useEffect, useState } from 'react';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { oper_type } from '../../core/common/vocabulary/codes/client';
import { Checkbox } from '../../ui/page/kit/checks';
import { changedByItself } from '../../ui/page/kit/dialog-keys';
import { Loader } from '../../ui/page/kit/veil';
import { type OpenPopup, Popup } from '../../ui/page/popup/popup';
import { signingFault } from '../common/signing-fault';
import { requestSign } from './e-sign';
import './agreement.css';

const KNOWN = '我已知悉风险';

export interface AgreementQuestion {
  readonly title: string;
  readonly className: string;
  /** While the text is on its way. */
  readonly loading: string;
  /** What stands before the reason of a failure. */
  readonly notFound: string;
  readonly notSigned: string;
  readonly request: TradeRow;
  /** Puts what it is about into the text. */
  fill(text: string): string;
  /** What is kept with the signature. Nothing where the text is only to be read. */
  reserve?(text: string): string;
  /** A text that was fetched before. */
  readonly known?: TradeRow | undefined;
  /** What the user has to tick before he signs. */
  readonly consent?: string;
  /** Signs otherwise. Answers why that failed, or ''. */
  sign?(agreement: TradeRow): Promise<string>;
  /** Beside the buttons. */
  readonly footer?: ReactNode;
}

/** Shows an agreement, and signs it when the user says that he knows. Only what the firm has taken counts as signed. */
export async function askToSign(question: AgreementQuestion): Promise<boolean> {
  const { title, className, notSigned, request, reserve, consent, footer } = question;
  const okLabel = reserve && !consent ? KNOWN : '确定';
  let text = '';
  let signed: TradeRow = {};
  let isFaulty = false;
  let isSigned = false;
  const told = (popup: OpenPopup, agreement: TradeRow | undefined, fault: string) => {
    isFaulty = Boolean(fault);
    // an Enter too many, from the order before it, would sign it unread; who has to tick something has seen it
    if (!question.consent) changedByItself(false);
    text = agreement ? question.fill(textOf(agreement['agree_content'])) : '';
    signed = agreement ?? {};
    popup.setButton(fault ? ['确定'] : [okLabel, '取消']);
    popup.setOkBtnDisabled(!fault && consent !== undefined);
  };
  const sign = async () => {
    const signing = { ...request, oper_type: oper_type.sign, agree_version: signed['agree_version'] };
    const [answer] = await requestSign({ ...signing, reserve: reserve?.(text) });
    return signingFault(answer);
  };
  await new Promise<void>((done) => {
    const popup = Popup.show({
      ...{ title, className, modal: true, force: true, style: { width: 620 }, footer },
      buttons: [okLabel, '取消'],
      content: (
        <AgreementText
          question={question}
          told={(...answer) => told(popup, ...answer)}
          onConsent={(isOn) => popup.setOkBtnDisabled(!isOn)}
        />
      ),
      async onBtnClick(press) {
        if (press === 1 || isFaulty || !(reserve || question.sign)) return true;
        const fault = await (question.sign?.(signed) ?? sign());
        isSigned = fault === '';
        if (isSigned) return true;
        Popup.show({
          ...{ title: '提示', buttons: ['确定'], force: true, onBtnClick: () => true },
          content: `${notSigned}${fault}`,
        });
        return false;
      },
      popupWillClose: () => done(),
    });
    popup.setOkBtnDisabled(true);
  });
  return isSigned;
}

interface TextProps {
  question: AgreementQuestion;
  told(agreement: TradeRow | undefined, fault: string): void;
  onConsent(isOn: boolean): void;
}

function AgreementText({ question, told, onConsent }: TextProps) {
  const [isAgreed, setAgreed] = useState(false);
  const [shown, setShown] = useState<{ html?: string; fault?: string }>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked for once, whatever else changes
  useEffect(() => {
    const { known, request } = question;
    const asking = known
      ? Promise.resolve([{ errcode: 0, errmsg: '', results: [[known]] }])
      : requestSign({ ...request, oper_type: oper_type.queryText });
    void asking.then(([answer]) => {
      const agreement = answer?.results[0]?.[0];
      const fault = answer?.errcode || !agreement ? `${question.notFound}${answer?.errmsg ?? ''}` : '';
      setShown(fault ? { fault } : { html: question.fill(textOf(agreement?.['agree_content'])) });
      told(fault ? undefined : agreement, fault);
    });
  }, []);
  if (shown.fault) return <p className="agreement-fault">{shown.fault}</p>;
  if (shown.html === undefined) return <Loader tip={question.loading} />;
  const text = <AgreementFrame title={question.title} html={shown.html} />;
  if (!question.consent) return text;
  return (
    <>
      {text}
      <Checkbox
        checked={isAgreed}
        onChange={(isOn) => {
          setAgreed(isOn);
          onConsent(isOn);
        }}
      >
        {question.consent}
      </Checkbox>
    </>
  );
}

/** The firm's HTML: it may look as it likes, and do nothing. */
export const AgreementFrame = ({ title, html }: { title: string; html: string }) => (
  <iframe className="agreement-text" title={title} sandbox="" srcDoc={`${look()}${html}`} />
);

/** A frame takes no colours from the page around it. */
function look(): string {
  const { color, fontFamily, fontSize } = getComputedStyle(document.body);
  return `<style>body{margin:0;color:${color};font:${fontSize}/1.7 ${fontFamily}}</style>`;
}
