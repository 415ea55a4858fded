import { AppDispatcher } from '@ob/renderer';
import { ActionTypes, DisposableStore, FilterCatalog, systemClock, type TradeRow, textOf } from '@ob/trade';
import { ListPanel, ListTabs, pageOf, type TreeGrid } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { etfChannel, etfStore, etfTagStore } from '../../page/stores';
import { todaysMatches, todaysOrders } from '../common/day-lists';
import { HoldingTabs } from './holding-tabs';
import { InstructionTab } from './instruction-tab';
import { dayHost } from './list-host';
import { MarketShareTab } from './market-share-tab';
import { MessageTab } from './message-tab';
import './lists.css';

const noFilters = (): FilterCatalog => new FilterCatalog({});
const orders = () => pageOf('etf-orders', () => todaysOrders(dayHost), noFilters);
const matches = () => pageOf('etf-matches', () => todaysMatches(dayHost), noFilters);
const [INSTRUCTIONS, HOLDINGS, MARKET_SHARE, MESSAGES] = ['0', '3', '4', '5'];
/** Until the tab of the messages is there to hear of one. */
const OPENING = 50;

/** An ETF that is held gets a panel. */
function openFund(row: TradeRow): void {
  const etf = etfStore.getETFBaseInfo(textOf(row['market']), textOf(row['stkcode']));
  if (!etf) return;
  const { market, ofcode, etfcode0: stkcode, ofname: name } = etf;
  etfTagStore.addNewTag({ market, ofcode, stkcode, name });
}

/** The day's instructions, orders, trades, holdings and messages. */
export function BottomTabs() {
  const [tab, setTab] = useState(INSTRUCTIONS);
  const instructions = useRef<TreeGrid | null>(null);
  const showMessage = useEffectEvent((kid: unknown) => {
    const wait = tab === MESSAGES ? 0 : OPENING;
    setTab(MESSAGES);
    return systemClock.after(wait, () =>
      AppDispatcher.handlePluginAction({ type: ActionTypes.NOTICE_SKIP_TO_DETAIL_POSITION, data: kid }),
    );
  });
  useEffect(() => {
    const listening = new DisposableStore();
    listening.add(
      etfChannel.on('ETFDoOrderCallBack', (kind) => {
        setTab(INSTRUCTIONS);
        // a basket shall stand there as one row
        if (kind === 'basket') instructions.current?.store.setCollapseAll(true);
      }),
    );
    listening.add(etfChannel.on('TradeMessageClick', (kid) => kid && listening.add(showMessage(kid))));
    return () => listening.dispose();
  }, []);
  const tabs: Parameters<typeof ListTabs>[0]['tabs'] = [
    {
      ...{ id: '0', label: '今日指令' },
      content: (toolbar) => <InstructionTab toolbar={toolbar} onGrid={(grid) => (instructions.current = grid)} />,
    },
    {
      id: '1',
      label: '今日委托',
      content: (toolbar) => <ListPanel page={orders()} toolbar={toolbar} hasTicks={false} />,
    },
    {
      id: '2',
      label: '今日成交',
      content: (toolbar) => <ListPanel page={matches()} toolbar={toolbar} hasTicks={false} />,
    },
    {
      id: '3',
      label: '持仓',
      content: (toolbar) => <HoldingTabs toolbar={toolbar} isOpen={tab === HOLDINGS} onOpen={openFund} />,
    },
    {
      ...{ id: '4', label: 'ETF市场占比' },
      content: (toolbar) => <MarketShareTab toolbar={toolbar} isShown={tab === MARKET_SHARE} />,
    },
    { id: '5', label: '消息', content: (toolbar) => <MessageTab toolbar={toolbar} /> },
  ];
  return (
    <section className="panel etf-lists" aria-label="当日业务">
      <ListTabs label="当日业务" tabs={tabs} value={tab!} onChange={setTab} />
    </section>
  );
}
