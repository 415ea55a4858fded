import { processLog } from '../../base/core/common/process-log';
import { getPaths } from '../../base/core/node/env';
import { type Beginning, beginShell } from '../../shell/node/beginning';
import { firstWindow } from './login-size';
import { tellFailedStart } from './start-failure';

// The browser starts first: all the rest is loaded while it comes.

const paths = getPaths();
const headless = process.env['NOVRA_HEADLESS'] === '1';
let beginning: Beginning | undefined;
try {
  beginning = await beginShell({ userData: paths.userData, headless, first: firstWindow });
  const rest: typeof import('./start.entry') = await import(new URL('./start.js', import.meta.url).href);
  await rest.start(beginning);
} catch (error) {
  beginning?.begun?.browser.kill();
  // who tries this version out goes on with the one before
  if (process.send) processLog.error('[main] not started', error);
  else await tellFailedStart(error, paths);
  process.exit(1);
}
