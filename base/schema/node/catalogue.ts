/*
 * Bundles the protobuf definitions of the wire as plain strings, which the `?raw` suffix makes the
 * bundler inline instead of treating the files as modules. The texts go into two tables, one for
 * what a request can carry and one for what the firm sends, and `compileMessage` later parses a
 * text and looks a message up in it by name. Shorthand properties make the import's name the key,
 * so that name must match the message in the file, capitals included. Texts are parsed one at a
 * time, so a definition has to bring along the types it uses.
 */
import AnswerPackage from './messages/AnswerPackage.proto?raw';
import CMag_AlgoQueryRequest from './messages/CMag_AlgoQueryRequest.proto?raw';
import CMbg_ManageControlReq from './messages/CMbg_ManageControlReq.proto?raw';
import CMbl_AcctSyncDataLand from './messages/CMbl_AcctSyncDataLand.proto?raw';
import CMbl_AcctSyncEventDiscoverRequest from './messages/CMbl_AcctSyncEventDiscoverRequest.proto?raw';
import CMbl_AcctSyncUpdateCacheStrategyInfo from './messages/CMbl_AcctSyncUpdateCacheStrategyInfo.proto?raw';
import CMbl_AgentTradeRequest from './messages/CMbl_AgentTradeRequest.proto?raw';
import CMbl_AgreementSignRequest from './messages/CMbl_AgreementSignRequest.proto?raw';
import CMbl_ClientConfigRequest from './messages/CMbl_ClientConfigRequest.proto?raw';
import CMbl_ContractRequest from './messages/CMbl_ContractRequest.proto?raw';
import CMbl_DelAlgorithmAgreement from './messages/CMbl_DelAlgorithmAgreement.proto?raw';
import CMbl_DoPrivatePreappoint from './messages/CMbl_DoPrivatePreappoint.proto?raw';
import CMbl_DoPrivatePreQuickAdd from './messages/CMbl_DoPrivatePreQuickAdd.proto?raw';
import CMbl_Empty from './messages/CMbl_Empty.proto?raw';
import CMbl_EquityRequest from './messages/CMbl_EquityRequest.proto?raw';
import CMbl_ExchangeTradeStatement from './messages/CMbl_ExchangeTradeStatement.proto?raw';
import CMbl_ExtSystemMonitorCallback from './messages/CMbl_ExtSystemMonitorCallback.proto?raw';
import CMbl_ForceRefreshRequest from './messages/CMbl_ForceRefreshRequest.proto?raw';
import CMbl_FundissuerQuotaRequest from './messages/CMbl_FundissuerQuotaRequest.proto?raw';
import CMbl_FundQuotaPreCalcRequest from './messages/CMbl_FundQuotaPreCalcRequest.proto?raw';
import CMbl_FundRequest from './messages/CMbl_FundRequest.proto?raw';
import CMbl_FundTradeStatement from './messages/CMbl_FundTradeStatement.proto?raw';
import CMbl_FundViewRequest from './messages/CMbl_FundViewRequest.proto?raw';
import CMbl_GetQuotReq from './messages/CMbl_GetQuotReq.proto?raw';
import CMbl_InvestAdviceQry from './messages/CMbl_InvestAdviceQry.proto?raw';
import CMbl_InvestFundInfo from './messages/CMbl_InvestFundInfo.proto?raw';
import CMbl_InvestPlanManager from './messages/CMbl_InvestPlanManager.proto?raw';
import CMbl_InvestPlanQuery from './messages/CMbl_InvestPlanQuery.proto?raw';
import CMbl_InvestTaskManager from './messages/CMbl_InvestTaskManager.proto?raw';
import CMbl_InvestTaskQuery from './messages/CMbl_InvestTaskQuery.proto?raw';
import CMbl_InvestTradeManager from './messages/CMbl_InvestTradeManager.proto?raw';
import CMbl_InvestTradeQuery from './messages/CMbl_InvestTradeQuery.proto?raw';
import CMbl_KelvoDockerNodeManager from './messages/CMbl_KelvoDockerNodeManager.proto?raw';
import CMbl_KelvoDockerNodeQuery from './messages/CMbl_KelvoDockerNodeQuery.proto?raw';
import CMbl_KelvoInstanceFileLogQuery from './messages/CMbl_KelvoInstanceFileLogQuery.proto?raw';
import CMbl_KelvoInstanceFileManager from './messages/CMbl_KelvoInstanceFileManager.proto?raw';
import CMbl_KelvoInstanceFileQuery from './messages/CMbl_KelvoInstanceFileQuery.proto?raw';
import CMbl_KelvoInstanceManager from './messages/CMbl_KelvoInstanceManager.proto?raw';
import CMbl_KelvoInstanceOpLogQuery from './messages/CMbl_KelvoInstanceOpLogQuery.proto?raw';
import CMbl_KelvoInstanceQuery from './messages/CMbl_KelvoInstanceQuery.proto?raw';
import CMbl_KelvoInstanceStatusCheck from './messages/CMbl_KelvoInstanceStatusCheck.proto?raw';
import CMbl_KelvoInstanceStopForce from './messages/CMbl_KelvoInstanceStopForce.proto?raw';
import CMbl_KelvoStrategyFileLogQuery from './messages/CMbl_KelvoStrategyFileLogQuery.proto?raw';
import CMbl_KelvoStrategyFileManager from './messages/CMbl_KelvoStrategyFileManager.proto?raw';
import CMbl_KelvoStrategyFileQuery from './messages/CMbl_KelvoStrategyFileQuery.proto?raw';
import CMbl_KelvoStrategyImagesManager from './messages/CMbl_KelvoStrategyImagesManager.proto?raw';
import CMbl_KelvoStrategyImagesQuery from './messages/CMbl_KelvoStrategyImagesQuery.proto?raw';
import CMbl_KelvoStrategyManager from './messages/CMbl_KelvoStrategyManager.proto?raw';
import CMbl_KelvoStrategyManagerParamManager from './messages/CMbl_KelvoStrategyManagerParamManager.proto?raw';
import CMbl_KelvoStrategyManagerParamyQuery from './messages/CMbl_KelvoStrategyManagerParamyQuery.proto?raw';
import CMbl_KelvoStrategyQuery from './messages/CMbl_KelvoStrategyQuery.proto?raw';
import CMbl_KelvoStrgtaskDtlDbQuery from './messages/CMbl_KelvoStrgtaskDtlDbQuery.proto?raw';
import CMbl_KelvoStrgtaskDtlMemQuery from './messages/CMbl_KelvoStrgtaskDtlMemQuery.proto?raw';
import CMbl_KelvoStrgtaskLstDbQuery from './messages/CMbl_KelvoStrgtaskLstDbQuery.proto?raw';
import CMbl_KelvoStrgtaskLstMemQuery from './messages/CMbl_KelvoStrgtaskLstMemQuery.proto?raw';
import CMbl_KelvoStrgtaskOrderDbQuery from './messages/CMbl_KelvoStrgtaskOrderDbQuery.proto?raw';
import CMbl_LoginNoPasswd from './messages/CMbl_LoginNoPasswd.proto?raw';
import CMbl_MultiT0HoldQuery from './messages/CMbl_MultiT0HoldQuery.proto?raw';
import CMbl_OrgCSP from './messages/CMbl_OrgCSP.proto?raw';
import CMbl_OtcFundInfoRequest from './messages/CMbl_OtcFundInfoRequest.proto?raw';
import CMbl_PcenterEsignAgreement from './messages/CMbl_PcenterEsignAgreement.proto?raw';
import CMbl_PcenterEsignSupp from './messages/CMbl_PcenterEsignSupp.proto?raw';
import CMbl_PcenterNavDividends from './messages/CMbl_PcenterNavDividends.proto?raw';
import CMbl_QryAlgorithmAgreement from './messages/CMbl_QryAlgorithmAgreement.proto?raw';
import CMbl_QryRequest from './messages/CMbl_QryRequest.proto?raw';
import CMbl_QueryRequest from './messages/CMbl_QueryRequest.proto?raw';
import CMbl_RiskRequest from './messages/CMbl_RiskRequest.proto?raw';
import CMbl_SecuCodeEnter from './messages/CMbl_SecuCodeEnter.proto?raw';
import CMbl_SecumAssistFundacctCustCfgMgr from './messages/CMbl_SecumAssistFundacctCustCfgMgr.proto?raw';
import CMbl_SecumAssistFundacctCustCfgQry from './messages/CMbl_SecumAssistFundacctCustCfgQry.proto?raw';
import CMbl_SecurityManagerRequest from './messages/CMbl_SecurityManagerRequest.proto?raw';
import CMbl_StockInfoQueryRequest from './messages/CMbl_StockInfoQueryRequest.proto?raw';
import CMbl_SumFundTradeStatement from './messages/CMbl_SumFundTradeStatement.proto?raw';
import CMbl_TimerStrategyInfoRequest from './messages/CMbl_TimerStrategyInfoRequest.proto?raw';
import CMbl_TradeMCSubscribe from './messages/CMbl_TradeMCSubscribe.proto?raw';
import CMbl_TradeSpecControl from './messages/CMbl_TradeSpecControl.proto?raw';
import CMbl_WrixExtRiskBusinOpenCheck from './messages/CMbl_WrixExtRiskBusinOpenCheck.proto?raw';
import CMbl_WrixFundTradeStatementReport from './messages/CMbl_WrixFundTradeStatementReport.proto?raw';
import CMbl_WrixGetAccountServFare from './messages/CMbl_WrixGetAccountServFare.proto?raw';
import CMbl_WrixGetclienteliginfo from './messages/CMbl_WrixGetclienteliginfo.proto?raw';
import CMbl_WrixQryProdArg from './messages/CMbl_WrixQryProdArg.proto?raw';
import CMbl_WrixQrySecumHolder from './messages/CMbl_WrixQrySecumHolder.proto?raw';
import CMbl_WrixQueryCounterReq from './messages/CMbl_WrixQueryCounterReq.proto?raw';
import CMbl_WrixQueryProductDlyVfyCap from './messages/CMbl_WrixQueryProductDlyVfyCap.proto?raw';
import CMbl_WrixQueryRefCashCompactJour from './messages/CMbl_WrixQueryRefCashCompactJour.proto?raw';
import CMbl_WrixQxServiceFareEnableFare from './messages/CMbl_WrixQxServiceFareEnableFare.proto?raw';
import CMbl_XcSyncManage from './messages/CMbl_XcSyncManage.proto?raw';
import CMrf_request from './messages/CMrf_request.proto?raw';
import CMtl_AfterSingle_Param from './messages/CMtl_AfterSingle_Param.proto?raw';
import CMtl_Algo_MasterOprateBatch from './messages/CMtl_Algo_MasterOprateBatch.proto?raw';
import CMtl_Algo_MasterWork from './messages/CMtl_Algo_MasterWork.proto?raw';
import CMtl_AlgoStop from './messages/CMtl_AlgoStop.proto?raw';
import CMtl_AlgoTask_Manage from './messages/CMtl_AlgoTask_Manage.proto?raw';
import CMtl_AlgoTask_Status from './messages/CMtl_AlgoTask_Status.proto?raw';
import CMtl_ApproveRefuse from './messages/CMtl_ApproveRefuse.proto?raw';
import CMtl_AtpStockOrderWithdraw from './messages/CMtl_AtpStockOrderWithdraw.proto?raw';
import CMtl_AutoOrder from './messages/CMtl_AutoOrder.proto?raw';
import CMtl_BatchInvestAdvice from './messages/CMtl_BatchInvestAdvice.proto?raw';
import CMtl_FileSimpleInstruct from './messages/CMtl_FileSimpleInstruct.proto?raw';
import CMtl_HedgeParamModify from './messages/CMtl_HedgeParamModify.proto?raw';
import CMtl_InsTransfer from './messages/CMtl_InsTransfer.proto?raw';
import CMtl_InstrCancel from './messages/CMtl_InstrCancel.proto?raw';
import CMtl_Instrmodify from './messages/CMtl_Instrmodify.proto?raw';
import CMtl_Instruction from './messages/CMtl_Instruction.proto?raw';
import CMtl_InvestAdvice from './messages/CMtl_InvestAdvice.proto?raw';
import CMtl_InvestAdviceCancelExecute from './messages/CMtl_InvestAdviceCancelExecute.proto?raw';
import CMtl_InvestAdviceInfoUpdate from './messages/CMtl_InvestAdviceInfoUpdate.proto?raw';
import CMtl_InvestAdviceRefuse from './messages/CMtl_InvestAdviceRefuse.proto?raw';
import CMtl_KelvoStrgtaskManage from './messages/CMtl_KelvoStrgtaskManage.proto?raw';
import CMtl_KelvoStrgtaskMonitor from './messages/CMtl_KelvoStrgtaskMonitor.proto?raw';
import CMtl_KelvoStrgtaskReload from './messages/CMtl_KelvoStrgtaskReload.proto?raw';
import CMtl_KelvoStrgtaskReport from './messages/CMtl_KelvoStrgtaskReport.proto?raw';
import CMtl_KelvoStrgtaskSwitch from './messages/CMtl_KelvoStrgtaskSwitch.proto?raw';
import CMtl_MosDataManage from './messages/CMtl_MosDataManage.proto?raw';
import CMtl_MultiT0Stkhold_Manage from './messages/CMtl_MultiT0Stkhold_Manage.proto?raw';
import CMtl_OrderByIns from './messages/CMtl_OrderByIns.proto?raw';
import CMtl_SchemeManage from './messages/CMtl_SchemeManage.proto?raw';
import CMtl_StockOrderStatQry from './messages/CMtl_StockOrderStatQry.proto?raw';
import CMtl_StockOrderWithdraw from './messages/CMtl_StockOrderWithdraw.proto?raw';
import CMtl_StrategyImpManage from './messages/CMtl_StrategyImpManage.proto?raw';
import CMtl_StrategyInfoPub from './messages/CMtl_StrategyInfoPub.proto?raw';
import CMtl_StrategyInstrDirect from './messages/CMtl_StrategyInstrDirect.proto?raw';
import CMtl_StrategyManage from './messages/CMtl_StrategyManage.proto?raw';
import CMtl_T0_Allin from './messages/CMtl_T0_Allin.proto?raw';
import CMtl_TimerStrategyConfirm from './messages/CMtl_TimerStrategyConfirm.proto?raw';
import CMtl_TimerStrategyManageList from './messages/CMtl_TimerStrategyManageList.proto?raw';
import KELVO_HeartBeatReport from './messages/KELVO_HeartBeatReport.proto?raw';
import KELVO_ModifyEventReq from './messages/KELVO_ModifyEventReq.proto?raw';
import KELVO_PushLogReq from './messages/KELVO_PushLogReq.proto?raw';
import KELVO_RegisterInstanceReq from './messages/KELVO_RegisterInstanceReq.proto?raw';
import KELVO_RegisterInstanceResp from './messages/KELVO_RegisterInstanceResp.proto?raw';
import KELVO_SetRateLimitReq from './messages/KELVO_SetRateLimitReq.proto?raw';
import KELVO_SetRateLimitResp from './messages/KELVO_SetRateLimitResp.proto?raw';
import NoticeEnvelope from './messages/NoticeEnvelope.proto?raw';
import Proto_GSReqCheckSessionField from './messages/Proto_GSReqCheckSessionField.proto?raw';
import Proto_GSReqLoginField from './messages/Proto_GSReqLoginField.proto?raw';
import Proto_GSReqLogoutField from './messages/Proto_GSReqLogoutField.proto?raw';
import Proto_GSReqQryCapitalField from './messages/Proto_GSReqQryCapitalField.proto?raw';
import Proto_GSReqQryExtMaxBuyField from './messages/Proto_GSReqQryExtMaxBuyField.proto?raw';
import Proto_GSReqQryMatchField from './messages/Proto_GSReqQryMatchField.proto?raw';
import Proto_GSReqQryOrderField from './messages/Proto_GSReqQryOrderField.proto?raw';
import Proto_GSReqQryStkholdField from './messages/Proto_GSReqQryStkholdField.proto?raw';
import Proto_GSReqSingleCancelOrderField from './messages/Proto_GSReqSingleCancelOrderField.proto?raw';
import Proto_GSReqSingleOrderField from './messages/Proto_GSReqSingleOrderField.proto?raw';
import Proto_GSReqSysCheckSessionField from './messages/Proto_GSReqSysCheckSessionField.proto?raw';
import Proto_GSReqSysLoginField from './messages/Proto_GSReqSysLoginField.proto?raw';
import Proto_GSReqSysLogoutField from './messages/Proto_GSReqSysLogoutField.proto?raw';
import Proto_GSReqSysSubProjectField from './messages/Proto_GSReqSysSubProjectField.proto?raw';
import Proto_GSReqSysUnsubProjectField from './messages/Proto_GSReqSysUnsubProjectField.proto?raw';
import PushEnvelope from './messages/PushEnvelope.proto?raw';
import VELTA_ManageControlResp from './messages/VELTA_ManageControlResp.proto?raw';

/** The text of every message that a request can carry. The message itself has the file's name. */
export const requestSchemas = {
  CMag_AlgoQueryRequest,
  CMbg_ManageControlReq,
  CMbl_AcctSyncDataLand,
  CMbl_AcctSyncEventDiscoverRequest,
  CMbl_AcctSyncUpdateCacheStrategyInfo,
  CMbl_AgentTradeRequest,
  CMbl_AgreementSignRequest,
  CMbl_ClientConfigRequest,
  CMbl_ContractRequest,
  CMbl_DelAlgorithmAgreement,
  CMbl_DoPrivatePreQuickAdd,
  CMbl_DoPrivatePreappoint,
  CMbl_Empty,
  CMbl_EquityRequest,
  CMbl_ExchangeTradeStatement,
  CMbl_ExtSystemMonitorCallback,
  CMbl_ForceRefreshRequest,
  CMbl_FundQuotaPreCalcRequest,
  CMbl_FundRequest,
  CMbl_FundTradeStatement,
  CMbl_FundViewRequest,
  CMbl_FundissuerQuotaRequest,
  CMbl_GetQuotReq,
  CMbl_InvestAdviceQry,
  CMbl_InvestFundInfo,
  CMbl_InvestPlanManager,
  CMbl_InvestPlanQuery,
  CMbl_InvestTaskManager,
  CMbl_InvestTaskQuery,
  CMbl_InvestTradeManager,
  CMbl_InvestTradeQuery,
  CMbl_KelvoDockerNodeManager,
  CMbl_KelvoDockerNodeQuery,
  CMbl_KelvoInstanceFileLogQuery,
  CMbl_KelvoInstanceFileManager,
  CMbl_KelvoInstanceFileQuery,
  CMbl_KelvoInstanceManager,
  CMbl_KelvoInstanceOpLogQuery,
  CMbl_KelvoInstanceQuery,
  CMbl_KelvoInstanceStatusCheck,
  CMbl_KelvoInstanceStopForce,
  CMbl_KelvoStrategyFileLogQuery,
  CMbl_KelvoStrategyFileManager,
  CMbl_KelvoStrategyFileQuery,
  CMbl_KelvoStrategyImagesManager,
  CMbl_KelvoStrategyImagesQuery,
  CMbl_KelvoStrategyManager,
  CMbl_KelvoStrategyManagerParamManager,
  CMbl_KelvoStrategyManagerParamyQuery,
  CMbl_KelvoStrategyQuery,
  CMbl_KelvoStrgtaskDtlDbQuery,
  CMbl_KelvoStrgtaskDtlMemQuery,
  CMbl_KelvoStrgtaskLstDbQuery,
  CMbl_KelvoStrgtaskLstMemQuery,
  CMbl_KelvoStrgtaskOrderDbQuery,
  CMbl_LoginNoPasswd,
  CMbl_MultiT0HoldQuery,
  CMbl_OrgCSP,
  CMbl_OtcFundInfoRequest,
  CMbl_PcenterEsignAgreement,
  CMbl_PcenterEsignSupp,
  CMbl_PcenterNavDividends,
  CMbl_QryAlgorithmAgreement,
  CMbl_QryRequest,
  CMbl_QueryRequest,
  CMbl_RiskRequest,
  CMbl_SecuCodeEnter,
  CMbl_SecumAssistFundacctCustCfgMgr,
  CMbl_SecumAssistFundacctCustCfgQry,
  CMbl_SecurityManagerRequest,
  CMbl_StockInfoQueryRequest,
  CMbl_SumFundTradeStatement,
  CMbl_TimerStrategyInfoRequest,
  CMbl_TradeMCSubscribe,
  CMbl_TradeSpecControl,
  CMbl_WrixExtRiskBusinOpenCheck,
  CMbl_WrixFundTradeStatementReport,
  CMbl_WrixGetAccountServFare,
  CMbl_WrixGetclienteliginfo,
  CMbl_WrixQryProdArg,
  CMbl_WrixQrySecumHolder,
  CMbl_WrixQueryCounterReq,
  CMbl_WrixQueryProductDlyVfyCap,
  CMbl_WrixQueryRefCashCompactJour,
  CMbl_WrixQxServiceFareEnableFare,
  CMbl_XcSyncManage,
  CMrf_request,
  CMtl_AfterSingle_Param,
  CMtl_AlgoStop,
  CMtl_AlgoTask_Manage,
  CMtl_AlgoTask_Status,
  CMtl_Algo_MasterOprateBatch,
  CMtl_Algo_MasterWork,
  CMtl_ApproveRefuse,
  CMtl_AtpStockOrderWithdraw,
  CMtl_AutoOrder,
  CMtl_BatchInvestAdvice,
  CMtl_FileSimpleInstruct,
  CMtl_HedgeParamModify,
  CMtl_InsTransfer,
  CMtl_InstrCancel,
  CMtl_Instrmodify,
  CMtl_Instruction,
  CMtl_InvestAdvice,
  CMtl_InvestAdviceCancelExecute,
  CMtl_InvestAdviceInfoUpdate,
  CMtl_InvestAdviceRefuse,
  CMtl_KelvoStrgtaskManage,
  CMtl_KelvoStrgtaskMonitor,
  CMtl_KelvoStrgtaskReload,
  CMtl_KelvoStrgtaskReport,
  CMtl_KelvoStrgtaskSwitch,
  CMtl_MosDataManage,
  CMtl_MultiT0Stkhold_Manage,
  CMtl_OrderByIns,
  CMtl_SchemeManage,
  CMtl_StockOrderStatQry,
  CMtl_StockOrderWithdraw,
  CMtl_StrategyImpManage,
  CMtl_StrategyInfoPub,
  CMtl_StrategyInstrDirect,
  CMtl_StrategyManage,
  CMtl_T0_Allin,
  CMtl_TimerStrategyConfirm,
  CMtl_TimerStrategyManageList,
  KELVO_HeartBeatReport,
  KELVO_ModifyEventReq,
  KELVO_PushLogReq,
  KELVO_RegisterInstanceReq,
  KELVO_RegisterInstanceResp,
  KELVO_SetRateLimitReq,
  KELVO_SetRateLimitResp,
  Proto_GSReqCheckSessionField,
  Proto_GSReqLoginField,
  Proto_GSReqLogoutField,
  Proto_GSReqQryCapitalField,
  Proto_GSReqQryExtMaxBuyField,
  Proto_GSReqQryMatchField,
  Proto_GSReqQryOrderField,
  Proto_GSReqQryStkholdField,
  Proto_GSReqSingleCancelOrderField,
  Proto_GSReqSingleOrderField,
  Proto_GSReqSysCheckSessionField,
  Proto_GSReqSysLoginField,
  Proto_GSReqSysLogoutField,
  Proto_GSReqSysSubProjectField,
  Proto_GSReqSysUnsubProjectField,
  VELTA_ManageControlResp,
} as const;

/**
 * The union of the keys above, so an entry added to or dropped from `requestSchemas` changes the
 * type by itself, and a misspelt message name in a call such as `requestCodec('CMrf_request')`
 * fails to compile. Inbound names such as 'PushEnvelope' are not part of it. The check ends at
 * compile time: a name that arrives as an ordinary string has to be looked up before it counts as
 * one of these. Case matters too: `requestMessage` answers 'CMRF_REQUEST' where the key here is
 * `CMrf_request`.
 */
export type RequestMessage = keyof typeof requestSchemas;

/** What the firm sends: answers, pushed records and notices. */
export const inboundSchemas = { AnswerPackage, PushEnvelope, NoticeEnvelope } as const;
