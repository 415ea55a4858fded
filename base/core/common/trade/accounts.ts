import {
  accountBusiFlag as busi,
  fund_info_fundswitch as fundSwitch,
  marketType,
  PB_TradeRight,
} from '../vocabulary/codes';
import { PBDicts } from '../vocabulary/pbdicts';
import { BusinessType } from '../vocabulary/trade-types';
import type { Account, TradeCache } from './cache';
import { type TradeRow, textOf } from './row';

// Products and their accounts: what each may do, and who trades for it.

export class FundAccountInfo {
  readonly ancestorfundids: string;
  readonly enddate: string;
  readonly fullname: string;
  readonly fundcode: string;
  readonly fundid: unknown;
  readonly fundname: string;
  readonly fundproperty: string;
  readonly fundswitch: string;
  readonly fundtype: string;
  readonly opendate: string;
  readonly orgid: unknown;
  readonly pervfundid: unknown;
  readonly status: string;
  readonly toporgid: unknown;
  readonly traderight: string;
  readonly qryflag: boolean;
  readonly operflag: boolean;

  constructor(row: TradeRow) {
    this.ancestorfundids = textOf(row['ancestorfundids']);
    this.enddate = textOf(row['enddate']);
    this.fullname = textOf(row['fullname']);
    this.fundcode = textOf(row['fundcode']);
    this.fundid = row['fundid'];
    this.fundname = textOf(row['fundname']);
    this.fundproperty = textOf(row['fundproperty']);
    this.fundswitch = textOf(row['fundswitch']);
    this.fundtype = textOf(row['fundtype']);
    this.opendate = textOf(row['opendate']);
    this.orgid = row['orgid'];
    this.pervfundid = row['pervfundid'];
    this.status = textOf(row['status']);
    this.toporgid = row['toporgid'];
    this.traderight = textOf(row['traderight']);
    this.qryflag = textOf(row['qryflag']) === '1';
    this.operflag = textOf(row['operflag']) === '1';
  }

  /** The product has any of these rights. */
  hasAuthority(rights: string | readonly string[]): boolean {
    const held = this.fundswitch.split(',');
    return [rights].flat().some((right) => held.includes(right));
  }
}

/** What a user may do with a product or an account, as the firm tells it: some rights, or all. */
export function hasTradeRight(told: unknown, right: string): boolean {
  return textOf(told)
    .split(',')
    .some((held) => held === right || held === PB_TradeRight.all);
}

/** The same of an account. Only where the firm doesn't say it of that, what it says of the product counts. */
export function hasAccountRight(
  account: Pick<Account, 'fundid' | 'traderight'>,
  funds: readonly Pick<FundAccountInfo, 'fundid' | 'traderight'>[],
  right: string,
): boolean {
  const fund = funds.find(({ fundid }) => textOf(fundid) === textOf(account.fundid));
  return hasTradeRight(textOf(account.traderight) || fund?.traderight, right);
}

/** Whether a product has a right. */
export type HasRight = (fundid: unknown, right: string) => boolean;

type Rule = (account: Account, hasRight: HasRight) => boolean;

const isSpot: Rule = ({ busiflag }) => busiflag !== busi.futures && busiflag !== busi.derivative;
const isSpotOwnMoney: Rule = (account, hasRight) => isSpot(account, hasRight) && !account.isCreditAsset();
const isDerivative: Rule = ({ busiflag }) => busiflag === busi.derivative;

/** Businesses that other accounts than those of stocks may use, or not all of these. */
const rules: Partial<Record<string, Rule>> = {
  [BusinessType.any]: () => true,
  [BusinessType.futures]: ({ busiflag }) => busiflag === busi.futures,
  [BusinessType.fileorder]: ({ fundid }, hasRight) => hasRight(fundid, fundSwitch.permit_fo_instr),
  [BusinessType.condition_order]: (account, hasRight) =>
    isSpot(account, hasRight) && hasRight(account.fundid, fundSwitch.permit_condition_order),
  [BusinessType.stockoption_trade]: isDerivative,
  [BusinessType.stockoption_execute]: isDerivative,
  [BusinessType.fundManage_trade]: isSpotOwnMoney,
  [BusinessType.sz_bond_lending]: isSpotOwnMoney,
  [BusinessType.composite_trade_password_service]: isSpotOwnMoney,
};

/** The accounts that a business may use. */
export function filterFunds<T extends Account>(accounts: readonly T[], businessType: string, hasRight: HasRight): T[] {
  const serves = rules[businessType] ?? isSpot;
  return accounts.filter((account) => serves(account, hasRight));
}

/** The same for who has the products at hand. */
export function filterFundsOf<T extends Account>(
  accounts: readonly T[],
  funds: readonly FundAccountInfo[],
  businessType: string,
): T[] {
  const byId = new Map(funds.map((fund) => [textOf(fund.fundid), fund]));
  return filterFunds(accounts, businessType, (fundid, right) => !!byId.get(textOf(fundid))?.hasAuthority(right));
}

/** The trader of an account in a market, with the caption of the counter that keeps it. */
export function getTradeInfos(
  cache: Pick<TradeCache, 'asset'>,
  projectid: unknown,
  market: string,
  pathTypeText: (pathtype: string) => string | undefined,
): TradeRow {
  const asset = cache.asset(projectid);
  const pathtype = pathTypeText(textOf(asset?.pathtype)) ?? '';
  const trader = asset?.getTraderInfo?.() ?? {};
  if (market !== marketType.sz) return { ...trader, [PBDicts.FN_INVESTOR_ID_SZ]: '', pathtype };
  return {
    ...trader,
    [PBDicts.FN_REPUR_AGENCY_NO]: trader[PBDicts.FN_REPUR_AGENCY_NO_SZ] ?? '',
    [PBDicts.FN_REPUR_TRADER_ID]: trader[PBDicts.FN_REPUR_TRADER_ID_SZ] ?? '',
    [PBDicts.FN_REPUR_TRADER_NAME]: trader[PBDicts.FN_REPUR_TRADER_NAME_SZ] ?? '',
    pathtype,
  };
}
