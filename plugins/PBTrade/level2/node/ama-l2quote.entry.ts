/*
 * Starts the level 2 worker on its thread with an `AmaSource` as feed. The add-on is imported only
 * when the source calls `loadAddOn`, from a path that comes with `start`.
 */
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { AmaAddOn } from '@ob/quotes';
import { systemClock, textOf } from '@ob/trade';
import { pack, startWorkerThread } from '@ob/workers';
import { AmaSource } from '../common/ama/feed';
import { runLevel2Worker } from '../common/level2-worker';

runLevel2Worker({
  ...{ clock: systemClock, pack, source: 'ama', port: startWorkerThread().port },
  openFeed: (events, start) =>
    new AmaSource(
      {
        clock: systemClock,
        startNumber: process.env['APP_START_SN'],
        makeFolder: (path) => void mkdirSync(path, { recursive: true }),
        logPath: join(dirname(start.logPath), 'ama.log'),
        async loadAddOn(): Promise<AmaAddOn> {
          const path = textOf(start['NOVRA_AMA_FEED']);
          if (!path) throw new Error('NOVRA_AMA_FEED names none');
          // As a bare path, C:\x would be taken for a URL with the scheme c:.
          return import(pathToFileURL(path).href);
        },
      },
      events,
    ),
});
