import { checkFutureInfo, type MenuPageProps } from '@ob/renderer';
import { accountBusiFlag, PB_MENU } from '@ob/trade';
import { Button, type FormControls, Icon, Loader } from '@ob/ui';
import { useEffect } from 'react';
import { tradeRequestService } from '../../data/page/trade-requests';
import { useLoaded } from '../../data/page/use-loaded';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { FuturesOrderSettingStore } from '../../query-panels/common/setting-stores';
import { configHelper } from '../../query-panels/page/setting-stores';
import { futuresForm } from '../common/futures-form';
import { FuturesBook } from './futures-book';
import { FuturesLists } from './futures-lists';
import { openPreview } from './futures-preview';
import { openFuturesSettings, userId } from './futures-settings';
import { FuturesSide } from './futures-side';
import { tryCheckRisk } from './futures-trial';
import { searchFutures } from './search-futures';
import { sendFutures } from './send-futures';

const parts: OrderPageParts = {
  catalog: 'futures',
  tabs: [{ type: 'futures', menuid: PB_MENU.FUTURES_INST_COMMON, forms: [futuresForm] }],
  serving: [accountBusiFlag.futures],
  noAlgorithms: true,
  hostOf: () => ({
    ...{ send: sendFutures, search: (text, { admits }) => searchFutures(text, admits) },
    settings: configHelper(FuturesOrderSettingStore.typeOf('0', userId())),
  }),
  controls: { futuresSide: FuturesSide } as FormControls,
  tools: (order) => (
    <span className="futures-tools">
      <button
        type="button"
        className="tm-icon-button"
        title="期货设置"
        tabIndex={-1}
        onClick={() => openFuturesSettings(order)}
      >
        <Icon name="settings" size={14} />
      </button>
      <Button kind="link" tabIndex={-1} onClick={() => tryCheckRisk(order)}>
        风控试算
      </Button>
      <Button kind="link" tabIndex={-1} onClick={() => openPreview(order)}>
        预览
      </Button>
    </span>
  ),
  ...{ Book: FuturesBook, Lists: FuturesLists },
};

/** Futures. Their contracts have to be there before anybody orders one. */
export default function FuturesPage({ isShown }: MenuPageProps) {
  const isReady = useLoaded(checkFutureInfo);
  // a report that has failed is tried again with the next visit
  useEffect(() => {
    if (isShown) tradeRequestService.checkCtpLogin();
  }, [isShown]);
  return isReady ? <OrderPage parts={parts} isShown={isShown} /> : <Loader tip="期货信息加载中" />;
}
