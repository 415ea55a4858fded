/** A script that failed stays failed under its address, so another attempt needs another one. */
export async function runScript(url: string, attempt: number): Promise<void> {
  await import(/* @vite-ignore */ attempt ? `${url}?attempt=${attempt}` : url);
}

export function addStyle(url: string): void {
  const links = [...document.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')];
  if (links.some((link) => link.getAttribute('href') === url)) return;
  const link = document.createElement('link');
  link.rel = 'stylesheet';
  link.href = url;
  document.head.append(link);
}
