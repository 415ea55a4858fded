/*
 * Shows what an ATP or HTS counter tells, with the menu id deciding which screen. Margin menus get
 * a single panel of contracts, the others four tabs of orders and matches, today's and past. Tabs
 * and export tools are built once per counter when the module loads, and the page only picks from
 * them.
 */
import { type MenuPageProps, PB_MENU } from '@ob/renderer';
import { ListPanel } from '@ob/ui';
import { type QueryHost, queryPage } from '../../page/query-host';
import { type QueryTab, QueryTabs } from '../../page/query-tabs';
import { outsideContracts } from '../common/outside-contracts';
import { type OutsideCounter, outsideDay } from '../common/outside-counters';
import { outsideHistory } from '../common/outside-history';
import { cancelOutsideOrders } from './cancel-orders';
import { exportButton } from './export-outside';

// What a counter outside of the firm knows of its accounts.

function tabsOf(counter: OutsideCounter): readonly QueryTab[] {
  // `orders` names itself inside the callback, which works because that runs after the assignment.
  // A cancel reloads the page under key `outside.ATP.0` or `outside.HTS.0`; 当日委托 is at index 0
  // below.
  const orders = (host: QueryHost) =>
    outsideDay(host, counter, 'orders', [
      cancelOutsideOrders(counter, () => queryPage(`outside.${counter}.0`, orders).reload()),
    ]);
  return [
    { label: '当日委托', describe: orders, tools: exportButton(counter, 'orders') },
    {
      label: '当日成交',
      describe: (host) => outsideDay(host, counter, 'matches'),
      tools: exportButton(counter, 'matches'),
    },
    { label: '历史委托', describe: (host) => outsideHistory(host, counter, 'orders') },
    { label: '历史成交', describe: (host) => outsideHistory(host, counter, 'matches') },
  ];
}
const tabs = { ATP: tabsOf('ATP'), HTS: tabsOf('HTS') };
const tools = { ATP: exportButton('ATP', 'contracts'), HTS: exportButton('HTS', 'contracts') };

const contractMenus: Readonly<Record<number, OutsideCounter>> = {
  [PB_MENU.DATAQUERY_ATP_TRADE_MARGIN]: 'ATP',
  [PB_MENU.DATAQUERY_HTS_TRADE_MARGIN]: 'HTS',
};

export default function OutsidePage({ menuid }: MenuPageProps) {
  // Undefined for menus that are not in the table, which sends them on to the tabs.
  const ofContracts = contractMenus[menuid];
  if (ofContracts) {
    const page = queryPage(`outside.${ofContracts}.contracts`, (host) => outsideContracts(host, ofContracts));
    return <ListPanel page={page} tools={tools[ofContracts](page)} />;
  }
  // Every menu left over but the ATP stock one is shown as HTS, so a third counter needs its own
  // case here.
  const counter = menuid === PB_MENU.DATAQUERY_ATP_TRADE_STOCK ? 'ATP' : 'HTS';
  return <QueryTabs id={`outside.${counter}`} label={`${counter}委托成交`} tabs={tabs[counter]} />;
}
