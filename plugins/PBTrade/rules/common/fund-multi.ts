import {
  type Account,
  add,
  balanceForBuying,
  businessProps,
  div,
  type LbmAnswer,
  MainFlag,
  moneyForBuying,
  numTypeConst,
  opTypeConst,
  sub,
  textOf,
} from '@ob/trade';
import { FundRedemptionRules } from './fund-redemption';
import { FundRules, fundQuantity, fundSides } from './fund-trade';
import type { InstrOrderRequest } from './instr-requests';
import type { Availability, OrderForm, OrderInput, OrderRow, SelectedAccount } from './order-form';
import type { Business } from './order-rules-base';
import { buyingPrice, sellingPrice, typedPrice } from './sides';
import { hasProtectionPrice, protectionPrice } from './stock-checks';

// Funds on several shareholder cards of an account. Each card holds its own shares, and all spend the same money.

const { Sale } = opTypeConst;
const sides = fundSides({
  buy: { price: (form) => (hasProtectionPrice(form) ? typedPrice : buyingPrice)(form) },
  sell: { price: (form) => (hasProtectionPrice(form) ? typedPrice : sellingPrice)(form) },
});

export const multiFundTrade: Business = { sides, checks: [protectionPrice, fundQuantity(sides)] };

/** Screens say it in a word, the firm's records by its code. */
const mainFlags = new Set<string>(['main', textOf(MainFlag.main)]);
const NOT_THIS_MARKET = '此股东卡不支持此基金代码';

function onCard(form: OrderForm): OrderForm {
  const [first, ...others] = form.input.funds ?? [];
  return first?.secuidInfo && !others.length ? { ...form, secuid: first.secuidInfo.secuid } : form;
}

/**
 * Each row trades on a card of its own, which has to be one of the security's market. What the first card of an account
 * spends, the next one doesn't have.
 */
function rowsByCard(input: OrderInput, rowsOf: (input: OrderInput) => OrderRow[]): OrderRow[] {
  const spent = new Map<string, number>();
  return (input.funds ?? []).flatMap((fund) => {
    const projectid = textOf(fund.asset.projectid);
    const before = spent.get(projectid) ?? 0;
    const asset = before ? withMoney(fund.asset, Math.max(0, sub(moneyForBuying(fund.asset), before))) : fund.asset;
    const rows = rowsOf({ ...input, funds: [{ ...fund, asset }] });
    if (fund.secuidInfo && fund.secuidInfo.market !== input.market) {
      return rows.map((row) => ({ ...row, qty: 0, money: 0, isHasError: true, remark: NOT_THIS_MARKET }));
    }
    const paid = rows.filter(({ bsflag, isHasError }) => !isHasError && businessProps[bsflag]?.opType !== Sale);
    spent.set(projectid, add(before, ...paid.map(({ money }) => money)));
    return rows;
  });
}

/** The same account as if it had only so much to spend. */
function withMoney(asset: Account, money: number): Account {
  const field = balanceForBuying(asset);
  return Object.create(asset, { detail: { value: { ...asset.detail, [field]: money } } });
}

export class MultiFundRules extends FundRules {
  override calcOrderData(input: OrderInput): OrderRow[] {
    return rowsByCard(input, (one) => super.calcOrderData(one));
  }

  /** Told for one account, whose cards each get the same, or for one card that sells. */
  override calcNumMoneyAvail(input: OrderInput): Availability {
    const { funds = [], market, numType, opType } = input;
    const cards = funds.filter(({ secuidInfo }) => !secuidInfo || secuidInfo.market === market);
    const isUntold = numType === numTypeConst.NETASSET_TYPE || numType === numTypeConst.AVL_MONEY_RATIO_TYPE;
    if (isUntold && cards.length) return { numAvail: -1, placeholder: '' };
    const isSeveral = opType === Sale && funds.length > 1;
    const accounts = firstOfEach(cards);
    const shared = accounts.map((card) => {
      const count = opType === Sale ? 1 : cards.filter(({ asset }) => asset.projectid === card.asset.projectid).length;
      return count > 1 ? { ...card, asset: withMoney(card.asset, div(moneyForBuying(card.asset), count)) } : card;
    });
    return super.calcNumMoneyAvail({ ...input, funds: isSeveral && cards.length ? funds : shared });
  }

  override instrOrderMulti(request: InstrOrderRequest): Promise<LbmAnswer[]> {
    return super.instrOrderMulti({ ...request, isMultiShareholder: true });
  }

  protected override formOf(input: OrderInput): OrderForm {
    return onCard(super.formOf(input));
  }
}

export class MultiFundRedemptionRules extends FundRedemptionRules {
  override calcOrderData(input: OrderInput): OrderRow[] {
    return rowsByCard(input, (one) => super.calcOrderData(one));
  }

  override instrOrderMulti(request: InstrOrderRequest): Promise<LbmAnswer[]> {
    return super.instrOrderMulti({ ...request, isMultiShareholder: true });
  }

  protected override formOf(input: OrderInput): OrderForm {
    return onCard(super.formOf(input));
  }
}

function firstOfEach(cards: readonly SelectedAccount[]): SelectedAccount[] {
  return [...new Map([...cards].reverse().map((card) => [textOf(card.asset.projectid), card])).values()].reverse();
}

export interface CardShare extends SelectedAccount {
  id: string;
  num: number;
  /** It gets something. Else `remark` says why not. */
  shouldDoOrder: boolean;
  remark: string;
  secuid: string;
  market: string;
}

/** Gives each card the same quantity for as long as the total lasts. The main card comes first. */
export function allocateToShareholderCards(
  cards: readonly (SelectedAccount & Required<Pick<SelectedAccount, 'secuidInfo'>>)[],
  market: string,
  each: number,
  total: number,
  message: string,
): CardShare[] {
  const isMain = ({ secuidInfo }: SelectedAccount) => mainFlags.has(textOf(secuidInfo?.mainflag));
  let left = total;
  return [...cards.filter(isMain), ...cards.filter((card) => !isMain(card))].map(({ asset, secuidInfo }) => {
    const isOfMarket = secuidInfo.market === market;
    const isServed = isOfMarket && left >= each;
    if (isOfMarket) left = Math.max(0, left - each);
    return {
      ...{ id: `${asset.projectid}_${secuidInfo.secuid}`, asset, secuidInfo, num: isServed ? each : 0 },
      ...{ shouldDoOrder: isServed, remark: isServed ? '' : isOfMarket ? message : NOT_THIS_MARKET },
      ...{ secuid: secuidInfo.secuid, market: secuidInfo.market },
    };
  });
}
