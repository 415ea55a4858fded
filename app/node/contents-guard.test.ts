/*
 * Crashes a made-up page under a real ContentsGuard and records, in order, what the guard does
 * about it. The fakes for the dialog, for leaving, quitting, restarting and reloading push a word
 * each into one array, which `crash` returns and the table of cases compares. So a case checks the
 * order too: the question first, then what follows from its answer.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { Emitter } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import { BROWSER_GONE, type Contents } from '../../shell/node/contents';
import type { ShellWindow } from '../../shell/node/window';
import { ContentsGuard, type GuardHost, type GuardOptions } from './contents-guard';

// `void` matters here: Vitest takes a function returned from `beforeEach` for a cleanup to call
// later, and a spy is a function.
beforeEach(() => void vi.spyOn(processLog, 'info').mockReturnValue());

/** What is done about a page that crashes, when its user gives this answer and would stay, or not, once he is asked. */
async function crash(type: GuardOptions['type'], reason: string, response: number, stays = false): Promise<string[]> {
  const steps: string[] = [];
  const step = (name: string) => () => void steps.push(name);
  const show = async () => {
    steps.push('ask');
    return { response };
  };
  const askToRestart = async () => {
    steps.push('leave');
    return !stays;
  };
  const host = {
    ...{
      crashStats: { writeToFile() {} },
      dialogs: { show },
      windowOf() {},
      userId: () => '',
      isQuitting: () => false,
    },
    ...{ quit: step('quit'), restart: step('restart'), askToRestart },
  };
  const crashed = new Emitter<{ reason: string; exitCode: undefined }>();
  const contents = { title: '', onCrashed: crashed.event, reload: step('reload') };
  const window = {} as ShellWindow;
  new ContentsGuard(host as unknown as GuardHost).guard(contents as unknown as Contents, { type, window });
  crashed.fire({ reason, exitCode: undefined });
  // 'ask' is pushed while `fire` still runs, so an empty list means that nobody was asked. 'ask'
  // alone means the answer is still on its way; the next try comes after a pause, by which time a
  // third step has been taken too.
  await vi.waitFor(() => expect(steps.length === 0 || steps.length > 1).toBe(true));
  return steps;
}

it.each([
  ['the trading window begins anew', ['main', 'crashed', 0], ['ask', 'restart']],
  ['a view is loaded again', [undefined, 'crashed', 0], ['ask', 'reload']],
  ['Escape ends nothing that runs', [undefined, 'crashed', -1], ['ask', 'reload']],
  ['who wants all anew leaves as always', [undefined, 'crashed', 1], ['ask', 'leave']],
  ['or stays, with the view', [undefined, 'crashed', 1, true], ['ask', 'leave', 'reload']],
  ['a browser that is gone is asked about once', ['main', BROWSER_GONE, 0], ['ask', 'restart']],
  ['and not by the other windows', ['login', BROWSER_GONE, 0], []],
] as const)('%s', async (_what, [type, reason, response, stays = false], expected) => {
  expect(await crash(type, reason, response, stays)).toEqual(expected);
});
