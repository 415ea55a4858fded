/*
 * Drives an ApprovalBoard with small rows and a clock that is moved by hand, and checks which rows
 * an answer would be for. Rows go in by take or reset, ticks decide what chosen gives back, and
 * meant then sorts out what has been read and whether to ask. Reading takes time before the user's
 * eyes, so the order of look, take and advance is what the later tests are about. The last table
 * checks approverHandsOf by itself.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { ApprovalBoard } from './approval-board';
import { countsByKind } from './approval-kinds';
import { approverHandsOf } from './hands';

const ME = 7;
const row = (kid: string, over: TradeRow = {}): TradeRow => ({
  kid,
  instrsno: kid,
  market: '1',
  bsflag: '0B',
  hand: 'waiting',
  ...over,
});
const clock = new ManualClock();
/**
 * The board takes the hand from the row's own field, so a test moves an instruction by giving it
 * another `hand`.
 */
const boardOf = (isTicked = true) => new ApprovalBoard(({ hand }) => hand as never, isTicked, clock);
const kids = (rows: readonly TradeRow[]) => rows.map(({ kid }) => kid);
const every = () => true;

test('an answer is about all that is ticked, in lists that nobody has opened too, without what is filtered out', () => {
  const board = boardOf();
  board.take([row('b', { bsflag: '1I' }), row('a'), row('c', { hand: 'passed' })]);
  // b came first, but lists are told in the order of their tabs: a is among the shares, b among
  // the block trades.
  expect(kids(board.chosen(every))).toEqual(['a', 'b']);
  expect(countsByKind(board.chosen(every))).toBe('股票 1 条、大宗交易 1 条');
  expect(kids(board.chosen(({ kid }) => kid !== 'a'))).toEqual(['b']);
  board.ticks.st.set('a', false);
  // The hand is still waiting, so the record is replaced and the tick isn't set anew.
  board.take([row('a', { orderqty: 1 })]);
  expect(kids(board.chosen(every))).toEqual(['b']);
  board.tickByDefault(false, new Set(['st']));
  board.take([row('d')]);
  // The shares count as opened and keep a unticked, b loses its tick, and d comes without one.
  // Three wait all the same: a, b and d.
  expect([kids(board.chosen(every)), board.total('waiting')]).toEqual([[], 3]);
});

test('ticks go with an instruction, and records that are loaded anew leave them as they are', () => {
  const board = boardOf();
  board.take([row('a'), row('b')]);
  board.ticks.st.set('a', false);
  board.reset([row('a'), row('c')]);
  expect(kids(board.chosen(every))).toEqual(['c']);
  // Without a hand the board forgets c, and its tick is removed, not set to false.
  board.take([row('c', { hand: undefined })]);
  expect([kids(board.chosen(every)), board.ticks.st.get('c')]).toEqual([[], undefined]);
});

test('who wants no question passes what he has read; what has just come waits, and what he never looked at is asked about', () => {
  const board = boardOf();
  const pressed = (isAsked = false) => {
    const meant = board.meant(board.chosen(every), isAsked);
    return [kids(meant.rows), meant.isAsked];
  };
  board.look('st');
  board.take([row('a'), row('b')]);
  expect(pressed()).toEqual([['a', 'b'], true]);
  clock.advance(1000);
  // the last two are accounts of one instruction
  board.take([row('late'), row('block', { bsflag: '1I' }), row('c', { instrsno: 'b' })]);
  // b has been read, but c belongs to the same instruction and has just come, so both wait for the
  // next press.
  expect(pressed()).toEqual([['a'], false]);
  // Who wants to be asked gets everything, what he hasn't read first.
  expect(pressed(true)).toEqual([['late', 'c', 'block', 'a', 'b'], true]);
  clock.advance(1000);
  // A second later nothing is new any more, but block lies in a list he never opened, so he is
  // asked.
  expect(pressed()).toEqual([['block', 'a', 'b', 'late', 'c'], true]);
  // passing by isn't looking
  board.look('bt');
  board.look('st');
  clock.advance(1000);
  expect(pressed()).toEqual([['block', 'a', 'b', 'late', 'c'], true]);
  board.look('bt');
  clock.advance(1000);
  // With a second spent on the block trades all is read, and the order is again that of the tabs.
  expect(pressed()).toEqual([['a', 'b', 'late', 'c', 'block'], false]);
  // while he is elsewhere
  board.look(undefined);
  board.take([row('later')]);
  clock.advance(1000);
  expect(pressed()).toEqual([['later', 'a', 'b', 'late', 'c', 'block'], true]);
});

test('what a filter has hidden is asked about where it has only just come to sight', () => {
  const board = boardOf();
  const isAsked = () => board.meant(board.chosen(every), false).isAsked;
  board.look('st');
  board.take([row('a')]);
  clock.advance(1000);
  board.look('st', ({ kid }) => kid === 'a');
  board.take([row('hidden')]);
  clock.advance(1000);
  // The row has been there for a second, but before his eyes only from here on.
  board.look('st', every);
  expect(isAsked()).toBe(true);
  clock.advance(1000);
  expect(isAsked()).toBe(false);
});

test('both legs of a hedge are ticked or none', () => {
  const board = boardOf(false);
  const hedge = { ishedgestategy: '1', hedgeuuid: 'h' };
  board.take([row('share', hedge), row('future', { ...hedge, market: 'F' }), row('other')]);
  // The future has a market of its own but is listed with the shares as part of a hedge, so one
  // GridSelected holds both legs and the tick spreads to the other.
  board.ticks.st.set('future', true);
  expect(kids(board.chosen(every))).toEqual(['share', 'future']);
  board.ticks.st.set('share', false);
  expect(board.chosen(every)).toEqual([]);
});

test.each([
  ['waits for him', { awaitlist: [{ userid: ME }] }, 'waiting'],
  ['waits for a dealer', { awaitlist: [{ userid: ME }], flowtype: '4', transfer_location: -1 }, undefined],
  ['was matched meanwhile', { awaitlist: [{ userid: ME }], matchexcutestatus: '3' }, undefined],
  ['he has handed on', { instr_operate_list: JSON.stringify({ transferList: [{ userid: ME }] }) }, 'passed'],
  ['he has refused', { instr_operate_list: JSON.stringify({ refuseList: [{ userid: ME }] }), status: '02' }, 'refused'],
  ['others have', { instr_operate_list: JSON.stringify({ transferList: [{ userid: 70 }] }) }, undefined],
])('an instruction that %s', (_, { status = '03', ...over }: TradeRow, hand) => {
  // `over` comes last, so the dealer's case puts its flowtype 4 in place of 5. The status is 03
  // unless a case names its own.
  expect(approverHandsOf(ME)({ flowtype: '5', FN_EX_INSTRSTATUS: status, ...over })).toBe(hand);
});
