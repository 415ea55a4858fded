/*
 * Starts the level 2 worker on its thread with a `PlusFeed`. The feed gets its socket, codec and
 * signing from here, and sequence numbers begun anew whenever one is opened.
 */
import { systemClock } from '@ob/trade';
import { level2Codec, openSocket, pack, signLogin, startWorkerThread } from '@ob/workers';
import { clientSeqs } from '../../quote-workers/common/topics';
import { runLevel2Worker } from '../common/level2-worker';
import { PlusFeed } from '../common/plus/feed';

runLevel2Worker({
  ...{ clock: systemClock, pack, source: 'plus', port: startWorkerThread().port },
  openFeed: (events) =>
    new PlusFeed(
      { clock: systemClock, openSocket, codec: level2Codec, sign: signLogin, nextSeq: clientSeqs() },
      events,
    ),
});
