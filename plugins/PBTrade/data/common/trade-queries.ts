import {
  AgreementID,
  asset_path_type,
  bsFlagConst,
  type Callback,
  CashType,
  type CounterQuestion,
  concurrency,
  counterFunction,
  counterParams,
  countersMarkets,
  DisposableStore,
  errorOf,
  PBDicts as F,
  formatDataset,
  getDatasetValue,
  getRowValue,
  type LbmAnswer,
  marketType,
  numberOf,
  PB_LBM,
  PriceMode,
  PriceType,
  processLog,
  safeJSONParse,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Asset } from './account';
import { type AskOptions, Requests, tell } from './requests';

// What the trading window asks the firm without changing anything there.

const query: AskOptions = { isQuery: true };
const AGREEMENTS_AT_ONCE = 10;
const MAX_QUANTITY_ATP = 400610;
const MAX_QUANTITY_HTS = 611004;
const ENABLE_AMOUNT = 335512;
/** How the parts of a redemption are paid: by default, in cash, in goods. */
const channel = { default: '0', cash: '1', goods: '2' } as const;
const { CW: _funds, LJS: _metals, GFEX: _new, ...quoted } = marketType;
const quotedMarkets = new Set<string>(Object.values(quoted));

export class TradeQueries extends Requests {
  private readonly etfDetails = new Map<string, TradeRow[]>();
  private isCtpReported = false;
  /** Has the firm fetch an account's records from its counter. */
  readonly syncData = this.commonRquest(PB_LBM.DATA_SYNC, query);
  readonly queryETFBaseInfo = this.commonRquest(PB_LBM.QUERY_ETF_BASE_INFO, query);
  readonly queryLOFBaseInfo = this.commonRquest(PB_LBM.QUERY_LOF_REDEMPTION, query);

  /** For functions that need nothing more than to be called. The misspelt name is what screens know. */
  commonRquest(funcid: number, options?: AskOptions): (params: TradeRow, callback?: Callback) => void {
    return (params, callback) => void this.ask(funcid, params, (answer) => tell(callback, answer, null), options);
  }

  /** Forms that the firm describes, one row a business. Algorithms have theirs under other types. */
  async queryUniversalConfig(config_type: string): Promise<TradeRow[]> {
    const answer = await this.answerTo(PB_LBM.QUERY_UNIVERSAL_CONFIG, { config_type });
    const error = errorOf(answer);
    if (error) throw new Error(`业务表单加载失败：${error.errmsg}`);
    return getDatasetValue(answer, 0);
  }

  /** What a project holds. */
  qryposi(
    { fund_id: fid, project_id: pid }: TradeRow,
    callback?: (error: LbmAnswer | null, rows: TradeRow[] | null) => void,
  ): void {
    if (!fid || !pid) return;
    const funcid = PB_LBM.QUERY_PROJECT_HOLD;
    const answered = (answer: LbmAnswer) =>
      errorOf(answer) ? callback?.(answer, null) : callback?.(null, getDatasetValue(answer, 0));
    void this.ask(funcid, { funcid, fid, pid }, answered, query);
  }

  /** Groups of parameters, each with its members. */
  sysBusParam(params: TradeRow, callback?: (error: LbmAnswer | null, groups: TradeRow[] | null) => void): void {
    const answered = (answer: LbmAnswer) => {
      if (errorOf(answer)) return callback?.(answer, null);
      callback?.(null, withMembers(getDatasetValue(answer, 0), getDatasetValue(answer, 1)));
    };
    void this.ask(PB_LBM.SYS_BUS_PARAM, params, answered, query);
  }

  /** Answers tell how far it is. It is done at a hundred per cent. */
  ImportIndexstkdetail(params: TradeRow, callback?: Callback): Promise<LbmAnswer> {
    const stream = new DisposableStore();
    return new Promise((resolve, reject) => {
      const hear = (answer: LbmAnswer) => {
        const error = errorOf(answer);
        const percent = numberOf(getRowValue(answer, 0, 0)['percent']);
        if (!error && percent < 100) return processLog.info('[ImportIndexstkdetail][导入中] percent:', percent);
        stream.dispose();
        if (error) processLog.error('[ImportIndexstkdetail][导入失败]', error);
        else processLog.info('[ImportIndexstkdetail][导入成功]');
        if (error) reject(answer);
        else resolve(answer);
        tell(callback, answer, null);
      };
      void this.ask(PB_LBM.IMPORT_INDEX_STK_DETAIL, params, hear, { stream });
    });
  }

  /** Agreements on value-added services that the user's customers have to sign again. */
  async queryAgreementResignList(callback: (agreements: TradeRow[]) => void): Promise<void> {
    processLog.info('增值佣金协议重签名单查询');
    const customers = new Map<string, Asset>();
    for (const asset of this.host.cache.getAsset()) {
      if (!asset.isUnavailable()) customers.set(textOf(asset['custid']), asset);
    }
    const questions = [...customers].map(([custid, { fundacct }]) => async (): Promise<TradeRow[]> => {
      const params = { custid, fundacct, variety_kind: '1', start_page: 1, page_size: 500 };
      const asked = { ...params, agree_id_type: AgreementID.ZZYJXY, querytype: '2' };
      const answer = await this.answerTo(PB_LBM.AGREEMENT_RE_SIGN_LIST, asked);
      const error = errorOf(answer);
      if (error) {
        processLog.error('增值佣金协议重签名单查询失败 ', custid, error.errmsg);
        // what isn't told holds as it was
        return this.host.cache.getAgreementResignList().filter((row) => row['custid'] === custid);
      }
      processLog.info('增值佣金协议重签名单查询成功 res:', answer);
      const told = formatDataset(answer).flat();
      return told.map((row) => ({ ...row, custid }));
    });
    const rows = (await concurrency(questions, AGREEMENTS_AT_ONCE)).flat();
    const agreements = rows.filter(({ varietyKind }) => textOf(varietyKind) === '1');
    callback(
      agreements.map((row) => ({
        ...row,
        ...{ fund_account: row['fundAccount'], is_sign: '0', sub_type: row['serviceCode'] },
        agree_id_type: AgreementID.ZZYJXY,
      })),
    );
  }

  /** How much of a borrowed security can be given back. An empty record when the counter doesn't say. */
  async queryEnableAmount(
    asset: Asset,
    stkcode: string,
    market: string,
    cashType: string = CashType.NORMAL_CASH,
  ): Promise<TradeRow | undefined> {
    const funcid = counterFunction(asset);
    if (!asset.projectid || !stkcode || !market || !funcid) return undefined;
    const { field, ...question } = returnQuestion(asset, stkcode, market, cashType);
    const answer = await this.answerTo(funcid, counterParams(asset, question));
    if (errorOf(answer)) return {};
    const unrepaid = getRowValue(answer, 0, 0)[field] ?? '';
    return { [F.FN_UNREPAID_CONTRACT_QTY]: unrepaid, projectid: asset.projectid, stkcode, market, cash_type: cashType };
  }

  /** Quotes from the firm, which the cache keeps too. */
  async queryQuote(list: readonly { market: string; stkcode: string }[]): Promise<TradeRow[]> {
    const wanted = list.filter(({ market }) => quotedMarkets.has(market));
    if (!wanted.length) return [];
    const quotes = await this.host.api.queryQuote(wanted);
    for (const quote of quotes) this.host.cache.updateStock(textOf(quote['market']), textOf(quote['stkcode']), quote);
    return quotes;
  }

  /** What an ETF consists of. Asked once a day, as its issuer names it anew. Rejects with the reason when it isn't told. */
  async queryETFDetail(etf: { market: string; stkcode: string; chaneltype?: unknown }): Promise<TradeRow[]> {
    const { market, stkcode } = etf;
    const records = this.host.cache.getETFBaseInfo(market, stkcode);
    const chaneltype = textOf(etf.chaneltype) || channelOf(records);
    const base = records.find((record) => textOf(record['chaneltype']) === chaneltype) ?? records[0];
    // who asks before the firm has begun with its day hears of the one before
    const day = [this.host.cache.today(), textOf(base?.['tradingday'])].join('-');
    const key = `${day}:${market}:${stkcode}:${chaneltype}`;
    const known = this.etfDetails.get(key);
    if (known) return known;
    const params = { market, ofcode: base?.['ofcode'], chaneltype };
    const answer = await this.answerTo(PB_LBM.QUERY_ETF_DETAIL_INFO_SIMPLE, params);
    const error = errorOf(answer);
    // some of them, taken for all, would be ordered as the whole fund
    if (error) throw new Error(`ETF成分加载失败：${error.errmsg}`);
    const rows = getDatasetValue(answer, 0).map((row) => ({ ...row, qty: numberOf(row['amount']) }));
    // an answer without constituents may have come too early in the day
    if (rows.length) this.etfDetails.set(key, rows);
    return rows;
  }

  /** The firm has begun with its day: who has asked before may have heard of the one before. */
  forgetETFDetails(): void {
    this.etfDetails.clear();
  }

  /** Futures brokers want to know from what machine their customers trade. Only Windows has the add-on that tells it. */
  checkCtpLogin(): void {
    if (this.isCtpReported || !this.host.readSystemInfo) return;
    processLog.info('[ADDON.CTP]开始ADDON.CTP信息采集');
    this.host.readSystemInfo();
  }

  ctpLogin(report: unknown): void {
    if (this.isCtpReported) return;
    processLog.info('[ADDON.CTP]收到worker推送的CTP上报信息');
    if (typeof report !== 'string') return;
    const { systeminfo, origin_len, encode_len } = Object(safeJSONParse(report)) as TradeRow;
    const params = { systeminfo: systeminfo || '', systeminfolen: origin_len || 0, encodelen: encode_len || 0 };
    void this.ask(PB_LBM.CTP_LOGIN, params, (answer) => {
      const error = errorOf(answer);
      if (error) return processLog.error('[ADDON.CTP]CTP信息登录失败', error.errmsg);
      processLog.info('[ADDON.CTP]CTP信息登录成功');
      this.isCtpReported = true;
    });
  }

  private answerTo(funcid: number, params: unknown): Promise<LbmAnswer> {
    return new Promise((resolve) => void this.ask(funcid, params, resolve, query));
  }
}

/** Groups of business parameters, each with its own. */
export function withMembers(groups: readonly TradeRow[], members: readonly TradeRow[]): TradeRow[] {
  return groups.map((group) => {
    const isMember = ({ parentgroupid }: TradeRow) => textOf(parentgroupid) === textOf(group['groupid']);
    return { ...group, childs: members.filter(isMember) };
  });
}

/** Each kind of counter has a question of its own, and answers it in another column. */
function returnQuestion(
  asset: Asset,
  stkcode: string,
  market: string,
  cashType: string,
): CounterQuestion & { field: string } {
  const subpricetype = PriceType.SUBPIRCETYPE;
  if (asset.pathtype === asset_path_type.ATP) {
    const about = { market, stkcode, bsflag: bsFlagConst.XQHQ, pricemode: PriceMode.LIMIT_PRICE };
    const field = 'max_order_qty';
    return { businessid: MAX_QUANTITY_ATP, about: { ...about, realpricetype: subpricetype }, fields: [field], field };
  }
  if (asset.pathtype === asset_path_type.hts) {
    const about = { market, stkcode, bsflag: bsFlagConst.ZXXQHQ, pricetype: PriceMode.LIMIT_PRICE, subpricetype };
    return { businessid: MAX_QUANTITY_HTS, about, field: 'max_order_qty' };
  }
  const counters = {
    ...{ fund_account: asset['exfundacct'], exchange_type: countersMarkets.get(market), stock_code: stkcode },
    ...{ entrust_bs: '2', entrust_prop: 'R3', cashgroup_prop: cashType },
  };
  return { businessid: ENABLE_AMOUNT, counters, fields: ['enable_amount'], field: 'enable_amount' };
}

function channelOf(records: readonly TradeRow[]): string {
  if (records.length === 1) return textOf(records[0]?.['chaneltype']);
  const hasGoods = records.some((record) => textOf(record['chaneltype']) === channel.goods);
  return hasGoods ? channel.cash : channel.default;
}
