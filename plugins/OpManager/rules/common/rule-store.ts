import {
  besideUntold,
  type Doubt,
  type RiskRule,
  type RuleType,
  readRiskRule,
  riskAction,
  riskBusiness,
  riskQuestion,
  riskStatus,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { OpAnswer } from '../../common/risk-base-store';
import { changesOf, isChanged, isChangedList, type RuleChanges } from './changes';
import { type FactorCatalog, type FactorRow, factorIndexDataToTableItem, type Indicator } from './factors';
import {
  checkIsRelatedRiskModified,
  copyOf,
  emptyRule,
  type NewRule,
  neverInForce,
  pairOf,
  type RelatedPair,
  riskTypeOf,
  withInfo,
} from './rule-edits';
import { filterRiskList, productToShow, type RiskRow, relatedPairOf, riskRowOf, unsavedRow } from './rule-list';

// The screen of risk rules. There are two copies of the chosen rule: as the firm has it and as it is edited. Whoever would
// take the place of the second one while it isn't saved asks first.

export type RiskReply = Pick<OpAnswer, 'errcode' | 'errmsg' | 'results'> & Partial<OpAnswer>;

export interface RuleHost {
  riskInfoQryApi(request: TradeRow): Promise<RiskReply>;
  /** What can be counted, from the firm's two tables. */
  catalog(indicators: readonly TradeRow[], parameters: readonly TradeRow[]): FactorCatalog;
  ask(message: string): Promise<boolean>;
  /** Whether a rule goes out that may be there already. */
  mayRepeat(doubt: Doubt<unknown>): Promise<boolean>;
  tell(title: string, message: string): void;
}

export const UNSAVED = '当前风控设置尚未保存，切换后将丢失未保存内容';

export class RiskRuleStore {
  /** '' while nothing is known yet. */
  fault = '';
  isReady = false;
  catalog: FactorCatalog | undefined;
  rows: readonly RiskRow[] = [];
  relatedRisks: readonly RelatedPair[] = [];
  fundid = '';
  btnValue: RuleType | undefined;
  searchWord = '';
  filterUnable = false;
  /** As the firm has it; of a new one as it began. */
  riskDetailInfo: RiskRule | undefined;
  currRiskDetailInfo: RiskRule | undefined;
  /** What somebody else has made of the rule meanwhile. */
  foreign: RiskRule | 'removed' | undefined;
  /** The rule that is being fetched or saved: nobody edits it meanwhile. */
  isBusy = false;
  /** Rules whose switch is under way. */
  switching: ReadonlySet<number> = new Set();
  /** The new rule as it was sent last, when nobody answered, and whether the firm has it after all. */
  private untold: { readonly rule: RiskRule; isMade: boolean } | undefined;
  private turn = 0;
  private listTurn = 0;

  constructor(private readonly host: RuleHost) {
    makeObservable(this, {
      ...{ fault: observableRef, isReady: observableRef, catalog: observableRef, rows: observableRef },
      ...{ relatedRisks: observableRef, fundid: observableRef, btnValue: observableRef, searchWord: observableRef },
      ...{ filterUnable: observableRef, riskDetailInfo: observableRef, currRiskDetailInfo: observableRef },
      ...{ foreign: observableRef, isBusy: observableRef, switching: observableRef },
      ...{ riskList: computed, factorIndexList: computed, changes: computed, isUnsaved: computed },
      ...{ set: action, edit: action, hold: action, begin: action },
    });
  }

  get riskList(): readonly RiskRow[] {
    const { fundid, btnValue, searchWord, filterUnable } = this;
    const found = filterRiskList(this.rows, { fundid, riskType: btnValue, searchWord, filterUnable });
    // not the edited one: the list would follow every key
    const loaded = this.riskDetailInfo;
    return loaded?.risk_id === 0 ? [unsavedRow(loaded), ...found] : found;
  }

  /** The factors of the edited rule as its table shows them. */
  get factorIndexList(): readonly FactorRow[] {
    const rule = this.currRiskDetailInfo;
    const letter = rule && riskTypeOf(rule);
    if (!letter) return [];
    return rule.risk_param.flatMap((param) => {
      const panel = this.catalog?.transformFactorToTableData(param, letter);
      return panel ? [factorIndexDataToTableItem(panel)] : [];
    });
  }

  get denominatorOption(): Indicator | undefined {
    const rule = this.currRiskDetailInfo;
    const letter = rule && riskTypeOf(rule);
    const values = rule?.risk_param_deno.risk_factor_param.map(({ factor_value }) => factor_value) ?? [];
    if (!letter || !values.length) return undefined;
    return this.catalog?.denominators(letter).find(({ detail_type }) => values.includes(detail_type));
  }

  get changes(): RuleChanges | undefined {
    const { riskDetailInfo: loaded, currRiskDetailInfo: edited } = this;
    return loaded && edited && changesOf(loaded, edited);
  }

  get isUnsaved(): boolean {
    const { riskDetailInfo: loaded, currRiskDetailInfo: edited } = this;
    return Boolean(loaded && edited && (!edited.risk_id || isChanged(loaded, edited)));
  }

  set(changes: Partial<Pick<RiskRuleStore, 'searchWord' | 'filterUnable'>>): void {
    Object.assign(this, changes);
  }

  edit(change: (rule: RiskRule) => RiskRule): void {
    if (this.currRiskDetailInfo && !this.isBusy) this.currRiskDetailInfo = change(this.currRiskDetailInfo);
  }

  /** The same with what was thought out on the rule as it was `before`, in a popup. Why it isn't done, or ''. */
  editAsOf(before: RiskRule, change: (rule: RiskRule) => RiskRule): string {
    const now = this.currRiskDetailInfo;
    const isSame = now && !isChanged(withInfo(before, { status: now.risk_info.status }), now);
    if (!isSame || this.isBusy) return '该风控已更新，请关闭后按最新内容重新编辑';
    this.edit(change);
    return '';
  }

  /** Takes a rule into the form, or leaves it empty. */
  hold(rule: RiskRule | undefined, edited = rule): void {
    this.riskDetailInfo = rule;
    this.currRiskDetailInfo = edited;
    this.foreign = undefined;
    this.untold = undefined;
  }

  private query(query_type: number, risk_id = 0): Promise<RiskReply> {
    return this.send({ action_type: riskAction.Query, risk_info_qry: { query_type, risk_id } });
  }

  private send(request: TradeRow): Promise<RiskReply> {
    return this.host.riskInfoQryApi({ busi_type: riskBusiness.rules, ...request });
  }

  async initRiskData(): Promise<void> {
    const [told] = await Promise.all([this.query(riskQuestion.factors), this.reload()]);
    if (told.errcode) {
      return runInAction(() => {
        this.fault = `风控因子加载失败：${told.errmsg}`;
      });
    }
    const [indicators = [], parameters = []] = told.results;
    const catalog = this.host.catalog(indicators, parameters);
    runInAction(() => {
      this.catalog = catalog;
      this.btnValue = catalog.riskTypeList[0];
      this.isReady = !this.fault;
    });
  }

  /** The list alone: what is edited stays. The latest question counts. */
  async reload(): Promise<boolean> {
    const turn = ++this.listTurn;
    const [list, related] = await Promise.all([this.query(riskQuestion.list), this.query(riskQuestion.related)]);
    // whoever asked later goes on with the list: here it is as it was
    if (turn !== this.listTurn) return false;
    const failed = [list, related].find(({ errcode }) => errcode);
    runInAction(() => {
      this.fault = failed ? `网络异常，风控列表可能不是最新：${failed.errmsg}` : '';
      if (failed) return;
      this.rows = (list.results[0] ?? []).map(riskRowOf);
      this.relatedRisks = (related.results[0] ?? []).map(relatedPairOf);
    });
    return !failed;
  }

  /** What isn't saved goes only if the user wants it to. */
  async mayLeave(question = UNSAVED): Promise<boolean> {
    return !this.isUnsaved || (await this.host.ask(question));
  }

  async changeCategory(riskType: RuleType): Promise<void> {
    if (riskType !== this.btnValue && (await this.leave())) runInAction(() => (this.btnValue = riskType));
  }

  /** The first one that is looked at. */
  begin(fundid: string): void {
    this.fundid ||= fundid;
  }

  async changeProduct(fundid: string): Promise<void> {
    if (fundid !== this.fundid && (await this.leave())) runInAction(() => (this.fundid = fundid));
  }

  private async leave(): Promise<boolean> {
    if (!(await this.mayLeave())) return false;
    this.letGo();
    this.hold(undefined);
    return true;
  }

  /** Nobody waits any longer for what is being fetched or saved. */
  private letGo(): void {
    this.turn++;
    runInAction(() => {
      this.isBusy = false;
    });
  }

  async select(risk_id: number): Promise<void> {
    if (risk_id === this.currRiskDetailInfo?.risk_id || !(await this.mayLeave())) return;
    const rule = await this.fetch(risk_id);
    if (rule) this.hold(rule);
  }

  /** Nothing when it can't be shown, or somebody has asked for another one meanwhile. */
  private async fetch(risk_id: number): Promise<RiskRule | undefined> {
    const turn = ++this.turn;
    runInAction(() => {
      this.isBusy = true;
    });
    const told = await this.query(riskQuestion.detail, risk_id);
    if (turn !== this.turn) return undefined;
    runInAction(() => {
      this.isBusy = false;
    });
    const row = told.results[0]?.[0];
    if (told.errcode || !row) {
      this.host.tell('风控加载失败', told.errmsg || `风控${risk_id}已不存在`);
      return undefined;
    }
    const rule = readRiskRule(row);
    const unknown = this.unknownFactors(rule);
    if (!unknown.length) return rule;
    this.host.tell('提示', `无法获取因子(${unknown.join(',')})信息，请联系运营人员`);
    return undefined;
  }

  /** What the firm doesn't describe any more: a rule of such factors can't be edited without losing them. */
  private unknownFactors(rule: RiskRule): readonly string[] {
    const letter = riskTypeOf(rule);
    const { catalog } = this;
    if (!letter || !catalog) return [rule.risk_info.risk_type];
    const key = catalog.keyOf(letter);
    const known = new Set(catalog.indicators(letter).map(({ detail_type }) => detail_type));
    const counted = rule.risk_param.flatMap(({ risk_factor_param }) =>
      risk_factor_param.filter(({ factor_key }) => factor_key === key).map(({ factor_value }) => factor_value),
    );
    const { risk_factor_param: deno } = rule.risk_param_deno;
    const denominators = catalog.denominators(letter).map(({ detail_type }) => detail_type);
    const isKnown = !deno.length || deno.some(({ factor_value }) => denominators.includes(factor_value));
    const own = deno.find(({ factor_key }) => factor_key === catalog.keyOf(letter, true)) ?? deno[0];
    return [...counted.filter((value) => !known.has(value)), ...(isKnown || !own ? [] : [own.factor_value])];
  }

  /** The user has been asked already whether what isn't saved may go. */
  add(given: NewRule, orgid: string): void {
    this.letGo();
    this.hold(emptyRule(given, orgid));
    this.show(given.ctrl_fund_pro);
  }

  async copy(risk_id: number, given: NewRule): Promise<boolean> {
    const source = await this.fetch(risk_id);
    if (!source) return false;
    this.hold(copyOf(source, given));
    this.show(given.ctrl_fund_pro);
    return true;
  }

  private show(ctrl_fund_pro: string): void {
    runInAction(() => {
      this.fundid = productToShow(ctrl_fund_pro, this.fundid);
    });
  }

  restore(): void {
    const { riskDetailInfo: loaded, foreign } = this;
    if (!loaded?.risk_id || foreign === 'removed') return this.hold(undefined);
    this.hold(foreign ?? loaded);
  }

  /** Why it can't be sent; '' when it can. */
  private get missing(): string {
    const rule = this.currRiskDetailInfo;
    if (!rule?.risk_info.summary.trim()) return '请输入风控名称';
    if (!rule.risk_account_ctrl_param.ctrl_fund_pro) return '请选择风控产品';
    if (!rule.risk_param.length) return '请先新增因子指标';
    if (!rule.risk_ctrl.length) return '请先新增分档';
    const { effect_begindate: from, effect_enddate: to } = rule.risk_condition;
    if (from && to && from > to) return '生效开始日期不能晚于结束日期';
    return neverInForce(rule.risk_condition);
  }

  /** Answers whether the firm has it. What it refuses stays as it was typed. */
  async save(): Promise<boolean> {
    const { missing } = this;
    if (!this.currRiskDetailInfo || this.isBusy) return false;
    if (missing) {
      this.host.tell('校验不通过', missing);
      return false;
    }
    if (!(await this.lookAgain())) return false;
    const { currRiskDetailInfo: edited, riskDetailInfo: loaded } = this;
    if (!edited || !loaded) return false;
    // a colleague has saved just the same
    if (!this.isUnsaved) return true;
    const { foreign } = this;
    if (foreign && !(await this.host.ask('该风控已被他人修改，保存后将覆盖他人的修改，是否继续？'))) return false;
    if (checkIsRelatedRiskModified(this.relatedRisks, loaded, edited)) {
      const question = '该风控为关联风控，修改后产品范围可能与所关联的风控不一致，是否继续？';
      if (!(await this.host.ask(question))) return false;
    }
    const { untold } = this;
    const isBeside = untold && isChanged(untold.rule, edited);
    if (isBeside && !(await this.host.mayRepeat(besideUntold(untold)))) return false;
    // while the user was asked, a colleague may have switched or changed it
    if (this.currRiskDetailInfo !== edited || this.foreign !== foreign) {
      this.host.tell('未保存', '确认期间该风控已被他人修改，请核对后重新保存');
      return false;
    }
    const turn = ++this.turn;
    runInAction(() => {
      this.isBusy = true;
    });
    const isNew = !edited.risk_id;
    const action_type = isNew ? riskAction.Add : riskAction.Update;
    const told = await this.send({ action_type, risk_info_upd: edited });
    if (turn === this.turn) {
      runInAction(() => {
        this.isBusy = false;
      });
    }
    if (told.errcode) {
      // nobody answered: the firm may have it all the same
      if (told.isUnknown && isNew && turn === this.turn) {
        const last = { rule: edited, isMade: false };
        this.untold = last;
        void told.later?.then(({ errcode }) => (last.isMade ||= !errcode));
      }
      if (told.isUnknown) await this.refreshRiskList();
      if (told.isUnknown && turn === this.turn && !this.isUnsaved) return true;
      this.host.tell(told.isUnknown ? '保存结果未知' : '保存失败', told.errmsg);
      return false;
    }
    const risk_id = Number(told.results[0]?.[0]?.['risk_id']) || edited.risk_id;
    if (turn === this.turn) await this.resetAfterSave({ ...edited, risk_id }, isNew);
    else await this.reload();
    return true;
  }

  /** Before a rule is saved: who hasn't heard yet of what a colleague did to it would undo that. */
  private async lookAgain(): Promise<boolean> {
    const turn = ++this.turn;
    runInAction(() => {
      this.isBusy = true;
    });
    const fault = await this.compare();
    if (turn !== this.turn) return false;
    runInAction(() => {
      this.isBusy = false;
    });
    if (fault) this.host.tell('未保存', fault);
    return !fault;
  }

  /** The saved rule is found by its number, wherever it stands. */
  private async resetAfterSave(saved: RiskRule, isNew: boolean): Promise<void> {
    this.hold(saved);
    const { summary } = saved.risk_info;
    runInAction(() => {
      if (this.btnValue) this.btnValue = riskTypeOf(saved) ?? this.btnValue;
      if (isNew && !summary.includes(this.searchWord)) this.searchWord = '';
    });
    this.show(saved.risk_account_ctrl_param.ctrl_fund_pro);
    await this.refreshRiskList();
  }

  /** Somebody has saved a rule, perhaps this user himself. */
  async refreshRiskList(): Promise<void> {
    if ((await this.reload()) && !this.isBusy) await this.compare();
  }

  /**
   * Looks whether the chosen rule is still as it was loaded. What the user has changed stays, and he is told. Answers why nobody
   * can tell, or ''.
   */
  private async compare(): Promise<string> {
    const { turn, riskDetailInfo: loaded } = this;
    if (!loaded?.risk_id) return '';
    const isThere = this.rows.some(({ risk_id }) => risk_id === loaded.risk_id);
    const told = isThere ? await this.query(riskQuestion.detail, loaded.risk_id) : undefined;
    const row = told?.results[0]?.[0];
    if (turn !== this.turn) return '';
    // it was switched meanwhile: the answer may be older
    if (this.riskDetailInfo !== loaded) return this.compare();
    if (told && !row) return told.errmsg || `风控${loaded.risk_id}已不存在`;
    const now = row ? readRiskRule(row) : undefined;
    // who saves later must not undo a switch
    if (now && now.risk_info.status !== loaded.risk_info.status) this.take({ status: now.risk_info.status });
    if (now && this.riskDetailInfo && !isChanged(this.riskDetailInfo, now)) {
      // a colleague has taken his change back
      runInAction(() => (this.foreign = undefined));
      return '';
    }
    const edited = this.currRiskDetailInfo;
    if (!this.isUnsaved || (now && edited && !isChanged(now, edited))) this.hold(now);
    else {
      runInAction(() => {
        this.foreign = now ?? 'removed';
      });
    }
    return '';
  }

  /** The rule that takes its place in the list is chosen next. */
  async remove(risk_id: number): Promise<void> {
    const request = { action_type: riskAction.Delete, risk_info_upd: { risk_id } };
    const told = risk_id ? await this.send(request) : undefined;
    if (told?.errcode) {
      this.host.tell(told.isUnknown ? '删除结果未知' : '删除失败', told.errmsg);
      return this.refreshRiskList();
    }
    const isChosen = this.currRiskDetailInfo?.risk_id === risk_id;
    const place = this.riskList.findIndex((row) => row.risk_id === risk_id);
    if (isChosen) {
      this.letGo();
      this.hold(undefined);
    }
    // the notice of it may ask for the list, too: then that isn't here yet
    runInAction(() => {
      this.rows = this.rows.filter((row) => row.risk_id !== risk_id);
    });
    await this.reload();
    const next = this.riskList[Math.min(place, this.riskList.length - 1)];
    if (isChosen && next && !this.currRiskDetailInfo) await this.select(next.risk_id);
  }

  /** Rules of a pair go on and off together. What is being edited stays as it is. */
  async onRollChange({ risk_id, status }: Pick<RiskRow, 'risk_id' | 'status'>): Promise<void> {
    const isOn = status === riskStatus.on;
    const pair = pairOf(this.relatedRisks, risk_id);
    const verb = isOn ? '关闭' : '启用';
    const question = `此风控为关联风控，若${verb}此风控，所关联的风控会同时${verb}，请确认是否${verb}风控？`;
    if (this.switching.has(risk_id) || (pair && !(await this.host.ask(question)))) return;
    const ids = pair ? [Number(pair.risk_id_1), Number(pair.risk_id_2)] : [risk_id, risk_id];
    const next = isOn ? riskStatus.off : riskStatus.on;
    const mark = (isUnderWay: boolean) =>
      runInAction(() => {
        const others = [...this.switching].filter((id) => !ids.includes(id));
        this.switching = new Set(isUnderWay ? [...others, ...ids] : others);
      });
    mark(true);
    const told = await this.send({
      action_type: riskAction.UpdateRiskEnableStatus,
      risk_statusmodify_list: ids.map((id) => ({ risk_id: id, status: next.charCodeAt(0) })),
    });
    const title = told.isUnknown ? '修改结果未知' : '修改失败';
    if (told.errcode) this.host.tell(title, told.errmsg || '关联风控启停状态修改失败');
    else if (ids.includes(this.currRiskDetailInfo?.risk_id ?? 0)) this.take({ status: next });
    await this.reload();
    mark(false);
  }

  /** The firm has it already: in both copies, so that it is no change. */
  private take(info: Partial<RiskRule['risk_info']>): void {
    runInAction(() => {
      this.riskDetailInfo &&= withInfo(this.riskDetailInfo, info);
      this.currRiskDetailInfo &&= withInfo(this.currRiskDetailInfo, info);
    });
  }

  /** All pairs, instead of those there were `before`. Answers why they aren't taken, or ''. */
  async relate(pairs: readonly RelatedPair[], before: readonly RelatedPair[]): Promise<string> {
    const known = await this.query(riskQuestion.related);
    if (known.errcode) return `未保存：${known.errmsg}`;
    if (isChangedList(before, (known.results[0] ?? []).map(relatedPairOf))) {
      await this.reload();
      return '关联风控已被他人修改，请关闭后重新设置';
    }
    const risk_relation_list = pairs.map(({ risk_id_1, risk_id_2 }) => ({
      ...{ risk_id_1: Number(risk_id_1), risk_id_2: Number(risk_id_2), relation_type: 1 },
    }));
    const told = await this.send({ action_type: riskAction.SetRelatedRisks, risk_relation_list });
    if (told.errcode) return textOf(told.errmsg) || '关联风控设置失败';
    await this.reload();
    return '';
  }
}
