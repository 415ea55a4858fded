/*
 * Drives a live source by hand: a map holds the records, two emitters stand for their changes and
 * notes, and a real grid takes the rows. The source is opened, hidden, shown again and told to
 * begin anew, with the grid's keys checked between.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../core/common/lifecycle';
import type { TradeRow } from '../../core/common/trade/row';
import { GridData } from '../../ui/common/grid/row-store';
import { liveSource } from './live-rows';

test('a list follows its records; while nobody sees it, it waits; and it says when they are incomplete', () => {
  const records = new Map<string, TradeRow>();
  const changes = new Emitter<Iterable<TradeRow>>();
  const notes = new Emitter<boolean>();
  let note = '加载中';
  const told: string[] = [];
  const rows = new GridData(undefined, { noRenderLazy: true });
  const change = (kid: string, isOwn: boolean) => {
    // Merges into the same object, so a row noted while the list is hidden has its latest `isOwn`
    // when it is taken in.
    const row = Object.assign(records.get(kid) ?? {}, { kid, isOwn });
    records.set(kid, row);
    changes.fire([row]);
  };
  change('a', true);
  const source = liveSource({
    ...{ all: () => records.values(), onChange: changes.event, note: () => note, onNote: notes.event },
  }).open({ rows, accepts: (row) => Boolean(row['isOwn']), tell: (text) => told.push(text) });
  change('b', true);
  change('a', false);
  expect(rows.keys).toEqual(['b']);
  source.see!(false);
  change('a', true);
  change('b', false);
  expect(rows.keys).toEqual(['b']);
  source.see!(true);
  expect(rows.keys).toEqual(['a']);
  // the records were loaded anew
  records.clear();
  records.set('c', { kid: 'c', isOwn: true });
  note = '';
  notes.fire(true);
  // Only opening and the fresh start tell a note, hence two entries after six changes.
  expect([rows.keys, told]).toEqual([['c'], ['加载中', '']]);
});
