// npm test: checks, then all tests. `npm test -- PATTERN` runs the test files whose path holds the pattern.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { root, setup } from './setup.mjs';

setup();
const { build } = await import('./build.mjs');
const { check } = await import('./check.mjs');

const patterns = process.argv.slice(2);
const checked = patterns.length ? { passed: 0, failed: 0 } : await check();
await build();

// Real browsers and real time on a machine that others use too: a file that failed is run once more, alone and from its
// beginning. What passes only then is no failure, but somebody should look at it. Where much fails it is no accident.
const MOST_AGAIN = 6;
let isRunnerBroken = false;
let files = run('tests.json', patterns);
const broken = files.filter(hasFailed).map(({ name }) => relative(root, name));
if (broken.length && broken.length <= MOST_AGAIN) {
  console.log(`once more: ${broken.join(' ')}`);
  const again = new Map(run('tests-again.json', ['--no-file-parallelism', ...broken]).map((file) => [file.name, file]));
  files = files.map((file) => again.get(file.name) ?? file);
  for (const { name, status } of again.values())
    if (status === 'passed') console.log(`passed at the second try: ${relative(root, name)}`);
}

const tests = files.flatMap(({ assertionResults }) => assertionResults);
for (const { status, fullName, failureMessages } of tests)
  if (status === 'passed' && failureMessages.length) console.log(`passed at the second try: ${fullName}`);
const count = (wanted) => tests.filter(({ status }) => status === wanted).length;
// files that could not even begin have no tests
const unbegun = files.filter((file) => hasFailed(file) && !file.assertionResults.some(hasFailed)).length;
const failed = checked.failed + count('failed') + unbegun + Number(isRunnerBroken);
console.log(`${checked.passed + count('passed')} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);

function hasFailed({ status }) {
  return status === 'failed';
}

/** What became of each test file. */
function run(name, args) {
  const report = join(root, '.run', name);
  mkdirSync(join(root, '.run'), { recursive: true });
  rmSync(report, { force: true });
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`];
  const command = ['run', ...reporters, ...args];
  const { status } = spawnSync('node_modules/.bin/vitest', command, { cwd: root, stdio: 'inherit' });
  const found = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')).testResults : [];
  // no test failed and yet it complains: then the runner itself broke, and that is a failure, whatever it printed
  if (status !== 0 && !found.some(hasFailed)) isRunnerBroken = true;
  return found;
}
