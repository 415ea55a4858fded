import { systemClock } from '../../base/core/common/clock';
import { processLog } from '../../base/core/common/process-log';
import { getPaths, updatePaths } from '../../base/core/node/env';
import { startTerminal } from './start';
import { tellFailedStart } from './start-failure';

const paths = getPaths();
startTerminal({ clock: systemClock, paths, updatePaths, argv: process.argv.slice(2) }).catch(async (error) => {
  // who tries this version out goes on with the one before
  if (process.send) processLog.error('[main] not started', error);
  else await tellFailedStart(error, paths);
  process.exit(1);
});
