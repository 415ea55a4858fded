/*
 * Connects the bank transfers, allocations and password changes to the program around them:
 * requests, settings, accounts, questions to the user and notices. One host object serves all
 * three, and the create functions hand it over together with a record of what is running. That
 * record belongs to the module and so outlives the panels. Bank transfers alone replace the
 * notice, so that it can depend on whether their panel is still open.
 */
import { CacheStore, host, PB_MENU, protectSecrets, tradeCentre, User } from '@ob/renderer';
import {
  type Asset,
  accountBusiFlag,
  answerTo,
  askReader,
  errorOf,
  getRowValue,
  processLog,
  repeatQuestion,
  SYS_PARAMS,
  systemClock,
  textOf,
} from '@ob/trade';
import { Button, confirm, Popup, ShowMessageBox, StandardIcon } from '@ob/ui';
import type { ReactNode } from 'react';
import { seenAccounts } from '../../data/page/seen-accounts';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import { BankTransfer } from '../common/bank-transfer';
import { FundAllocation, type FundAllocationHost, type TransferType } from '../common/fund-allocation';
import { PasswordChange } from '../common/password-change';
import { type MoneyNotice, patienceOf, Running } from '../common/secret-request';

// What is under way goes on when its panel is closed, and is told wherever the user is. Until then no other panel of the
// window sends the same.

/** Whose accounts are looked after here, and whether at all. The settings ask for the latter whenever the title bar is drawn. */
export function checkFundacctActiveParam(): { isShowMenu: boolean; readonly fundinfo: readonly Asset[] } {
  // Needs both a trade login and the right to the menu.
  const isShowMenu = Boolean(host.loginInfo.getTradeLoginId()) && User.hasMenu(PB_MENU.ACCOUNT_MANAGEMENT);
  return {
    isShowMenu,
    // A getter, so asking for isShowMenu alone filters no accounts. Of the accounts seen, those
    // with a projectid the user may trade are left; without the menu the list is empty.
    get fundinfo() {
      const accounts = seenAccounts();
      if (!isShowMenu) return [];
      const may = new Set(User.PB_CANTRADEPID.map(textOf));
      return accounts.filter(({ projectid }) => may.has(textOf(projectid)));
    },
  };
}

const TIP_SETTING = 'fundTransferTip';

const moneyHost: FundAllocationHost = {
  clock: systemClock,
  commonRquest: (funcid, options) => tradeRequestService.commonRquest(funcid, options),
  // One name goes in, so the first of the protected values is the one wanted.
  protect: async (password) => (await protectSecrets(['password'], password))[0] ?? '',
  mayRepeat(about, isDone) {
    const message = `${about}：${repeatQuestion(isDone)}`;
    return askReader(() => confirm({ message, confirmText: '再次提交' }), systemClock);
  },
  kept: doubtsOfToday('Money'),
  patience: () => patienceOf(CacheStore.sysParamValue(SYS_PARAMS.QUERY_BANK_STATEMENT)),
  // Worked out on each call, so a change of rights or accounts counts from the next one. Futures
  // accounts are left out.
  accounts: () => checkFundacctActiveParam().fundinfo.filter(({ busiflag }) => busiflag !== accountBusiFlag.futures),
  // Any centre but 'southCentre' counts as 'atpsh'.
  tradingCentre: () => (tradeCentre() === 'southCentre' ? 'atpsz' : 'atpsh'),
  holders: () => tradeCacheStore.getStkholder(),
  // Reads one setting from the first row of the answer. Only the text 'true' turns the tip on; an
  // error is logged and not thrown, so the panel isn't held up by it.
  async wantsTip() {
    const config_list = [{ paramname: TIP_SETTING }];
    const answer = await answerTo((callback) =>
      tradeRequestService.queryOrSaveClientSetting({ type: 2, config_list }, callback),
    );
    const error = errorOf(answer);
    if (error) processLog.warn('[money] whether to show the tip about two centres is unknown, it is not shown', error);
    return textOf(getRowValue(answer, 0, 0)['paramvalue']) === 'true';
  },
  say: (text) => ShowMessageBox('提示', text, '确定'),
  // Never taken as waiting: allocations and password changes report in a popup that leaves the
  // focus where it is.
  notify: (notice) => notify(notice, false),
};

const icons = { done: StandardIcon.success, warn: StandardIcon.warn, error: StandardIcon.error } as const;

/** Where something was sent from. */
export interface PanelPlace {
  /**
   * Read when a result arrives, not when the request goes out.
   */
  isOpen: boolean;
  /** Closes the dialog around it. */
  close?: (() => void) | undefined;
}

/** Who waits in front of the panel reads it there; who works elsewhere by then goes on typing. */
function notify({ kind, text, about }: MoneyNotice, isWaiting: boolean, more?: (close: () => void) => ReactNode) {
  // The content is built before this constant has its value. The close function handed to more may
  // therefore be called on a later click, but not while drawing.
  const popup = Popup.show({
    ...{ title: '提示', className: 'modal-notice', buttons: ['关闭'], onBtnClick: () => true },
    // an Enter too many would take it away unread
    ...(isWaiting ? { comesByItself: true } : { modal: false, keepsFocus: true }),
    content: (
      <div className={`tm-info with-icon money-notice ${kind}`}>
        <span className="sign">{icons[kind]}</span>
        <div className="tm-info">
          <b>{text}</b>
          <p>{about}</p>
          {more?.(() => popup.close())}
        </div>
      </div>
    ),
  });
  return () => popup.close();
}

/**
 * Leads from the notice of a finished transfer to the bank transfer records. The notice goes
 * first, then the dialog, then the page changes.
 */
function QueryLink({ place, onLeave }: { place: PanelPlace; onLeave(): void }) {
  function clickQueryBankSecTransfer(): void {
    onLeave();
    // The place keeps its close function after the panel is gone, so isOpen has to be asked before
    // using it.
    if (place.isOpen) place.close?.();
    void host.router.navigateTo(PB_MENU.DATAQUERY_DETAILINFO_BANK);
  }
  return (
    <Button kind="link" onClick={clickQueryBankSecTransfer}>
      查询银证转账流水
    </Button>
  );
}

/**
 * One record for each kind of work, shared by all objects of that kind. Made inside the create
 * functions, it would be empty for a reopened panel.
 */
const bankTransfers = new Running();
const allocations = new Running();
const passwordChanges = new Running();

export function createBankTransfer(place: PanelPlace): BankTransfer {
  // Only a success gets the link, and only for users who may open the page it leads to.
  const hasLink = ({ kind }: MoneyNotice) => kind === 'done' && User.hasMenu(PB_MENU.DATAQUERY_DETAILINFO_BANK);
  // place.isOpen is looked up here, at the time of the notice: the same transfer is told in front
  // of an open panel, or beside other work once it is closed.
  const told = (notice: MoneyNotice) =>
    notify(notice, place.isOpen, (onLeave) => hasLink(notice) && <QueryLink {...{ place, onLeave }} />);
  // notify has to come after the spread, or the one of the shared host would win.
  return new BankTransfer({ ...moneyHost, notify: told }, bankTransfers);
}

export const createAllocation = (type: TransferType) => new FundAllocation(type, moneyHost, allocations);
export const createPasswordChange = () => new PasswordChange(moneyHost, passwordChanges);
