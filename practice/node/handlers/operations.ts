import { textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM } from '../../../base/core/common/vocabulary/admin-function-ids';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { type Handlers, refuse } from '../calls';
import { forAdmins } from './back-office';
import { traderOf } from './trade';

// What operators keep besides tasks and bills. They let agents trade accounts without their passwords, and free those that were frozen.

export const operationHandlers: Handlers = {
  [PB_LBM.CMBL_LOGINNOPASSWD]: forAdmins(({ params, session }, { operatedAccounts, logins }) => {
    const { action, fundacct } = params;
    if (action === 'Q') return { sets: [operatedAccounts.free(params)] };
    if (action === 'B') return { sets: [operatedAccounts.offered()] };
    const by = traderOf(session);
    const isKept = action === 'A' || action === 'U';
    if (!isKept && action !== 'D') return refuse(-1, `action有误：${textOf(action)}`);
    const refusal = isKept
      ? operatedAccounts.keep(fundacct, logins.decrypt(textOf(params['mm_trdpwd'])), action === 'A', by)
      : operatedAccounts.forget(fundacct, by);
    return refusal ? refuse(-1, refusal) : { sets: [[]] };
  }),
  [PB_LBM.UNFREEZE_QUERY]: forAdmins(({ params }, { operatedAccounts }) => ({
    sets: [operatedAccounts.frozen(params['accounts'])],
  })),
  [ADMIN_PAGE_LBM.ACCOUNT_UNFREEZE]: forAdmins(({ params, session }, { operatedAccounts }) =>
    textOf(params['accounts'])
      ? { sets: [operatedAccounts.unfreeze(params['accounts'], traderOf(session))] }
      : refuse(-1, 'accounts不能为空'),
  ),
  [PB_LBM.CMBL_TRADESPECCONTROL]: forAdmins(({ params }, { tradeControls }) => {
    const [action, orgid] = [textOf(params['action']), textOf(params['orgid'])];
    if (action === 'Q') return { sets: [tradeControls.of(orgid)] };
    const refusal = tradeControls.change(action, params['trade_spec_control']);
    return refusal ? refuse(-1, refusal) : { sets: [[]] };
  }),
  [ADMIN_PAGE_LBM.ETF_FEE_QUERY]: forAdmins(({ params }, { etfFees }) => ({
    sets: etfFees.sets(textOf(params['orgid'])),
  })),
  [ADMIN_PAGE_LBM.ETF_FEE_MODIFY]: forAdmins(({ params }, { etfFees }) => {
    const refusal = etfFees.change(params);
    return refusal ? refuse(-1, refusal) : { sets: [[]] };
  }),
  [ADMIN_PAGE_LBM.ACCOUNT_STEPS_QUERY]: forAdmins(({ params }, { operatedAccounts }) => ({
    sets: [operatedAccounts.stepsOf(params['fundacct'])],
  })),
};
