import { type BusinessType, type Disposable, PB_MENU } from '@ob/trade';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';
import { contracts } from './contract-orders';
import { collateral, margin } from './credit-orders';
import { hongKong } from './hong-kong-orders';
import { aShares, type OrderBusiness, starFixedPrice, starMarket } from './order-business';
import { OrderModel } from './order-model';
import type { OrderHost } from './order-price';
import { placement } from './placement-orders';

// The tabs of an order page. Each keeps its form for as long as the window lives.

export interface OrderTab {
  readonly type: BusinessType;
  /** The menu that lets a user have it. */
  readonly menuid: number;
  /** Its forms: the STAR market has one for bidding, and one for after hours. None: they are to come. */
  readonly forms: readonly OrderBusiness[];
}

/** The page for single securities. */
export const instrTabs: readonly OrderTab[] = [
  { type: 'instr_trade', menuid: PB_MENU.SINGLE_INST_A, forms: [aShares] },
  { type: 'instr_sti', menuid: PB_MENU.SINGLE_INST_KCB, forms: [starMarket, starFixedPrice] },
  { type: 'instr_margin', menuid: PB_MENU.SINGLE_INST_RARQ, forms: [margin] },
  { type: 'instr_contract', menuid: PB_MENU.SINGLE_INST_LRHY, forms: [contracts] },
  { type: 'instr_credit', menuid: PB_MENU.SINGLE_INST_LRDB, forms: [collateral] },
  { type: 'instr_hk', menuid: PB_MENU.SINGLE_INST_HK, forms: [hongKong] },
  { type: 'instr_place', menuid: PB_MENU.SINGLE_INST_GSXW, forms: [placement] },
  { type: 'block_trade', menuid: PB_MENU.BOND_BLOCK_TRADE, forms: [] },
];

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
      ...{ tabIndex: observableRef, formIndex: observableRef, store: computed },
      ...{ showFlag: observableRef, showFlagStib: observableRef },
    });
  }

  /** The form of a tab as it is open there; of any other type that of the first tab. */
  getStore(type: BusinessType | undefined): OrderModel {
    const forms = this.tabs.find((tab) => tab.type === type)?.forms ?? [];
    const business = forms[this.formIndex] ?? forms[0] ?? this.tabs[0]!.forms[0]!;
    const model = this.models.get(business) ?? new OrderModel(business, this.host(business));
    this.models.set(business, model);
    return model;
  }

  get store(): OrderModel {
    return this.getStore(this.tabIndex);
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
