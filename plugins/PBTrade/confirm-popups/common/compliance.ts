import {
  bsFlagConst,
  concurrency,
  errorOf,
  isRecord,
  numberOf,
  PB_LBM,
  processLog,
  riskDetailStatus,
  safeJSONParse,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { heldQty } from '../../rules/common/holdings';
import type { RulesCache } from '../../rules/common/order-form';
import { realPriceType } from '../../rules/common/order-rows';

// The firm's clients may have securities of their own under the control of a compliance service. Orders for these are
// asked about before anything else happens, and what it answered goes with them.

export interface ComplianceAnswer extends TradeRow {
  /** "normal" when the service could judge the order. */
  readonly entrustStatus: string;
  /** The rule that was hit, if any. */
  readonly pellmarName: string;
  readonly pellmarStatus: string;
  readonly msg: string;
  /** The service's number of this check. */
  readonly serialNum: string;
  /** What it was asked about: an account may have several orders for a security. */
  readonly order?: TradeRow;
}

export interface ComplianceResult {
  readonly isCancelOrder: boolean;
  readonly riskData: readonly ComplianceAnswer[];
}

export interface ComplianceHost {
  readonly cache: RulesCache;
  /** Accounts and securities under control. */
  controlled(): readonly TradeRow[];
  callConnector(call: {
    system_id: number;
    interface_id: number;
    method: 'GET' | 'POST';
    params: TradeRow;
    timeout: number;
  }): Promise<unknown>;
  /** Whether the user goes on with orders that could not be judged, and with those that hit a rule. */
  askAboutFailed(failed: readonly ComplianceAnswer[]): Promise<boolean>;
  askAboutHits(hits: readonly ComplianceAnswer[]): Promise<boolean>;
}

const AT_ONCE = 5;
const LIMIT = 5000;
export const NORMAL = 'normal';
const { ZQMR, ZQMC, BONDB, BONDS, SPGJMR, SPGJMC, DZJYB, DZJYS, DJB, DJS, YXB, YXS } = bsFlagConst;
const { RZMR, RQMC, ZXRQMC, MQHQ, ZXMQHQ, MQHK } = bsFlagConst;
// who pays back what he owes trades for that, too
const buys = new Set<string>([ZQMR, BONDB, SPGJMR, DZJYB, DJB, YXB, RZMR, MQHQ, ZXMQHQ]);
const sales = new Set<string>([ZQMC, BONDS, SPGJMC, DZJYS, DJS, YXS, RQMC, ZXRQMC, MQHK]);
const nothing: ComplianceResult = { isCancelOrder: false, riskData: [] };
const cancelled: ComplianceResult = { isCancelOrder: true, riskData: [] };

/** Never rejects. A check that failed is told to the user like one that was refused: nothing goes on unseen. */
export async function checkComplianceRisk(
  host: ComplianceHost,
  { orderData }: { orderData: readonly TradeRow[] },
): Promise<ComplianceResult> {
  const controlled = new Set(host.controlled().map(securityOf));
  const orders = orderData.filter((order) => {
    const flag = textOf(normalized(order)['bsflag']);
    return (buys.has(flag) || sales.has(flag)) && controlled.has(securityOf(order));
  });
  if (!orders.length) return nothing;
  const riskData = await concurrency(
    orders.map((order) => async () => ({ ...(await ask(host, normalized(order))), order })),
    AT_ONCE,
  );
  const failed = riskData.filter(({ entrustStatus }) => entrustStatus !== NORMAL);
  processLog.info('[entrusterror]', riskData.length, failed.length);
  if (failed.length && !(await host.askAboutFailed(failed))) return cancelled;
  const hits = riskData.filter(({ entrustStatus, pellmarName }) => entrustStatus === NORMAL && pellmarName);
  if (!hits.length) return { isCancelOrder: false, riskData };
  processLog.info('[pellmar]', `风控试算 ${hits.length}`, `风控留痕 ${riskData.length}`);
  return (await host.askAboutHits(hits)) ? { isCancelOrder: false, riskData } : cancelled;
}

/** Each row with what was said of it. */
export function withCompliance(rows: readonly TradeRow[], riskData: readonly ComplianceAnswer[]): TradeRow[] {
  const own = new Map(riskData.map((answer) => [answer.order, answer]));
  const others = new Map(riskData.map((answer) => [securityOf(answer), answer]));
  return rows.map((row) => {
    const { serialNum = '', pellmarStatus = '' } = own.get(row) ?? others.get(securityOf(row)) ?? {};
    return { ...row, serialNum, pellmarStatus };
  });
}

/** Tells the service that the orders went out. Whatever comes of it is logged, and nobody waits for it. */
export function recordComplianceTrace(host: Pick<ComplianceHost, 'callConnector'>, rows: readonly TradeRow[]): void {
  for (const serialNum of new Set(rows.map((row) => textOf(row['serialNum'])).filter(Boolean))) {
    void host
      .callConnector({
        ...{ system_id: PB_LBM.PELLMAR_RISK_SYSTEM, interface_id: PB_LBM.PELLMAR_RISK_RECORD_INTERFACE },
        ...{ method: 'GET', params: { serialNum }, timeout: LIMIT },
      })
      .then((answer) => {
        const { success, errorCode, errorMsg, reqmsgid } = Object(answer) as TradeRow;
        if (success === true) processLog.info('[pellmar][留痕成功]', serialNum);
        else if (success === false) processLog.warn('[pellmar][留痕失败]', errorCode, errorMsg, reqmsgid);
        else processLog.warn('[pellmar][留痕]', answer);
      })
      .catch((error: unknown) => processLog.warn('[pellmar][留痕]', error));
  }
}

/** Screens name the fields of an order in several ways. */
function normalized(row: TradeRow): TradeRow {
  const first = (...names: string[]) =>
    names.map((name) => row[name]).find((value) => value !== undefined && value !== '');
  return {
    ...row,
    bsflag: row['bsFlag'] || row['bsflag'],
    qty: first('matchqty', 'instrqty', 'num', 'qty'),
    pricemode: row['priceMode'] || row['pricemode'] || '',
    price: first('orderprice', 'matchprice', 'instrprice', 'price'),
    money: first('matchamt', 'instramt', 'money'),
  };
}

async function ask({ cache, callConnector }: ComplianceHost, row: TradeRow): Promise<ComplianceAnswer> {
  const { projectid, market, stkcode, bsflag, qty, price, money } = row;
  const params = {
    ...{ projectid, market, stkcode, bsflag, qty, price, money, pricetype: priceTypeOf(row) },
    accumulatedQty: accumulated(cache, row),
  };
  const failed = (pellmarStatus: string, msg: string) => ({
    ...row,
    ...{ entrustStatus: 'error', pellmarName: '', pellmarStatus, msg, serialNum: '' },
  });
  try {
    const answer = await callConnector({
      ...{ system_id: PB_LBM.PELLMAR_RISK_SYSTEM, interface_id: PB_LBM.PELLMAR_RISK_CONTROL_INTERFACE },
      ...{ method: 'POST', params, timeout: LIMIT },
    });
    const body = typeof answer === 'string' ? safeJSONParse(answer) : answer;
    const error = errorOf(Object(body) as TradeRow);
    if (error) return failed(riskDetailStatus.overtimer, error.errmsg);
    if (!isRecord(body) || !body['entrustStatus'])
      return failed(riskDetailStatus.entrustError, '合规服务的应答无法识别');
    const told = (name: string) => textOf(body[name]);
    return {
      ...row,
      ...{ entrustStatus: told('entrustStatus'), pellmarName: told('pellmarName') },
      ...{ pellmarStatus: told('pellmarStatus'), msg: told('msg'), serialNum: told('serialNum') },
    };
  } catch (error) {
    return failed(riskDetailStatus.overtimer, String(error));
  }
}

function priceTypeOf(row: TradeRow): string {
  const type = (name: string) => textOf(row[name]);
  return realPriceType({
    ...{ market: type('market'), priceMode: type('pricemode'), priceType: type('pricetype') },
    priceTypeSZ: type('pricetypeSZ') || type('pricetypesz'),
    priceTypeSH: type('pricetypeSH') || type('pricetypesh'),
    priceTypeNT: type('pricetypeNT'),
  });
}

/** What the account trades today with this order, as far as it is known. */
function accumulated(cache: RulesCache, row: TradeRow): number {
  const flag = textOf(row['bsflag']);
  const { projectid } = row;
  const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
  if (!buys.has(flag) && !cache.holdingsOf(projectid, market, stkcode).length) return 0;
  const field = buys.has(flag) ? 'instrprebuyqty' : 'instrpresaleqty';
  return numberOf(row['qty']) + heldQty(cache, { projectid, market, stkcode }, field);
}

function securityOf({ projectid, stkcode, market }: TradeRow): string {
  return `${projectid}-${stkcode}-${market}`;
}
