import { type Account, Form, numberOf, opTypeConst, type TradeRow, textOf } from '@ob/trade';
import { makeAutoObservable } from 'mobx';
import type { RowTerms } from '../../confirm-popups/common/confirmation';
import type { BondRules, Detail } from '../../order-entry/common/declared-order';
import type { Platform } from './platform-orders';

// What others offer on a platform or have declared to an account, and the answer to it. The answer belongs to the quote as
// it was clicked: whatever the lists show meanwhile, it goes to that one or is refused.

/** One side of a quote, as who answers it has it. */
export interface AnswerSide {
  /** His own. Price, order number and flag are those that belong to it. */
  readonly opType: string;
  readonly price: number;
  /** How many bonds can be had. */
  readonly most: number;
  /** What the exchange is told of this side alone: the flag, and whom it answers. */
  readonly terms: TradeRow;
}

export interface Quote {
  readonly platform: Platform;
  /** Of the question, and of its button. */
  readonly name: string;
  readonly label: string;
  readonly stkcode: string;
  readonly stkname: string;
  /** One of them, or both. */
  readonly sides: readonly AnswerSide[];
  /** What the exchange is told whichever side is taken. */
  readonly terms: TradeRow;
  /** All of it or nothing. */
  readonly isWhole?: boolean;
  /** To whom it was declared. */
  readonly projectid?: unknown;
  /** The user is asked first whether he means it at all. */
  readonly isAskedFirst?: boolean;
  /** He wants none of it: there is nothing to be tried. */
  readonly isRefused?: boolean;
  /** What the question leaves out of how it is settled, by title. */
  readonly hidden?: readonly string[];
  readonly details: readonly Detail[];
}

export interface AnswerHost {
  readonly rules: BondRules;
  account(projectid: unknown): Account | undefined;
  serves(account: Account): boolean;
  stktype(market: string, stkcode: string): string;
}

interface AnswerValues {
  projectid: string | number;
  opType: string;
  /** In 张. */
  num: string;
}

/** 1000 yuan of face value. */
const FIRST = 10;

const sideNames = [
  { value: opTypeConst.Buy, label: '买入' },
  { value: opTypeConst.Sale, label: '卖出' },
];

export class QuoteAnswer implements RowTerms {
  readonly form: Form<AnswerValues>;
  readonly tips = '';

  constructor(
    readonly quote: Quote,
    private readonly host: AnswerHost,
  ) {
    const { sides, isWhole, projectid } = quote;
    const [first] = sides;
    const num = isWhole ? first!.most : Math.min(FIRST, first!.most);
    this.form = new Form<AnswerValues>({
      fields: [
        {
          ...{ name: 'projectid', label: '产品/账户', kind: 'account', value: (projectid ?? '') as string },
          hidden: projectid !== undefined,
          props: { trade: true, canShowTags: false, onFilter: host.serves },
        },
        {
          ...{ name: 'opType', label: '买卖方向', kind: 'radio', value: first!.opType, hidden: sides.length < 2 },
          props: { joined: true, options: sideNames },
        },
        { name: 'num', label: '面额', kind: 'bonds', value: String(num), hidden: isWhole ?? false },
      ],
    });
    makeAutoObservable<this, 'host'>(this, {
      ...{ quote: false, host: false, form: false, tips: false, agreed: false, applied: false },
    });
  }

  /** What is filled in here. */
  get fields(): readonly (keyof AnswerValues)[] {
    return this.form.fields.filter(({ hidden }) => !hidden).map(({ name }) => name as keyof AnswerValues);
  }

  get side(): AnswerSide {
    const { sides } = this.quote;
    return sides.find(({ opType }) => opType === this.form.values.opType) ?? sides[0]!;
  }

  /** As rules and firm read it. */
  get input(): TradeRow {
    const { platform, stkcode, stkname, terms } = this.quote;
    const { projectid, num } = this.form.values;
    const { opType, price, terms: own } = this.side;
    const account = this.host.account(projectid) as TradeRow | undefined;
    return {
      ...{ ...terms, ...(account && platform.own(account)), ...own, opType, projectid, price, num },
      ...{ market: platform.market, stkcode, stkname, stktype: this.host.stktype(platform.market, stkcode) },
    };
  }

  /** What the chosen account can take at most, in words. */
  get available(): string {
    return this.rules.getFirmPriceCalcInfo(this.input).placeholder;
  }

  get refusal(): string {
    const { errorMsg, shouldDoOrder } = this.rules.validate.priceDeclare(this.input);
    const num = numberOf(this.form.values.num);
    if (!shouldDoOrder) return textOf(errorMsg);
    return num > this.side.most ? `数量超出报价的${this.side.most}张` : '';
  }

  get choice(): string {
    return JSON.stringify(this.input);
  }

  applied(row: TradeRow): TradeRow {
    const { projectid, price, num, bsFlag, opType } = this.input;
    return { ...row, projectid, price, qty: numberOf(num), bsflag: bsFlag, opType };
  }

  agreed(): void {}

  send(input: TradeRow) {
    return this.rules.instrOrder(input);
  }

  private get rules() {
    return this.quote.platform.rules(this.host.rules);
  }
}
