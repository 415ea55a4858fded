import { askToSign, eSignClient, host } from '@ob/renderer';
import { sign_main_type, signAgreement, type TradeRow, textOf } from '@ob/trade';
import { Config } from '../../confirm-popups/page/config';
import { NeverAgain } from '../../confirm-popups/page/never-again';

// Orders that go out by themselves need an agreement that the user has signed in its present form.

const { popupKey, settingHandler } = Config.pageConf.conditionOrder;

/** What a limit-up form is asked before its strategy goes to the firm. */
export interface LimitUpOrder {
  validate(): { readonly shouldDoOrder: boolean; readonly errorMsg: string; readonly errorField?: string };
  /** '' for nothing. */
  showError(errorMsg: string, errorField?: string): void;
  doOrder(): Promise<unknown>;
}

/** What the form's button does. It says why nothing was sent. */
export async function checkNewContractSigned(order: LimitUpOrder): Promise<void> {
  const { shouldDoOrder, errorMsg, errorField } = order.validate();
  order.showError(shouldDoOrder ? '' : errorMsg, errorField);
  if (!shouldDoOrder) return;
  const refusal = mayPass() ? '' : await sign();
  if (refusal) order.showError(refusal);
  else if (refusal === '') await order.doOrder();
}

/** He has signed the present text, and wants to be asked no more. Where the firm forbids that, he is asked. */
function mayPass(): boolean {
  const { noLongerRemind, hasSignNewVerContract } = (settingHandler.getVal(popupKey) ?? {}) as TradeRow;
  const isAllowed = host.prefs.getPref('pbtradesettingctrl')['can_setting_pbtrade_popup'];
  return Boolean(isAllowed && noLongerRemind && hasSignNewVerContract);
}

/** Why it couldn't be asked; nothing where the user doesn't want to sign. */
async function sign(): Promise<string | undefined> {
  const signer = {
    ...{ agree_id: signAgreement.conditionOrder, sign_main_type: sign_main_type.userid },
    sign_main_id: textOf(host.loginInfo.getTradeLoginId()),
  };
  const [status] = await eSignClient.queryStatus(signer);
  const agreement = status?.results[0]?.[0];
  if (!agreement) return `条件单协议查询失败，未下单${status?.errmsg ? `：${status.errmsg}` : ''}`;
  const isSigned = await askToSign({
    ...{ title: textOf(agreement['agree_title']), className: 'AutoAdditionalOrderPopup' },
    ...{ loading: '协议加载中', notFound: '协议加载失败：', notSigned: '协议签署失败：', request: signer },
    fill: (text) => text,
    reserve: () => '{sign_busi:condition_order}',
    ...{ consent: '我已阅读并同意', footer: <NeverAgain {...{ popupKey, settingHandler }} /> },
  });
  if (isSigned) settingHandler.save(popupKey, 'hasSignNewVerContract', true);
  return isSigned ? '' : undefined;
}
