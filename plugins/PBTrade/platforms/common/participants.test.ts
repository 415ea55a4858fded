/*
 * Checks how participants are found, turned into address book entries and held against each other.
 * `ask` returns fixed rows by function number, whatever text is asked for, so picking the exact
 * code is up to the tested code.
 */
import { type Ask, PB_LBM, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { broughtAlong, checkCounterparty, findParticipants } from './participants';

const traders = [{ tradercode: 'W001', tradername: '周岚', memberid: '9001', membername: '江海证券自营' }];
const entities = [
  { investorid: 'WI001', investorname: '江海证券自营', investortype: '03', memberid: '9001' },
  { investorid: 'WI002', investorname: '远山资产', investortype: '01', memberid: '9002' },
];
const asked: TradeRow[] = [];
const ask: Ask = async (funcid, params) => {
  asked.push({ funcid, ...params });
  // The address book query gets the entities too. They have no `trader_id`, so the book raises no
  // doubt here.
  const data = funcid === PB_LBM.BOND_TRADE_ID_INFO ? traders : entities;
  return { errcode: 0, errmsg: '', data, more: [] };
};

test('who is found can go into the address book with all that is known of him', async () => {
  const [trader] = await findParticipants(ask, { market: '0', kind: 'trader_id', text: 'W0' });
  // `asked` is shared by all tests and keeps growing, hence the look at its last element.
  expect(asked.at(-1)).toMatchObject({ funcid: 90243, market: '0', traderinfo: 'W0' });
  expect(trader?.entry).toEqual({ partyName: '江海证券自营', agency_no: '9001', trader_id: 'W001' });
});

test('who is picked brings his dealer with its name, but for the field that he was picked in', async () => {
  const [trader] = await findParticipants(ask, { market: '1', kind: 'trader_id', text: 'W001' });
  const known = { trader: 'trader_id', company: 'agency_no', companyName: 'partyName', investor: 'investor_id' };
  expect(broughtAlong(known, trader!, 'trader')).toEqual({ company: '9001', companyName: '江海证券自营' });
  // `investor` is missing in both results because a trader brings no entity: empty values are
  // dropped, and so is the field he was picked in.
  expect(broughtAlong(known, trader!, 'company')).toEqual({ companyName: '江海证券自营' });
});

// W001 and WI001 share dealer 9001, WI002 belongs to 9002, and W009 isn't registered. The entity's
// type comes back even where there is a doubt.
test.each([
  ['W001', 'WI001', '', '03'],
  ['W001', 'WI002', '对方交易员 W001 与交易主体 WI002 不属于同一交易商', '01'],
  ['W009', 'WI001', '交易所登记信息中没有对方交易员 W009', '03'],
  // nothing to hold against each other
  ['', 'WI001', '', '03'],
])('trader "%s" of entity "%s": "%s"', async (trader, investor, doubt, trdrivalinvestorType) => {
  expect(await checkCounterparty(ask, { market: '0', trader, investor })).toEqual({ doubt, trdrivalinvestorType });
});

test('what could not be looked up is no yes', async () => {
  const silent: Ask = async () => ({ errcode: -1, errmsg: '系统繁忙', data: [], more: [] });
  // The error code makes the lookup throw, and the check turns that into a doubt; an empty one
  // would read as agreement.
  const { doubt } = await checkCounterparty(silent, { market: '0', trader: 'W001', investor: 'WI001' });
  expect(doubt).toBe('对手方信息未能核对（系统繁忙）');
});
