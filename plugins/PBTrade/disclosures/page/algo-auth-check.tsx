import { CacheStore, host, PB_MENU } from '@ob/renderer';
import { Constants, type TradeRow, textOf } from '@ob/trade';
import { Popup, ShowMessageBox } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { algoTypeOf } from '../../rules/common/algorithm-checks';
import type { AlgoSelection } from '../../rules/common/order-form';
import { type AuthQuestion, authVerdict, checkAuth } from '../common/algo-auth';
import './disclosures.css';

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
    comesByItself: true,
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

const askAbout = (rows: readonly TradeRow[], algoType: string): AuthQuestion => {
  const accounts = new Set(rows.flatMap(({ projectid }) => tradeCacheStore.asset(projectid) ?? []));
  return { funds: [...accounts].map((asset) => ({ asset })), algoType, isQXAlgo: algoType !== '' };
};

/** Why the account of an order row can't use an algorithm. '' also where it only has to sign for it. */
export function algoAuthFault(row: TradeRow, algoType: string): string {
  return authVerdict(CacheStore.data.algoOpenPrivilege, askAbout([row], algoType)).errMsg;
}

/**
 * Why the accounts of order rows can't leave them to the chosen algorithm: '' where the user has been led to its agreement,
 * nothing where they can.
 */
export async function algorithmRefusal(rows: readonly TradeRow[], algorithm: AlgoSelection | undefined) {
  const { isAllowDoOrder, errMsg } = await AlgoAuthCheck(askAbout(rows, algoTypeOf(algorithm)));
  return isAllowDoOrder ? undefined : errMsg;
}

/** Whether they can. The user has been told when they can't. */
export async function mayUseAlgorithm(rows: readonly TradeRow[], algorithm: AlgoSelection | undefined) {
  const refusal = await algorithmRefusal(rows, algorithm);
  if (refusal) ShowMessageBox('提示', refusal);
  return refusal === undefined;
}
