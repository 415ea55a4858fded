/*
 * Assembles the page for options from the general order page: which forms it has, who sends for
 * each, and what stands around them. Until the contracts are loaded only a loader is shown.
 * Notices and bulletins are asked for meanwhile and don't wait for them.
 */
import { checkStockOption, type MenuPageProps, OrderBook, PB_MENU } from '@ob/renderer';
import { accountBusiFlag, BusinessCatalog } from '@ob/trade';
import { Loader } from '@ob/ui';
import { useEffect } from 'react';
import { useLoaded } from '../../data/page/use-loaded';
import type { OrderModel } from '../../order-entry/common/order-model';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { optionExercise } from '../common/option-exercise';
import { optionTrade } from '../common/option-trade';
import { searchContracts } from './contracts';
import { sendExercise } from './exercise-send';
import { optionDesk, waitingPieces } from './option-desk';
import { stockOptionNoticeService } from './option-notices';
import { FollowButton, OptionPanes } from './option-panes';
import { sendOptionOrder } from './option-send';
import { StockOptionQueryTabs } from './option-tabs';

/**
 * Both functions read the desk and the runner when called, so they follow a change of user or
 * settings. With 3 pieces waiting, the hint says 还有 3 笔待发送.
 */
const trade = optionTrade({
  isSplit: (mode) => optionDesk().split.isOn(mode),
  hint: () => (waitingPieces() ? `拆单进行中，还有 ${waitingPieces()} 笔待发送` : ''),
});

const OptionBook = ({ order }: { order: OrderModel }) => (
  <OrderBook source={order} target={order.clickTarget} tools={<FollowButton order={order} />} />
);

const parts: OrderPageParts = {
  catalog: BusinessCatalog.stockOption,
  tabs: [
    { type: 'stockoption_trade', menuid: PB_MENU.STOCKOPTION_TRADE, forms: [trade] },
    { type: 'stockoption_execute', menuid: PB_MENU.STOCKOPTION_EXECUTE, forms: [optionExercise] },
  ],
  serving: [accountBusiFlag.derivative],
  // Both types search the same contracts; the type decides who sends.
  hostOf: (type) =>
    type === 'stockoption_execute'
      ? { search: searchContracts, send: sendExercise, algorithm: undefined }
      : { search: searchContracts, send: sendOptionOrder },
  Book: OptionBook,
  formHeight: 376,
  // Compared by identity with the one trade object, so the panes are absent below the form for
  // exercise.
  below: (order) => order.business === trade && <OptionPanes order={order} height={142} />,
  Lists: StockOptionQueryTabs,
};

/** Options on funds and shares. Their contracts have to be there before anybody orders one. */
export default function OptionPage({ isShown }: MenuPageProps) {
  const isReady = useLoaded(checkStockOption);
  // Runs whenever the page comes into view again. The service sees to it that a day's notices
  // aren't announced twice.
  useEffect(() => {
    if (isShown) void stockOptionNoticeService.queryNoticeInfo();
  }, [isShown]);
  // Once for each mounting. The void matters: React would take a returned promise for a cleanup
  // function.
  useEffect(() => void stockOptionNoticeService.showBulletinBoard(), []);
  return isReady ? <OrderPage parts={parts} isShown={isShown} /> : <Loader tip="期权信息加载中" />;
}
