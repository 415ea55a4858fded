import { agCacheStore, api, host, MsgManager, systemDict, User } from '@ob/renderer';
import {
  FOR_ALL,
  isRecord,
  MENU_PLUGINS_ID,
  RiskApi,
  riskAction,
  riskBusiness,
  stockClassType,
  systemClock,
  TIMED_OUT,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import { confirm } from '@ob/ui';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { FactorCatalog, type Option } from '../common/factors';
import { type RiskReply, RiskRuleStore } from '../common/rule-store';
import { composedOf, readIndicator, readParameter } from '../common/tables';

// What the screen of risk rules stands on: the firm's answers, its products, users and classes.

const riskApi = new RiskApi(async (funcid, params, isQuery): Promise<RiskReply> => {
  const options = { tryUpOneDataset: false, keepDatasetWithEmpty: true, ...(isQuery && { isQuery }) };
  const { errcode, errmsg, data } = await api.callLBMAsync(funcid, params, options);
  const isUnknown = !isQuery && errcode === TIMED_OUT;
  const told = isUnknown ? '没有收到答复，是否生效未知，请核对列表后再操作' : errmsg || `错误码${errcode}`;
  return { errcode, errmsg: errcode ? told : '', results: data as TradeRow[][] };
});

export interface StockClassRow extends Option {
  readonly class_type: string;
  readonly typeName: string;
  readonly orgid: string;
}

const typeNames: Readonly<Record<string, string>> = {
  [stockClassType.list]: '证券列表',
  [stockClassType.composite]: '组合分类',
  [stockClassType.rating]: '评级分类',
  [stockClassType.issuers]: '发行人分类',
};

export interface Product extends Option {
  readonly name: string;
  readonly orgid: string;
}

/** Tables of the firm that rules name. */
class RuleTables {
  products: readonly Product[] = [];
  organs: readonly Option[] = [];
  users: readonly Option[] = [];
  classes: readonly StockClassRow[] = [];
  private compositions: ReadonlyMap<string, string> = new Map();
  private readonly asked = new Set<string>();

  constructor() {
    makeObservable<RuleTables, 'compositions'>(this, {
      ...{ products: observableRef, organs: observableRef, users: observableRef, classes: observableRef },
      compositions: observableRef,
    });
  }

  /** Answers what is missing, or ''. */
  async load(): Promise<string> {
    const [tables, fault] = await Promise.all([
      agCacheStore.getCacheConfigData(['@fund', '@org', '@user']),
      this.loadClasses(),
    ]);
    const optionsOf = (cache: string, id: string, name: string) =>
      (tables[cache] ?? []).map((row) => ({
        ...{ value: textOf(row[id]), label: `${textOf(row[id])} - ${textOf(row[name])}` },
        ...{ name: textOf(row[name]), orgid: textOf(row['orgid']) },
      }));
    runInAction(() => {
      this.products = optionsOf('@fund', 'fundid', 'fundname').toSorted((a, b) => Number(b.value) - Number(a.value));
      this.organs = optionsOf('@org', 'orgid', 'orgname');
      this.users = optionsOf('@user', 'userid', 'username');
    });
    return tables['@fund'] ? fault : '产品加载失败';
  }

  async loadClasses(): Promise<string> {
    const { errcode, errmsg, results } = await riskApi.riskInfoQryApi({
      ...{ busi_type: riskBusiness.classes, action_type: riskAction.Query },
      risk_stkctrlclass_qry: { query_type: 0, class_sno: 0, class_type: '' },
    });
    if (errcode) return `证券分类加载失败：${errmsg}`;
    const classes = (results[0] ?? []).map((row) => ({
      ...{ value: textOf(row['class_sno']), label: textOf(row['class_name']) },
      ...{ class_type: textOf(row['class_type']), typeName: typeNames[textOf(row['class_type'])] ?? '' },
      orgid: textOf(row['orgid']),
    }));
    runInAction(() => {
      this.classes = classes;
      this.compositions = new Map();
    });
    return '';
  }

  /** Of which classes one is made: '' until it is known, and for others. */
  compositionOf({ value, class_type }: StockClassRow): string {
    if (class_type !== stockClassType.composite) return '';
    const known = this.compositions.get(value);
    if (known === undefined) void this.loadComposition(value);
    return known ?? '';
  }

  private async loadComposition(class_sno: string): Promise<void> {
    if (this.asked.has(class_sno)) return;
    this.asked.add(class_sno);
    const { errcode, results } = await riskApi.riskInfoQryApi({
      ...{ busi_type: riskBusiness.classes, action_type: riskAction.Query },
      risk_stkctrlclass_qry: { query_type: 1, class_sno: Number(class_sno), class_type: '' },
    });
    this.asked.delete(class_sno);
    runInAction(() => {
      this.compositions = new Map(this.compositions).set(class_sno, errcode ? '' : composedOf(results[0] ?? []));
    });
  }
}

export const ruleTables = new RuleTables();

const dictionaryOf = (name: string): readonly Option[] => {
  if (name === '@userlist') return ruleTables.users;
  return (systemDict.dictMap[name] ?? []).map(({ subitem, subitemname }) => ({ value: subitem, label: subitemname }));
};

export const tell = (title: string, message: string): void => {
  void confirm({ title, message, confirmText: '关闭', cancelText: '' });
};

export const riskRuleStore = new RiskRuleStore({
  riskInfoQryApi: (request) => riskApi.riskInfoQryApi(request),
  catalog: (indicators, parameters) =>
    new FactorCatalog({
      indicators: indicators.map(readIndicator),
      parameters: parameters.map(readParameter),
      dictionary: dictionaryOf,
      classes: () => ruleTables.classes,
    }),
  ask: (message) => confirm({ message }),
  tell,
});

/** Of whom new rules are. */
export const ownOrgan = (): string => textOf(User.PB_USERINFO.orgid);

export const productsText = (ctrl_fund_pro: string): string => {
  if (ctrl_fund_pro === FOR_ALL) return '全部产品';
  const chosen = new Set(ctrl_fund_pro.split(','));
  return ruleTables.products.flatMap(({ value, label }) => (chosen.has(value) ? [label] : [])).join(',');
};

const refreshRules = throttle(() => void riskRuleStore.refreshRiskList(), systemClock, 300);

/** Somebody has changed a rule or a class: also this user, who hears it like everybody else. */
MsgManager.on(MsgManager.event.managerInfoNotice, (told) => {
  const { module, busitype } = isRecord(told) ? told : {};
  if (module !== 'risk' || !riskRuleStore.isReady) return;
  if (Number(busitype) === riskBusiness.rules) refreshRules();
  if (Number(busitype) === riskBusiness.classes) void ruleTables.loadClasses();
});

host.pluginStore
  .ownedBy(MENU_PLUGINS_ID.OpManager)
  .add(host.wayOut.guard(() => riskRuleStore.mayLeave('当前风控设置尚未保存，离开后将丢失未保存内容，是否离开？')));
