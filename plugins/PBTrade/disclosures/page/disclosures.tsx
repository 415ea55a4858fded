import { askToSign, CacheStore, host, sensorsStat, serverClock } from '@ob/renderer';
import {
  formatDate,
  processLog,
  SensorsCustomEvent,
  SYS_PARAMS,
  safeJSONParse,
  sign_main_type,
  signAgreement,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type Disclosure, disclosuresOf, filled, isPurchase, listedStocks, reitsNames } from '../common/monitored';

// What users sign before an order of some securities goes out. Each answers whether to go on.

const signer = () => ({
  sign_main_type: sign_main_type.userid,
  sign_main_id: textOf(host.loginInfo.getTradeLoginId()),
});
const now = () => formatDate('yyyyMMdd hh:mm:ss', serverClock.now());

export interface ReitsQuestion {
  readonly stocks: readonly TradeRow[];
  readonly businessType?: string;
}

export async function showReitsRiskTipPopup({ stocks, businessType }: ReitsQuestion): Promise<boolean> {
  const listed = listedStocks(stocks, CacheStore.data.reitsRiskList);
  if (!listed.length) return true;
  return askToSign({
    ...{ title: 'REITS基金风险提示', className: 'ReitsRiskTipPopup', loading: '风险提示获取中......' },
    ...{ notFound: '获取Reits风险揭示协议失败: ', notSigned: 'Reits风险揭示协议签署失败: ' },
    request: { ...signer(), agree_id: signAgreement.reitsRisk },
    fill: (text) => filled(text, reitsNames(listed)),
    reserve: (opcontent) =>
      JSON.stringify({
        ...{ sign_content: { opcontent, sub_agreeid: 'reitsRisk' }, signTime: now() },
        sign_busi: businessType || 'Reits',
      }),
  });
}

/** Who buys REITs signs that he knows their risk, whatever form or list his rows come from. */
export function signedForReits(rows: readonly TradeRow[], businessType = ''): Promise<boolean> {
  const stocks = rows.filter(isPurchase).map(({ market, stkcode }) => ({
    market,
    stkcode,
    verbose: CacheStore.getStockInfo(textOf(market), textOf(stkcode)),
  }));
  return showReitsRiskTipPopup({ stocks, businessType });
}

export interface MonitoredQuestion {
  /** Rows of the order. They get the ids of the signatures, which are sent with them. */
  readonly orderData: readonly TradeRow[];
  /** Only to be read; the order does not go on. */
  readonly isPopupNotNeedSign?: boolean;
  readonly isSupportT0?: boolean;
}

export async function showMonitoredStockRiskTipPopup(question: MonitoredQuestion): Promise<boolean> {
  const { orderData, isPopupNotNeedSign = false, isSupportT0 = false } = question;
  if (!orderData.length) return true;
  const config = CacheStore.sysParamValue(SYS_PARAMS.TRADE_POPUP_MONITOR_STOCK_CONFIG);
  processLog.info('[showMonitoredStockRiskTipPopup][重点证券风控杂参配置]', config);
  const kinds = config ? safeJSONParse(config) : {};
  const { orderMonitoredStockRiskList } = CacheStore.data;
  const ids: string[] = [];
  for (const disclosure of disclosuresOf(orderData, orderMonitoredStockRiskList, kinds, isSupportT0)) {
    const id = await showMonitoredStockRiskPopup(disclosure, isPopupNotNeedSign);
    if (!id) return false;
    ids.push(id);
  }
  if (ids.length) for (const row of orderData) row['monitorStockSignStr'] = ids.join();
  return true;
}

/** The signature's id, or '' where nothing was signed. */
async function showMonitoredStockRiskPopup({ agree_id, codeStr }: Disclosure, isInformation: boolean): Promise<string> {
  const uuid = crypto.randomUUID();
  const count = (Ombrel_subAction: string) =>
    sensorsStat.customEvent(SensorsCustomEvent.MONITOR_STOCK_RISK, {
      ...{ Ombrel_subAction, Ombrel_subChannel: `${agree_id}-${codeStr}` },
    });
  count('showPopup');
  const reserve = (opcontent: string) =>
    JSON.stringify({ sign_content: { uuid, sub_agreeid: agree_id, opcontent }, signTime: now() });
  const isSigned = await askToSign({
    ...{ title: '重点监控证券风险提示', className: 'MonitoredSecurityRiskTipPopup' },
    ...{ loading: '重点监控证券风险获取中......', notFound: '获取重点监控证券风险揭示协议失败: ' },
    ...{ notSigned: '重点监控证券风险揭示协议签署失败: ', request: { ...signer(), agree_id } },
    fill: (text) => filled(text, codeStr),
    ...(!isInformation && { reserve }),
  });
  count(isSigned ? 'popupConfirm' : 'popupCancel');
  return isSigned ? uuid : '';
}
