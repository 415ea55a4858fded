import { systemClock } from '../../base/core/common/clock';
import { getPaths, updatePaths } from '../../base/core/node/env';
import type { Beginning } from '../../shell/node/beginning';
import { startTerminal } from './start';

export function start(beginning: Beginning): Promise<unknown> {
  return startTerminal({
    ...{ clock: systemClock, paths: getPaths(), updatePaths, beginning },
    argv: process.argv.slice(2),
  });
}
