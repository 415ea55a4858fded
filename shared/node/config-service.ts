/*
 * Takes writes, clearings and questions from a channel to the store, and tells the channel what
 * the store reports. Changes and clearings raise one shared number, by which a mirror can tell
 * whether its state is current. A question is answered to the asking place alone.
 */
import { type Disposable, DisposableStore } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import type { Ipc } from '../../shell/common/types';
import { configChannel, type Part, type State, type ToMirrors, type ToStore } from '../common/config-protocol';
import type { ConfigStore } from './config-store';

/** Puts everyone's mirror in step with the store. `rev` is the number of the last change, the same one for all. */
export function serveConfig(ipc: Ipc, store: ConfigStore, now: number): Disposable {
  // higher than any number that an earlier run of this process gave out
  let rev = now;
  // Set just while `store.write` runs, so a change reported meanwhile names the write it came
  // from. It is emptied even when the write throws, or a later change would carry the wrong
  // sender.
  let writer: { from?: string; n?: number; part?: Part | undefined } = {};
  const listening = new DisposableStore();
  const channel = ipc.channel(configChannel);
  const tell = (message: ToMirrors) => channel.postMessage(message);

  const take = (message: ToStore) => {
    switch (message.type) {
      case 'write': {
        const { from, n, part, value } = message;
        const [owner, key] = [String(message.owner), String(message.key)];
        writer = { from, n, part };
        try {
          store.write({ owner, key, value }, part);
        } finally {
          writer = {};
        }
        break;
      }
      case 'clear':
        if (message.what === 'all') store.clear();
        else store.clearForPrivate();
        break;
      case 'ask': {
        const state: State = { owner: message.owner, rev };
        // The data is left out when the asker already has the current number.
        if (message.rev !== rev) state.data = store.readAll(String(message.owner));
        ipc.sendTo(message.place, configChannel, state);
        break;
      }
    }
  };

  listening.add(store.onChange((change) => tell({ type: 'change', rev: ++rev, ...writer, ...change })));
  listening.add(store.onClear((what) => tell({ type: 'cleared', rev: ++rev, what })));
  listening.add(store.onSave(() => tell({ type: 'saved', rev })));
  listening.add(store.onFailure(() => tell({ type: 'unsaved' })));
  listening.add(
    channel.onMessage((message) => {
      try {
        take(message as ToStore);
      } catch (error) {
        processLog.error('[ConfigStore] not done:', (message as ToStore).type, error);
      }
    }),
  );
  // Sent last, when the listeners are in place, so that what mirrors send in return is heard.
  tell({ type: 'ready' });
  return listening;
}
