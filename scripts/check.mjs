// What a machine can say of the code without running it. Each check prints what is wrong and answers whether it held.
import { spawn } from 'node:child_process';
import { pathToFileURL } from 'node:url';
import { checkRooms } from './rooms.mjs';
import { root, setup } from './setup.mjs';

/** What didn't change since the last check isn't looked at again. */
const types = (room) => () =>
  npx('tsc', ['-p', `tsconfig.${room}.json`, '--incremental', '--tsBuildInfoFile', `.run/types/${room}.json`]);
const checks = {
  'rooms: every import is allowed': async () => {
    const faults = checkRooms();
    return { ok: faults.length === 0, output: faults.join('\n') };
  },
  'types: common': types('common'),
  'types: page': types('page'),
  'types: node and tests': types('node'),
  'style: biome': () => npx('biome', ['check', '--max-diagnostics=40', '.']),
};

export async function check() {
  const results = await Promise.all(
    Object.entries(checks).map(async ([name, run]) => {
      const { ok, output } = await run();
      console.log(`${ok ? '✓' : '✗'} ${name}${ok ? '' : `\n${output}`}`);
      return ok;
    }),
  );
  return { passed: results.filter(Boolean).length, failed: results.filter((ok) => !ok).length };
}

function npx(tool, args) {
  return new Promise((resolve) => {
    const child = spawn(`node_modules/.bin/${tool}`, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] });
    let output = '';
    child.stdout.on('data', (text) => (output += text));
    child.stderr.on('data', (text) => (output += text));
    child.on('close', (code) => resolve({ ok: code === 0, output }));
    child.on('error', (error) => resolve({ ok: false, output: String(error) }));
  });
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  setup({ browser: false });
  const { failed } = await check();
  process.exit(failed ? 1 : 0);
}
