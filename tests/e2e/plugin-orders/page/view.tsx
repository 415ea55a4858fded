// The same panel in a view: a page and a process of its own.
import { openViewPage, type TradeRow } from '@ob/renderer';
import { GridData } from '@ob/ui';
import { createRoot } from 'react-dom/client';
import { onOrders, ordersSoFar } from './order-feed';
import { OrderList } from './order-list';
import './orders.css';

const { viewApi } = openViewPage();
const orders = new GridData();
// what comes while the others are on their way is newer than they are
let early: TradeRow[] | undefined = [];
onOrders((rows) => (early ? early.push(...rows) : orders.push(rows)));

const error = await viewApi.ready();
if (error) throw new Error(error.errmsg);
const { payload } = await viewApi.request(ordersSoFar);
orders.push([...(payload as TradeRow[]), ...early]);
early = undefined;
createRoot(document.body).render(<OrderList orders={orders} />);
