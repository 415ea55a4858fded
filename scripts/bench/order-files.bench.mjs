// From the moment in which another program has put a file of instructions into the folder until the practice firm has the
// first of them. The folder is listed at once here; a user's pause between two listings comes on top.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { nodeAliases } from '../packages.mjs';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

const FILES = 60;
const node = join(root, 'plugins/PBTrade/files/node');
const contents = `export { startPractice } from '${join(root, 'practice/node/practice.ts')}';
  export { instrHeading, OrderFolder } from '${join(node, 'order-folder.testing.ts')}';`;

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const programs = mkdtempSync(join(root, '.run', 'order-files-'));
  const outfile = (name) => join(programs, `${name}.mjs`);
  const common = { bundle: true, packages: 'external', platform: 'node', format: 'esm', alias: nodeAliases };
  // The practice firm and the folder's helper run in this process, the terminal in one of its own,
  // so each side needs its own bundle.
  await Promise.all([
    build({
      ...common,
      stdin: { contents, resolveDir: root },
      outfile: outfile('tools'),
      loader: { '.proto': 'text' },
    }),
    build({
      ...{ ...common, entryPoints: [join(node, 'order-terminal.testing.ts')], outfile: outfile('terminal') },
      loader: { '.proto': 'text' },
    }),
  ]);
  const { startPractice, instrHeading, OrderFolder } = await import(pathToFileURL(outfile('tools')).href);
  const practice = await startPractice({ folder: programs, projects: 12 });
  const folder = new OrderFolder();
  const task = join(programs, 'task.json');
  const { origin, sites } = practice;
  const asked = { practice: { origin, sites }, folder: programs, account: '100001', mode: 'normalMode' };
  // The terminal gets only the path of this file as its argument, so the file must be complete
  // before the process starts.
  writeFileSync(task, JSON.stringify({ ...asked, init: folder.init(), scan: folder.scan() }));
  const terminal = fork(outfile('terminal'), [task], { stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });
  try {
    // The first message from the terminal is taken as the sign that it is ready; a file written
    // before would also measure its start.
    await once(terminal, 'message');
    const times = [];
    for (let file = 0; file < FILES; file++) {
      // Listening starts before the file appears, so that even a very quick order is heard.
      const arrived = new Promise((resolve) => listen(practice.exchange, resolve));
      const written = join(folder.path, 'written');
      const row = `1001,n${file},1,600000,0B,3,A,,100`;
      // Written under a name without the ending and then renamed within the folder, so the
      // finished file appears in one step and the writing stays out of the time.
      writeFileSync(written, `${instrHeading}\n${row}\n`);
      const begun = performance.now();
      renameSync(written, join(folder.path, `instr_${file}.csv`));
      times.push((await arrived) - begun);
      // files come one at a time, not as the next batch of a queue
      await new Promise((resolve) => setTimeout(resolve, 150 + Math.random() * 50));
    }
    times.sort((a, b) => a - b);
    // Needs the sorted list: of 60 times, 0.5 takes the one at index 30 and 0.95 the one at index
    // 57.
    const at = (part) => times[Math.floor(times.length * part)];
    yield ['order files: from a file until the firm has its instruction, median (aim: 30)', at(0.5), 'ms'];
    yield ['order files: the same, 95 of 100', at(0.95), 'ms'];
  } finally {
    terminal.kill('SIGKILL');
    await practice.stop();
    folder.remove();
    rmSync(programs, { recursive: true, force: true });
  }
}

function listen(exchange, heard) {
  // The method is taken from the prototype, not from the exchange, where the wrapper of the file
  // before still sits. So each call replaces that wrapper instead of adding another around it. The
  // time is told before the order is placed, which leaves the firm's own work out; further orders
  // change nothing, as a promise settles once.
  const { place } = Object.getPrototypeOf(exchange);
  exchange.place = function (...order) {
    heard(performance.now());
    return place.apply(this, order);
  };
}
