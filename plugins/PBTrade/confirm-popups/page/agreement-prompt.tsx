/*
 * Stops an algorithm order while accounts still have an agreement to sign, and offers the way to
 * the page for it. The accounts are worked out from cached data, the cache is renewed if any turn
 * up, and only those that remain are named in the popup.
 */
import { CacheStore, host, PB_MENU, systemDict, User } from '@ob/renderer';
import { raceTimeout, type TradeRow, textOf } from '@ob/trade';
import { Popup } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { renewAgreements } from '../../data/page/trade-requests';
import type { OrderAbout } from '../../order-entry/common/contracts';
import { unsignedAccounts } from '../../rules/common/agreements';

const agreements = { cache: tradeCacheStore, providers: () => systemDict.algo_service_providers.raws };
const PATIENCE = 5000;
const strategyTypeOf = (algoType: string) =>
  CacheStore.data.algoOpenPrivilege.find(({ openAlgoId }) => textOf(openAlgoId) === algoType)?.strategyType;

/** Leads to the agreement that accounts have to sign before an algorithm may trade for them. True when one has to. */
export async function askToSignAgain(
  rows: readonly TradeRow[],
  { algorithm, businessType }: Pick<OrderAbout, 'algorithm' | 'businessType'>,
): Promise<boolean> {
  // A function, not a value: it has to be evaluated again after the renewal.
  const unsigned = () => unsignedAccounts(agreements, { rows, algorithm, businessType, strategyTypeOf });
  // The usual case ends here without a request.
  if (!unsigned().length) return false;
  // who was led there before has signed, maybe
  await raceTimeout(renewAgreements(), PATIENCE);
  // If the renewal took longer than the 5 seconds, this still sees the old list and the popup
  // appears.
  const accounts = unsigned();
  if (!accounts.length) return false;
  const { type, idx } = await Popup.showAsync({
    ...{
      title: '协议重签提示',
      className: 'popup-confirm',
      defaultClass: 'OB-Popup',
      modal: true,
      comesByItself: true,
    },
    style: { width: 460 },
    content: (
      <>
        <p>因涉及股票以外品种交易，您的账户 {accounts.join(',')}</p>
        <p>需要重签增值服务佣金协议，请完成协议签署后再使用该功能</p>
      </>
    ),
    ...{ buttons: ['去重签', '取消'], onBtnClick: () => true },
  });
  // Button 1 cancels. Closing the popup without a button doesn't navigate either.
  if (type === 'btnclick' && idx !== 1) {
    const customParam = { originMenuid: User.PB_GPARAMS.g_third_menuid, subTabPath: 'addValue-supplementSign' };
    void host.router.navigateTo(PB_MENU.ALGOTRADE_RISKAGREE_RESIGN, { forceNavigate: true, customParam });
  }
  // Cancelling doesn't change the answer, as the signature is still outstanding.
  return true;
}
