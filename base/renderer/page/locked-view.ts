import { baseTopics } from '../../host/common/view-messages';
import type { ViewApi } from '../../host/page/view-api';

/** While its user has locked the window, a view shows nothing and hears no keys either: it may have a window of its own. */
export function coverWhileLocked(viewApi: ViewApi): void {
  const { body, documentElement: page } = document;
  const cover = document.createElement('div');
  cover.className = 'locked-view';
  cover.role = 'alert';
  cover.textContent = '交易已锁定，请在主窗口解锁';
  const keepOut = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  viewApi.on(baseTopics.tradeLock, ({ payload }) => {
    const isLocked = payload === true;
    page.classList.toggle('is-locked', isLocked);
    body.inert = isLocked;
    if (isLocked) page.append(cover);
    else cover.remove();
    removeEventListener('keydown', keepOut, true);
    if (isLocked) addEventListener('keydown', keepOut, true);
  });
  // it may have been opened, or loaded anew, meanwhile
  void viewApi.request(baseTopics.tradeLock);
}
