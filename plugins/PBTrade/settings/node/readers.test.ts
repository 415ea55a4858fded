/*
 * Joins the sources of two folders into one text and searches it with regular expressions, to hold
 * the lists of settings against the code that uses them. The first test wants a reader for what is
 * offered, the second wants a switch for what is asked. The folders are relative paths, so the run
 * has to start where both of them lie.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { askedPopups, switchPlaces } from '../../confirm-popups/common/popup-settings';
import { listSwitches } from '../common/list-settings';
import { quoteChoices, quoteKeys } from '../common/quote-settings';
import { shortcutCaptions } from '../common/shortcut-keys';

/** What the terminal does, without the files that only name its settings. */
const text = ['plugins', 'base']
  .flatMap((folder) => readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)))
  .filter((name) => /\.tsx?$/.test(name) && !/\.test\.|PBTrade.settings|vocabulary|confirm-popups.common/.test(name))
  .map((name) => readFileSync(name, 'utf8'))
  .join('\n');
/**
 * A destructuring such as { a, b: c } = Config.pageConf; gives a, b and c, so a renamed setting
 * still counts under its key.
 */
const taken = [...text.matchAll(/\{([^{}]*)\} = Config\.pageConf;/g)].flatMap(([, names]) => names!.match(/\w+/g));

test('every setting that is offered has a reader', () => {
  const names: string[] = [
    ...[...askedPopups, ...Object.keys(shortcutCaptions), ...Object.keys(quoteKeys), ...Object.keys(quoteChoices)],
    ...listSwitches.map(({ name }) => name),
  ];
  // A quote or a dot has to stand before the name and a word has to end after it: 'abc' and .abc
  // count as readers of abc, .abcd doesn't.
  const isRead = (name: string) => taken.includes(name) || new RegExp(`['.]${name}\\b`).test(text);
  expect(names.filter((name) => !isRead(name))).toEqual([]);
});

test('every question that a screen asks can be turned on again', () => {
  // One of the two groups matches at a time; the other leaves an undefined in the list, which
  // equals no key.
  const named = [...text.matchAll(/pageConf\.(\w+)|(?:cancelAs\(|entry: )'(\w+)'/g)].flatMap(([, ...names]) => names);
  const isAsked = (key: string) => taken.includes(key) || named.includes(key);
  const offered = new Set<string>(askedPopups);
  const hidden = [...switchPlaces.keys()].filter((key) => isAsked(key) && !offered.has(key));
  expect(hidden).toEqual([]);
});
