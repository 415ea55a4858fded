/*
 * Holds the form for splitting orders by board, checks it, and saves it as one table.
 * initFormData() fills the form from the firm, change() edits one board and clears old marks, and
 * submit() validates, sends all boards and loads the form again. isLoading blocks a second submit
 * meanwhile, and it is initFormData() that lifts it at the end. All messages but the clearing in
 * change() go through tell(), which also cancels the timer of an earlier one.
 */
import {
  type Ask,
  type Clock,
  type Disposable,
  div,
  errorText,
  larger,
  mod,
  numberOf,
  PB_LBM,
  type SplitErrors,
  SplitMode,
  SplitOrderStore,
  type SplitRule,
  smaller,
  toDataset,
} from '@ob/trade';
import { makeAutoObservable, runInAction } from 'mobx';

// How large orders are split before they go to the exchange, set for each board. The firm keeps it and splits by it.

export const splitFields = ['baseqty', 'splitmode', 'fixqty', 'minqty', 'maxqty'] as const;
type Field = (typeof splitFields)[number];
/**
 * Names the columns and their order. The rows are built from the same list, so a field added here
 * lands in both keys and cells.
 */
const saved = ['sno', 'isopen', 'subfuncname', ...splitFields] as const;

const SAVED = '保存成功';
const SAVED_FOR = 3000;
const LEAST_BASE = 10_000;

/**
 * For messages: '100000' becomes 10万.
 */
const tenThousands = (quantity: string) => `${div(quantity, 10_000)}万`;
/**
 * A quantity of 0 counts as missing, just like an empty one.
 */
const isMissing = (quantity: string) => !numberOf(quantity);
const isOdd = (quantity: string) => mod(quantity, 100) !== 0;

/** What is wrong with a field of a board, or ''. Where nothing is split nothing is wrong. */
const faults: Readonly<Record<Exclude<Field, 'splitmode'>, (rule: SplitRule) => string>> = {
  // The base is compared only with the field of the mode in use, and only if that is filled; an
  // empty one is reported by its own check. With fixed parts of 20000 a base of 10000 passes the
  // minimum and fails here.
  baseqty({ baseqty, splitmode, fixqty, maxqty }) {
    if (!baseqty) return '请输入基量';
    if (smaller(baseqty, LEAST_BASE)) return `基量最小需为${LEAST_BASE}`;
    if (splitmode === SplitMode.fixed && fixqty && smaller(baseqty, fixqty)) {
      return `基量需大于等于固定数量模式的拆单数量${fixqty}`;
    }
    if (splitmode === SplitMode.random && maxqty && smaller(baseqty, maxqty)) {
      return `基量需大于等于区间随机模式的上限数量${maxqty}`;
    }
    return '';
  },
  // The default rule's fixqty serves as the upper limit. With a limit of 100000, 250 fails because
  // it is no multiple of 100, and 100 because it is below 200.
  fixqty({ splitmode, fixqty, default: { fixqty: most } }) {
    if (splitmode !== SplitMode.fixed) return '';
    if (isMissing(fixqty)) return '请输入固定数量';
    const isWrong = isOdd(fixqty) || smaller(fixqty, 200) || larger(fixqty, most);
    return isWrong ? `固定数量需为100的整数倍，且数值范围为【200，${tenThousands(most)}】范围内` : '';
  },
  // The order of the two ends is checked before the limits, so 900 to 300 is told as a range
  // upside down. 100 to 300 passes that and fails on the lower limit of 200.
  minqty({ splitmode, minqty, maxqty, default: limits }) {
    if (splitmode !== SplitMode.random) return '';
    if (isMissing(minqty)) return '请输入随机数量的最小值';
    if (maxqty && larger(minqty, maxqty)) return '拆单最小值要小于等于最大值';
    return isOdd(minqty) || smaller(minqty, limits.minqty) ? rangeFault(limits) : '';
  },
  maxqty({ splitmode, minqty, maxqty, default: limits }) {
    if (splitmode !== SplitMode.random) return '';
    if (isMissing(maxqty)) return '请输入随机数量的最大值';
    if (minqty && larger(minqty, maxqty)) return '拆单最大值要大于等于最小值';
    return isOdd(maxqty) || larger(maxqty, limits.maxqty) ? rangeFault(limits) : '';
  },
};

const rangeFault = ({ minqty, maxqty }: SplitRule['default']) =>
  `随机数量需为100的整数倍，且拆单的有效区间范围为【${minqty}，${tenThousands(maxqty)}】`;

export interface OrderSplitHost {
  readonly clock: Clock;
  readonly ask: Ask;
  /** Sends what changes something, once. */
  readonly save: Ask;
  userId(): unknown;
}

export class OrderSplitSettingsStore {
  form: SplitRule[] = [];
  isLoading = true;
  /** The firm doesn't have what stands in the form. */
  isChanged = false;
  submitMsg: { type: 'error' | 'success'; msg: string } = { type: 'error', msg: '' };
  errorMap: Record<string, SplitErrors> = {};
  private errorMapOrigin: Record<string, SplitErrors> = {};
  private readonly rules: SplitOrderStore;
  private fading: Disposable | undefined;

  constructor(private readonly host: OrderSplitHost) {
    // what can't be read must not look like what the firm holds
    this.rules = new SplitOrderStore(async (funcid, params) => {
      const { errcode, errmsg, data } = await host.ask(funcid, params);
      // A failed query arrives as an error code. Throwing turns it into a rejection, which
      // initFormData() catches before it touches the form.
      if (errcode) throw new Error(errmsg);
      return data;
    });
    // The three names are private, so they must be given as a type argument to be excluded. They
    // stay plain fields, and the rest becomes observable.
    makeAutoObservable<this, 'host' | 'rules' | 'fading'>(this, { host: false, rules: false, fading: false });
  }

  /** False when the firm didn't say what it holds: what stands in the form stays. */
  async initFormData(): Promise<boolean> {
    try {
      const { form, errorMap, errorMapOrigin } = await this.rules.initFormData();
      // Each rule is copied, so edits in the form don't reach the objects that the rules store
      // returned. The form, its marks and isChanged are replaced in one action, and observers see
      // no half of it.
      runInAction(() =>
        Object.assign(this, { form: form.map((rule) => ({ ...rule })), errorMap, errorMapOrigin, isChanged: false }),
      );
      return true;
    } catch (error) {
      this.tell('error', `拆单参数查询失败：${errorText(error)}`);
      return false;
    } finally {
      // Runs after success and failure alike, and so also ends the loading state that submit() has
      // set.
      runInAction(() => {
        this.isLoading = false;
      });
    }
  }

  change(subfuncname: string, values: Partial<Pick<SplitRule, Field | 'isopen'>>): void {
    const rule = this.form.find((one) => one.subfuncname === subfuncname);
    // A board that isn't in the form is ignored, and the form doesn't count as changed.
    if (!rule) return;
    Object.assign(rule, values);
    this.isChanged = true;
    // The inner objects are copied too, because validateForm() writes its marks into them;
    // otherwise the blank originals would be marked for good.
    this.errorMap = Object.fromEntries(Object.entries(this.errorMapOrigin).map(([name, none]) => [name, { ...none }]));
    this.submitMsg.msg = '';
  }

  /** The first thing that is wrong, or nothing. Its field is marked. */
  validateForm(): string | undefined {
    // Goes board by board and, within one, in the order in which faults lists the fields. It stops
    // at the first fault, so one field is marked per call.
    for (const rule of this.form) {
      for (const [field, faultOf] of Object.entries(faults)) {
        const fault = rule.isopen ? faultOf(rule) : '';
        if (!fault) continue;
        this.errorMap[rule.subfuncname]![field as Field] = fault;
        return `【${rule.title}】${fault}`;
      }
    }
    return undefined;
  }

  async submit(): Promise<void> {
    if (this.isLoading) return;
    // A user id that is missing, 0 or not a number means that nobody is logged in.
    if (!Number(this.host.userId())) return this.tell('error', '登录后才可保存设置');
    const fault = this.validateForm();
    if (fault) return this.tell('error', fault);
    this.isLoading = true;
    const rows = this.form.map((rule) => ({ ...rule, sno: rule.sno ?? 0, isopen: rule.isopen ? '1' : '0' }));
    const parampk = toDataset(
      [...saved],
      rows.map((row) => saved.map((name) => row[name])),
    );
    const { errcode, errmsg } = await this.host.save(PB_LBM.ORDER_SPLIT_PARAMS_SAVE, { parampk });
    // Cleared before the form is read again, so it stays false even if that fails: the firm has
    // taken the values.
    if (!errcode) runInAction(() => (this.isChanged = false));
    // the form shows what the firm holds, whatever became of it
    const isKnown = await this.initFormData();
    // Told after the reload, so that the refusal replaces a message which a failed reload may have
    // left.
    if (errcode) return this.tell('error', errmsg || '保存失败');
    if (!isKnown) return this.tell('error', `${SAVED}，但未能重新读取，显示的是刚才填写的内容`);
    this.tell('success', SAVED);
    // The text is compared first, as change() empties it without stopping this timer, and only the
    // success message may fade.
    this.fading = this.host.clock.after(SAVED_FOR, () => this.submitMsg.msg === SAVED && this.tell('success', ''));
  }

  private tell(type: 'error' | 'success', msg: string): void {
    // Without this the timer of an earlier success could wipe a later one before its time.
    this.fading?.dispose();
    this.submitMsg = { type, msg };
  }
}
