/*
 * Creates the one ruleTables and the one riskRuleStore that the screen shares, and connects them
 * to the firm's caches, messages and dialogs. load fills the tables first; later cache changes go
 * through the same take, while messages refresh the rules or drop known compositions. The store's
 * catalog gets its dictionary and classes as functions, so it can read what the tables hold at
 * that moment. Importing the module is enough to register the listeners and the guard against
 * leaving.
 */
import { agCacheStore, host, MsgManager, systemDict, User } from '@ob/renderer';
import {
  askAgain,
  FOR_ALL,
  MADE_BEFORE,
  MENU_PLUGINS_ID,
  processLog,
  type RiskRule,
  splitList,
  stockClassType,
  systemClock,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import { confirm } from '@ob/ui';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { compositionOf } from '../../classes/common/composed-editors';
import type { ClassRow } from '../../common/risk-base-store';
import { opManagerApi, riskBaseStore, storeEvent } from '../../page/op-host';
import { FactorCatalog, type Option, withUnknown } from '../common/factors';
import { RiskRuleStore } from '../common/rule-store';
import { readIndicator, readParameter } from '../common/tables';

// What the screen of risk rules stands on: the firm's answers, its products, users and classes.

export interface Product extends Option {
  readonly name: string;
  readonly orgid: string;
  /** Its user may make rules for it. */
  readonly isOperated: boolean;
}

/**
 * The keys are the caches to ask for and to listen to; the values name them in a fault.
 */
const named = { '@fund': '产品', '@org': '机构', '@user': '用户' } as const;

/** Tables of the firm that rules name. */
class RuleTables {
  /** None was missing when they were loaded last. */
  isReady = false;
  products: readonly Product[] = [];
  organs: readonly Option[] = [];
  users: readonly Option[] = [];
  private compositions: ReadonlyMap<string, string> = new Map();
  /**
   * Classes whose composition is being asked for now, so that repeated drawing does not send the
   * same question twice.
   */
  private readonly asked = new Set<string>();

  constructor() {
    // Only a new reference is noticed, so these four must be replaced and not changed in place.
    makeObservable<RuleTables, 'compositions'>(this, {
      ...{ products: observableRef, organs: observableRef, users: observableRef, compositions: observableRef },
    });
  }

  /** Answers what is missing, or ''. */
  async load(): Promise<string> {
    // A failure of the classes is turned into its message, so that the tables are still taken and
    // both faults can be told together.
    const [tables, fault] = await Promise.all([
      agCacheStore.getCacheConfigData(Object.keys(named)),
      riskBaseStore.getStockClassify().then(
        () => '',
        ({ message }: Error) => message,
      ),
    ]);
    this.take(tables);
    const missing = Object.entries(named).flatMap(([cache, name]) => (tables[cache] ? [] : [name]));
    const faults = [missing.length ? `${missing.join('、')}加载失败` : '', fault].filter(Boolean);
    this.isReady = !faults.length;
    return faults.join('；');
  }

  /** Products, organisations and users as the firm has them now. */
  take(tables: Readonly<Record<string, readonly TradeRow[]>>): void {
    const optionsOf = (cache: string, id: string, name: string) =>
      (tables[cache] ?? []).map((row) => ({
        ...{ value: textOf(row[id]), label: `${textOf(row[id])} - ${textOf(row[name])}` },
        ...{ name: textOf(row[name]), orgid: textOf(row['orgid']), isOperated: textOf(row['operflag']) !== '0' },
      }));
    runInAction(() => {
      // The highest number comes first. All three are set in one action, so observers do not see
      // new products beside old users.
      this.products = optionsOf('@fund', 'fundid', 'fundname').toSorted((a, b) => Number(b.value) - Number(a.value));
      this.organs = optionsOf('@org', 'orgid', 'orgname');
      this.users = optionsOf('@user', 'userid', 'username');
    });
  }

  /** Of which classes one is made: '' until it is known, and for others. */
  compositionOf({ class_sno, class_type }: ClassRow): string {
    if (class_type !== stockClassType.composite) return '';
    // Reading starts the loading, and the new map makes observers draw again. undefined means not
    // yet known, while a known '' is an answer and is not asked for again.
    const known = this.compositions.get(class_sno);
    if (known === undefined) void this.loadComposition(class_sno);
    return known ?? '';
  }

  forgetCompositions(): void {
    runInAction(() => {
      this.compositions = new Map();
    });
  }

  private async loadComposition(sno: string): Promise<void> {
    if (this.asked.has(sno)) return;
    this.asked.add(sno);
    try {
      const rows = await riskBaseStore.queryStockClassify({ sno });
      runInAction(() => {
        // A copy, since adding to the present map would go unnoticed.
        this.compositions = new Map(this.compositions).set(sno, compositionOf(rows));
      });
    } catch (error) {
      // asked again when it is shown again
      processLog.error('[OpManager] nobody can tell of what a class is made:', sno, error);
    } finally {
      this.asked.delete(sno);
    }
  }
}

export const ruleTables = new RuleTables();
agCacheStore.onChange((changed) => {
  // Before the first complete load there is nothing to bring up to date, and caches not in named
  // do not matter here.
  const isShown = ruleTables.isReady && changed.some((cache) => cache in named);
  if (isShown) ruleTables.take(agCacheStore.getAllCacheConfigData());
});

/** What factors call "@bsdirect". */
const SIDES = '920014';

/**
 * Users come from the tables and sides under their own number; other names are looked up as they
 * stand. An unknown name gives an empty list.
 */
const dictionaryOf = (name: string): readonly Option[] => {
  if (name === '@userlist') return ruleTables.users;
  return (systemDict.dictMap[name === '@bsdirect' ? SIDES : name] ?? []).map(({ subitem, subitemname }) => ({
    value: subitem,
    label: subitemname,
  }));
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
      classes: () =>
        riskBaseStore.stockClassify.map(({ class_sno, class_name }) => ({ value: class_sno, label: class_name })),
    }),
  ask: (message) => confirm({ message }),
  async mayRepeat(doubt) {
    const ask = (message: string) => confirm({ message, confirmText: '再次提交' });
    // undefined means that no repeat is to follow. Otherwise the answer is used to look for the
    // doubtful rule: if it is found, the user is told and nothing is sent again; only if it is not
    // found is the answer true.
    const cameSince = await askAgain(doubt, [doubt], ask, systemClock);
    const isMade = cameSince !== undefined && cameSince([doubt]).length > 0;
    if (isMade) tell('未保存', MADE_BEFORE);
    return cameSince !== undefined && !isMade;
  },
  tell,
});

/** After a question: what was asked about may have changed meanwhile. */
export function editOrTell(before: RiskRule, change: (rule: RiskRule) => RiskRule): void {
  const fault = riskRuleStore.editAsOf(before, change);
  if (fault) tell('未修改', fault);
}

/** Of whom new rules are. */
export const ownOrgan = (): string => textOf(User.PB_USERINFO.orgid);

export const productsText = (ctrl_fund_pro: string): string => {
  if (ctrl_fund_pro === FOR_ALL) return '全部产品';
  const chosen = splitList(ctrl_fund_pro);
  const known = withUnknown(ruleTables.products, chosen);
  // Labels follow the order of known, not that of the text.
  return known.flatMap(({ value, label }) => (chosen.includes(value) ? [label] : [])).join(',');
};

/**
 * A burst of messages would otherwise load the list once for each.
 */
const refreshRules = throttle(() => void riskRuleStore.refreshRiskList(), systemClock, 300);

/** Somebody has changed a rule: also this user, who hears it like everybody else. */
MsgManager.on(storeEvent.RiskManagement, () => riskRuleStore.isReady && refreshRules());
// The message is not looked at, so all compositions are dropped and asked for again when next
// read.
MsgManager.on(storeEvent.StockClassify, () => ruleTables.forgetCompositions());

const LEAVING = '当前风控设置尚未保存，离开后将丢失未保存内容，是否离开？';
// Once leaving is agreed to, the user is not asked again; otherwise mayLeave decides.
host.pluginStore
  .ownedBy(MENU_PLUGINS_ID.OpManager)
  .add(host.wayOut.guard(({ isAgreed }) => isAgreed || riskRuleStore.mayLeave(LEAVING)));
