import { systemClock } from '../../base/core/common/clock';
import { getPaths, updatePaths } from '../../base/core/node/env';
import { startTerminal } from './start';

void startTerminal({ clock: systemClock, paths: getPaths(), updatePaths, argv: process.argv.slice(2) });
