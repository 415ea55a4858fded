/*
 * Runs CrashReports against a clock moved by hand and an HTTP client that notes each post and then
 * fails, so nothing reaches a network. The post is noted before the first wait, which lets the
 * tests look at `sent` right after a capture call.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { CrashReports } from './crash-reports';

const FRIDAY = new Date(2024, 0, 5, 10).getTime();

function open(env: Record<string, string>) {
  const sent: { url: string; event: Record<string, unknown> }[] = [];
  const http = {
    async post(url: string, body: string) {
      // The body has three lines: the head, the item's header and, at index 2, the event itself.
      sent.push({ url, event: JSON.parse(body.split('\n')[2]!) });
      throw new Error('no server');
    },
  };
  const clock = new ManualClock(FRIDAY);
  const logger = { info() {}, warn() {} };
  const reports = new CrashReports({ env, clock, logger, http: http as never, userId: () => 100001 });
  return { reports, sent, clock };
}

const server = { NOVRA_CRASH_SERVER: 'https://reports.example', NOVRA_CRASH_KEY: '0123456789abcdef'.repeat(2) };

test('errors go where the build says, with the user and without secrets', () => {
  const { reports, sent, clock } = open({ ...server, CONTENT_VERSION: '1.2' });
  const stack = 'at file:///opt/main.js';
  reports.captureException(
    { name: 'TypeError', message: 'x of undefined', stack },
    { params: '{"g_userpwd":"geheim"}' },
  );
  reports.captureMessage('details', '[plugin]');
  // The environment is worked out anew for each report, so the same instance says 'prod' on Friday
  // and 'prod-weekend' a day later.
  clock.advance(24 * 3600 * 1000);
  reports.captureMessage('on Saturday');
  expect(sent[0]!.url).toBe(
    `https://reports.example/api/122/envelope/?sentry_version=7&sentry_key=${server.NOVRA_CRASH_KEY}`,
  );
  expect(sent.map(({ event }) => event)).toMatchObject([
    {
      ...{ environment: 'prod', release: 'release@1.2', user: { id: '100001' } },
      exception: { values: [{ type: 'TypeError', value: 'x of undefined' }] },
      extra: { stack: 'at ob:///opt/main.js' },
    },
    { message: '[plugin]', breadcrumbs: { values: [{ message: '[plugin]details' }] } },
    { message: 'on Saturday', environment: 'prod-weekend' },
  ]);
  expect(JSON.stringify(sent)).not.toContain('geheim');
});

test('nothing leaves without a server, in tests, and more than a few times a minute', () => {
  // Each of these makes the constructor return before it sets a URL: no server, the test flag, a
  // key that is not 32 hex digits.
  for (const env of [{}, { ...server, OB_TEST: '1' }, { ...server, NOVRA_CRASH_KEY: 'x' }]) {
    const { reports, sent } = open(env);
    reports.captureMessage('error');
    expect(sent).toEqual([]);
  }
  const { reports, sent, clock } = open(server);
  // Dropped for its message before it counts towards the limit, so the twenty that pass below all
  // come from the loop.
  reports.captureException({ name: 'Error', message: 'UnhandledRejection: …' });
  for (let count = 0; count < 100; count++) reports.captureMessage('again');
  expect(sent).toHaveLength(20);
  // The clock stood still during the loop, so its attempts share one time. At exactly 60,000 ms
  // that time fails `passed - time < PER`, and the count begins from nothing.
  clock.advance(60_000);
  reports.captureMessage('again');
  expect(sent).toHaveLength(21);
});
