import { additionsOfForm, api, CacheStore, firmToday, MsgManager, sendChange } from '@ob/renderer';
import {
  answerFault,
  isRecord,
  type LbmResult,
  PB_LBM,
  RiskApi,
  riskBusiness,
  systemClock,
  TIMED_OUT,
  type TradeRow,
  textOf,
  toDataset,
  toldOf,
} from '@ob/trade';
import type { SecurityLookup } from '../classes/common/list-editors';
import { type OpAnswer, RiskBaseStore } from '../common/risk-base-store';

// What the screens of this plugin stand on: the firm's answers, and what it tells by itself.

/** Who saves waits no longer than that, in ms. */
const CHANGE_LIMIT = 30_000;
const UNKNOWN = '未收到答复，是否已生效未知，请刷新核对后再操作';

const whole = { tryUpOneDataset: false, keepDatasetWithEmpty: true };

/** A change goes once, and when nobody answers its caller learns that its fate is unknown. */
async function ask(funcid: number, params: TradeRow, isQuery = true, change = sendChange): Promise<OpAnswer> {
  if (isQuery) return answerIn(await api.callLBMAsync(funcid, params, { ...whole, isQuery }));
  let hear = (_: LbmResult) => {};
  const late = new Promise<LbmResult>((resolve) => (hear = resolve));
  const answer = await change(funcid, params, { ...whole, timeout: CHANGE_LIMIT, callback: (told) => hear(told) });
  if (answer.errcode !== TIMED_OUT) return answerIn(answer);
  return { ...answerIn(answer), errmsg: UNKNOWN, isUnknown: true, later: late.then(answerIn) };
}

function answerIn(answer: LbmResult): OpAnswer {
  const { errcode, data } = answer;
  return {
    ...{ errcode, errmsg: answerFault(toldOf(answer)), isUnknown: false },
    results: errcode ? [] : (data as TradeRow[][]),
  };
}

const riskApi = new RiskApi(ask);
/** For a form that adds something, and stays open until the firm has it. */
export function riskAdditionsOfForm(): (request: TradeRow) => Promise<OpAnswer> {
  const add = additionsOfForm();
  const adding = new RiskApi((funcid, params, isQuery) => ask(funcid, params, isQuery, add));
  return (request) => adding.riskInfoQryApi(request);
}

export const opManagerApi = {
  ask,
  riskInfoQryApi: (request: TradeRow) => riskApi.riskInfoQryApi(request),

  /** Names of companies by the numbers under which they are registered, 100 at most. Rejects when nobody can tell. */
  async queryRegisterCompany(numbers: readonly string[]): Promise<ReadonlyMap<string, string>> {
    const registerpack = toDataset(
      ['registernumber'],
      numbers.map((number) => [number]),
    );
    const { errcode, errmsg, results } = await ask(PB_LBM.QRY_REGISTER_COMPANY, { querytype: '2', registerpack });
    if (errcode) throw new Error(`企业名称查询失败：${errmsg}`);
    return new Map((results[0] ?? []).map((row) => [textOf(row['registernumber']), textOf(row['comp_name'])]));
  },
};

export const riskBaseStore = new RiskBaseStore({
  clock: systemClock,
  riskInfoQryApi: opManagerApi.riskInfoQryApi,
});

/** What changed at the firm, whoever did it. */
export const storeEvent = { RiskManagement: 'RiskManagement', StockClassify: 'StockClassify' } as const;

MsgManager.on(MsgManager.event.managerInfoNotice, (notice) => {
  const { module, busitype } = isRecord(notice) ? notice : {};
  if (module !== 'risk') return;
  if (Number(busitype) === riskBusiness.rules) MsgManager.emit(storeEvent.RiskManagement);
  if (Number(busitype) === riskBusiness.classes) MsgManager.emit(storeEvent.StockClassify);
});
MsgManager.on(MsgManager.event.lineBack, () => {
  for (const event of Object.values(storeEvent)) MsgManager.emit(event);
});
MsgManager.on(storeEvent.StockClassify, () => riskBaseStore.classesChanged());

export const securityLookup: SecurityLookup = {
  async securities(wanted) {
    const others = ({ market, stkcode }: (typeof wanted)[number]) =>
      CacheStore.futures(market, stkcode) ?? CacheStore.stockOption.get(market, stkcode);
    const known = await CacheStore.getStocksAsync(wanted);
    return known.map((security, at) => (security ?? others(wanted[at]!)) as TradeRow | undefined);
  },
  today: firmToday,
};
