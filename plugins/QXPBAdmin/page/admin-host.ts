import {
  agCacheStore,
  api,
  CacheStore,
  firmClock,
  firmToday,
  host,
  sendChange,
  serverClock,
  systemDict,
  User,
} from '@ob/renderer';
import {
  ADMIN_LBM,
  exportAnswerOf,
  findLastTradeDay,
  findNextTradeDay,
  formatDate,
  isTradeDay,
  type LbmOptions,
  type LbmResult,
  secretParams,
  type TradeRow,
} from '@ob/trade';
import { Dictionaries } from '../common/dictionaries';
import { getBusidate as busidateOf, type SystemValues, getSysVarValue as sysVarOf } from '../common/system-values';
import {
  type FormDefinition,
  type FormFieldInfo,
  formDefinitionOf,
  formFieldInfoOf,
} from '../forms/common/definitions';
import { type FormConfig, formConfigOf } from '../forms/common/form-config';
import type { ActionAnswer } from '../forms/common/universal-query';

// What the pages of this plugin stand on: the firm's functions, its tables and dictionaries, and what its texts stand for.

export const dictionaries = new Dictionaries({
  items: (dictitem) => systemDict.dictMap[dictitem] ?? [],
  rows: (cachename) => agCacheStore.getAllCacheConfigData()[cachename],
  stock: (market, stkcode) => CacheStore.stock(market, stkcode) as TradeRow | undefined,
});

const calendar = () => CacheStore.data.tradeCalendar;
const systemValues: SystemValues = {
  sysid: () => User.PB_GPARAMS.g_sysid,
  appName: () => 'Ombrel',
  user: () => User.PB_USERINFO,
  users: () => agCacheStore.getAllCacheConfigData()['@user'] ?? [],
  businessDate: firmToday,
  physicalDate: firmToday,
  nextTradeDay: (day) => findNextTradeDay(calendar(), day),
  lastTradeDay: (day) => findLastTradeDay(calendar(), day),
  isTradeDay: (day) => isTradeDay(calendar(), day),
  serverTime: () => formatDate('hhmmss', serverClock.now()),
  localTime: () => formatDate('hhmmss', new Date()),
};
export const getBusidate = (): string => busidateOf(systemValues);
export const getSysVarValue = (text: string): string => sysVarOf(text, systemValues);

/** Calls of the administration: what the firm refuses is shown, unless its caller says it himself. */
const callLBMAsync = (funcid: number, params: unknown = {}, options: LbmOptions = {}): Promise<LbmResult> =>
  api.callLBMAsync(funcid, params, { alertErr: true, ...options });

const wholeSets = { tryUpOneDataset: false, keepDatasetWithEmpty: true } as const;

/** A question whose answer has several sets. */
export async function askSets(funcid: number, params: TradeRow): Promise<ActionAnswer> {
  const { errcode, errmsg, data } = await api.callLBMAsync(funcid, params, { ...wholeSets, isQuery: true });
  return { errcode, errmsg, data: data as TradeRow[][] };
}

/** For who tells himself what was refused: each set of the answer in its place. */
export const callAction = async (funcid: number, params: TradeRow, send = sendChange): Promise<ActionAnswer> => {
  const { errcode, errmsg, data } = await send(funcid, params, wholeSets);
  return { errcode, errmsg, data: data as TradeRow[][] };
};

export interface HttpRequest {
  readonly system_id: number;
  readonly interface_id: number;
  readonly method?: 'GET' | 'POST';
  readonly body: unknown;
}

/** Calls another system of the firm. Its `errorCode` is "0" when all is well; `isLost`: no answer came. */
export async function callHTTP({ body, method = 'POST', ...request }: HttpRequest) {
  return exportAnswerOf(await api.callConnectorAsync({ ...request, method, params: body }));
}

export const formDefinitionApi = {
  callLBMAsync,
  callBizAsync: callLBMAsync,

  async getFormDefInfo(formid: string | number): Promise<FormDefinition<LbmResult> | undefined> {
    if (!formid) return undefined;
    const params = { formid, flag: 0, allownull: 0 };
    return formDefinitionOf(await callLBMAsync(ADMIN_LBM.QUERY_FORM_DEFINE, params, { ...wholeSets, isQuery: true }));
  },

  /** Also of a function alone, by its number. */
  async getFormActionInfo(formid: string | number): Promise<FormFieldInfo<LbmResult> | undefined> {
    if (!formid) return undefined;
    const params = { formid, flag: 1, allownull: 0 };
    return formFieldInfoOf(await callLBMAsync(ADMIN_LBM.QUERY_FORM_DEFINE, params, { ...wholeSets, isQuery: true }));
  },
};

/** Forms that were described whole, for as long as the window lives and the day lasts: they name today. */
const knownForms = new Map<string, FormConfig>();

/** A form as the user may use it; nothing when the firm hasn't described it. */
export async function getFormCfgInfo(formid: string | number, isKept = false): Promise<FormConfig | undefined> {
  const key = `${formid}@${getBusidate()}`;
  const known = isKept ? knownForms.get(key) : undefined;
  if (known) return known;
  const definition = await formDefinitionApi.getFormDefInfo(formid);
  const fields = definition && !definition.errcode ? await formDefinitionApi.getFormActionInfo(formid) : undefined;
  if (!definition || !fields) return undefined;
  // what a form begins with names the user's organisation
  const { '@user': users } = await agCacheStore.getCacheConfigData(['@user']);
  if (!users) return undefined;
  const config = formConfigOf(definition, fields, configHost);
  if (isKept && !config.errcode) knownForms.set(key, config);
  return config;
}

export const configHost = { hasMenu: (menuid: number) => User.hasMenu(menuid), getSysVarValue };

/** What was asked last on a page is asked again when its user comes back. */
const lastQueries = new Map<string, TradeRow>();
export const getPDC = (key: string): TradeRow | undefined => lastQueries.get(key);
export const updatePDC = (key: string, params: TradeRow): void => void lastQueries.set(key, params);

/** Tables by name, dictionaries, parameters and menus, as this plugin's pages ask for them. */
export const PBACacheStore = {
  getInstance: () => PBACacheStore,
  getAgCacheConfig: () => agCacheStore.getAgCacheConfig(),
  getCacheConfigData: (names: readonly string[], isForced = false) => agCacheStore.getCacheConfigData(names, isForced),
  getAllCacheConfigData: () => agCacheStore.getAllCacheConfigData(),
  getAllFund: () => agCacheStore.getAllCacheConfigData()['@fund'] ?? [],
  getSysMenu: () => host.menus.getSysMenu(false, true),
  getSysParam: (id: string | number): TradeRow | undefined =>
    // passwords are kept apart from the others
    secretParams.has(Number(id))
      ? { paramid: id, paramvalue: CacheStore.secretParam(Number(id)) }
      : CacheStore.data.sysParam[id],
  getStockInfo: (market: string, stkcode: string) => CacheStore.stock(market, stkcode),
  /** Tables were loaded anew: their names. */
  onChange: agCacheStore.onChange,
};

/** What users call tables that didn't load. What the firm calls them may not have come either. */
export async function captionsOf(names: readonly string[]): Promise<string> {
  await agCacheStore.init();
  const entries = agCacheStore.getAgCacheConfig();
  const captions = names.map((name) => entries.find(({ cachename }) => cachename === name)?.cachecaption ?? '基础数据');
  return [...new Set(captions)].join('、');
}

export const firmNow = () => firmClock.now();
