/*
 * Shows the query page for a menu number. A number with an entry in `lists` gets one list panel;
 * every other number gets the two payment tabs. An entry is a function that takes the query host
 * and gives the description of a list, so loading this code asks the host for nothing.
 */
import { type MenuPageProps, PB_MENU } from '@ob/renderer';
import { ListPanel } from '@ob/ui';
import { type QueryHost, queryPage } from '../../page/query-host';
import { type QueryTab, QueryTabs } from '../../page/query-tabs';
import { type EventListName, eventList } from '../common/event-lists';
import { bondList, etfList, lofList, suspensionList } from '../common/reference-lists';

/**
 * Takes the name now and the host later, so that an event list has the same shape as `bondList`,
 * which takes the host alone.
 */
const event = (name: EventListName) => (host: QueryHost) => eventList(host, name);

/** What the firm tells of securities: a list for each menu. */
const lists: Readonly<Record<number, QueryTab['describe']>> = {
  [PB_MENU.DATAQUERY_SECURITYINFO_BONDINFO]: bondList,
  [PB_MENU.DATAQUERY_SECURITYINFO_NEWSTOCK]: event('newStocks'),
  [PB_MENU.DATAQUERY_SECURITYINFO_NEWBOND]: event('newBonds'),
  [PB_MENU.DATAQUERY_SECURITYINFO_BONDPUTBACK]: event('putBacks'),
  [PB_MENU.DATAQUERY_SECURITYINFO_BONDCONVERTTOSTOCK]: event('conversions'),
  [PB_MENU.DATAQUERY_SECURITYINFO_STOCKALLOTMENT]: event('allotments'),
  [PB_MENU.DATAQUERY_SECURITYINFO_BONDALLOTMENT]: event('bondAllotments'),
  [PB_MENU.DATAQUERY_SECURITYINFO_CONVERTIBLEBONDFORCEREDEMPTION]: event('redemptions'),
  [PB_MENU.DATAQUERY_SECURITYINFO_BONDDEFAULT]: event('defaults'),
  [PB_MENU.DATAQUERY_SECURITYINFO_WINNEWSTOCKORBOND]: event('won'),
  [PB_MENU.PREFERRED_STOCK_DIVIDEND]: event('dividends'),
  [PB_MENU.DATAQUERY_SECURITYINFO_STOCK_SUSPENSION_AND_RESUMPTION]: suspensionList,
  [PB_MENU.DATAQUERY_SECURITYINFO_FIELDFUND]: lofList,
  [PB_MENU.DATAQUERY_SECURITYINFO_ETFFUND]: etfList,
};

const payments = [
  { label: '配股缴款', describe: event('allotmentPayments') },
  { label: '配债缴款', describe: event('bondAllotmentPayments') },
];

export default function SecurityPage({ menuid }: MenuPageProps) {
  const describe = lists[menuid];
  // A menu that has no entry above ends here without an error, whichever it is.
  if (!describe) return <QueryTabs id="securities.payments" label="缴款信息" tabs={payments} />;
  // The menu number keeps the ids of the lists apart, since they all share this component.
  return <ListPanel page={queryPage(`securities.${menuid}`, describe)} />;
}
