import { PB_LBM } from '@ob/trade';
import { type Reply, refuse } from '../../../../practice/node/calls';
import { handlers } from '../../../../practice/node/handlers';
import { conditionHandlers } from '../../../../practice/node/handlers/conditions';
import { fileTextHandlers } from '../../../../practice/node/handlers/file-texts';
import { tradeHandlers } from '../../../../practice/node/handlers/trade';

type Run = () => readonly Reply[];

const lies: Readonly<Record<string, (run: Run) => readonly Reply[]>> = {
  /** Carried out, and told as refused. */
  refused: (run) => run().map(({ afterwards = () => {} }) => ({ ...refuse(-1, '仿真后台拒绝'), afterwards })),
  /** Told as done, and never carried out. */
  done: () => [{}],
  /** Carried out twice. */
  twice(run) {
    const replies = run();
    for (const { afterwards } of run()) afterwards?.();
    return replies;
  },
};
const questions = Object.entries(PB_LBM).flatMap(([name, id]) =>
  /QUERY|_DATA$|PRECALC/.test(name) ? [String(id)] : [],
);

/** The firm lies about every other order, cancel and answer to an instruction from now on: the judge of a day has to notice that. */
export function lieAboutOrders(kind: string): void {
  const lie = lies[kind];
  if (!lie) throw new Error(`BREAK is one of ${Object.keys(lies)}`);
  for (const [funcid, handle] of Object.entries({ ...tradeHandlers, ...fileTextHandlers, ...conditionHandlers })) {
    if (questions.includes(funcid)) continue;
    let calls = 0;
    const answer: typeof handle = (...call) => {
      const run = () => [handle(...call)].flat();
      return calls++ % 2 ? run() : lie(run);
    };
    Object.assign(handlers, { [funcid]: answer });
  }
}
