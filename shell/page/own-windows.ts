// A site whose frame has this name keeps to it: what would open a window of its own loads in the frame. With ":HOST" behind
// the name only what comes from there does, and everything else opens as from any site.
export const KEEPS_WINDOWS = 'keeps-windows';

const stays = new Set(['', '_self', '_parent', '_top']);

export function keepWindows(): void {
  const [name, ...parts] = window.name.split(':');
  if (window === window.top || name !== KEEPS_WINDOWS) return;
  const host = parts.join(':');
  const urlOf = (address: string | URL) =>
    URL.canParse(String(address), document.baseURI) ? new URL(address, document.baseURI) : undefined;
  const isKept = (address: string | URL) => !host || urlOf(address)?.host === host;
  const load = (address: string | URL) => {
    const url = urlOf(address);
    if (url && /^https?:$/.test(url.protocol)) location.assign(url);
  };
  const { open } = window;
  window.open = (address, ...more) => {
    if (address && !isKept(address)) return open.call(window, address, ...more);
    if (address) load(address);
    // many open an empty one, and tell it later where to go
    return window;
  };
  const follow = (event: MouseEvent) => {
    const link = event.composedPath().find((one) => one instanceof HTMLAnchorElement && one.href);
    if (!(link instanceof HTMLAnchorElement) || event.defaultPrevented || event.button === 2) return;
    const { ctrlKey, metaKey, shiftKey, button } = event;
    if (stays.has(link.target) && !ctrlKey && !metaKey && !shiftKey && !button) return;
    if (!isKept(link.href)) return;
    event.preventDefault();
    load(link.href);
  };
  addEventListener('click', follow);
  addEventListener('auxclick', follow);
  addEventListener('submit', ({ target }) => {
    if (!(target instanceof HTMLFormElement) || stays.has(target.target) || !isKept(target.action)) return;
    target.target = '_self';
  });
}
