import { toDisposable } from '../../core/common/lifecycle';
import type { AddressBar } from '../common/history';

/** What stands behind "#" in the page's address. */
export const addressBar: AddressBar = {
  read: () => location.hash,
  write(hash, replaces) {
    if (hash === location.hash) return;
    // a new `location.hash` has the page laid out before the next one is drawn, to look for a place of that name
    const event = { oldURL: location.href, newURL: new URL(hash || '#', location.href).href };
    history[replaces ? 'replaceState' : 'pushState'](null, '', event.newURL);
    // nobody is told of a change of the history entry alone
    setTimeout(() => dispatchEvent(new HashChangeEvent('hashchange', event)));
  },
  onChange(listener) {
    addEventListener('hashchange', listener);
    return toDisposable(() => removeEventListener('hashchange', listener));
  },
};
