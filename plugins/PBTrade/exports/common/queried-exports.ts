import {
  ApiQueryExportChineseName,
  ApiQueryExportName,
  type Ask,
  answerRows,
  errorText,
  PBDicts as F,
  formatDate,
  gapRow,
  getPrivateContractInfo,
  Limiter,
  numberOf,
  PB_LBM,
  type TradeRow,
  TranslateExportSource,
  textOf,
  toFixed,
} from '@ob/trade';
import type { Asset } from '../../data/common/account';
import type { ExportFlag, ExportSettings, QueriedData, QueriedFile, Source } from './live-exports';

// Export files whose rows no push brings: the firm is asked for them. A file has every account that was ticked for it, or
// isn't written: one that lacks an account would look whole.

export interface ExportTask {
  readonly exportSource: Source;
  readonly exportUserConfig: ExportSettings['exportUserConfig'];
  /** The closing time was over before: a file that is there stays as it is. */
  readonly isLate?: boolean;
}

export interface QueriedExportHost {
  accounts(): readonly Asset[];
  /** Settles when the lists of collateral have come, or not. */
  loaded(): Promise<void>;
  /** Asks the firm, which has so many milliseconds to answer. */
  ask(funcid: number, params: object | undefined, timeout: number): ReturnType<Ask>;
  timeouts(): { readonly creditAsset: number; readonly stockGap: number };
  now(): Date;
  /** Answers why the file wasn't written, or ''. */
  send(data: QueriedData): Promise<string>;
  log(text: string, isError?: boolean): void;
}

const NO_CREDIT = '文件-勾选的产品是普通账户或未激活的两融账户';
const NO_ROWS = '文件-接口查询到的数据为空';
const AT_ONCE = 5;

/** One of these files. */
export abstract class QueriedExporter {
  abstract readonly exportFileName: QueriedFile;
  protected abstract readonly flag: ExportFlag;

  constructor(protected readonly host: QueriedExportHost) {}

  /** Rows for the ticked accounts. It throws when one of them is missing. */
  protected abstract rowsOf(accounts: readonly Asset[], tell: Tell): Promise<TradeRow[]>;

  protected suits(account: Asset): boolean {
    return account.isCreditAsset() && !account.isUnavailable();
  }
  protected readonly nobody: string = NO_CREDIT;

  /** Answers why there is no new file, for the user, or ''. */
  async export({ exportSource, exportUserConfig, isLate }: ExportTask): Promise<string> {
    const { exportFileName, host, flag } = this;
    const tell: Tell = (text, isError) =>
      host.log(`${TranslateExportSource[exportSource]},${exportFileName}${text}`, isError);
    if (!Object.values(exportUserConfig).some((flags) => flags[flag])) return '';
    const ticked = host.accounts().filter(({ fundid }) => exportUserConfig[textOf(fundid)]?.[flag]);
    const accounts = ticked.filter((account) => this.suits(account));
    try {
      const data = accounts.length ? await this.rowsOf(accounts, tell) : [];
      if (!accounts.length) tell(this.nobody);
      else if (!data.length) tell(NO_ROWS);
      const fault = await host.send({ exportSource, exportFileName, data, ...(isLate && { isLate }) });
      return fault && this.told(fault);
    } catch (error) {
      const reason = errorText(error);
      tell(`文件-${reason}`, true);
      return this.told(reason);
    }
  }

  private told(reason: string): string {
    return `${ApiQueryExportChineseName[this.exportFileName]}未导出：${reason}`;
  }

  protected get updatetime(): string {
    return formatDate('hhmmss.S', this.host.now());
  }
}
type Tell = (text: string, isError?: boolean) => void;

const isMoney = (field: string) => /(asset|balance|bail|debi?t|fare|income|interest|market_value|quota)$/.test(field);

/** The money of accounts on credit, and what they owe. */
export class CreditAssetExporter extends QueriedExporter {
  readonly exportFileName = ApiQueryExportName.creditAsset;
  protected readonly flag = 'assetFlag';

  protected async rowsOf(accounts: readonly Asset[]): Promise<TradeRow[]> {
    const { host } = this;
    const units = new Map(accounts.map((account) => [textOf(account.fundacct), account]));
    const params = { accounts: [...units.keys()].join() };
    const data = answerRows(await host.ask(PB_LBM.MARGIN_ACCOUNT_QUERY, params, host.timeouts().creditAsset));
    const { updatetime } = this;
    return data.map((row) => {
      const unit = units.get(textOf(row[F.FN_FUNDACCT]));
      const values = Object.entries(row).map(([field, value]) => [field, cellOf(field, value)]);
      return {
        ...Object.fromEntries(values),
        ...(unit?.isUFTAsset() && { [F.ASSURE_SECUDIS_BALANCE]: '' }),
        ...{ [F.FN_PROJECTID]: unit?.projectid, [F.FN_UPDATETIME]: updatetime },
      };
    });
  }
}

function cellOf(field: string, value: unknown): unknown {
  if (value === '-' || Number.isNaN(value)) return '';
  return isMoney(field) && textOf(value).trim() && Number.isFinite(numberOf(value)) ? toFixed(textOf(value), 2) : value;
}

/** What accounts have to give back of securities that the firm keeps for them alone. */
export class SpecialStockGapExporter extends QueriedExporter {
  readonly exportFileName = ApiQueryExportName.specialStockGap;
  protected readonly flag = 'special.contractFlag';

  protected async rowsOf(accounts: readonly Asset[], tell: Tell): Promise<TradeRow[]> {
    const { host } = this;
    const ask: Ask = (funcid, params) => host.ask(funcid, params, host.timeouts().stockGap);
    const queue = new Limiter(AT_ONCE);
    let failed = '';
    const query = async (asset: Asset): Promise<TradeRow[]> => {
      const { projectid, projectname, fundname } = asset;
      if (failed) {
        tell(`, 文件-存在接口报错，projectid: ${projectid}不继续调用接口`, true);
        return [];
      }
      const { rows, error } = await getPrivateContractInfo(ask, { asset });
      if (error) {
        tell(`, 文件-projectid: ${projectid}, ${error}`, true);
        failed ||= `${fundname}/${projectname}（${projectid}）查询失败，${error}`;
      }
      return rows.map((row) => gapRow(row, asset));
    };
    const rows = (await Promise.all(accounts.map((asset) => queue.queue(() => query(asset))))).flat();
    if (failed) {
      tell(', 文件-查询接口存在报错', true);
      throw new Error(failed);
    }
    const { updatetime } = this;
    return rows.map((row) => ({ ...row, [F.FN_UPDATETIME]: updatetime }));
  }
}

/** What counts as collateral, and for how much of its value. */
export class CollateralChangeExporter extends QueriedExporter {
  readonly exportFileName = ApiQueryExportName.collateral;
  protected readonly flag = 'collateralFlag';
  protected override readonly nobody = '文件-勾选的产品无对应的资产单元信息';
  protected override suits = () => true;

  protected async rowsOf(accounts: readonly Asset[]): Promise<TradeRow[]> {
    await this.host.loaded();
    return accounts.flatMap((account) => {
      const { projectid, projectname, fundname, allCollateral } = account;
      // every account on credit has some: its list hasn't come
      if (!allCollateral.size && account.isCreditAsset() && !account.isUnavailable()) {
        throw new Error(`${fundname}/${projectname}（${projectid}）的担保品尚未加载`);
      }
      return [...allCollateral.values()].map(({ market, stkcode, pledgerate, upddate }) => ({
        ...{ projectid, market, stkcode, pledgerate, [F.FN_UPDATETIME]: upddate },
      }));
    });
  }
}
