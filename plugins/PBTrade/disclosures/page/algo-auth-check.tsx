import { CacheStore, host, PB_MENU } from '@ob/renderer';
import { Constants, textOf } from '@ob/trade';
import { Popup } from '@ob/ui';
import { type AuthQuestion, checkAuth } from '../common/algo-auth';
import './agreement.css';

export interface AuthNotice {
  resolve(answer: { isSuccess: false; errorTips: '' }): void;
  readonly pathMsg: string;
  readonly strategyType: string;
}

/** Leads to the agreement of an algorithm. Whatever is done there, the order does not go on. */
export function showAlgoAuthNotice({ resolve, pathMsg, strategyType }: AuthNotice): void {
  const isPassive = strategyType === textOf(Constants.AlgoStrategyType.passive);
  const menu = isPassive ? PB_MENU.ALGOTRADE_PASSIVE_RISKAGREE_RESIGN : PB_MENU.ALGOTRADE_ACTIVE_RISKAGREE_RESIGN;
  Popup.show({
    ...{ title: '提示', className: 'popup-notice', modal: true, style: { width: 460 } },
    content: (
      <p>
        请先联系机构管理员前往 <span className="disclosure-warning">{pathMsg}</span>，授权完毕后再进行下单。
      </p>
    ),
    buttons: ['立即前往', '关闭'],
    onBtnClick(press) {
      if (press !== 1) void host.router.navigateTo(menu, { forceNavigate: true });
      return true;
    },
    popupWillClose: () => resolve({ isSuccess: false, errorTips: '' }),
  });
}

export function AlgoAuthCheck(question: AuthQuestion) {
  return checkAuth(
    {
      privileges: () => CacheStore.data.algoOpenPrivilege,
      notify: (pathMsg, strategyType) =>
        new Promise((resolve) => showAlgoAuthNotice({ resolve, pathMsg, strategyType })),
    },
    question,
  );
}
