import { agCacheStore, host, MsgManager, systemDict, User } from '@ob/renderer';
import { FOR_ALL, MENU_PLUGINS_ID, stockClassType, systemClock, textOf, throttle } from '@ob/trade';
import { confirm } from '@ob/ui';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';
import { kindNameOf } from '../../classes/common/class-kinds';
import { compositionOf } from '../../classes/common/composed-editors';
import { opManagerApi, riskBaseStore, storeEvent } from '../../page/op-host';
import { FactorCatalog, type Option } from '../common/factors';
import { RiskRuleStore } from '../common/rule-store';
import { readIndicator, readParameter } from '../common/tables';

// What the screen of risk rules stands on: the firm's answers, its products, users and classes.

export interface StockClassRow extends Option {
  readonly class_type: string;
  readonly typeName: string;
  readonly orgid: string;
}

export interface Product extends Option {
  readonly name: string;
  readonly orgid: string;
}

/** Tables of the firm that rules name. */
class RuleTables {
  products: readonly Product[] = [];
  organs: readonly Option[] = [];
  users: readonly Option[] = [];
  private compositions: ReadonlyMap<string, string> = new Map();
  private readonly asked = new Set<string>();

  constructor() {
    makeObservable<RuleTables, 'compositions'>(this, {
      ...{ products: observableRef, organs: observableRef, users: observableRef },
      ...{ compositions: observableRef, classes: computed },
    });
  }

  get classes(): readonly StockClassRow[] {
    return riskBaseStore.stockClassify.map((row) => ({
      ...{ value: row.class_sno, label: row.class_name, class_type: row.class_type, typeName: kindNameOf(row) },
      orgid: row.orgid,
    }));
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

  private async loadClasses(): Promise<string> {
    try {
      await riskBaseStore.getStockClassify(true);
      return '';
    } catch (error) {
      return (error as Error).message;
    }
  }

  /** What classes were made of may be another now. */
  classesChanged(): void {
    runInAction(() => {
      this.compositions = new Map();
    });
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
    const rows = await riskBaseStore.queryStockClassify({ sno: class_sno }).catch(() => []);
    this.asked.delete(class_sno);
    runInAction(() => {
      this.compositions = new Map(this.compositions).set(class_sno, compositionOf(rows));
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
  riskInfoQryApi: opManagerApi.riskInfoQryApi,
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

/** Somebody has changed a rule: also this user, who hears it like everybody else. */
MsgManager.on(storeEvent.RiskManagement, () => {
  if (riskRuleStore.isReady) refreshRules();
});
MsgManager.on(storeEvent.StockClassify, () => ruleTables.classesChanged());

host.pluginStore
  .ownedBy(MENU_PLUGINS_ID.OpManager)
  .add(host.wayOut.guard(() => riskRuleStore.mayLeave('当前风控设置尚未保存，离开后将丢失未保存内容，是否离开？')));
