/*
 * Builds the popups that open from a trade request or an intention: details to read, and the
 * question before stopping. Each list is first described as data (source, columns, values), then
 * turned into a page by newList, and whoever makes the page also disposes it when its popup or
 * component goes. Queries and orders to the firm go through agentHost or the fund overview. The
 * stop popup keeps its progress in a small observable state, which its text follows and its
 * buttons consult.
 */
import { fundOverviewApi, QueryType } from '@ob/overview';
import {
  accountNameOf,
  columnsOf,
  columnTable,
  PBDicts as F,
  FilterCatalog,
  filterInstrSource,
  formatMoneyDefault,
  getInstrStatus,
  getStkName,
  instrCellClass,
  instrColumnsWithClearing,
  instrValues,
  type ListDescription,
  PB_LBM,
  queriedSource,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ListPanel, newList, Popup } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { tablesOf } from '../../common/screen-store';
import { type AdviceType, adviceType, agentList } from '../common/trade-agent';
import { agentHost } from './agent-host';

const { clock } = agentHost;
/**
 * Works on a copy of the row, adding status and source under the field names that the columns
 * below ask for.
 */
const told = (row: TradeRow) => ({
  ...{ ...row, [F.FN_EX_INSTRSTATUS]: getInstrStatus(row), [F.FN_EX_SOURCE]: filterInstrSource(row) },
});

/** What traders have instructed for an intention. */
const instructionsOf = (intention: TradeRow): ListDescription => ({
  name: 'TradeIntentionInstr',
  source: queriedSource(async () => {
    const params = { parentadvicesno: intention[F.FN_ADVICESNO] };
    // An answer without a table counts as no instructions, so the list shows its empty text.
    const [rows = []] = await tablesOf(agentHost, PB_LBM.QUERY_AGNET_TRADE_INSTR, params);
    // Time and instruction number together make the row's key, as in "93000:12".
    return rows.map((row) => ({ ...told(row), kid: `${textOf(row['directtime'])}:${textOf(row[F.FN_INSTRSNO])}` }));
  }, clock),
  columns: columnsOf(
    [instrColumnsWithClearing],
    [
      ...[F.FN_DIRECTDATE, F.FN_DIRECTTIME_S, F.FN_FUNDNAME_PROJECTNAME, F.FN_EX_SOURCE, F.FN_STKCODE, F.FN_STKNAME],
      ...[F.FN_BSFLAG_S, F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_MATCHQTY, F.FN_MATCHQTY_INSTRQTY, F.FN_MATCHAMT],
      ...[F.FN_HS_CLEARAMT, F.FN_HS_CLEARFEE, F.FN_EX_INSTRSTATUS_S],
    ],
  ),
  values: instrValues(agentHost),
  cellClass: instrCellClass,
  filters: [],
  sort: [],
  empty: '该意向还没有交易指令',
});

/** What an account holds. */
const holdingsOf = ({ fundid, projectid }: TradeRow): ListDescription => ({
  name: 'TradeRequestHoldings',
  source: queriedSource(async () => {
    const { errcode, errmsg, data } = await fundOverviewApi.queryFundOverview(fundid, QueryType.holdings);
    // Throwing keeps a refused query apart from an account that holds nothing, which would look
    // the same as an empty list.
    if (errcode) throw new Error(errmsg);
    // The query goes by fund, so rows of its other accounts are dropped here. Both ids are
    // compared as text, so 12 and "12" match.
    const own = data.filter((row) => textOf(row['projectid']) === textOf(projectid));
    return own.map((row) => ({ ...row, kid: `${textOf(row['market'])}:${textOf(row['stkcode'])}` }));
  }, clock),
  columns: columnTable([
    { title: F.FN_STKCODE, label: '证券代码', sortable: true, width: 100 },
    { title: F.FN_STKNAME, label: '证券名称', width: 160 },
    { title: F.FN_HOLDQTY, label: '持仓数量', dataType: 'number', sortable: true, width: 120 },
    { title: 'mktvalue', label: '持仓市值', dataType: 'money', sortable: true, width: 150 },
    { title: 'floatprofit', label: '浮动盈亏', dataType: 'money', sortable: true, width: 150 },
  ]),
  values: { [F.FN_STKNAME]: getStkName },
  filters: [],
  sort: { sortKey: F.FN_STKCODE, asc: false },
  empty: '该账户没有持仓',
});

/** The intentions of a request, to be read. */
function intentionsOf(request: TradeRow): ListDescription {
  // agentList needs actions, so it gets some that draw nothing and do nothing when a row is
  // opened.
  const nothing = { operations: () => null as unknown as object, open() {} };
  // The list keeps its source and values but leaves "refreshing" behind.
  const { refreshing: _, ...list } = agentList(agentHost, nothing, request);
  // Without buttons the operation column would stand empty.
  const columns = list.columns.filter(({ title }) => title !== 'operation');
  return { ...list, name: 'TradeRequestIntentions', columns, filters: [] };
}

/**
 * The page is made once, on the first render, though "describe" is a new function each time the
 * popup draws. Calling newList in the body instead would start a new page at every render. The
 * effect disposes it when the component goes.
 */
function OwnList({ describe }: { describe(): ListDescription }) {
  const [page] = useState(() => newList(describe(), new FilterCatalog({})));
  useEffect(() => () => page.dispose(), [page]);
  return <ListPanel page={page} hasTicks={false} />;
}

function List({ title, describe }: { title: string; describe(): ListDescription }) {
  return (
    <section aria-label={title}>
      <h3>【{title}】</h3>
      <OwnList describe={describe} />
    </section>
  );
}

/** What the accounts of a product have, by account. Nothing while it isn't known. */
function useAssets({ fundid, projectid }: TradeRow): { readonly row?: TradeRow | undefined; readonly fault?: string } {
  const [told, setTold] = useState<ReturnType<typeof useAssets>>({});
  // A late answer for an account that is no longer shown finds isLeft set and is dropped, so it
  // can't replace what the newer account has.
  useEffect(() => {
    let isLeft = false;
    void fundOverviewApi.queryFundOverview(fundid, QueryType.units).then(({ errcode, errmsg, data }) => {
      const row = data.find((one) => textOf(one['projectid']) === textOf(projectid));
      // A query can succeed and still not name this account; that is told as a fault too, with a
      // text of its own.
      const fault = errcode ? errmsg : '没有收到该账户的资金';
      if (!isLeft) setTold(!errcode && row ? { row } : { fault: `资金查询失败：${fault}` });
    });
    return () => {
      isLeft = true;
    };
  }, [fundid, projectid]);
  return told;
}

function RequestAccountDetail({ request }: { request: TradeRow }) {
  const account = agentHost.account(request[F.FN_PROJECTID]);
  const { row, fault } = useAssets(request);
  // A dash means not known yet or failed, while a known row that lacks the field counts as 0.
  const money = (field: string) => (row ? formatMoneyDefault(row[field] ?? 0, 2) : '-');
  const facts = [
    ['产品/账户', accountNameOf(account)],
    ['资产账户', textOf(account?.['exfundacct'])],
    ['可用资金', money('enable_balance')],
    ['净资产', money('total_value')],
    ['资产单元编号', textOf(request[F.FN_PROJECTID])],
  ] as const;
  return (
    <section aria-label="账户信息">
      <h3>【账户信息】</h3>
      <dl>
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}：</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {fault && (
        <p className="fault" role="alert">
          {fault}
        </p>
      )}
    </section>
  );
}

/**
 * Returning true from onBtnClick lets the popup close; showIntention overrides both the buttons
 * and this handler.
 */
const looks = { className: 'agent-detail', style: { width: 980 }, buttons: ['关闭'], onBtnClick: () => true } as const;

/** The account of a request, and what it holds. */
export function showRequest(request: TradeRow): void {
  Popup.show({
    ...{ ...looks, title: `交易请求详情 ${textOf(request[F.FN_ADVICENAME])}` },
    content: (
      <div>
        <RequestAccountDetail request={request} />
        <List title="持仓信息" describe={() => holdingsOf(request)} />
        <List title="意向明细" describe={() => intentionsOf(request)} />
      </div>
    ),
  });
}

/** What traders have made of an intention. */
export function showIntention(intention: TradeRow): void {
  // This page is made outside any component, so no effect can dispose it; popupWillClose does that
  // below.
  const page = newList(instructionsOf(intention), new FilterCatalog({}));
  Popup.show({
    ...{ ...looks, title: '意向交易明细', buttons: ['刷新', '关闭'] },
    content: <ListPanel page={page} hasTicks={false} />,
    onBtnClick(press) {
      // "press" is the position of the button: 0 reloads and keeps the popup open, 1 closes it.
      if (press === 1) return true;
      page.reload();
      return false;
    },
    popupWillClose: () => page.dispose(),
  });
}

/**
 * From "normal", before anything is sent, through "stoping" while waiting, to one of the two
 * answers.
 */
type Stopping = 'normal' | 'stoping' | 'success' | 'failed';
/** Nobody has answered. */
type Outcome = Stopping | 'unknown';

/**
 * The type demands a text for both kinds in every state but "unknown", for which only the reason
 * is shown.
 */
const stopTexts: Readonly<Record<AdviceType, Readonly<Record<Stopping, string>>>> = {
  [adviceType.request]: {
    normal: '请求停止后无法恢复，会自动停止请求关联的所有意向',
    stoping: '请求停止中......',
    success: '请求及关联意向已停止，可手工撤销关联的指令',
    failed: '请求失败，请重新尝试',
  },
  [adviceType.intention]: {
    normal: '意向停止后无法恢复，不会自动停止意向关联的请求',
    stoping: '意向停止中......',
    success: '意向已停止，可手工撤销关联的指令',
    failed: '请求失败，请重新尝试',
  },
};

/** Stops a request or an intention, once the user has read what that means. */
export function askToStop(type: AdviceType, row: TradeRow, stopped: () => void): void {
  const texts = stopTexts[type];
  // The box is replaced as a whole at each step, so state and reason change together and needn't
  // be observed in depth.
  const state = observable.box<{ readonly at: Outcome; readonly reason?: string }>({ at: 'normal' }, { deep: false });
  // Some calls come after an await, where MobX no longer counts the code as part of an action,
  // hence runInAction.
  const set = (at: Outcome, reason = '') => runInAction(() => state.set({ at, reason }));
  // The popup gets its content once; being an observer, this part still redraws itself when the
  // state moves on.
  const Told = observer(() => {
    const { at, reason } = state.get();
    return (
      <p role="status" className="agent-stop">
        {at === 'unknown' ? '' : texts[at]}
        {reason && <span className="reason">{reason}</span>}
      </p>
    );
  });
  const popup = Popup.show({
    ...{ title: type === adviceType.request ? '交易请求停止' : '交易意向停止', style: { width: 400 } },
    ...{ className: 'Standard', buttons: ['确定', '取消'], content: <Told /> },
    async onBtnClick(press) {
      // The first press on the confirm button sends; once the state has left "normal", another
      // press just closes. Cancel, at position 1, closes without sending.
      if (press === 1 || state.get().at !== 'normal') return true;
      // From here there is nothing left to cancel, so one button remains, at position 0.
      popup.setButton(['确定']);
      set('stoping');
      const { errcode, errmsg, isUnknown } = await sendAdvice(PB_LBM.STOP_AGENT_TRADE, type, row);
      // "unknown" is tested before the error code: a request without an answer may have been
      // carried out, so calling it failed would mislead. The error text is shown in both cases.
      set(isUnknown ? 'unknown' : errcode ? 'failed' : 'success', errcode ? errmsg : '');
      // Runs whatever the outcome, since after a failure or silence the rows on screen may be out
      // of date too.
      stopped();
      return false;
    },
    // Tells the popup, when it is about to close, whether the answer is still awaited.
    popupClosing: () => state.get().at === 'stoping',
  });
}

/** Names a request or an intention to the firm, which ends it. */
export const sendAdvice = (funcid: number, advicetype: AdviceType, row: TradeRow) => {
  // Just the number, account and fund of the row are passed on with its kind; other columns stay
  // here.
  const { advicesno, projectid, fundid } = row;
  return agentHost.ask(funcid, { advicetype, advicesno, projectid, fundid }, false);
};
