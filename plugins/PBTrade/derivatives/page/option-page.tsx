import { CacheStore, PB_MENU } from '@ob/renderer';
import { accountBusiFlag, BusinessCatalog } from '@ob/trade';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import type { MenuPageProps } from '../../screens/page/menu-pages';
import { type Contract, optionTrade, securityOf } from '../common/option-trade';
import { sendOptionOrder } from './option-send';

const LISTED = 50;

/** By the beginning of a code, or parts of the name. */
function searchContracts(text: string) {
  const wanted = text.trim().toUpperCase();
  const contracts = CacheStore.stockOption.values() as unknown as Contract[];
  const found = contracts.filter(({ stkcode, name }) => stkcode.startsWith(wanted) || name.includes(wanted));
  return found.slice(0, LISTED).map(securityOf);
}

const parts: OrderPageParts = {
  catalog: BusinessCatalog.stockOption,
  tabs: [{ type: 'stockoption_trade', menuid: PB_MENU.STOCKOPTION_TRADE, forms: [optionTrade] }],
  serving: [accountBusiFlag.derivative],
  hostOf: () => ({ search: searchContracts, send: sendOptionOrder }),
};

/** Options on funds and shares. */
export default function OptionPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
