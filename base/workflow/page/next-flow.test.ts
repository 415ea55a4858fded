/*
 * Checks vaildNextFlow with a real WorkflowStore over practice rows, while the popup, the grid and
 * the messages are replaced. `asked` plays the user: it says yes unless a test gives it another
 * answer, and it keeps the question so that the listed workflows can be read from it. The second
 * test moves the clock while the question is open.
 */
import { expect, test, vi } from 'vitest';
import { seedProjects } from '../../../practice/common/seed-projects';
import { FirmWorkflows } from '../../../practice/common/workflows';
import { ManualClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import { WorkflowStore } from '../common/workflow-store';
import { vaildNextFlow } from './next-flow';

/**
 * Hoisted because the mock factories below run before the constants of this file are set. Index 0
 * is what `agrees` takes for a yes.
 */
const asked = vi.hoisted(() => vi.fn(async (_question: { content: { props: object } }) => ({ idx: 0 })));
// Called twice while next-flow loads, so it has to return a function.
vi.mock('../../ui/page/grid/extend-config', () => ({ extendConfig: () => () => undefined }));
vi.mock('../../ui/page/kit/checks', () => ({}));
vi.mock('../../ui/page/messages/message-api', () => ({ MessageApi: { show() {} } }));
vi.mock('../../ui/page/popup/popup', () => ({ Popup: { standardConfirm: asked } }));
vi.mock('../../ui/page/popup/standard', () => ({ StandardIcon: {} }));
vi.mock('./workflow', () => ({}));
vi.mock('./store', () => {
  const projects = seedProjects();
  const [nodes, locations] = new FirmWorkflows(projects).rowsFor(projects, 100001, () => false);
  // An event that never fires: the rows and choices stay as they are at the start.
  const none = new Emitter<never>().event;
  const store = new WorkflowStore({
    ...{ clock: new ManualClock(0), cache: { data: { workflow: { nodes, locations } } } as never, uid: () => 100001 },
    ...{ onDataChange: none, onLineBack: none, callLBM: undefined as never },
    choices: { read: () => undefined, write() {}, onChange: none },
  });
  // Only the question about unchosen users is on, so a call asks at most once and `lastCall` is
  // that question.
  return { WorkflowStore: store, screens: { asks: (tip: string) => tip === 'transferFlowTip' } };
});

test('of rows of several kinds nobody is asked about a way that none of them takes', async () => {
  // the second one has a way of its own for Shenzhen
  const rows = [
    { projectid: 1009, bsflag: '0B', market: '0' },
    { projectid: 1021, bsflag: '0B', market: '1' },
  ];
  // The flags and markets alone would also fit the way of 1021 for market 0. Its row says market
  // 1, so only the default way remains.
  await vaildNextFlow(rows, ['0B'], ['0', '1']);
  const { workflows } = asked.mock.lastCall![0].content.props as { workflows: { projectid: number; sno: number }[] };
  expect(workflows.map(({ projectid, sno }) => [projectid, sno])).toEqual([
    [1009, 0],
    [1021, 0],
  ]);
});

test('who says on the next morning that it may go there has an order of the day before, and it doesn’t', async () => {
  const rows = [{ projectid: 1009, bsflag: '0B', market: '0' }];
  // Only `Date` is faked; promises and timers run on. Months count from 0, so this is 8 January.
  vi.useFakeTimers({ now: new Date(2027, 0, 8, 17), toFake: ['Date'] });
  expect(await vaildNextFlow(rows, '0B', '0')).toBe(true);
  // also before the firm has published that day
  for (const hour of [8, 9]) {
    vi.setSystemTime(new Date(2027, 0, 7, 17));
    // The day turns between question and answer: begun on the 7th at 17:00, answered on the 8th.
    // It holds for one call, then the plain yes is back.
    asked.mockImplementationOnce(async () => {
      vi.setSystemTime(new Date(2027, 0, 8, hour));
      return { idx: 0 };
    });
    expect(await vaildNextFlow(rows, '0B', '0')).toBe(false);
  }
  vi.useRealTimers();
});
