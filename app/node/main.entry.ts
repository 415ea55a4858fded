import { systemClock } from '../../base/core/common/clock';
import { getPaths, updatePaths } from '../../base/core/node/env';
import { startTerminal } from './start';
import { tellFailedStart } from './start-failure';

const paths = getPaths();
startTerminal({ clock: systemClock, paths, updatePaths, argv: process.argv.slice(2) }).catch(async (error) => {
  await tellFailedStart(error, paths);
  process.exit(1);
});
