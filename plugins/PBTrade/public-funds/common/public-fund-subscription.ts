import {
  type Account,
  type Ask,
  bsFlagConst,
  PBDicts as F,
  Form,
  isBlankValue,
  isRecord,
  marketType,
  numberOf,
  OriParamValue,
  opTypeConst,
  PB_LBM,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import {
  amountFault,
  customFundType,
  endFundAssetNav,
  errorFund,
  limitsOf,
  type ProductFacts,
  perfBen,
  phaseOf,
} from './fund-product';

// Buys and gives back products over the counter: what the form holds, what the firm tells of the product, and what goes out.

const { FundOrAssetManagementPurchase: Purchase, FundOrAssetManagementRedeem: Redemption } = opTypeConst;
export const ways = [
  { value: Purchase, label: '申购' },
  { value: Redemption, label: '赎回' },
] as const;

const { TradePanel } = OriParamValue.Module;

/** What becomes of what the product earns. */
export const bonusWays = [
  { value: '1', label: '现金分红' },
  { value: '0', label: '红利再投资' },
] as const;

export interface PublicFundHost {
  readonly ask: Ask;
  account(projectid: unknown): Account | undefined;
  holding(projectid: unknown, market: string, stkcode: string): TradeRow | undefined;
  serves(account: Account): boolean;
  search(text: string): readonly ChosenSecurity[] | Promise<readonly ChosenSecurity[]>;
  /** Asks the user about what the form holds, and sends it. */
  order(store: PublicFundSubscription): Promise<void>;
}

interface Values {
  opType: string;
  stock: ChosenSecurity | '' | undefined;
  projectid: string | number;
  num: string;
  bonusWay: string;
  recommender: string;
}

export class PublicFundSubscription {
  readonly form: Form<Values>;
  /** Of the chosen product and account; nothing until the firm has told it. */
  quetoInfo: ProductFacts | undefined = undefined;
  fault = '';
  private asked = 0;

  constructor(private readonly host: PublicFundHost) {
    this.form = new Form<Values>({
      fields: [
        { name: 'opType', label: '方向', kind: 'radio', value: Purchase, props: { joined: true, options: ways } },
        {
          ...{ name: 'stock', label: '产品代码', kind: 'stock', required: '请输入产品代码' },
          props: { search: host.search, maxLength: 8 },
        },
        {
          ...{ name: 'projectid', label: '产品/账户', kind: 'account', value: '', required: '请选择【产品/账户】' },
          props: { trade: true, canShowTags: false, onFilter: host.serves },
        },
        {
          ...{ name: 'num', kind: 'quantity', value: '', required: () => `请输入${this.isPurchase ? '金额' : '份额'}` },
          label: () => (this.isPurchase ? '申购金额' : '赎回份额'),
          props: () => ({ unit: this.isPurchase ? '元' : '份', decimals: 2 }),
          validators: [() => this.numberFault],
        },
        {
          ...{ name: 'bonusWay', label: '分红方式', kind: 'select', value: bonusWays[0].value },
          ...{ hidden: () => !this.isPurchase, props: { options: bonusWays } },
        },
        { name: 'recommender', label: '推荐人', kind: 'text', value: '' },
      ],
      onSubmit: () => host.order(this),
      observers: [{ of: ['stock', 'opType'], run: (form) => form.set({ num: '' }) }],
    });
    makeObservable(this, {
      ...{ quetoInfo: observableRef, fault: observableRef, isPurchase: computed, value: computed, available: computed },
      numberFault: computed,
    });
    reaction(
      () => [this.stock?.stkcode, this.form.values.projectid].join(),
      () => void this.load(),
    );
  }

  get stock(): ChosenSecurity | undefined {
    return this.form.values.stock || undefined;
  }

  get isPurchase(): boolean {
    return this.form.$('opType').value === Purchase;
  }

  /** Gives back what an account holds: its user only says how much. */
  async redeem(holding: TradeRow): Promise<void> {
    const code = textOf(holding[F.FN_STKCODE]);
    const stock = (await this.host.search(code)).find(({ stkcode }) => stkcode === code);
    // one that the field doesn't offer would be chosen unseen
    const account = this.host.account(holding[F.FN_PROJECTID]);
    const projectid = account && this.host.serves(account) ? textOf(holding[F.FN_PROJECTID]) : '';
    this.form.set({ opType: Redemption, stock, projectid, num: '' });
    this.form.focus(stock ? 'num' : 'stock');
  }

  get queryQuetoSucceed(): boolean {
    return this.quetoInfo !== undefined;
  }

  /** As it is sent. */
  get value(): TradeRow {
    const { projectid, num, bonusWay, recommender } = this.form.values;
    const { stkcode = '', name = '', stktype = '' } = this.stock ?? {};
    return {
      ...{ projectid, market: marketType.CW, stkcode, stkname: name, stktype, recommender },
      ...{ bsflag: this.isPurchase ? bsFlagConst.JJSG : bsFlagConst.JJSH, opType: this.form.values.opType },
      ...(this.isPurchase
        ? { instramt: numberOf(num), ori_paramvalue: OriParamValue.setVal('{}', TradePanel, { bonusWay }) }
        : { instrqty: numberOf(num) }),
    };
  }

  private get holding(): TradeRow | undefined {
    const { projectid } = this.form.values;
    return this.stock && this.host.holding(projectid, marketType.CW, this.stock.stkcode);
  }

  /** Money for purchases, shares that can be given back; nothing without an account, or while its money isn't known. */
  get available(): number | undefined {
    const { projectid } = this.form.values;
    const account = isBlankValue(projectid) ? undefined : this.host.account(projectid);
    if (!account) return undefined;
    if (!this.isPurchase) return numberOf(this.holding?.[F.FN_T0STKAVL]) || 0;
    const money = account.detail?.[F.FN_T1INSASSETAVL];
    return isBlankValue(money) ? undefined : numberOf(money);
  }

  /** Why the number can't go out, or "". */
  get numberFault(): string {
    const { available, quetoInfo, isPurchase } = this;
    const num = numberOf(this.form.$('num').value);
    if (!(num > 0)) return `请输入正确的${isPurchase ? '金额' : '份额'}`;
    if (available !== undefined && num > available) return isPurchase ? '可用资金不足' : '可赎回份额不足';
    if (!isPurchase || !quetoInfo || this.errorFund) return '';
    const { limits, product, isPerson } = quetoInfo;
    // shares that are on their way back are still held
    const isFirst = !(numberOf(this.holding?.[F.FN_STKHOLDQTY]) > 0);
    return limits ? amountFault(num, limitsOf(limits, phaseOf(product), isPerson), isFirst) : '';
  }

  get errorFund(): boolean {
    const { quetoInfo: told } = this;
    return told ? errorFund(told.limits, phaseOf(told.product), told.isPerson) : false;
  }

  get customFundType() {
    return this.quetoInfo && customFundType(this.quetoInfo.product);
  }

  get endFundAssetNav(): string {
    return this.quetoInfo ? endFundAssetNav(this.quetoInfo) : '';
  }

  get perfBen(): string {
    return this.quetoInfo ? perfBen(this.quetoInfo.detail) : '';
  }

  /** Another day has begun. A computer that has just woken up has no line yet: it rejects, to be asked again. */
  async renew(): Promise<void> {
    await this.load();
    if (this.fault) throw new Error(this.fault);
  }

  /** What was told of another product, or for another client, is none of this one's. */
  async load(): Promise<void> {
    const turn = ++this.asked;
    runInAction(() => Object.assign(this, { quetoInfo: undefined, fault: '' }));
    const { stock } = this;
    if (!stock) return;
    const { projectid } = this.form.values;
    const asked = { market: marketType.CW, stkcode: stock.stkcode, projectid };
    const { errcode, errmsg, data, more } = await this.host.ask(PB_LBM.QUERY_FUND_PRODUCTS, asked);
    if (turn !== this.asked) return;
    const [product] = data;
    const [[report] = [], [detail] = [], [limits] = []] = more;
    runInAction(() => {
      if (errcode || !product) this.fault = errmsg || (errcode ? `查询失败[${errcode}]` : '没有该产品的信息');
      else {
        const isPerson = textOf(product['investor_type']) === '1';
        this.quetoInfo = { product, report, detail: isRecord(detail) ? detail : undefined, limits, isPerson };
      }
    });
  }
}
