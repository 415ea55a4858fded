// A K-line chart of 5,000 bars with lines over them and three panes: what a pushed quote costs the page, and whether the
// cross line keeps up with the mouse meanwhile.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

/**
 * Each measured push asks the page for this many quotes, and costOf divides by the same number, so
 * the two must stay equal.
 */
const FRAMES = 300;

export async function* figures() {
  const folder = join(root, '.run', 'charts-bench');
  await build({
    entryPoints: [join(root, 'scripts', 'bench', 'page', 'charts.ts')],
    outfile: join(folder, 'page.js'),
    bundle: true,
    minify: true,
    format: 'iife',
    logLevel: 'warning',
  });
  writeFileSync(
    join(folder, 'index.html'),
    `<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="page.css">
<div id="chart" style="position:absolute;inset:0"></div><script src="page.js"></script>`,
  );
  const executablePath = process.env.NOVRA_CHROMIUM ?? '/usr/bin/chromium';
  const browser = await chromium.launch({ executablePath, args: ['--no-sandbox'] });
  try {
    const page = await browser.newPage({ viewport: { width: 1100, height: 750 } });
    page.on('pageerror', (error) => console.error(error));
    const session = await page.context().newCDPSession(page);
    await session.send('Performance.enable');
    const script = async () => {
      // The browser keeps this figure as a running total in seconds. One reading alone says
      // nothing; the difference of two, times 1000, is the milliseconds between them.
      const { metrics } = await session.send('Performance.getMetrics');
      return metrics.find(({ name }) => name === 'ScriptDuration').value * 1000;
    };
    // An evaluated function takes a single argument, so the name and the list travel as one pair
    // and are taken apart in the page.
    const run = (name, ...args) => page.evaluate(([run, list]) => window.runs[run](...list), [name, args]);
    // Gives milliseconds of script for one frame: 600 ms more after a run of 300 frames is 2 ms.
    // This holds only for runs that are given FRAMES as their count.
    const costOf = async (...args) => {
      const before = await script();
      await run(...args);
      return ((await script()) - before) / FRAMES;
    };

    await page.goto(`file://${join(folder, 'index.html')}`);
    for (const shown of [5000, 120]) {
      await run('show', shown);
      // The result is dropped on purpose: the first run after a new picture also pays for warming
      // up, which the turns below shouldn't count.
      await costOf('push', FRAMES);
      // in turns, and the least of each: what the machine did besides is none of theirs
      let [push, whole] = [Infinity, Infinity];
      for (let turn = 0; turn < 3; turn++) {
        push = Math.min(push, await costOf('push', FRAMES));
        whole = Math.min(whole, await costOf('push', FRAMES, true));
      }
      yield [`charts: a pushed quote, ${shown} of 5,000 bars seen (aim: 2)`, push, 'ms'];
      yield [`charts: against drawing the whole picture, ${shown} seen`, push / whole, 'x'];
      yield [
        `charts: cross line while quotes arrive, ${shown} seen (aim: 60)`,
        await run('follow', FRAMES),
        'frames/s',
      ];
    }
  } finally {
    await browser.close();
  }
}
