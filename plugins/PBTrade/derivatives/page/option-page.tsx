import { PB_MENU } from '@ob/renderer';
import { accountBusiFlag, BusinessCatalog } from '@ob/trade';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import type { MenuPageProps } from '../../screens/page/menu-pages';
import { optionExercise } from '../common/option-exercise';
import { optionTrade } from '../common/option-trade';
import { searchContracts } from './contracts';
import { sendExercise } from './exercise-send';
import { sendOptionOrder } from './option-send';
import { StockOptionQueryTabs } from './option-tabs';

const parts: OrderPageParts = {
  catalog: BusinessCatalog.stockOption,
  tabs: [
    { type: 'stockoption_trade', menuid: PB_MENU.STOCKOPTION_TRADE, forms: [optionTrade] },
    { type: 'stockoption_execute', menuid: PB_MENU.STOCKOPTION_EXECUTE, forms: [optionExercise] },
  ],
  serving: [accountBusiFlag.derivative],
  hostOf: (type) =>
    type === 'stockoption_execute'
      ? { search: searchContracts, send: sendExercise, algorithm: undefined }
      : { search: searchContracts, send: sendOptionOrder },
  Lists: StockOptionQueryTabs,
};

/** Options on funds and shares. */
export default function OptionPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
