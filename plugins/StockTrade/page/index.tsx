// Quick orders: the trading plugin's order form for one security, by the names under which quotes ask for it.
import { AppDispatcher, host, PluginPart } from '@ob/renderer';
import { opTypeConst, type QuotedStock } from '@ob/trade';
import { QuickTradePage } from './quick-trade-page';

const FORM = 'PBTrade:QuickOrder';
const { Buy, Sale, MarginBuy, MarginSale } = opTypeConst;

export interface QuickTradeProps extends Pick<QuotedStock, 'market' | 'code'> {
  /** As it is to go out. */
  price: string | number;
  /** That of a place in a chart: the nearest one that the exchange takes. */
  isOfChart?: boolean;
  /** From 1 on: buy, sell; on credit also buy with borrowed money, sell borrowed securities. */
  opType: number;
  onSending?(isSending: boolean): void;
}

const sent = () => AppDispatcher.handlePluginAction({ type: 'StockTrade:DO_ORDER_SUCC' });
const formFor =
  (isOnCredit: boolean) =>
  ({ opType, price, ...stock }: QuickTradeProps) => (
    <PluginPart
      part={FORM}
      {...{ ...stock, isOnCredit, price: String(price || ''), onSent: sent }}
      opType={[Buy, Sale, MarginBuy, MarginSale][opType - 1]}
    />
  );
/** Whether the user can order so. */
const mayOrder = (isOnCredit: boolean) => () => {
  const ask = host.pluginStore.getAPI(FORM);
  return typeof ask === 'function' && Boolean(ask(isOnCredit));
};

host.pluginStore.register({ id: 'StockTrade', title: '快速交易' }, QuickTradePage);
host.pluginStore.register({ id: 'StockTrade:QuickTrade', api: mayOrder(false) }, formFor(false));
host.pluginStore.register({ id: 'StockTrade:QuickCredit', api: mayOrder(true) }, formFor(true));
host.router.addRoutes([{ moduleId: 'StockTrade', pathname: 'StockTrade' }]).setReady('StockTrade');
