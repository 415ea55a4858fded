import { type FundAccountInfo, fileModeType, fund_info_fundswitch, type TradeRow } from '@ob/trade';
import type { Asset } from './account';

/** Where the local gateway listens for other programs of this machine. */
export interface GatewayAddress {
  ip: string;
  port: number | string;
}

export const standardAddress: GatewayAddress = { ip: '127.0.0.1', port: 12011 };

export interface GatewayData {
  address: GatewayAddress;
  fileTradeMode: string;
  /** Today's new issues. */
  ipos: readonly TradeRow[];
  accounts: readonly Asset[];
  funds: readonly FundAccountInfo[];
  shareholders: readonly TradeRow[];
}

/** What the local gateway needs of the trading window to serve others. */
export function gatewayOrder({ address, fileTradeMode, ipos, accounts, funds, shareholders }: GatewayData): TradeRow {
  const exporting = new Set(
    funds
      .filter((fund) => fund.hasAuthority(fund_info_fundswitch.permit_data_auto_export))
      .map(({ fundid }) => String(fundid)),
  );
  const exported = accounts.filter(({ fundid }) => exporting.has(String(fundid)));
  return {
    type: 'createWs',
    IPSetting: address,
    mode: fileTradeMode === fileModeType.speedMode ? 'mini' : 'normal',
    cache: {
      IPOInfo: ipos,
      asset: accounts.map((account) => ({ ...account.toJSON(), minDetail: account.minDetail })),
      authExportProjectIdInfo: Object.fromEntries(exported.map(({ projectid }) => [projectid, projectid])),
      secuidDatasAll: shareholders,
    },
  };
}

const exportedIn = ({ cache }: TradeRow) => JSON.stringify((cache as TradeRow)['authExportProjectIdInfo']);

/** Tells the gateway whom it serves. */
export class GatewayOrders {
  private exported = '';

  constructor(
    private readonly order: (address?: GatewayAddress) => TradeRow,
    private readonly send: (order: TradeRow) => void,
  ) {}

  tell(address?: GatewayAddress): void {
    const order = this.order(address);
    this.exported = exportedIn(order);
    this.send(order);
  }

  /** For the same accounts it would try an address again that another program has, and its user would read of that each time. */
  accountsChanged(): void {
    if (exportedIn(this.order()) !== this.exported) this.tell();
  }
}
