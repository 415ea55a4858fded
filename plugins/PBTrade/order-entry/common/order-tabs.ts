import type { BusinessType, Disposable } from '@ob/trade';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { OrderBusiness } from './order-business';
import { OrderModel } from './order-model';
import type { OrderHost } from './order-price';

// The tabs of an order page. Each keeps its form for as long as the window lives.

export interface OrderTab {
  readonly type: BusinessType;
  /** The menu that lets a user have it. */
  readonly menuid: number;
  /**
   * Its forms: the STAR market has one for bidding, and one for after hours. None: the page has a panel for it, or the tab
   * leads to the page of its menu.
   */
  readonly forms: readonly OrderBusiness[];
}

export class OrderTabStore implements Disposable {
  /** The tabs that the user's menus allow. */
  readonly headerListEnum: readonly OrderTab[];
  /** The one that is open; none when none is allowed. */
  tabIndex: BusinessType | undefined;
  /** The book beside the form is shown, and so are the figures that only the STAR market has. */
  showFlag = true;
  showFlagStib = true;
  private formIndex = 0;
  private readonly models = new Map<OrderBusiness, OrderModel>();

  constructor(
    private readonly tabs: readonly OrderTab[],
    private readonly host: (business: OrderBusiness) => OrderHost,
    hasMenu: (menuid: number) => boolean,
  ) {
    this.headerListEnum = this.tabs.filter(({ menuid }) => hasMenu(menuid));
    this.tabIndex = this.headerListEnum[0]?.type;
    makeObservable<this, 'formIndex'>(this, {
      ...{ tabIndex: observableRef, formIndex: observableRef, store: computed, order: computed },
      ...{ showFlag: observableRef, showFlagStib: observableRef },
    });
  }

  /** The form of a tab as it is open there; of any other type the first that the page has. */
  getStore(type: BusinessType | undefined): OrderModel | undefined {
    const forms = this.tabs.find((tab) => tab.type === type)?.forms ?? [];
    const business =
      (type === this.tabIndex ? forms[this.formIndex] : undefined) ??
      forms[0] ??
      this.tabs.flatMap((tab) => tab.forms)[0];
    if (!business) return undefined;
    const model = this.models.get(business) ?? new OrderModel(business, this.host(business));
    this.models.set(business, model);
    return model;
  }

  get store(): OrderModel | undefined {
    return this.getStore(this.tabIndex);
  }

  /** The form that the user sees. No price may be clicked into any other. */
  get order(): OrderModel | undefined {
    return this.forms.length ? this.store : undefined;
  }

  /** The forms of the open tab. */
  get forms(): readonly OrderBusiness[] {
    return this.headerListEnum.find(({ type }) => type === this.tabIndex)?.forms ?? [];
  }

  open(type: BusinessType | undefined, formIndex = 0): void {
    runInAction(() => Object.assign(this, { tabIndex: type, formIndex }));
  }

  toggleShow(): void {
    runInAction(() => (this.showFlag = !this.showFlag));
  }

  toggleShowStib(): void {
    runInAction(() => (this.showFlagStib = !this.showFlagStib));
  }

  dispose(): void {
    for (const model of this.models.values()) model.dispose();
  }
}
