import {
  BondProSubCmd as Bond,
  CMD,
  EsignSubCmd as Esign,
  FinanceProdQuerySubCmd,
  FinanceProdTradeSubCmd,
  OtherTradeGetSubCmd as Get,
  IncomeSubCmd,
  InfoGetSubCmd,
  IPOSubCmd as IPO,
  OrdiTradeSubCmd,
  OtherTradeSetSubCmd as Put,
  SelfOptSubCmd,
} from '@ob/quotes';
import { isRecord, numberOf, textOf } from '@ob/trade';
import type { Answer } from '../connect';
import type { Params, Request, TradeChannel } from './trade-channel';

// What the trade servers can be asked. A row is a command, a subcommand and, where its messages aren't called like that,
// their name.

type Row = readonly [cmd: number, subcmd: number, type: string];

const rows = (cmd: number, table: object, names: readonly string[]): Record<string, Row> =>
  Object.fromEntries(names.map((name) => [name, [cmd, (table as Record<string, number>)[name]!, name]]));

const ordinary: Readonly<Record<string, Row>> = {
  ...rows(CMD.FIN_PROD_TRADE, FinanceProdTradeSubCmd, [
    ...['AppointConfirmApply', 'AppointConfirmSub', 'AppointConfirmWithdraw', 'AppointCheckRights'],
    ...['PCenterOrderInit', 'PCenterOrderSign'],
  ]),
  ...rows(CMD.FIN_PROD_QUERY, FinanceProdQuerySubCmd, [
    'ClientAgreementQry',
    'AppointConfirmListQry',
    'ProductDetailQry',
  ]),
  getTodayList: [CMD.BONDPRO, Bond.GetTodayList, 'GetTodayList'],
  submitApply: [CMD.BONDPRO, Bond.SubmitApply, 'SubmitApply'],
  cancelApply: [CMD.BONDPRO, Bond.CancelApply, 'CancelApply'],
  checkAndEntrust: [CMD.BONDPRO, Bond.CheckAndEntrust, 'CheckAndEntrust'],
  estimatedCost: [CMD.BONDPRO, Bond.EstimatedCost, 'EstimatedCost'],
  ...rows(CMD.FIX_INCOME, IncomeSubCmd, [
    ...['IncomeEntrustEnter', 'IncomeEntrustCancel', 'IncomeQryEnWithdraw', 'IncomeQryBuyEnable'],
    ...['IncomeQryCodeInfoQuote', 'IncomeQryConfirmQuote', 'IncomeQryDealQuote', 'IncomeQryDealDetail'],
  ]),
  OrdiSecuVoteEntrust: [CMD.TRADE_STOCK_OTHER_SET, Put.OrdiSecuVoteEntrust, 'SecuVoteEntrust'],
  OrdiSecuVoteinfoGet: [CMD.TRADE_STOCK_OTHER_GET, Get.OrdiSecuVoteinfoGet, 'SecuEnVoteinfoGet'],
  SecuVotelistGet: [CMD.TRADE_STOCK_OTHER_GET, Get.SecuVotelistGet, 'SecuVotelistGet'],
  OrdiSecuVoteEntrustQry: [CMD.TRADE_STOCK_OTHER_GET, Get.OrdiSecuVoteEntrustQry, 'SecuVoteEntrustQry'],
  LastExchangedateQry: [CMD.TRADE_STOCK_OTHER_GET, Get.LastExchangedateQry, 'LastExchangedateQry'],
  ...rows(CMD.TRADE_STOCK_IPO, IPO, ['IPOStkCodeT2Qry', 'IPOSecuInfoQry']),
  IPOOrdiLuckyQry: [CMD.TRADE_STOCK_IPO, IPO.IPOOrdiLuckyQry, 'IPOLuckyQry'],
  IPOOrdiQuotaQry: [CMD.TRADE_STOCK_IPO, IPO.IPOOrdiQuotaQry, 'IPOQuotaQry'],
  IPOOrdiMatchQry: [CMD.TRADE_STOCK_IPO, IPO.IPOOrdiMatchQry, 'IPOMatchQry'],
  IPOOrdiEntrust: [CMD.TRADE_STOCK_IPO, IPO.IPOOrdiEntrust, 'IPOEntrust'],
  IPOEntrustHisQry: [CMD.TRADE_STOCK_IPO, IPO.IPOEntrustHisQry, 'OQHisEntrust'],
  kcbAssetSecuprtTrade: [CMD.TRADE_STOCK_SET, OrdiTradeSubCmd.AssetSecuprtTrade, 'BtAssetSecuprtTrade'],
  WrixAgmListOrdiQry: [CMD.WRIX_SHIELD, Esign.WrixAgmListQry, 'WrixAgmListQry'],
  WrixClientSignOrdiAgms: [CMD.WRIX_SHIELD, Esign.WrixClientSignAgms, 'WrixClientSignAgms'],
  ...rows(CMD.SELFOPT, SelfOptSubCmd, [
    ...['QuerySoptCode', 'SoptEntrust', 'SoptRevokeEntrust', 'QuerySoptPosition', 'QuerySoptEntrust'],
    ...['QuerySoptRegAsset', 'QuerySoptHisEntrust'],
  ]),
};

/** The same for accounts on credit. */
const credit: Readonly<Record<string, Row>> = {
  CrdtSecuVoteEntrust: [CMD.TRADE_STOCK_OTHER_SET, Put.CrdtSecuVoteEntrust, 'SecuVoteEntrust'],
  CrdtSecuVoteinfoGet: [CMD.TRADE_STOCK_OTHER_GET, Get.CrdtSecuVoteinfoGet, 'SecuEnVoteinfoGet'],
  CrdtSecuVoteEntrustQry: [CMD.TRADE_STOCK_OTHER_GET, Get.CrdtSecuVoteEntrustQry, 'SecuVoteEntrustQry'],
  IPOCrdtLuckyQry: [CMD.TRADE_STOCK_IPO, IPO.IPOCrdtLuckyQry, 'IPOLuckyQry'],
  IPOCrdtQuotaQry: [CMD.TRADE_STOCK_IPO, IPO.IPOCrdtQuotaQry, 'IPOQuotaQry'],
  IPOCrdtMatchQry: [CMD.TRADE_STOCK_IPO, IPO.IPOCrdtMatchQry, 'IPOMatchQry'],
  IPOCrdtEntrust: [CMD.TRADE_STOCK_IPO, IPO.IPOCrdtEntrust, 'IPOEntrust'],
  IPOEntrustHisQryCrd: [CMD.TRADE_STOCK_IPO, IPO.IPOEntrustHisQry, 'OQHisEntrust'],
  WrixAgmListCrdtQry: [CMD.WRIX_SHIELD, Esign.WrixAgmListQry, 'WrixAgmListQry'],
  WrixClientSignCrdtAgms: [CMD.WRIX_SHIELD, Esign.WrixClientSignAgms, 'WrixClientSignAgms'],
};

/** By the names that callers know. */
export function tradeHandlers(channel: TradeChannel): Readonly<Record<string, Request>> {
  const build = (table: Readonly<Record<string, Row>>, selector: string) =>
    Object.entries(table).map(([name, [cmd, subcmd, type]]) => [
      name,
      channel.buildHandler(cmd, subcmd, `${type}Request`, `${type}Response`, () => selector),
    ]);
  const login = channel.buildHandler(
    ...([CMD.BONDPRO, Bond.Login, 'LoginRequest', 'LoginResponse'] as const),
    () => '',
    loggedIn(channel),
  );
  return { login, ...Object.fromEntries([...build(ordinary, '0'), ...build(credit, '7')]) };
}

const roles: Readonly<Record<string, string>> = { 1: 'dealer', 2: 'manager' };
const noFilter = ['exchangeType', 'positionStr', 'requestNum', 'stockAccount', 'moneyType', 'bankNo', 'queryMode'];

/** Dealers and managers of the bond platform: their accounts are asked for before they count as logged in. */
function loggedIn(channel: TradeChannel) {
  const { sessions } = channel.host;
  const fbrQry = channel.buildHandler(
    ...([CMD.CLIENT_INFO_GET, InfoGetSubCmd.FBRQry, 'FBRQryRequest', 'FBRQryResponse'] as const),
  );
  return async ({ req }: Params, answer: Answer): Promise<Answer> => {
    const assetProp = isRecord(req) ? textOf(req['assetProp']) : '';
    const resp = isRecord(answer['resp']) ? answer['resp'] : {};
    const clientId = textOf(resp['clientId']);
    sessions.setLoginResponse(clientId, assetProp, resp);
    sessions.setExtra(clientId, 'role', roles[textOf(answer['role'])]);
    const filter = Object.fromEntries(noFilter.map((name) => [name, '']));
    const { bankAccountData, stkAccountData, riskData, clientData } = await fbrQry(
      { ...filter, assetProp },
      undefined,
      sessions.getSession(clientId)?.getSessionCore(),
    );
    sessions.setSessionRelated(clientId, assetProp, { bankAccountData, stkAccountData, riskData, clientData });
    const { error } = resp;
    // who was refused opens nothing that is locked
    if (isRecord(error) && numberOf(error['code'])) return answer;
    if (sessions.isLocked()) sessions.unlockSession();
    sessions.switchSession(clientId, true);
    return answer;
  };
}
