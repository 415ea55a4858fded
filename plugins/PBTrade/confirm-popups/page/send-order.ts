import { AppDispatcher, api, CacheStore, firmClock, host, User } from '@ob/renderer';
import { ActionTypes, type Doubt, eitherDoubt, LangUtil, reckonedDay, systemClock, type TradeRow } from '@ob/trade';
import { toast } from '@ob/ui';
import { unheardConditions } from '../../conditions/page/unheard-conditions';
import { tradeCacheStore } from '../../data/page/trade-data';
import { showMonitoredStockRiskTipPopup, signedForReits } from '../../disclosures/page/disclosures';
import type { SendOrder } from '../../order-entry/common/contracts';
import { AVAILABLE_CHECKS, checksOf } from '../../rules/common/available-checks';
import { namedFew } from '../../rules/page/named-few';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { type ComplianceHost, checkComplianceRisk, recordComplianceTrace } from '../common/compliance';
import { type PopupConfig, withColumns } from '../common/popup-config';
import { accountNames } from '../common/row-values';
import { doubtOfOrders, keep, orderConfirm, type SendOrderHost } from '../common/send-order';
import { TargetOrders } from '../common/target-orders';
import { askToSignAgain } from './agreement-prompt';
import { ComplianceRiskPopup, EntrustErrorPopup } from './compliance-popups';
import { Config } from './config';
import { type ConfirmationRequest, openConfirmation } from './open-confirmation';

const compliance: ComplianceHost = {
  cache: tradeCacheStore,
  controlled: () => CacheStore.data.pellmarRiskList,
  callConnector: (call) => api.callConnectorAsync(call),
  askAboutFailed: EntrustErrorPopup,
  askAboutHits: ComplianceRiskPopup,
};

/** The list of instructions. */
const INSTRUCTIONS = '1';
const SHOWN_AFTER = 500;

/** Asks in a confirmation of this kind. `more`: what its business says otherwise. */
export const askedIn =
  (entry: PopupConfig, { topInfo = [], ...more }: Partial<ConfirmationRequest> = {}): SendOrderHost['confirm'] =>
  ({ rows, tips, doubt, items, reckon, tryRow, confirmed }) =>
    openConfirmation({
      ...{
        config: rows[0]?.['compact_id_str'] ? withAllColumns(entry) : entry,
        title: LangUtil.Lang('下单确认'),
        rows,
        tips,
        doubt,
        // who has words of his own for a changed row looks at its quantity alone
        reckon: more.remarkOf ? undefined : reckon,
        topInfo: [...topInfo, ...(items.length ? [items] : [])],
        tryRow,
        confirmed,
      },
      ...more,
    });

/** What a confirmation would have said. */
export const hint = (content: string) => void toast({ type: 'warning', content, duration: 8000 });

const reckoned = () => reckonedDay(firmClock.now());

/** The way of all orders. Who asks something else before them changes `entry` and `confirm`. */
export const orderHost: SendOrderHost = {
  entry: Config.pageConf.stockDoOrder,
  isSigned: signedForReits,
  checkCompliance: (orderData) => checkComplianceRisk(compliance, { orderData }),
  trace: (rows) => recordComplianceTrace(compliance, rows),
  send: (request) => orderRulesRegistry.instr.common.instrOrderMulti(request),
  confirm: askedIn(Config.pageConf.stockDoOrder),
  day: reckoned,
  accountOf({ projectid }) {
    const { fundname, projectname } = accountNames(tradeCacheStore, projectid);
    return [fundname, projectname].filter(Boolean).join('/');
  },
  checksOf(row) {
    const isCredit = tradeCacheStore.asset(row['projectid'])?.isCreditAsset() === true;
    return checksOf(row, isCredit, host.prefs.getPref(AVAILABLE_CHECKS));
  },
  doubtAbout,
  hint,
  sent() {
    const shown = { type: ActionTypes.INSTR_SKIP_TAB_POSITION, tab: INSTRUCTIONS, orderedAt: systemClock.passed() };
    systemClock.after(SHOWN_AFTER, () => AppDispatcher.handleViewAction(shown));
  },
};

export function doubtAbout(rows: readonly TradeRow[], isReckoned = false): Doubt<TradeRow> {
  return eitherDoubt(doubtOfOrders(tradeCacheStore.untold, rows, isReckoned), unheardConditions.besideOrders(rows));
}

export const targetOrders = new TargetOrders({
  ...{ clock: systemClock, cache: tradeCacheStore, userId: () => User.PB_USERINFO.uid },
});
targetOrders.onOvertaken((rows) => {
  const content = `${rows.length}笔按目标下达的指令（${namedFew(rows)}）与他人刚刚下达的同向，成交后可能超出目标，请核对`;
  toast({ type: 'warning', content, duration: 0 });
});

/** Of contracts that are given back their number is told too. */
const withAllColumns = (entry: PopupConfig) =>
  withColumns(entry, (columns) =>
    columns.map(({ hide, minWidth, ...column }) => ({
      ...column,
      ...(hide ? { width: 92 } : minWidth && { minWidth: 60 }),
    })),
  );

/** For what no compliance service has a say in. */
export const withoutCompliance: Pick<SendOrderHost, 'day' | 'hint' | 'sent' | 'trace' | 'checkCompliance'> = {
  ...{ day: reckoned, hint, sent: orderHost.sent, trace() {} },
  checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
};

/** The same way for forms with another confirmation, or with requests of their own. */
export function sendOrderBy(changes: Partial<SendOrderHost>): SendOrder {
  const confirm = changes.entry ? askedIn(changes.entry) : orderHost.confirm;
  const host = { ...orderHost, confirm, ...changes };
  return async (request, about) =>
    (await askToSignAgain(request.datas ?? [], about))
      ? keep(request.datas ?? [], '账户需重签协议')
      : orderConfirm(host, request, about);
}

/** Who buys what the exchanges watch signs for that: the order names his signature. */
export const signedForWatched: NonNullable<SendOrderHost['isSigned']> = async (rows, businessType) =>
  (await signedForReits(rows, businessType)) && showMonitoredStockRiskTipPopup({ orderData: rows });

/** What the button of an order form does. */
export const sendOrder: SendOrder = sendOrderBy({ isSigned: signedForWatched });
