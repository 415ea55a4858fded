import { type FundAccountInfo, fund_info_fundswitch, PB_MENU, SYS_PARAMS, textOf } from '@ob/trade';

type SysParamId = (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS];

export interface FundRightsHost {
  funds(): readonly Pick<FundAccountInfo, 'fundid' | 'hasAuthority'>[];
  /** A parameter of the firm, "" when it has none. */
  sysParam(id: SysParamId): string;
  hasMenu(menuid: number): boolean;
  isLoggedIn(): boolean;
  /** By which of a product's switches its firm allows automatic approval, where it isn't the usual one. */
  readonly autoApproveSwitch?: string | undefined;
}

const exportMenus = [PB_MENU.FILE_FILE_EXPORT, PB_MENU.FILE_INTERFACE_EXPORT];

/** What products may do with files of orders and records. */
export class FundRights {
  constructor(private readonly host: FundRightsHost) {}

  /** The firm has switched something on, and the product may order by files. */
  checkSysAndFundAuth(parameter: SysParamId, fundid: unknown): boolean {
    const fund = this.host.funds().find((one) => textOf(one.fundid) === textOf(fundid));
    return this.host.sysParam(parameter) === '1' && fund?.hasAuthority(fund_info_fundswitch.permit_fo_instr) === true;
  }

  /** Whether what the user has placed for the product may go on without him. */
  checkFundAutoApproveAuth(fundid: unknown): boolean {
    const { funds, autoApproveSwitch } = this.host;
    const fund = funds().find((one) => textOf(one.fundid) === textOf(fundid));
    return fund?.hasAuthority(autoApproveSwitch || fund_info_fundswitch.permit_auto_approve) === true;
  }

  /** Whether the day's records of a product may be exported by themselves. */
  checkFundAutoExport(fundid: unknown): boolean {
    const fund = this.host.funds().find((one) => textOf(one.fundid) === textOf(fundid));
    return fund?.hasAuthority(fund_info_fundswitch.permit_data_auto_export) === true;
  }

  /** Whether the day's records may be exported by themselves: of all the user's products, or not at all. */
  canAutoExport(): boolean {
    const { funds, sysParam, hasMenu, isLoggedIn } = this.host;
    if (!isLoggedIn() || sysParam(SYS_PARAMS.DATA_AUTO_EXPORT_ENABLE) === '0') return false;
    const all = funds();
    const mayExport = all.every((fund) => fund.hasAuthority(fund_info_fundswitch.permit_data_auto_export));
    return all.length > 0 && mayExport && exportMenus.some(hasMenu);
  }
}
