// Addresses and their queries. Pages load the application's own files from `ob://` addresses, which the main process
// serves under "/ob/" beside the pages themselves.

export type UrlParams = Record<string, unknown>;

/**
 * The address with each parameter in its query: missing values as "", others that are no text as JSON. One that is
 * there already stays beside the new one, unless it is to be replaced. A fragment stays at the end.
 */
export function appendUrlQuery(url: string, params?: UrlParams, replace = false): string {
  if (!url || !params) return url;
  const [, path = '', query = '', fragment = ''] = /^([^?#]*)(\?[^#]*)?(#.*)?$/s.exec(url) ?? [];
  const search = new URLSearchParams(query);
  for (const [name, value] of Object.entries(params)) {
    if (replace) search.set(name, paramText(value));
    else search.append(name, paramText(value));
  }
  const text = String(search);
  return path + (text && `?${text}`) + fragment;
}

/** `appendUrlQuery` for plugins, which also hand in file paths: an address without a ":" is taken for one. */
export function urlFormat(url: string, params?: UrlParams, replace = false): string {
  if (!url || !params) return url;
  return appendUrlQuery(url.includes(':') ? url : toFileUri(url), params, replace);
}

/** The file URL of a path; what is relative starts at the root. */
export function toFileUri(path: string): string {
  const slashed = /^[a-z]:[\\/]/i.test(path) ? path.replaceAll('\\', '/') : path;
  const encoded = slashed.replace(/[%?#\\]/g, encodeURIComponent);
  return new URL(encoded.replace(/^\/*/, '/'), 'file:///').href;
}

export function toObUrl(path = ''): string {
  return path ? `ob://${path}` : 'ob:///';
}

/** What a page can load: an `ob://` address as the path that it is served under, any other address as it is. */
export function toLoadableUrl(address: string): string {
  return address.replace(/^ob:\/\/+/, '/ob/');
}

/** "a=1&b=2" in the order of the keys. Only values are encoded. */
export function searchParamsToString(params: unknown): string {
  if (typeof params !== 'object' || params === null) return '';
  return Object.entries(params)
    .map(([name, value]) => `${name}=${encodeURIComponent(paramText(value))}`)
    .join('&');
}

/** The parameters of a query that begins with "?"; those of the page when none is given. */
export function getUrlParams(query = pageQuery()): Record<string, string> {
  const pairs = query.slice(1).split('&').filter(Boolean);
  return Object.fromEntries(
    pairs.map((pair) => pair.split('=').map(decode)).map(([name, value = '']) => [name, value]),
  );
}

function pageQuery(): string {
  return (globalThis as { location?: { search: string } }).location?.search ?? '';
}

function paramText(value: unknown): string {
  if (value === null || value === undefined) return '';
  return typeof value === 'string' ? value : JSON.stringify(value);
}

/** Somebody else's query may hold a "%" that encodes nothing. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
