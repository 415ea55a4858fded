// A site whose frame has this name keeps to it: what would open a window of its own loads in the frame.
export const KEEPS_WINDOWS = 'keeps-windows';

const stays = new Set(['', '_self', '_parent', '_top']);

export function keepWindows(): void {
  if (window === window.top || window.name !== KEEPS_WINDOWS) return;
  const load = (address: string | URL) => {
    const url = URL.canParse(String(address), document.baseURI) && new URL(address, document.baseURI);
    if (url && /^https?:$/.test(url.protocol)) location.assign(url);
  };
  window.open = (address) => {
    if (address) load(address);
    // many open an empty one, and tell it later where to go
    return window;
  };
  const follow = (event: MouseEvent) => {
    const link = event.composedPath().find((one) => one instanceof HTMLAnchorElement && one.href);
    if (!(link instanceof HTMLAnchorElement) || event.defaultPrevented || event.button === 2) return;
    const { ctrlKey, metaKey, shiftKey, button } = event;
    if (stays.has(link.target) && !ctrlKey && !metaKey && !shiftKey && !button) return;
    event.preventDefault();
    load(link.href);
  };
  addEventListener('click', follow);
  addEventListener('auxclick', follow);
  addEventListener('submit', ({ target }) => {
    if (target instanceof HTMLFormElement && !stays.has(target.target)) target.target = '_self';
  });
}
