/*
 * Gathers the handler tables of the neighbouring modules into one table, keyed by function number,
 * from which a call's handler can be looked up. Each module exports an object of handlers, and
 * spreading copies its entries when this module loads; an entry added to a module's own table
 * later would not show up here. Importing a module is therefore not enough: its table also has to
 * be spread below. Two modules give two tables each, login and trade.
 */
import type { Handlers, OpenHandlers } from '../calls';
import { accountDataHandlers } from './account-data';
import { adviceHandlers } from './advices';
import { agreementHandlers } from './agreements';
import { backOfficeHandlers } from './back-office';
import { baseInfoHandlers } from './base-info';
import { bondHandlers } from './bonds';
import { bookCorrectionHandlers } from './book-corrections';
import { clientHandlers } from './client';
import { complianceHandlers } from './compliance';
import { conditionHandlers } from './conditions';
import { confirmationHandlers } from './confirmations';
import { contentHandlers } from './contents';
import { counterHandlers } from './counters';
import { dayEndHandlers } from './day-end';
import { detailHandlers } from './details';
import { etfArbitrageHandlers } from './etf-arbitrage';
import { exportHandlers } from './exports';
import { extensionHandlers } from './extensions';
import { fileTextHandlers } from './file-texts';
import { flowHandlers } from './flows';
import { holdingHandlers } from './holdings';
import { homeHandlers } from './home';
import { informationHandlers } from './information';
import { lendingHandlers } from './lending';
import { loanFlowHandlers } from './loan-flows';
import { loginHandlers, openLoginHandlers } from './login';
import { logHandlers } from './logs';
import { moneyHandlers } from './money';
import { newsHandlers } from './news';
import { operationHandlers } from './operations';
import { optionHandlers } from './options';
import { outsideOrderHandlers } from './outside-orders';
import { productShareHandlers } from './product-shares';
import { productHandlers } from './products';
import { receiptHandlers } from './receipts';
import { reportHandlers } from './reports';
import { riskHandlers } from './risk';
import { staffHandlers } from './staff';
import { statementHandlers } from './statements';
import { statisticsHandlers } from './statistics';
import { strategyHandlers } from './strategies';
import { systemHandlers } from './system';
import { timerStrategyHandlers } from './timer-strategies';
import { subscriptionHandlers, tradeHandlers } from './trade';
import { tradeBillHandlers } from './trade-bills';
import { tradeTaskHandlers } from './trade-tasks';
import { transactionReportHandlers } from './transaction-report';
import { windowHandlers } from './window';
import { workflowDeskHandlers } from './workflow-desk';

/**
 * Kept out of the table below because these handlers have a type of their own. Those below may
 * count on a session in the call, as the holding, home and lending ones do when they look up the
 * user's projects.
 */
export const openHandlers: OpenHandlers = openLoginHandlers;

/**
 * Function numbers must not repeat across these tables. Where two share one, the later spread
 * silently replaces the earlier, so the order of the lines would decide which handler answers: an
 * entry in operationHandlers would win over the same number in loginHandlers. As long as the
 * numbers differ, the order has no effect on which handler a number finds.
 */
export const handlers: Handlers = {
  ...loginHandlers,
  ...clientHandlers,
  ...baseInfoHandlers,
  ...accountDataHandlers,
  ...bondHandlers,
  ...agreementHandlers,
  ...subscriptionHandlers,
  ...tradeHandlers,
  ...fileTextHandlers,
  ...complianceHandlers,
  ...conditionHandlers,
  ...counterHandlers,
  ...optionHandlers,
  ...outsideOrderHandlers,
  ...etfArbitrageHandlers,
  ...newsHandlers,
  ...extensionHandlers,
  ...exportHandlers,
  ...flowHandlers,
  ...confirmationHandlers,
  ...timerStrategyHandlers,
  ...strategyHandlers,
  ...receiptHandlers,
  ...statementHandlers,
  ...reportHandlers,
  ...holdingHandlers,
  ...detailHandlers,
  ...moneyHandlers,
  ...lendingHandlers,
  ...loanFlowHandlers,
  ...homeHandlers,
  ...informationHandlers,
  ...logHandlers,
  ...riskHandlers,
  ...statisticsHandlers,
  ...tradeTaskHandlers,
  ...tradeBillHandlers,
  ...transactionReportHandlers,
  ...windowHandlers,
  ...backOfficeHandlers,
  ...workflowDeskHandlers,
  ...systemHandlers,
  ...dayEndHandlers,
  ...bookCorrectionHandlers,
  ...staffHandlers,
  ...productHandlers,
  ...contentHandlers,
  ...productShareHandlers,
  ...adviceHandlers,
  ...operationHandlers,
};
