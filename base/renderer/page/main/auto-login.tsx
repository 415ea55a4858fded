/*
 * Shows whether the user has signed the agreement for automatic login and lets him sign it. A
 * query on mounting fills `known`, and the signed mark, the button and the title of the signing
 * dialog all follow from that row. After a successful signing the row is changed locally, without
 * a second query.
 */
import { useEffect, useState } from 'react';
import type { BridgeGlobals } from '../../../../shared/page/bridge';
import { askToSign } from '../../../agreements/page/agreement';
import { eSignClient } from '../../../agreements/page/e-sign';
import { type TradeRow, textOf } from '../../../core/common/trade/row';
import { agree_stat, sign_main_type, signAgreement } from '../../../core/common/vocabulary/codes/client';
import { host } from '../../../host/page/host';
import { Button } from '../../../ui/page/kit/button';
import { useServices } from './services';

const NAME = '《Quorvex证券Ombrel自动登录协议》';
/**
 * Shared by the status query and the signing request, so both concern the same agreement.
 */
const agreement = { agree_id: signAgreement.autoLogin };
/** NOVRA_AUTO_LOGIN_AGREEMENT: where everybody can read it. */
const address = () => (window as unknown as BridgeGlobals).OB.env['NOVRA_AUTO_LOGIN_AGREEMENT'];

/** Who wants the terminal to log in by itself has to agree to it once. */
export function AutoLoginPopup() {
  const { openExternal } = useServices();
  const [known, setKnown] = useState<TradeRow>({});
  // Before the query has answered, and after one without a row, this is false: the page says
  // unsigned and the button can be pressed.
  const isSigned = textOf(known['agree_stat']) === agree_stat.sign;
  const [fault, setFault] = useState('');
  useEffect(() => {
    let isOpen = true;
    void eSignClient.queryStatus(agreement).then(([answer]) => {
      // An answer that comes after unmounting is dropped; the cleanup below clears the flag.
      if (!isOpen) return;
      setFault(answer?.errcode ? `签署状态查询失败：${answer.errmsg}` : '');
      // Takes the first row of the first result, or an empty row when there is none.
      setKnown(answer?.results[0]?.[0] ?? {});
    });
    return () => {
      isOpen = false;
    };
  }, []);
  async function sign(): Promise<void> {
    // The login id is read at the click, so it is the one valid at signing and not at mounting.
    const signer = { sign_main_type: sign_main_type.userid, sign_main_id: textOf(host.loginInfo.getTradeLoginId()) };
    const isDone = await askToSign({
      ...{
        title: textOf(known['agree_title']) || '自动登录',
        className: 'auto-login-agreement',
        loading: '协议加载中...',
      },
      ...{ notFound: '协议加载失败：', notSigned: '协议签署失败：', consent: '我已阅读并同意上述协议' },
      request: { ...agreement, ...signer },
      fill: (text) => text,
      reserve: () => '',
    });
    // Anything but success leaves the page as it was, so the user can try again.
    if (isDone) setKnown({ ...known, agree_stat: agree_stat.sign });
  }
  // Without an address the agreement's name is plain text and not a link.
  const url = address();
  return (
    <div className="setting-rows auto-login">
      <b>自动登录</b>
      <p>
        {url ? (
          <Button kind="link" onClick={() => openExternal(url)}>
            {NAME}
          </Button>
        ) : (
          NAME
        )}
        <span className={isSigned ? 'signed' : undefined}>{isSigned ? '已签署' : '未签署'}</span>
      </p>
      {fault && <p role="alert">{fault}</p>}
      <Button kind="main" disabled={isSigned} onClick={() => void sign()}>
        启用
      </Button>
    </div>
  );
}
