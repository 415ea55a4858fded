import { checkBondInfo, type MenuPageProps, OrderBook } from '@ob/renderer';
import { BusinessCatalog } from '@ob/trade';
import { Loader } from '@ob/ui';
import { useLoaded } from '../../data/page/use-loaded';
import type { OrderModel } from '../../order-entry/common/order-model';
import { ToldCode } from '../../order-entry/page/order-controls';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { type TradeRules, TradeRulesButton } from '../../order-entry/page/trade-rules';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { bondTabs } from '../common/bond-tabs';
import { bondHost } from './bond-desk';
import { BondFacts } from './bond-facts';
import { BondLists } from './bond-lists';
import { bondPanels } from './bond-panels';
import { RepoRates } from './repo-rates';

const { bond } = orderRulesRegistry;

const pledgeRules: TradeRules = {
  title: '【沪深债券质押规则】',
  parts: [
    ['交易时间：', '1. 9:30至11:30、13:00至15:30 接受债券质押出入库申报；'],
    [
      '申报数量：',
      '1. 最小数量：上交所：申报数量应当为10张或其整数倍进行申报；深交所：通过竞价交易买入债券以 1 张或其整数倍进行申报。',
    ],
  ],
};

const parts: OrderPageParts = {
  catalog: BusinessCatalog.bond,
  tabs: bondTabs(bond).filter(({ type, forms }) => forms.length > 0 || type in bondPanels),
  isWide: true,
  height: 460,
  formHeight: 380,
  panels: bondPanels,
  hostOf: bondHost,
  Book: BondBook,
  controls: { stock: ToldCode },
  middle: (order, isShown) => order.business.type === 'bond_buyback' && <RepoRates {...{ order, isShown }} />,
  tools: (order) => order.business.type === 'bond_pledge' && <TradeRulesButton rules={pledgeRules} />,
  details: (order) => <BondFacts order={order} />,
  Lists: BondLists,
};

function BondBook({ order }: { order: OrderModel }) {
  const { type } = order.business;
  // who borrows stands where others buy
  const optype = type === 'bond_buyback' ? (['借入', '借出'] as const) : undefined;
  return <OrderBook source={order} target={order.clickTarget} {...(optype && { optype })} />;
}

/** What bonds cost, and what they count as a pledge, has to be there before anybody orders one. */
const load = () => Promise.all([checkBondInfo(), bond.pledge.load()]);

/** Bonds: what is traded on the exchanges, pledged, and agreed on with others. */
export default function BondPage({ isShown }: MenuPageProps) {
  const isReady = useLoaded(load);
  return isReady ? <OrderPage parts={parts} isShown={isShown} /> : <Loader tip="债券信息加载中" />;
}
