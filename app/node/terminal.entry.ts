import { processLog } from '../../base/core/common/process-log';
import { CONTENT_PLACE, getPaths } from '../../base/core/node/env';
import { type Beginning, beginShell, endBeginning } from '../../shell/node/beginning';
import { firstWindow } from './login-size';
import { tellFailedStart } from './start-failure';

// The browser starts first: all the rest is loaded while it comes.

const paths = getPaths();
const headless = process.env['NOVRA_HEADLESS'] === '1';
let beginning: Beginning | undefined;
let rest: typeof import('./start.entry') | undefined;
try {
  beginning = await beginShell({ userData: paths.userData, headless, first: firstWindow });
  rest = await import('./start.entry');
  await rest.start(beginning);
} catch (error) {
  if (beginning && !rest && process.env[CONTENT_PLACE]) {
    // the files of an update are damaged: who has started it runs the installation's in this process
    await endBeginning(beginning);
    throw error;
  }
  beginning?.begun?.browser.kill();
  // who tries this version out goes on with the one before
  if (process.send) processLog.error('[main] not started', error);
  else await tellFailedStart(error, paths);
  process.exit(1);
}
