// npm test: checks, then all tests. `npm test -- PATTERN` runs the test files whose path holds the pattern.
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join, relative } from 'node:path';
import { compiled, compiling, root, setup } from './setup.mjs';

const patterns = process.argv.slice(2);
setup({ screen: true, compile: patterns.length > 0 });
const { build } = await import('./build.mjs');
const { check } = await import('./check.mjs');

// Who names files wants to know soon: one run, one try. Otherwise all that needs no terminal goes side by side, and the
// terminals' tests begin when those that only compute are done: most of what is left then waits for real time. From the
// first moment on they would take so much of the machine that larger ones give up.
let checked = { passed: 0, failed: 0 };
const runs = [];
if (patterns.length) {
  await build();
  runs.push(await run('tests', ['--retry=0', ...patterns]));
} else {
  // many of them wait for real time, sockets or the database's compiler
  const workers = Math.ceil(availableParallelism() * 1.25);
  let units;
  const computed = new Promise((resolve) => {
    units = run('unit', ['--project=common', '--project=unit', `--maxWorkers=${workers}`], resolve);
  });
  const checks = check();
  // the database is theirs to compile, too: without it they have ended
  await Promise.all([build(), Promise.race([Promise.all([compiled(), computed]), units])]);
  await compiling();
  runs.push(...(await Promise.all([units, run('e2e', ['--project=e2e'])])));
  checked = await checks;
}

// Real browsers and real time on a machine that others use too: a file that failed is run once more, alone and from its
// beginning. What passes only then is no failure, but somebody should look at it. Where much fails it is no accident.
const MOST_AGAIN = 6;
let files = runs.flatMap((each) => each.files);
let outside = runs.flatMap((each) => each.outside);
const broken = files.filter(hasFailed).map(({ path }) => path);
if (!patterns.length && broken.length && broken.length <= MOST_AGAIN) {
  console.log(`once more: ${broken.join(' ')}`);
  const second = await run('again', ['--no-file-parallelism', ...broken]);
  const again = new Map(second.files.map((file) => [file.path, file]));
  files = files.map((file) => again.get(file.path) ?? file);
  for (const { path, state } of again.values())
    if (state === 'passed') console.log(`passed at the second try: ${path}`);
  // what the first try of these files left behind is judged by their second one
  const isJudgedAnew = ({ path }) => path && again.has(relative(root, path));
  outside = [...outside.filter((error) => !isJudgedAnew(error)), ...second.outside];
}

const tests = files.flatMap((file) => file.tests);
for (const { name, isSecondTry } of tests) if (isSecondTry) console.log(`passed at the second try: ${name}`);
for (const { text, path } of outside) console.log(`outside any test${path ? `, in ${path}` : ''}: ${text}`);
const count = (wanted) => tests.filter(({ state }) => state === wanted).length;
// files that could not even begin have no tests
const unbegun = files.filter((file) => hasFailed(file) && !file.tests.some(hasFailed)).length;
const failed = checked.failed + count('failed') + unbegun + outside.length;
console.log(`${checked.passed + count('passed')} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);

function hasFailed({ state }) {
  return state === 'failed';
}

/**
 * What became of each test file. Of several runs at once only one may write as it goes, the others when they end: those
 * that say when there is nothing left but to wait.
 */
async function run(name, args, onComputed) {
  const report = join(root, '.run', `${name}.json`);
  mkdirSync(join(root, '.run'), { recursive: true });
  rmSync(report, { force: true });
  const command = ['run', '--reporter=default', '--reporter=./scripts/test-report.mjs', ...args];
  const child = spawn('node_modules/.bin/vitest', command, {
    cwd: root,
    env: { ...process.env, TEST_REPORT: report },
    stdio: onComputed ? ['ignore', 'pipe', 'pipe', 'ipc'] : 'inherit',
  });
  if (onComputed) child.on('message', onComputed);
  const output = [];
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (data) => output.push(data));
  const status = await new Promise((resolve) => {
    child.on('error', () => resolve(1));
    child.on('close', resolve);
  });
  process.stdout.write(Buffer.concat(output));
  const { files, outside } = existsSync(report)
    ? JSON.parse(readFileSync(report, 'utf8'))
    : { files: [], outside: [{ text: `the run "${name}" ended without a report` }] };
  // nothing failed and yet it complains: then the runner itself broke, and that is a failure, whatever it printed
  if (status !== 0 && !outside.length && !files.some(hasFailed))
    outside.push({ text: `the run "${name}" ended with ${status}` });
  return { files, outside };
}
