/*
 * Checks which part of a page's path becomes its id, and that a path with too few parts gives
 * 'unknown'.
 */
import { expect, it } from 'vitest';
import { getRunEnvId } from './run-env-id';

it.each([
  ['/pages/app/page/login.html', 'login'],
  ['/pages/app/page/main.html', 'main'],
  ['/pages/plugins/Query/page/index.html', 'Query'],
  ['/pages/vendor/Board/extensions/page/index.html', 'Board'],
  ['/pages/tools/page/report.html', 'page'],
  ['/x.html', 'unknown'],
])('%s is %s', (path, id) => expect(getRunEnvId(path)).toBe(id));
