/** Adds a style sheet or a script to the page, once for its address and once for its id. Resolves when it is loaded, and
 * with the fault when it isn't. */
export function loadResource(url: string, kind?: 'link' | 'script', id?: string): Promise<Event | undefined> {
  const isStyle = (kind ?? (/\.css($|\?)/.test(url) ? 'link' : 'script')) === 'link';
  const all = [...document.querySelectorAll('link[href], script[src]')];
  const isThere = all.some((element) => (element.getAttribute('href') ?? element.getAttribute('src')) === url);
  if (isThere || (id && document.getElementById(id))) return Promise.resolve(undefined);
  const element = isStyle
    ? Object.assign(document.createElement('link'), { rel: 'stylesheet', href: url })
    : Object.assign(document.createElement('script'), { src: url });
  if (id) element.id = id;
  return new Promise((resolve) => {
    element.addEventListener('load', () => resolve(undefined));
    element.addEventListener('error', resolve);
    document.head.append(element);
  });
}

/** The skin's colour of that name ("red01"), for what is drawn without styles. A shade that it lacks is the first one. */
export function getThemeColor(name: string, variant = ''): string {
  const style = getComputedStyle(document.documentElement);
  const value = (color: string) => style.getPropertyValue(`--tm-${color}`).trim();
  return value(name + variant) || value(name.replace(/\d*$/, '01'));
}
