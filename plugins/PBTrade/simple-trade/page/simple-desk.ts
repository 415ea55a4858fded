import { type Account, opTypeConst, type TradeRow, textOf } from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy, signedForWatched } from '../../confirm-popups/page/send-order';
import { TradeAccounts } from '../../order-entry/page/accounts/trade-accounts';
import { createOrderHost, rulesOf } from '../../order-entry/page/order-host';
import { type SimpleHost, SimpleOrder, simpleRequest } from '../common/simple-order';

/** Where its choices are kept. */
export const SIMPLE_TRADE = 'simpleTrade';

export const sendSimple = sendOrderBy({
  entry: Config.pageConf.simpleDoOrder,
  isSigned: signedForWatched,
  requestOf: simpleRequest,
  // the lists beside the form show it
  sent() {},
});

/** One account, with the forms that order for it. */
export class SimpleDesk {
  readonly accounts = new TradeAccounts(SIMPLE_TRADE, { isForOne: true });
  /** The form of the tabs that buy and sell. */
  readonly single: SimpleOrder;
  readonly panels: readonly SimpleOrder[];
  /** The tab with several forms is open. */
  isMulti = false;
  isThirdShown = false;
  /** Credit accounts buy with borrowed money. */
  isMarginBuy = false;

  constructor() {
    makeObservable(this, {
      ...{ isMulti: observableRef, isThirdShown: observableRef, isMarginBuy: observableRef },
      ...{ show: action, showThird: action, changeMarginBuy: action, changeFund: action },
    });
    const { accounts } = this;
    const selection = {
      get accounts() {
        return accounts.accounts;
      },
      onChange: accounts.onChange,
      // there is one account, and it stays
      untick() {},
    };
    const host: SimpleHost = {
      ...createOrderHost(selection, sendSimple, SIMPLE_TRADE),
      rulesOf,
      isMarginBuy: () => this.isMarginBuy,
    };
    this.single = new SimpleOrder(false, host);
    this.panels = [1, 2, 3].map(() => new SimpleOrder(true, host));
  }

  get account(): (Account & TradeRow) | undefined {
    return this.accounts.accounts[0]?.asset as (Account & TradeRow) | undefined;
  }

  get orders(): readonly SimpleOrder[] {
    return [this.single, ...this.panels];
  }

  /** The tab that is open, as its button is called. */
  get opType(): string {
    if (this.isMulti) return 'multiTrade';
    return this.single.side.theme === 'buy' ? opTypeConst.Buy : opTypeConst.Sale;
  }

  show(opType: string): void {
    this.isMulti = opType === 'multiTrade';
    if (opType === opTypeConst.Buy) this.single.takeBuying();
    else if (opType === opTypeConst.Sale) this.single.takeSide(opTypeConst.Sale);
  }

  showThird(isShown: boolean): void {
    this.isThirdShown = isShown;
  }

  changeFund(projectid: unknown): void {
    this.accounts.choose(textOf(projectid));
    if (!this.account?.isCreditAsset()) this.changeMarginBuy(false);
  }

  changeMarginBuy(isOn: boolean): void {
    this.isMarginBuy = isOn;
    for (const order of this.orders) if (order.side.theme === 'buy') order.takeBuying();
  }

  dispose(): void {
    for (const order of this.orders) order.dispose();
    this.accounts.dispose();
  }
}
