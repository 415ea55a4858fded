/*
 * Lays out the page for borrowing securities, with supply and apply form on one side and the lists
 * of applications and contracts on the other. When the hub tells through refreshApplyDetailData
 * that something was applied for, the lists and the contract summary are asked again after a
 * delay. Escape and the button in the header both leave by way of lendingPlace, which drops the
 * page.
 */
import { firmClock, isTextField, useShortcuts } from '@ob/renderer';
import { Button, HGROUP, VGROUP, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { useUser } from '../../data/page/user';
import { askAgain, LendingDetailTabs } from './applications';
import { ApplyPanel } from './apply-form';
import { contractPage, contracts } from './contract-desk';
import { LendingContractTabs } from './contract-tabs';
import { hub } from './lending-desk';
import { lendingPlace } from './lending-place';
import { sources } from './supply-desk';
import { FoldedSupply, SourceDemandPanel } from './supply-panel';
import '../../order-entry/page/order-page.css';
import './lending.css';

/** Milliseconds after which the lender has usually answered. */
const SETTLING = 6000;
const BACK = 'Escape';

/** What can be borrowed, what was asked for, and what has come of it. */
const SecuritiesLendingPage = observer(function SecuritiesLendingPage() {
  useEffect(() => {
    void hub.fetchAllBorrowerQuery();
    // A timer that does nothing stands in at first, so that the listener and the cleanup can
    // dispose of `later` without asking whether there is one.
    let later = firmClock.after(0, () => {});
    const listening = hub.refreshApplyDetailData.event(() => {
      // A new event begins the wait again: events at 0 s and 2 s lead to one reload at 8 s, not to
      // two.
      later.dispose();
      later = firmClock.after(SETTLING, () => {
        askAgain();
        contractPage().reload();
        void contracts().fetchContractSummary();
      });
    });
    return () => {
      later.dispose();
      listening.dispose();
      hub.clearWhiteList();
      hub.clearRates();
    };
  }, []);
  const back = () => lendingPlace.close();
  useShortcuts({
    [BACK]() {
      const { activeElement: field } = document;
      // who was typing leaves his field first
      if (field instanceof HTMLElement && isTextField(field)) field.blur();
      else back();
    },
  });
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => page.current?.querySelector<HTMLElement>('.lending-supply input')?.focus(), []);
  return (
    <div ref={page} className="securitiesLending">
      <header className="lending-head">
        <b>专项融券</b>
        <span>借入券源、跟踪申请、展期合约</span>
        <Button size="s" onClick={back}>
          返回下单 <small>Esc</small>
        </Button>
      </header>
      <div className="lending-body">
        {!sources().isExpand && <FoldedSupply />}
        <HGROUP id="lendingPage" className={sources().isExpand ? 'order-page' : 'order-page folded'}>
          <View width={500}>
            <VGROUP id="lendingPage:sources" className="SecuritySourceManager">
              <SourceDemandPanel />
              <View height={292}>
                <ApplyPanel />
              </View>
            </VGROUP>
          </View>
          <VGROUP id="lendingPage:records">
            <LendingDetailTabs />
            <LendingContractTabs />
          </VGROUP>
        </HGROUP>
      </div>
    </div>
  );
});

/** Another user begins anew. */
export default function LendingPage() {
  // A changed key makes React unmount the whole page and mount a new one, so the cleanup above
  // clears the white list and the rates before the new page asks for its own.
  return <SecuritiesLendingPage key={String(useUser())} />;
}
