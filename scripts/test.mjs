// npm test: checks, then all tests. `npm test -- PATTERN` runs the test files whose path holds the pattern.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { root, setup } from './setup.mjs';

setup();
const { build } = await import('./build.mjs');
const { check } = await import('./check.mjs');

const patterns = process.argv.slice(2);
const checked = patterns.length ? { passed: 0, failed: 0 } : await check();
await build();

const report = join(root, '.run', 'tests.json');
mkdirSync(join(root, '.run'), { recursive: true });
rmSync(report, { force: true });
const args = ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${report}`, ...patterns];
const tests = spawnSync('node_modules/.bin/vitest', args, { cwd: root, stdio: 'inherit' });
// without a report the runner itself broke: that is a failure, whatever it printed
const done = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : { numPassedTests: 0, numFailedTests: 1 };
const brokenFiles = (done.testResults ?? []).filter(
  (file) => file.status === 'failed' && !file.assertionResults.length,
);

// a test that failed once and then passed is no failure, but somebody should look at it
for (const { assertionResults } of done.testResults ?? [])
  for (const { status, fullName, failureMessages } of assertionResults)
    if (status === 'passed' && failureMessages.length) console.log(`passed at the second try: ${fullName}`);

const passed = checked.passed + done.numPassedTests;
let failed = checked.failed + done.numFailedTests + brokenFiles.length;
if (tests.status !== 0 && failed === 0) failed = 1;
console.log(`${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
