/*
 * Draws one chooser for opening files, picking a folder and saving, and resolves with the paths.
 * The dialog's state is the folder shown and the entries chosen in it: open fetches a listing,
 * replaces the first and empties the second, and draw builds the rows from both. Clicks and keys
 * change the choice or call take, which either opens another folder, asks about replacing a file
 * or ends through finish. Cancelling ends there too, with no paths.
 */
import type { FileDialogOptions, FolderEntry, FolderView } from '../common/dialog';
import { element, openLayer } from './layer';

type Answer = { canceled: boolean; filePaths: string[]; filePath?: string };

export function chooseFiles(
  isSaving: boolean,
  options: FileDialogOptions,
  listFolder: (path: string) => Promise<FolderView>,
): Promise<Answer> {
  return new Promise((resolve) => {
    const { properties = [], filters = [] } = options;
    const wantsFolder = properties.includes('openDirectory');
    const many = properties.includes('multiSelections');
    let view: FolderView | undefined;
    let chosen: FolderEntry[] = [];

    const finish = (filePaths: string[]) => {
      layer.close();
      // An empty list is what marks a cancelled dialog, so an accepted one must pass at least one
      // path. filePath is filled in for saving alone.
      resolve({ canceled: !filePaths.length, filePaths, filePath: isSaving ? filePaths[0] : undefined });
    };
    const layer = openLayer(() => finish([]));
    const places = element('nav', {});
    const path = element('input', { type: 'text', ariaLabel: '文件夹' });
    const list = element('ul', { tabIndex: 0 });
    const name = element('input', { type: 'text', ariaLabel: '文件名' });
    const filter = element(
      'select',
      { hidden: filters.length < 2, onchange: () => draw() },
      filters.map((one) => element('option', { textContent: one.name })),
    );
    const word = options.buttonLabel ?? (isSaving ? '保存' : wantsFolder ? '选择文件夹' : '打开');
    const accept = element('button', { className: 'main', textContent: word, onclick: () => void take() });

    // Folders pass whatever the filter says, or there would be no way down to the files in them.
    // Endings are compared in lower case: png takes in Photo.PNG.
    const isWanted = (entry: FolderEntry) => {
      if (entry.name.startsWith('.') && !properties.includes('showHiddenFiles')) return false;
      if (entry.isFolder) return true;
      // Without filters the select has no options and its index is -1; the lookup then uses 0,
      // finds nothing and falls back to every file.
      const extensions = filters[Math.max(filter.selectedIndex, 0)]?.extensions ?? ['*'];
      const isMatch = extensions.some(
        (end) => end === '*' || entry.name.toLowerCase().endsWith(`.${end.toLowerCase()}`),
      );
      return !wantsFolder && isMatch;
    };

    // With a and b chosen, adding b again leaves a. Entries are compared as objects, which works
    // because the rows and the choice come from the same listing.
    const choose = (entry: FolderEntry, add: boolean) => {
      if (!add || !many) chosen = [entry];
      else chosen = chosen.includes(entry) ? chosen.filter((one) => one !== entry) : [...chosen, entry];
      if (isSaving && !entry.isFolder) name.value = entry.name;
      draw();
    };

    const draw = () => {
      const entries = (view?.entries ?? []).filter(isWanted);
      list.replaceChildren(...entries.map(row));
      const text = view?.error ?? (wantsFolder ? '没有子文件夹' : '没有可选的文件');
      if (!entries.length) list.append(element('li', { className: 'empty', textContent: text }));
      // Saving needs a name and opening needs a chosen file. Picking a folder needs neither, since
      // the folder shown can itself be the answer.
      accept.disabled = isSaving ? !name.value.trim() : !wantsFolder && !chosen.some((entry) => !entry.isFolder);
    };

    const row = (entry: FolderEntry) =>
      element(
        'li',
        {
          className: chosen.includes(entry) ? 'on' : '',
          onclick: (event) => choose(entry, event.ctrlKey || event.metaKey),
          ondblclick: () => void (entry.isFolder ? open(entry.path) : take()),
        },
        [
          element('i', { className: entry.isFolder ? 'folder' : 'file' }),
          element('span', { textContent: entry.name, title: entry.name }),
          element('span', { className: 'right', textContent: entry.isFolder ? '' : sizeText(entry.size) }),
          element('span', { className: 'right', textContent: timeText(entry.changed) }),
        ],
      );

    let asked = 0;
    const open = async (folder: string) => {
      // Each call takes a number. If A is opened as 1 and B as 2, A's late answer finds asked at 2
      // and is dropped, so a slow folder can't replace a newer one.
      const [own, before] = [++asked, path.value];
      const found = await listFolder(folder);
      // another one has been opened since
      if (own !== asked) return;
      // what is being typed stays as it is
      if (path.value === before && (view || !path.matches(':focus'))) path.value = found.path;
      // The choice must go with the old listing, or take could return entries from a folder that
      // is no longer shown.
      view = found;
      chosen = [];
      places.replaceChildren(
        ...view.places.map(([text, target]) =>
          element('button', { textContent: text, title: target, onclick: () => void open(target) }),
        ),
      );
      draw();
      list.scrollTop = 0;
    };

    const take = async () => {
      // a path that was typed and not opened yet is meant, and not the folder before it
      const typed = path.value.trim();
      // Opening files stops after the typed folder is listed, because nothing in it is chosen yet.
      // Picking a folder and saving go on with it.
      if (typed && typed !== view?.path) {
        await open(typed);
        if (!wantsFolder && !isSaving) return;
      }
      // The wait above may have ended in an error, been overtaken by another folder or seen more
      // typing; then the field and the view disagree and nothing is accepted.
      if (!view || view.error || (typed && path.value.trim() !== view.path)) return;
      if (!isSaving) {
        const files = chosen.filter((entry) => entry.isFolder === wantsFolder).map((entry) => entry.path);
        // With no folder chosen, the one shown is the answer. When opening files, a choice of
        // folders alone leads into the first of them.
        if (files.length || wantsFolder) finish(files.length ? files : [view.path]);
        else if (chosen[0]) await open(chosen[0].path);
        return;
      }
      const wanted = withExtension(name.value.trim(), filters[Math.max(0, filter.selectedIndex)]?.extensions[0]);
      // A separator in the name would lead out of the folder shown, where the check for an
      // existing file doesn't look.
      if (!wanted || /[\\/]/.test(wanted)) return;
      // Looks through the whole listing, so a file that the filter or the dot rule hides counts as
      // well.
      const isThere = view.entries.some((entry) => entry.name === wanted);
      // The first take remembers the name and turns the button into a question; a second one with
      // the same name goes through.
      if (isThere && accept.dataset['asked'] !== wanted) {
        accept.dataset['asked'] = wanted;
        accept.textContent = '文件已存在，替换';
        return;
      }
      // One trailing separator is cut before joining: both / and /home give a single one before
      // the name.
      finish([`${view.path.replace(/[\\/]$/, '')}${view.separator}${wanted}`]);
    };

    path.onkeydown = (event) => void (event.key === 'Enter' && open(path.value));
    name.onkeydown = (event) => void (event.key === 'Enter' && take());
    name.oninput = () => {
      accept.textContent = word;
      accept.disabled = !name.value.trim();
    };
    list.onkeydown = (event) => {
      const entries = (view?.entries ?? []).filter(isWanted);
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      // Nothing chosen gives -1, so Down starts at the first row, and Up is held at 0 and lands
      // there too. In an empty list the index stays -1 and next is undefined.
      const at = entries.indexOf(chosen.at(-1) as FolderEntry);
      const next = step && entries[Math.min(Math.max(at + step, 0), entries.length - 1)];
      if (next) {
        choose(next, false);
        // Looked up after choose, which has rebuilt the rows; they stand in the order of entries.
        list.children[entries.indexOf(next)]?.scrollIntoView({ block: 'nearest' });
        event.preventDefault();
      }
      // an Enter that is still held has opened the dialog, or a folder
      if (event.key === 'Enter' && !event.repeat)
        void (chosen[0]?.isFolder && !wantsFolder ? open(chosen[0].path) : take());
      // Heard on the list alone, so Backspace in the text fields still deletes.
      if (event.key === 'Backspace' && view) void open(view.parent);
    };

    const title = options.title ?? (isSaving ? '另存为' : wantsFolder ? '选择文件夹' : '打开文件');
    const up = element('button', { textContent: '上一级', onclick: () => view && void open(view.parent) });
    layer.show(
      element('section', { className: 'box wide', role: 'dialog', ariaModal: 'true' }, [
        element('header', { textContent: title }),
        element('div', { className: 'files' }, [
          places,
          element('div', { className: 'list' }, [element('div', { className: 'path' }, [up, path]), list]),
        ]),
        element('div', { className: 'name', hidden: !isSaving && filters.length < 2 }, [
          element('span', { textContent: '文件名', hidden: !isSaving }),
          isSaving ? name : '',
          filter,
        ]),
        element('footer', {}, [accept, element('button', { textContent: '取消', onclick: () => finish([]) })]),
      ]),
    );
    const given = options.defaultPath ?? '';
    // For saving, /home/a/notes.txt splits into /home/a/ and notes.txt, and a bare name leaves the
    // folder empty. Otherwise the whole path is taken as the folder.
    const [, folder = '', file = ''] = isSaving ? (/^(.*[\\/])?([^\\/]*)$/.exec(given) ?? []) : ['', given];
    name.value = file;
    // The name is set before this, as the draw at the end of open reads it to enable the button.
    // Focus stays in the path field if somebody is already there.
    void open(folder).then(() => path.matches(':focus') || (isSaving ? name : list).focus());
  });
}

/**
 * With txt, notes becomes notes.txt, while notes.md and .profile stay as they are because they
 * already end in a dot and more.
 */
function withExtension(name: string, extension: string | undefined): string {
  return !name || !extension || extension === '*' || /\.[^.]+$/.test(name) ? name : `${name}.${extension}`;
}

/**
 * Kilobytes are rounded up: 1023 gives 1023 B, 1025 gives 2 KB and 1572864 gives 1.5 MB.
 */
function sizeText(size: number): string {
  return size < 1024
    ? `${size} B`
    : size < 1 << 20
      ? `${Math.ceil(size / 1024)} KB`
      : `${(size / (1 << 20)).toFixed(1)} MB`;
}

/**
 * toISOString writes UTC, so the time is first moved by the local offset. At UTC+8 the offset is
 * -480 minutes, and subtracting it adds eight hours. The first 16 characters end at the minutes.
 */
function timeText(time: number): string {
  return new Date(time - new Date(time).getTimezoneOffset() * 60_000).toISOString().slice(0, 16).replace('T', ' ');
}
