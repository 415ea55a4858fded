import { oper_type, type TradeRow, textOf } from '@ob/trade';
import { Loader, type OpenPopup, Popup } from '@ob/ui';
import { useEffect, useState } from 'react';
import { requestSign } from '../../data/page/e-sign';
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
}

/** Shows an agreement, and signs it when the user says that he knows. Only what the firm has taken counts as signed. */
export async function askToSign(question: AgreementQuestion): Promise<boolean> {
  const { title, className, notSigned, request, reserve } = question;
  let text = '';
  let version: unknown;
  let isFaulty = false;
  let isSigned = false;
  const told = (popup: OpenPopup, agreement: TradeRow | undefined, fault: string) => {
    isFaulty = Boolean(fault);
    text = agreement ? question.fill(textOf(agreement['agree_content'])) : '';
    version = agreement?.['agree_version'];
    popup.setButton(fault ? ['确定'] : [reserve ? KNOWN : '确定', '取消']);
    popup.setOkBtnDisabled(false);
  };
  await new Promise<void>((done) => {
    const popup = Popup.show({
      ...{ title, className, modal: true, force: true, style: { width: 620 } },
      buttons: [reserve ? KNOWN : '确定', '取消'],
      content: <AgreementText question={question} told={(...answer) => told(popup, ...answer)} />,
      async onBtnClick(press) {
        if (press === 1 || isFaulty || !reserve) return true;
        const signing = { ...request, oper_type: oper_type.sign, agree_version: version, reserve: reserve(text) };
        const [answer] = await requestSign(signing);
        isSigned = answer?.errcode === 0;
        if (isSigned) return true;
        Popup.show({
          ...{ title: '提示', buttons: ['确定'], force: true, onBtnClick: () => true },
          content: `${notSigned}${answer?.errmsg ?? ''}`,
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
}

function AgreementText({ question, told }: TextProps) {
  const [shown, setShown] = useState<{ html?: string; fault?: string }>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked for once, whatever else changes
  useEffect(() => {
    void requestSign({ ...question.request, oper_type: oper_type.queryText }).then(([answer]) => {
      const agreement = answer?.results[0]?.[0];
      const fault = answer?.errcode || !agreement ? `${question.notFound}${answer?.errmsg ?? ''}` : '';
      setShown(fault ? { fault } : { html: question.fill(textOf(agreement?.['agree_content'])) });
      told(fault ? undefined : agreement, fault);
    });
  }, []);
  if (shown.fault) return <p className="disclosure-warning">{shown.fault}</p>;
  if (shown.html === undefined) return <Loader tip={question.loading} />;
  // the firm's HTML: it may look as it likes, and do nothing
  return <iframe className="agreement-text" title={question.title} sandbox="" srcDoc={`${look()}${shown.html}`} />;
}

/** A frame takes no colours from the page around it. */
function look(): string {
  const { color, fontFamily, fontSize } = getComputedStyle(document.body);
  return `<style>body{margin:0;color:${color};font:${fontSize}/1.7 ${fontFamily}}</style>`;
}
