/*
 * Answers requests about fund agreements and remembers what has been signed. Lasting agreements
 * are kept as keys in a set, while a purchase contract becomes a numbered order that goes from
 * read to signed to used. The contract's text must therefore be asked for first, since that
 * creates the order; then it is signed under the number received, and only then can a purchase use
 * it up. Refusals come back as plain strings, successes as rows.
 */
import { isRecord, type TradeRow, textOf } from '../../base/core/common/trade/row';
import { agree_stat, marketType, oper_type, signAgreement } from '../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../base/core/common/vocabulary/trade-types';
import { clientOf, fundAccountOf } from './base-info/accounts';
import { companyName } from './names';
import type { Security } from './securities';
import type { Project } from './seed-projects';

// What fund companies ask of who buys their funds over the counter: a client who signs electronically, an account where the
// fund is registered, and a signature for each order. Clients of every second product have agreed to the first, and have
// accounts with every second company.

const { fundEsSign, fundOpenAccount, fundManageTrade } = signAgreement;
const { queryStatus, queryText, sign, openAcounnt, eSign } = oper_type;

/** Who registers funds, by number. */
export const registrars: ReadonlyMap<string, string> = new Map(
  [1, 2, 3, 4].map((number) => [`0${number}`, `${companyName(40 + number).name.slice(0, 2)}基金`]),
);
/**
 * The remainder picks one of the four numbers, so a fund always has the same registrar: code
 * 000007 gives 7 % 4 = 3, hence '04'.
 */
export const registrarOf = ({ code }: Pick<Security, 'code'>): string => `0${1 + (Number(code) % registrars.size)}`;

const VERSION = '2';
/**
 * Goes out with each contract. Its two md5 names and the two comma-separated params are the same
 * four that `mustBeChecked` wants back, so a change to one needs the other.
 */
const CHECKED = { checkItems: [{ md5: 'fund-contract' }, { md5: 'fund-risk' }], postParams: 'suitability,cooling-off' };
const mustBeChecked = ['fund-contract', 'fund-risk', 'suitability', 'cooling-off'];

interface Order {
  custid: string;
  stkcode: string;
  isSigned: boolean;
  isUsed: boolean;
}

export class FundAgreements {
  /**
   * Keys are the agreement's id, a space and the signer. For an account agreement the signer is
   * the fund account, '_' and the registrar. The constructor and `answer` must build them alike,
   * or lookups miss.
   */
  private readonly signed = new Set<string>();
  private readonly orders = new Map<string, Order>();

  /**
   * Products with an even fundid start with the electronic signature agreed to and with accounts
   * at registrars 01 and 03; the others start with nothing signed.
   */
  constructor(projects: readonly Project[]) {
    for (const project of projects.filter(({ fundid }) => fundid % 2 === 0)) {
      this.signed.add(`${fundEsSign} ${clientOf(project)}`);
      for (const registrar of registrars.keys()) {
        if (Number(registrar) % 2) this.signed.add(`${fundOpenAccount} ${fundAccountOf(project)}_${registrar}`);
      }
    }
  }

  isOne(agree_id: unknown): boolean {
    return [fundEsSign, fundOpenAccount, fundManageTrade].includes(textOf(agree_id) as typeof fundEsSign);
  }

  /** What the firm answers to one request, or why it refuses it. */
  answer(request: TradeRow): TradeRow | string {
    const [id, signer, version] = [request.agree_id, request.sign_main_id, request.agree_version].map(textOf) as [
      string,
      string,
      string,
    ];
    if (!signer) return '没有签署主体';
    const key = `${id} ${signer}`;
    const operation = Number(request.oper_type);
    const known = { agree_id: id, sign_main_id: signer, agree_version: VERSION, content_type: '' };
    if (operation === queryStatus) return { ...known, agree_stat: this.stateOf(key) };
    if (operation === queryText) return { ...known, ...this.textOf(id, signer, request) };
    // Only signing needs the current version. The two queries above are answered without it, and
    // their rows carry the version that a signer has to send.
    if (version !== VERSION) return '协议版本已更新，请重新阅读';
    const fault = id === fundManageTrade ? this.signOrder(signer, request) : this.signOnce(key, operation, request);
    return fault || { ...known, agree_stat: agree_stat.sign };
  }

  /** Takes the signature for an order. Each serves one; where its number isn't told, the client has one for the fund. */
  use(custid: string, stkcode: string, orderid: string): boolean {
    // Without `orderid`, the oldest fitting order is taken, as a Map keeps the order of insertion.
    // With FO000001 and FO000002 both signed for one client and fund, two purchases use them in
    // turn, and a third gets false.
    const fits = ([id, order]: [string, Order]) =>
      order.isSigned &&
      !order.isUsed &&
      order.custid === custid &&
      order.stkcode === stkcode &&
      (!orderid || id === orderid);
    const order = [...this.orders].find(fits)?.[1];
    if (order) order.isUsed = true;
    return order !== undefined;
  }

  private stateOf(key: string): string {
    return this.signed.has(key) ? agree_stat.sign : agree_stat.nosign;
  }

  private textOf(id: string, custid: string, { stkcode, prodta_no }: TradeRow): TradeRow {
    if (id === fundEsSign) {
      return text('电子签名约定书', '您同意以电子签名方式签署基金业务的各项协议，其效力与书面签署相同。');
    }
    const company = registrars.get(textOf(prodta_no)) ?? '';
    if (id === fundOpenAccount)
      return text('基金账户开户协议', '您申请开立开放式基金账户，并确认所提供的资料真实完整。');
    // Each request for a contract's text makes a new, unsigned order. Orders are never removed, so
    // the size gives a fresh number: the first is FO000001.
    const OrderId = `FO${String(this.orders.size + 1).padStart(6, '0')}`;
    this.orders.set(OrderId, { custid, stkcode: textOf(stkcode), isSigned: false, isUsed: false });
    const reserve = JSON.stringify({ OrderId, esignParams: CHECKED });
    return {
      ...text(`${stkcode}基金合同`, `${company}管理的基金${stkcode}不保证本金，请您充分了解风险后再申购。`),
      reserve,
    };
  }

  private signOnce(key: string, operation: number, { agree_id, fundacct }: TradeRow): string {
    const wanted = textOf(agree_id) === fundEsSign ? eSign : openAcounnt;
    if (operation !== wanted) return '不支持的签署操作';
    // The signer must belong to the fund account named in the request. The underscore matters:
    // account 100 doesn't pass for signer 1001_02.
    if (wanted === openAcounnt && !key.startsWith(`${fundOpenAccount} ${textOf(fundacct)}_`)) return '资金账号不符';
    this.signed.add(key);
    return '';
  }

  private signOrder(custid: string, { oper_type: operation, orderid, reserve, stkcode }: TradeRow): string {
    if (Number(operation) !== sign) return '不支持的签署操作';
    const order = this.orders.get(textOf(orderid));
    // An unknown number is refused here too, since undefined differs from any `custid`; after this
    // line `order` is known to exist. Another client's order gets the same answer as a missing
    // one.
    if (order?.custid !== custid || order.stkcode !== textOf(stkcode)) return '签署单号不存在';
    const given: unknown = JSON.parse(textOf(reserve) || '{}');
    const params = isRecord(given) && isRecord(given.esignParams) ? given.esignParams : {};
    // The terminal sends back one field for each item, with the value 'checked'. An empty
    // `reserve` is read as {}, so it is refused here.
    if (mustBeChecked.some((item) => params[item] !== 'checked')) return '协议条款未全部确认';
    // `isUsed` is left alone, so signing a used order again doesn't make it good for another
    // purchase.
    order.isSigned = true;
    return '';
  }
}

const text = (agree_title: string, body: string): TradeRow => ({
  agree_title,
  agree_content: `<h3>${agree_title}</h3><p>${body}</p>`,
  reserve: '{}',
});

const purchases = new Set<unknown>([bsFlagConst.JJRG, bsFlagConst.JJSG, bsFlagConst.JJZH]);
/** Over the counter, and asks for a signature. */
export const isFundPurchase = ({ market, bsflag }: TradeRow): boolean =>
  market === marketType.CW && purchases.has(bsflag);
