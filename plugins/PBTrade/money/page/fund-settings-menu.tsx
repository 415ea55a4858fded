/*
 * Offers the account services of a product in two places: as tabs of the settings dialog and as
 * pages of their own menus. Both draw from one table of services, where an entry has a panel, a
 * place elsewhere, or both. The dialog may send the user to that other place, while the page draws
 * the panel without asking the setting.
 */
import {
  CacheStore,
  host,
  type MenuPageProps,
  PB_MENU,
  type SettingsEntry,
  type SettingsTab,
  User,
} from '@ob/renderer';
import { SYS_PARAMS } from '@ob/trade';
import { Button, Empty, type IconName } from '@ob/ui';
import type { ReactNode } from 'react';
import { useUser } from '../../data/page/user';
import { BankTransferPanel } from './bank-transfer-panel';
import { FundActiveTable } from './fund-active-table';
import { FundTransferTabs } from './fund-transfer-tabs';
import { checkFundacctActiveParam } from './money-host';
import { PasswordPanel } from './password-panel';

// What users do with the accounts of their products themselves. Some firms have them do part of it on other pages.

const { ACCOUNT_ACTIVE, FUND_TRANSFER, BANK_SECURITIES_T, PASSWORD_MANAGEMENT, FUND_ESA } = PB_MENU;

interface Service {
  readonly menuid: number;
  readonly label: string;
  /**
   * Left out for a service that can't be done here. Called without isShown, a panel counts as
   * shown.
   */
  panel?(place?: { closePopup?: () => void; isShown?: boolean }): ReactNode;
  /** Where it is done when not here. */
  readonly elsewhere?: string;
}

/**
 * Hidden panels stay mounted and keep their input; the activation list alone is taken away when
 * hidden, and loads anew on return.
 */
const services: readonly Service[] = [
  { menuid: ACCOUNT_ACTIVE, label: '产品激活', panel: ({ isShown = true } = {}) => isShown && <Accounts /> },
  {
    ...{ menuid: FUND_TRANSFER, label: '资金划拨', elsewhere: '【运营】->【场内账户管理】->【资金划拨】' },
    panel: (place) => <FundTransferTabs {...place} />,
  },
  {
    ...{ menuid: BANK_SECURITIES_T, label: '银证转账' },
    panel: (place) => <BankTransferPanel label="银证转账" {...place} />,
  },
  {
    ...{ menuid: PASSWORD_MANAGEMENT, label: '密码修改', elsewhere: '【运营】->【场内账户管理】->【密码修改】' },
    panel: (place) => <PasswordPanel {...place} />,
  },
  { menuid: FUND_ESA, label: '电签授权', elsewhere: '【运营】->【运营管理】->【账户管理】->【电签授权】' },
];

function tabOf({ menuid, label, panel, elsewhere }: Service): SettingsTab<ReactNode> {
  return {
    ...{ id: String(menuid), label },
    // A function, so login and menu rights are looked up whenever the tabs are asked for.
    isShown: () => checkFundacctActiveParam().isShowMenu && User.hasMenu(menuid),
    content(closePopup) {
      // Without a panel the user is always sent on, with one only if the setting is '1'. So
      // FUND_ESA always redirects, FUND_TRANSFER does at '1', and BANK_SECURITIES_T never does, as
      // it names no other place.
      const isElsewhere = elsewhere && (!panel || CacheStore.sysParamValue(SYS_PARAMS.JUMP_WEB_PAGE) === '1');
      return isElsewhere ? <Redirect {...{ menuid, elsewhere, closePopup }} /> : panel?.({ closePopup });
    },
  };
}

/**
 * firstTabs has an order of its own, unlike that of services. Its ids are made into strings
 * because tabOf does the same with menuid.
 */
export const FundSettingsMenu: SettingsEntry<ReactNode, IconName> = {
  ...{ id: 'AccountSettingsIcon', label: '账户', icon: 'fund' },
  tabs: services.map(tabOf),
  firstTabs: [ACCOUNT_ACTIVE, BANK_SECURITIES_T, PASSWORD_MANAGEMENT, FUND_TRANSFER, FUND_ESA].map(String),
};

/** The same as the page of a menu. What was typed there waits until its user comes back, but for passwords. */
export default function FundSettingsPage({ menuid, isShown }: MenuPageProps) {
  const service = services.find((one) => one.menuid === menuid);
  // Used as the key below: another user gets freshly mounted panels, with nothing typed by the one
  // before.
  const user = useUser();
  return (
    <div key={String(user)} className="money-page">
      {service?.panel?.({ isShown })}
    </div>
  );
}

function Redirect({ menuid, elsewhere, closePopup }: { menuid: number; elsewhere: string; closePopup(): void }) {
  // The dialog is closed before the way to the other page begins.
  const go = () => {
    closePopup();
    void host.router.navigateTo(menuid);
  };
  return (
    <Empty title={`请前往${elsewhere}菜单进行操作`}>
      <Button kind="main" onClick={go}>
        立即前往
      </Button>
    </Empty>
  );
}

/**
 * A component and not a value, so the right is read when drawn. The table above names it before
 * this line runs, which works because panels are called later.
 */
const Accounts = () => <FundActiveTable hasFundActivePermission={User.hasMenu(ACCOUNT_ACTIVE)} />;
