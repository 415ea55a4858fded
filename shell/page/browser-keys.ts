const edits = /^[acvxyz]$/;
const zooms = /^[-+=0]$/;

/** The browser has a use of its own for many keys that a page leaves alone. None of them does a terminal any good. */
export function keepBrowserOut(event: KeyboardEvent): void {
  if (event.defaultPrevented) return;
  const { key, altKey } = event;
  const command = event.ctrlKey || event.metaKey;
  const isBrowsers =
    /^(F\d+|Browser\w+)$/.test(key) ||
    (command && key.length === 1 && !edits.test(key.toLowerCase()) && !zooms.test(key)) ||
    (altKey && !command && /^(Arrow(Left|Right)|Home)$/.test(key));
  if (isBrowsers) event.preventDefault();
}
