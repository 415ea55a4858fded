// The kit as one page that holds every control in every state. Each file of page/sections/ is a section of it.
//   node tests/e2e/kit/show.mjs FOLDER [SECTION]   builds it there and takes a picture of each section in both skins
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';

const pageFolder = join(import.meta.dirname, 'page');

/** Answers the page's address. */
export async function buildShow(folder) {
  const sections = readdirSync(join(pageFolder, 'sections')).map((file) => file.replace(/\.tsx$/, ''));
  // Numbered aliases, because a name such as price-controls is no identifier: at index 0 it is
  // imported as s0 and listed as 'price-controls': s0.
  const imports = sections.map((name, index) => `import * as s${index} from './sections/${name}';`);
  const list = sections.map((name, index) => `'${name}': s${index}`);
  // The entry exists only as text, so resolveDir tells where its relative imports start. The
  // stylesheets it imports end up in page.css beside page.js, which is the name the HTML links to.
  await build({
    stdin: {
      contents: `import { show } from './show';\n${imports.join('\n')}\nshow({ ${list.join(', ')} });`,
      resolveDir: pageFolder,
      loader: 'tsx',
    },
    outfile: join(folder, 'page.js'),
    bundle: true,
    jsx: 'automatic',
    logLevel: 'warning',
  });
  const html = '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="page.css"><div id="root"></div>';
  // The script comes after the div, since it looks for #root as soon as it runs.
  writeFileSync(join(folder, 'index.html'), `${html}<script src="page.js"></script>`);
  return `${pathToFileURL(join(folder, 'index.html'))}`;
}

async function takePictures(folder, only) {
  mkdirSync(folder, { recursive: true });
  const address = await buildShow(folder);
  // Loaded only here, so who imports buildShow alone needs no browser library.
  const { chromium } = await import('playwright-core');
  const browser = await chromium.launch({
    executablePath: process.env.NOVRA_CHROMIUM ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  });
  const page = await browser.newPage({ viewport: { width: 1200, height: 900 } });
  page.on('pageerror', (error) => console.error(error));
  for (const skin of ['dark', 'light']) {
    await page.goto(`${address}?skin=${skin}${only ? `&section=${only}` : ''}`);
    const sections = page.locator('.show-section');
    // all() doesn't wait for anything, so without this the list could be empty. An unknown SECTION
    // ends here in a timeout.
    await sections.first().waitFor();
    for (const section of await sections.all()) {
      const path = join(folder, `${await section.getAttribute('id')}-${skin}.png`);
      await section.screenshot({ path });
      console.log(path);
    }
  }
  await browser.close();
}

const [, script, folder, only] = process.argv;
// True only when node was started with this very file; an import takes no pictures.
if (script && import.meta.url === pathToFileURL(script).href) await takePictures(resolve(folder), only);
