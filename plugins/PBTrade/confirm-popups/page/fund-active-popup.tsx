/*
 * Shows accounts that have to be activated before they can trade, and activates them one by one.
 * `showWithGuide` first explains which accounts can't trade and goes on to `show` only if the user
 * wants to activate. Each row sends its own request and keeps its own state, so a failure in one
 * leaves the others usable.
 */
import { api, User } from '@ob/renderer';
import { ANSWER_LIMIT, canTrade, errorOf, type LbmAnswer, PB_LBM, PB_MENU, type TradeRow, textOf } from '@ob/trade';
import { Button, Popup } from '@ob/ui';
import { useState } from 'react';
import { accountLoads, tradeCacheStore } from '../../data/page/trade-data';
import { activationGuide } from '../../order-entry/common/account-ticks';
import './fund-active-popup.css';

export interface FundActiveRequest {
  /** Product ids as texts. */
  readonly fundArr: readonly string[];
}
/** Called for each account that was activated. */
type AfterActive = (projectid: string) => void;

/**
 * An id that the cache doesn't know drops out, because `flatMap` flattens the empty array: of '1'
 * and '2' with '2' unknown, one account is left.
 */
const accountsOf = ({ fundArr }: FundActiveRequest) => fundArr.flatMap((id) => tradeCacheStore.asset(id) ?? []);

/** Accounts that can't trade before they are activated. */
export const FundActivePopup = {
  show(request: FundActiveRequest, afterActive?: AfterActive): void {
    Popup.show({
      ...{ title: '账户激活', className: 'fund-active', defaultClass: 'OB-Popup', modal: true },
      ...{ buttons: ['关闭'], onBtnClick: () => true },
      content: <Activation accounts={accountsOf(request)} afterActive={afterActive} />,
    });
  },

  /** Says which of these accounts can't trade and why, and leads to what helps. Resolves when it was read. */
  async showWithGuide(request: FundActiveRequest, afterActive?: AfterActive): Promise<void> {
    const rules = { isAgency: User.isFreeAccoutUser() };
    const unable = accountsOf(request).filter((account) => !canTrade(account, rules));
    // If all of them can trade, it resolves without showing anything.
    if (!unable.length) return;
    const { type, idx } = await Popup.showAsync({
      ...{ title: '提示', className: 'popup-confirm', defaultClass: 'OB-Popup', modal: true },
      ...{ buttons: rules.isAgency ? ['确定'] : ['激活', '关闭'], onBtnClick: () => true },
      content: (
        <div className="guide">
          {activationGuide(unable, rules).map((line) => (
            <p key={line}>{line}</p>
          ))}
        </div>
      ),
    });
    // Index 0 is the first button, and the Enter key counts as the same. Closing in another way
    // leads nowhere.
    const wants = type === 'btnclick' && (idx === 0 || idx === 'enter');
    // For an agency the first button merely says that it was read, hence the second test. The
    // whole request is passed on, so accounts that can already trade appear in the list as
    // activated.
    if (wants && !rules.isAgency) FundActivePopup.show(request, afterActive);
  },
};

interface ActivationProps {
  accounts: readonly TradeRow[];
  afterActive?: AfterActive | undefined;
}

function Activation({ accounts, afterActive }: ActivationProps) {
  // Without the right to this menu no rows are drawn, and so no request can be started from here.
  if (!User.hasMenu(PB_MENU.ACCOUNT_ACTIVE)) {
    return <p>您不具备产品账户激活权限，请联系您的机构管理员或者客户经理。</p>;
  }
  return (
    <ul className="activation">
      {accounts.map((account) => (
        <ActivationRow key={textOf(account['projectid'])} account={account} afterActive={afterActive} />
      ))}
    </ul>
  );
}

/**
 * '' waits for the user. A fault keeps its text and leaves the button in place, so the row can be
 * tried again.
 */
type State = '' | 'busy' | 'done' | { fault: string };

function ActivationRow({ account, afterActive }: { account: TradeRow; afterActive: AfterActive | undefined }) {
  const isActive = canTrade(account as never, { isAgency: false });
  // Taken from the account only at the first render; afterwards the row goes by its own requests.
  const [state, setState] = useState<State>(isActive ? 'done' : '');
  const projectid = textOf(account['projectid']);
  const activate = async () => {
    setState('busy');
    const { jdata, errmsg } = await api.callLBMAsync(
      PB_LBM.ACCOUNT_ACTIVE,
      { projectid },
      { givesUpAfter: ANSWER_LIMIT },
    );
    // An answer may still carry an error, which `errorOf` finds. Without any `jdata` the call
    // counts as failed, even if `errmsg` is empty, and the general text is shown.
    const error = jdata ? errorOf(jdata as LbmAnswer) : { errmsg };
    if (error) return setState({ fault: error.errmsg || '激活失败' });
    setState('done');
    // its row says so, and what it may trade is loaded only now
    void accountLoads.changed(PB_LBM.CACHE_ASSET, projectid);
    // Reached only after success, so the caller hears nothing of failed attempts.
    afterActive?.(projectid);
  };
  return (
    <li>
      <span>
        {textOf(account['fundname'])}/{textOf(account['projectname'])}
      </span>
      <span>{textOf(account['exfundacct'])}</span>
      {typeof state === 'object' && <span className="red">{state.fault}</span>}
      {state === 'done' ? (
        <span className="green">已激活</span>
      ) : (
        <Button size="s" kind="main" busy={state === 'busy'} onClick={() => void activate()}>
          激活
        </Button>
      )}
    </li>
  );
}
