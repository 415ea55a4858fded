import { systemClock } from '../../base/core/common/clock';
import { appPaths } from '../../base/core/node/env';
import { processHost } from '../../shell/node/process';
import { startTables } from './tables';

startTables(processHost(), appPaths, systemClock);
