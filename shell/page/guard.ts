// Runs in every document of a window, also in those of sites from elsewhere. A browser's own keys, its menu and a file
// that is dropped beside its aim would load the terminal anew, close it or open a browser window.
import { keepBrowserOut } from './browser-keys';
import { keepWindows } from './own-windows';

keepWindows();

// last of all, whoever listens since: a key that the page has a use for is the page's
addEventListener(
  'keydown',
  () => {
    removeEventListener('keydown', keepBrowserOut);
    addEventListener('keydown', keepBrowserOut);
  },
  true,
);

const goesBack = (event: MouseEvent) => {
  if (event.button === 3 || event.button === 4) event.preventDefault();
};
addEventListener('mousedown', goesBack);
addEventListener('mouseup', goesBack);

addEventListener('contextmenu', (event) => {
  const target = event.composedPath()[0];
  const isField = target instanceof Element && target.closest('input, textarea, [contenteditable]');
  if (!isField && !String(getSelection())) event.preventDefault();
});

for (const type of ['dragover', 'drop'] as const) {
  addEventListener(type, (event) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });
}
