import { FundAccountInfo } from '../../../core/common/trade/accounts';
import type { Account } from '../../../core/common/trade/cache';
import { splitList, type TradeRow, textOf } from '../../../core/common/trade/row';
import { accountBusiFlag, asset_fundacctstatus, asset_path_type } from '../../../core/common/vocabulary/codes';

/** A product. */
export { FundAccountInfo as Fund };

/** An asset unit: an account of a product, with all that the firm tells of it. */
export class Asset implements Account {
  declare readonly projectid: number | string;
  declare readonly fundid: number | string;
  declare readonly fundname: string;
  declare readonly projectname: string;
  declare readonly fundacct: string;
  declare readonly busiflag: string;
  declare readonly pathtype: string;
  declare readonly fundacctstatus: string;
  /** Algorithms that the account may use, separated by commas. */
  declare readonly algoright: string;
  readonly [field: string]: unknown;

  constructor(row: TradeRow) {
    Object.assign(this, row);
  }

  isCreditAsset(): boolean {
    return this.busiflag === accountBusiFlag.credit;
  }

  isATPAsset(): boolean {
    return this.pathtype === asset_path_type.ATP;
  }

  isUFTAsset(): boolean {
    return this.pathtype === asset_path_type.uft;
  }

  isHTSAsset(): boolean {
    return this.pathtype === asset_path_type.hts;
  }

  isUF20Asset(): boolean {
    return this.pathtype === asset_path_type.uf20 || this.pathtype === asset_path_type.uf20JG;
  }

  /** Not activated yet. */
  isUnavailable(): boolean {
    return textOf(this.fundacctstatus) === asset_fundacctstatus.no;
  }
}

/**
 * The algorithms that the user may use in each account. The user's privilege is a list of them, or "1" for all that the
 * account has.
 */
export function algorithmRights(
  assets: readonly Asset[],
  privilege: string,
): { projectid: unknown; algoright: string }[] {
  const granted = new Set(privilege.split(','));
  return assets.map(({ projectid, algoright }) => {
    const rights = splitList(algoright);
    const allowed = privilege === '1' ? rights : rights.filter((right) => granted.has(right));
    return { projectid, algoright: allowed.join() };
  });
}
