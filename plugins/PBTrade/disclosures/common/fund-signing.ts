import {
  type Clock,
  type Disposable,
  isRecord,
  oper_type,
  safeJSONParse,
  sign_main_type,
  signAgreement,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';

// Funds that no exchange lists are bought from their companies: the client has agreed to sign electronically, has an account
// with the company that registers the fund, and signs an agreement for each order. What fails holds back its own
// instructions alone, and what is signed isn't signed again.

/** An instruction of a fund, with whom it concerns. */
export interface FundInstr {
  readonly kid: unknown;
  readonly custid: string;
  readonly fundacct: string;
  /** Of its account. */
  readonly name: string;
  /** Who registers the fund: its number, and what it is called. */
  readonly prodta_no: string;
  readonly taCompany: string;
  /** What is done with the fund, in the codes of those companies. */
  readonly actionin: string;
  /** Of a conversion, the fund that it becomes. */
  readonly stkcode: string;
  readonly stktype: string;
}

/** One answer a request, as `requestSign` gives them. */
export interface SignAnswer {
  readonly errcode: number;
  readonly errmsg: string;
  readonly results: readonly (readonly TradeRow[])[];
}

export interface SigningHost {
  readonly clock: Clock;
  ask(requests: readonly TradeRow[]): Promise<readonly SignAnswer[]>;
}

/** What one signer signs at once, and for which instructions. */
interface Matter {
  readonly instrs: readonly FundInstr[];
  readonly about: TradeRow;
}
interface Prepared extends Matter {
  readonly agreements: readonly TradeRow[];
  /** What is still to be sent for it. */
  left: readonly TradeRow[];
}

interface Step {
  readonly caption: string;
  readonly signing: string;
  /** Parts the instructions by what is signed once for all of them. */
  matters(instrs: readonly FundInstr[]): Matter[];
  /** Some may have done this on another day. */
  readonly isOnceForAll: boolean;
  requests(matter: Matter, agreements: readonly TradeRow[]): TradeRow[];
  /** What the user ticks before he goes on. */
  consent?(titles: string): string;
  subhead?(count: number): string;
  /** Seconds that he is given to read. */
  readonly reading?: number;
  /** What has failed, as he is told: of getting the agreements, or of signing them. */
  failed(isSigned: boolean, matters: readonly Matter[], done: readonly FundInstr[]): Omit<Result, 'isSigned'>;
  readonly allFailed: string;
}

export interface Result {
  readonly isSigned: boolean;
  readonly title: string;
  readonly text: string;
  /** Whom it is about. */
  readonly failed: string;
}

const { queryStatus, queryText, sign, openAcounnt, eSign } = oper_type;
const { fundEsSign, fundOpenAccount, fundManageTrade } = signAgreement;
const SIGNED = '1';

function partsOf(instrs: readonly FundInstr[], keyOf: (instr: FundInstr) => string): FundInstr[][] {
  const parts = new Map<string, FundInstr[]>();
  for (const instr of instrs) parts.set(keyOf(instr), [...(parts.get(keyOf(instr)) ?? []), instr]);
  return [...parts.values()];
}

const accountOf = ({ custid, fundacct }: FundInstr) => `${custid} ${fundacct}`;

/** Each text once. */
const distinct = (rows: readonly TradeRow[], ...fields: string[]) => [
  ...new Map(rows.map((row) => [fields.map((field) => textOf(row[field])).join('\n'), row])).values(),
];

const versionOf = ({ agree_version, reserve }: TradeRow = {}) => ({ agree_version, reserve });
const namesOf = (matters: readonly Matter[]) => [...new Set(matters.map(({ instrs }) => instrs[0]!.name))].join('、');
const companiesOf = (matters: readonly Matter[]) => [
  ...new Set(matters.map(({ instrs }) => instrs[0]!.taCompany || instrs[0]!.prodta_no)),
];

const eSignStep: Step = {
  ...{ caption: '电签协议', signing: '正在电签协议中…', isOnceForAll: true },
  matters: (instrs) =>
    partsOf(instrs, accountOf).map((own) => ({
      instrs: own,
      about: {
        ...{ sign_main_type: sign_main_type.custid, sign_main_id: own[0]!.custid, agree_id: fundEsSign },
        fundacct: own[0]!.fundacct,
      },
    })),
  requests: ({ about }, agreements) =>
    agreements.map((agreement) => ({ ...about, ...versionOf(agreement), oper_type: eSign })),
  failed(isSigned, matters, done) {
    const [kind, step] = isSigned ? ['签署', '电签协议签署'] : ['初始化', '协议初始化'];
    const count = isSigned ? '\u00a0电签协议签署失败，不能进行下单：' : ' 个账户协议初始化失败，不能进行电签：';
    return {
      title: `您共有 ${partsOf(done, accountOf).length} 个账户电签协议${kind}，${matters.length}\u00a0账户${step}失败。`,
      text: `部分账户${step}失败。可尝试【重试】重新发起${isSigned ? '电签' : '初始化'}协议，也可点击【下一步】继续${step}成功的产品账户`,
      failed: `${matters.length}${count}${namesOf(matters)}`,
    };
  },
  allFailed: '全部账户电签协议签署失败，无法进行下单。详细失败信息如下：',
};

const openStep: Step = {
  ...{ caption: '基金账户开户', signing: '基金账户正在开户中…', isOnceForAll: true },
  matters: (instrs) =>
    partsOf(instrs, ({ fundacct, prodta_no }) => `${fundacct}_${prodta_no}`).map((own) => {
      const { fundacct, prodta_no } = own[0]!;
      const signer = { sign_main_type: sign_main_type.any, sign_main_id: `${fundacct}_${prodta_no}` };
      return { instrs: own, about: { ...signer, fundacct, prodta_no, agree_id: fundOpenAccount } };
    }),
  requests: ({ about }, agreements) =>
    distinct(agreements, 'agree_version').map((one) => ({ ...about, ...versionOf(one), oper_type: openAcounnt })),
  consent: (titles) => `已阅读 ${titles} 法律文件，确认是本人自主开户`,
  failed(isSigned, matters) {
    const companies = companiesOf(matters);
    const [about, again] = isSigned ? ['开户', '开户协议签署'] : ['协议初始化', '初始化协议'];
    return {
      title: isSigned ? '基金账户开户结果' : '基金账户开户初始化结果',
      text: `部分基金${about}失败。可尝试【重试】重新发起${again}，也可点击【下一步】继续${isSigned ? '开户' : '初始化'}成功的产品`,
      failed: `${companies.length} 家基金公司${isSigned ? '开户失败：' : '初始化失败，不能进行开户：'}${companies.join('、')}`,
    };
  },
  allFailed: '全部基金账户开户失败，无法进行下单。详细失败信息如下：',
};

const agreeStep: Step = {
  ...{ caption: '基金协议签署', signing: '协议签署中…', isOnceForAll: false, reading: 5 },
  matters: (instrs) =>
    instrs.map((instr) => {
      const { custid, fundacct, prodta_no, stkcode, stktype, actionin } = instr;
      const signer = { sign_main_type: sign_main_type.custid, sign_main_id: custid, fundacct };
      return {
        instrs: [instr],
        about: { ...signer, prodta_no, stkcode, stktype, actionin, agree_id: fundManageTrade },
      };
    }),
  requests({ about }, agreements) {
    const orderid = orderIdOf(agreements);
    const reserve = JSON.stringify({ esignParams: Object.fromEntries(checkItems(agreements)) });
    return [{ ...about, oper_type: sign, orderid, agree_version: agreements[0]?.['agree_version'], reserve }];
  },
  consent: (titles) => `已阅读 ${titles} 法律文件`,
  subhead: (count) => `共有\u00a0${count}\u00a0基金协议需要签署`,
  failed: (isSigned, matters) => ({
    title: isSigned ? '基金协议签署结果' : '基金协议初始化结果',
    text: '可尝试【重试】重新发起初始化协议，也可点击【下一步】继续签署成功的产品',
    failed: `${matters.length}\u00a0只基金协议${isSigned ? '签署' : '初始化'}失败，无法进行下单：${matters.map(({ instrs }) => instrs[0]!.stkcode).join('、')}`,
  }),
  allFailed: '全部基金协议签署失败，无法进行下单。详细失败信息如下：',
};

export const steps: readonly Step[] = [eSignStep, openStep, agreeStep];

function reserved({ reserve }: TradeRow = {}): TradeRow {
  const value = safeJSONParse(textOf(reserve));
  return isRecord(value) ? value : {};
}

function orderIdOf(agreements: readonly TradeRow[]): string {
  return textOf(reserved(agreements[0])['OrderId']);
}

/** Everything in the agreements that the firm wants to see ticked. */
function checkItems(agreements: readonly TradeRow[]): [string, 'checked'][] {
  const items = agreements.flatMap((agreement) => {
    const { esignParams } = reserved(agreement);
    if (!isRecord(esignParams)) return [];
    const { checkItems: listed, postParams } = esignParams;
    const named = Array.isArray(listed) ? listed.filter(isRecord).map(({ md5 }) => textOf(md5)) : [];
    return [...named, ...textOf(postParams).split(',')];
  });
  return items.filter(Boolean).map((item) => [item, 'checked']);
}

export class FundSigning implements Disposable {
  /** Its place among the steps; behind the last one all is done. */
  step = -1;
  /** What is under way. */
  loadingTip = '';
  /** Nothing can go on: all that is left is to close. */
  fault = '';
  /** Some of it failed: the user tries that again, or goes on with the rest. */
  result: Result | undefined = undefined;
  isRead = false;
  /** Until then he can't go on. */
  secondsLeft = 0;
  private prepared: readonly Prepared[] = [];
  private failed: readonly Matter[] = [];
  private done: readonly FundInstr[] = [];
  /** What the firm calls the orders that were signed for. */
  private readonly orderIds = new Map<unknown, string>();
  private countdown: Disposable | undefined;
  private isClosed = false;

  constructor(
    private readonly instrs: readonly FundInstr[],
    private readonly host: SigningHost,
  ) {
    makeObservable<this, 'prepared'>(this, {
      ...{ step: observableRef, loadingTip: observableRef, fault: observableRef, result: observableRef },
      ...{ isRead: observableRef, secondsLeft: observableRef, prepared: observableRef },
      ...{ agreements: computed, mayGoOn: computed },
    });
  }

  /** What the user has to read, each text once. */
  get agreements(): readonly TradeRow[] {
    return distinct(
      this.prepared.flatMap(({ agreements }) => agreements),
      'agree_title',
      'agree_content',
    );
  }

  get consent(): string {
    const titles = [...new Set(this.agreements.map(({ agree_title }) => `《${textOf(agree_title)}》`))].join('、');
    return (titles && this.current?.consent?.(titles)) || '';
  }

  get subhead(): string {
    return this.current?.subhead?.(this.prepared.length) ?? '';
  }

  get isDone(): boolean {
    return this.step >= steps.length;
  }

  get mayGoOn(): boolean {
    if (this.loadingTip || this.fault) return false;
    return this.result !== undefined || ((!this.consent || this.isRead) && !this.secondsLeft);
  }

  /** What the order of each instruction carries, by `kid`. Those that aren't there may not go on. */
  get signed(): ReadonlyMap<unknown, TradeRow> {
    if (!this.isDone) return new Map();
    return new Map(this.done.map(({ kid, prodta_no }) => [kid, { order_id: this.orderIds.get(kid) ?? '', prodta_no }]));
  }

  /** Begins, and goes on from step to step. */
  async next(): Promise<void> {
    if (this.step < 0) return this.enter(this.instrs);
    if (!this.mayGoOn) return;
    const { result } = this;
    if (!result) return this.sign();
    runInAction(() => (this.result = undefined));
    // what could be prepared is still to be read and signed
    if (!result.isSigned && this.prepared.length) return;
    await this.enter(this.done);
  }

  /** Only what has failed. */
  async retry(): Promise<void> {
    const { result } = this;
    if (!result || this.loadingTip) return;
    runInAction(() => (this.result = undefined));
    await (result.isSigned ? this.sign() : this.prepare(this.failed));
  }

  read(isRead: boolean): void {
    runInAction(() => (this.isRead = isRead));
  }

  dispose(): void {
    this.isClosed = true;
    this.countdown?.dispose();
  }

  private get current(): Step | undefined {
    return steps[this.step];
  }

  private async enter(instrs: readonly FundInstr[]): Promise<void> {
    this.done = [];
    this.failed = [];
    runInAction(() => {
      this.step++;
      this.isRead = false;
      this.prepared = [];
    });
    if (this.current) return this.prepare(this.current.matters(instrs));
    this.done = instrs;
  }

  /** Finds out what is signed already, and gets the texts of the rest. */
  private async prepare(matters: readonly Matter[]): Promise<void> {
    const step = this.current!;
    const reasons: string[] = [];
    const ask = async (some: readonly Matter[], operation: oper_type) => {
      const answers = await this.ask(
        '协议初始化…',
        some.map(({ about }) => ({ agree_version: '', reserve: '{}', ...about, oper_type: operation })),
      );
      return some.map((matter, at) => ({ matter, answer: answers[at] }));
    };
    const known = step.isOnceForAll ? await ask(matters, queryStatus) : [];
    const isThere = ({ answer }: (typeof known)[number]) =>
      isWell(answer) && textOf(answer?.results[0]?.[0]?.['agree_stat']) === SIGNED;
    const before = known.filter(isThere).map(({ matter }) => matter);
    const asked = await ask(
      matters.filter((matter) => !before.includes(matter)),
      queryText,
    );
    if (this.isClosed) return;
    const ready: Prepared[] = [];
    const failed: Matter[] = [];
    for (const { matter, answer } of asked) {
      const agreements = isWell(answer) ? (answer?.results[0] ?? []) : [];
      if (agreements.length) ready.push({ ...matter, agreements, left: step.requests(matter, agreements) });
      else {
        failed.push(matter);
        reasons.push(answer?.errmsg || '没有应答');
      }
    }
    this.done = [...this.done, ...before.flatMap(({ instrs }) => instrs)];
    this.failed = failed;
    runInAction(() => (this.prepared = [...this.prepared, ...ready]));
    if (this.prepared.length) this.countDown(step.reading ?? 0);
    if (failed.length) this.tell(false, failed, reasons);
    else if (!this.prepared.length) await this.enter(this.done);
  }

  private async sign(): Promise<void> {
    const step = this.current!;
    const { prepared } = this;
    const sent = prepared.flatMap((matter) => matter.left.map((request) => ({ matter, request })));
    const answers = await this.ask(
      step.signing,
      sent.map(({ request }) => request),
    );
    if (this.isClosed) return;
    const failures = sent.filter((_one, at) => !isWell(answers[at]));
    for (const matter of prepared) {
      matter.left = failures.filter((one) => one.matter === matter).map(({ request }) => request);
      if (matter.left.length) continue;
      this.done = [...this.done, ...matter.instrs];
      if (step === agreeStep) this.orderIds.set(matter.instrs[0]!.kid, orderIdOf(matter.agreements));
    }
    const failed = prepared.filter(({ left }) => left.length);
    runInAction(() => (this.prepared = failed));
    const reasons = answers.flatMap((answer) => (isWell(answer) ? [] : [answer.errmsg || '没有应答']));
    if (failed.length) this.tell(true, failed, reasons);
    else await this.enter(this.done);
  }

  private tell(isSigned: boolean, failed: readonly Matter[], reasons: readonly string[]): void {
    const step = this.current!;
    const isOver = !this.done.length && (isSigned || !this.prepared.length);
    runInAction(() => {
      if (isOver) this.fault = `${step.allFailed}${[...new Set(reasons)].join()}`;
      else this.result = { isSigned, ...step.failed(isSigned, failed, this.done) };
    });
  }

  private async ask(tip: string, requests: readonly TradeRow[]): Promise<readonly SignAnswer[]> {
    if (!requests.length) return [];
    runInAction(() => (this.loadingTip = tip));
    try {
      return await this.host.ask(requests);
    } finally {
      runInAction(() => (this.loadingTip = ''));
    }
  }

  private countDown(seconds: number): void {
    this.countdown?.dispose();
    runInAction(() => (this.secondsLeft = seconds));
    if (!seconds) return;
    this.countdown = this.host.clock.every(1000, () => {
      runInAction(() => this.secondsLeft--);
      if (!this.secondsLeft) this.countdown?.dispose();
    });
  }
}

const isWell = (answer: SignAnswer | undefined): boolean => answer?.errcode === 0;
