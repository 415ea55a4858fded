// 100,000 rows, sorted by a price that changes 5,000 times a second; then a ride through all of them. Our grid and AG
// Grid Community take turns in one page, so that the machine weighs on both alike. Then the same changes in a grid that
// adds up its groups, in one over a bar of sums, and in one that nobody sees.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

/**
 * Seconds of one long measurement; shorter ones take a half or a quarter of it. The label of the
 * ride says 10 s in plain text, so a change here has to reach that too.
 */
const SECONDS = 10;

export async function* figures() {
  const folder = join(root, '.run', 'grid-bench');
  await build({
    entryPoints: [join(root, 'scripts', 'bench', 'page', 'grid.tsx')],
    outfile: join(folder, 'page.js'),
    bundle: true,
    minify: true,
    format: 'iife',
    jsx: 'automatic',
    define: { 'process.env.NODE_ENV': '"production"' },
    logLevel: 'warning',
  });
  const half = 'position:absolute;top:0;bottom:0;width:50%;display:flex';
  writeFileSync(
    join(folder, 'index.html'),
    `<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="page.css"><div id="ours" style="${half}"></div>
<div id="theirs" style="${half};left:50%"></div><script src="page.js"></script>`,
  );
  const executablePath = process.env.NOVRA_CHROMIUM ?? '/usr/bin/chromium';
  const browser = await chromium.launch({ executablePath, args: ['--no-sandbox'] });
  try {
    const page = await browser.newPage({ viewport: { width: 1800, height: 800 } });
    const session = await page.context().newCDPSession(page);
    await session.send('Performance.enable');
    const metrics = async () => {
      const { metrics: list } = await session.send('Performance.getMetrics');
      return Object.fromEntries(list.map(({ name, value }) => [name, value]));
    };
    // Calls the window's function of that name and adds the script time it took, in milliseconds
    // for each second. A total that grows by 0.5 s during 10 s gives 50 ms/s. The seconds passed
    // must therefore be the time the task really runs; the calls of 'show' pass 1, and nobody
    // reads their script time.
    const run = async (task, side, seconds) => {
      const before = await metrics();
      const result = await page.evaluate(([name, ...args]) => window[name](...args), [task, side, seconds]);
      const after = await metrics();
      return { ...result, script: ((after.ScriptDuration - before.ScriptDuration) * 1000) / seconds };
    };
    // Garbage is collected first, so that only what is still held counts, not what happens to wait
    // for the collector. Bytes become units of 2 ** 20.
    const memory = async () => {
      await session.send('HeapProfiler.collectGarbage');
      return (await metrics()).JSHeapUsedSize / 2 ** 20;
    };

    await page.goto(`file://${join(folder, 'index.html')}`);
    // Taken before any grid is shown: this is what page and script hold by themselves, and it is
    // subtracted from our grid's figure.
    const bare = await memory();
    await run('show', 'ours', 1);
    const withOurs = await memory();
    // while nothing else is on the page: the other grid's pictures take long, also at rest
    await run('change', 'ours', 2);
    const alone = await run('change', 'ours', SECONDS);
    const rest = await run('rest', 'ours', SECONDS / 2);
    // Measured anew and not taken from withOurs, as the changes since then may have left something
    // behind. Otherwise that would be charged to the other grid.
    const before = await memory();
    await run('show', 'theirs', 1);
    const withBoth = await memory();
    // Both grids now share the page, so each gets a short run whose result is dropped before the
    // compared ones start.
    for (const side of ['ours', 'theirs']) await run('change', side, 2);

    const ours = await run('change', 'ours', SECONDS);
    const theirs = await run('change', 'theirs', SECONDS);
    yield ['grid: script time of 5,000 changes a second', ours.script, 'ms/s'];
    yield ['grid: against AG Grid Community (aim: 0.5)', ours.script / theirs.script, 'x'];
    yield ['grid: longest frame (aim: 50)', alone.longest, 'ms'];
    yield ['grid: longest frame of the same page at rest', rest.longest, 'ms'];
    yield ['grid: longest frame against AG Grid', ours.longest / theirs.longest, 'x'];
    yield ['grid: memory against AG Grid, rows included', (withOurs - bare) / (withBoth - before), 'x'];

    // These four stay on the page with the first two from here on, so the costs below are compared
    // only among themselves and not with the earlier figures.
    for (const side of ['groups', 'adding', 'bar', 'store']) {
      await run('show', side, 1);
      await run('change', side, 2);
    }
    // in turns, and the least of each: what the machine did besides is none of theirs
    const costs = {};
    const measure = async (name, side) => {
      const { script, longest } = await run('change', side, SECONDS / 4);
      // The first turn has nothing to compare with and stands for itself. Script time and longest
      // frame are kept apart, so the two least values may come from different turns.
      const known = costs[name] ?? { script, longest };
      costs[name] = { script: Math.min(script, known.script), longest: Math.min(longest, known.longest) };
    };
    for (let turn = 0; turn < 3; turn++) {
      for (const side of ['ours', 'groups', 'adding', 'bar', 'store']) await measure(side, side);
      // Hiding must be undone before the turn ends, or the next one would measure 'ours' hidden
      // and spoil the flat figure that the others are divided by.
      await page.evaluate(() => window.hide(true));
      await measure('hidden', 'ours');
      await page.evaluate(() => window.hide(false));
    }
    const flat = costs.ours.script;
    // Takes off what the run with the row store costs. With 60 shown, 14 hidden and 10 for the
    // store, 4 / 50 gives 8 %. Small differences can fall below zero by chance, hence the floor.
    const withoutStore = (side) => Math.max(0, costs[side].script - costs.store.script);
    yield ['grid: grouped with sums, against flat (aim: 2)', costs.groups.script / flat, 'x'];
    yield ['grid: longest frame of that', costs.groups.longest, 'ms'];
    yield ['grid: groups whose owner adds up their rows, against flat', costs.adding.script / flat, 'x'];
    yield ['grid: longest frame of that', costs.adding.longest, 'ms'];
    yield ['grid: summary bar, against flat (aim: 2)', costs.bar.script / flat, 'x'];
    yield [
      'grid: hidden, against shown, without the row store (aim: 5)',
      (withoutStore('hidden') / withoutStore('ours')) * 100,
      '%',
    ];
    yield ['grid: hidden, with it', costs.hidden.script, 'ms/s'];

    // The changes have ended by now, so the ride is measured for one grid after the other, each
    // over the full time.
    const ride = await run('scroll', 'ours', SECONDS);
    const theirRide = await run('scroll', 'theirs', SECONDS);
    yield ['grid: through all rows in 10 s (aim: 60)', ride.rate, 'frames/s'];
    yield ['grid: script time of that against AG Grid', ride.script / theirRide.script, 'x'];
  } finally {
    await browser.close();
  }
}
