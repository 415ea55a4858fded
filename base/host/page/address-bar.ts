import { toDisposable } from '../../core/common/lifecycle';
import type { AddressBar } from '../common/history';

/** What stands behind "#" in the page's address. */
export const addressBar: AddressBar = {
  read: () => location.hash,
  write(hash, replaces) {
    if (hash === location.hash) return;
    if (!replaces) location.hash = hash;
    // unlike a change of the history entry alone, this is heard by those who watch the address
    else location.replace(hash);
  },
  onChange(listener) {
    addEventListener('hashchange', listener);
    return toDisposable(() => removeEventListener('hashchange', listener));
  },
};
