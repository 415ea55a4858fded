import { CacheStore, host, PB_MENU, protectSecrets, tradeCentre, User } from '@ob/renderer';
import { type Asset, accountBusiFlag, FundTransferType, getRowValue, SYS_PARAMS, systemClock, textOf } from '@ob/trade';
import { Button, Popup, ShowMessageBox, StandardIcon } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { BankTransfer, type TransferNotice } from '../common/bank-transfer';
import { FundAllocation, type FundAllocationHost } from '../common/fund-allocation';
import { PasswordChange } from '../common/password-change';
import { patienceOf } from '../common/secret-request';

// One of each for the window: what is under way goes on when its panel is closed, and is told wherever the user is.

/** Whose accounts are looked after here, and whether at all. */
export function checkFundacctActiveParam(): { isShowMenu: boolean; fundinfo: readonly Asset[] } {
  const isShowMenu = Boolean(host.loginInfo.getTradeLoginId()) && User.hasMenu(PB_MENU.ACCOUNT_MANAGEMENT);
  if (!isShowMenu) return { isShowMenu, fundinfo: [] };
  const may = new Set(User.PB_CANTRADEPID.map(textOf));
  return { isShowMenu, fundinfo: tradeCacheStore.getAsset().filter(({ projectid }) => may.has(textOf(projectid))) };
}

const TIP_SETTING = 'fundTransferTip';

const moneyHost: FundAllocationHost = {
  clock: systemClock,
  commonRquest: (funcid, options) => tradeRequestService.commonRquest(funcid, options),
  protect: async (password) => (await protectSecrets(['password'], password))[0] ?? '',
  patience: () => patienceOf(CacheStore.sysParamValue(SYS_PARAMS.QUERY_BANK_STATEMENT)),
  accounts: () => checkFundacctActiveParam().fundinfo.filter(({ busiflag }) => busiflag !== accountBusiFlag.futures),
  tradingCentre: () => (tradeCentre() === 'southCentre' ? 'atpsz' : 'atpsh'),
  holders: () => tradeCacheStore.getStkholder(),
  wantsTip: () =>
    new Promise((resolve) => {
      const config_list = [{ paramname: TIP_SETTING }];
      tradeRequestService.queryOrSaveClientSetting({ type: 2, config_list }, (_error, answer) =>
        resolve(textOf(getRowValue(answer, 0, 0)['paramvalue']) === 'true'),
      );
    }),
  say: (text) => ShowMessageBox('提示', text, '确定'),
};

const icons = { done: StandardIcon.success, warn: StandardIcon.warn, error: StandardIcon.error } as const;

function notify({ kind, text, about }: TransferNotice): void {
  const popup = Popup.show({
    ...{ title: '提示', className: 'modal-notice', buttons: ['关闭'], onBtnClick: () => true },
    content: (
      <div className={`tm-info with-icon money-notice ${kind}`}>
        <span className="sign">{icons[kind]}</span>
        <div className="tm-info">
          <b>{text}</b>
          <p>{about}</p>
          {kind === 'done' && User.hasMenu(PB_MENU.DATAQUERY_DETAILINFO_BANK) && (
            <Button kind="link" onClick={() => clickQueryBankSecTransfer(() => popup.close())}>
              查询银证转账流水
            </Button>
          )}
        </div>
      </div>
    ),
  });
}

/** Closes the panel that is open, if there is one. */
export const openPanel: { close?: (() => void) | undefined } = {};

function clickQueryBankSecTransfer(close: () => void): void {
  close();
  openPanel.close?.();
  void host.router.navigateTo(PB_MENU.DATAQUERY_DETAILINFO_BANK);
}

export const bankTransfer = new BankTransfer({ ...moneyHost, notify });
export const fundAllocations = {
  in: new FundAllocation(FundTransferType.in, moneyHost),
  out: new FundAllocation(FundTransferType.out, moneyHost),
} as const;
export const passwordChange = new PasswordChange(moneyHost);
