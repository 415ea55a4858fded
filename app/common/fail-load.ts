export interface FailedLoad {
  code: string;
  description: string;
  url: string;
}

/** What the placeholder page was told of a page that could not be loaded; nothing for any other query. */
export function readFailedLoad(search: string): FailedLoad | undefined {
  const query = new Map<string, string | null>();
  try {
    for (const part of search.replace(/^\?/, '').split('&')) {
      const [key = '', value] = part.split('=').map(decodeURIComponent);
      query.set(key, value || null);
    }
  } catch {
    return undefined;
  }
  if (query.get('type') !== 'fail-load') return undefined;
  return {
    code: query.get('errorCode') ?? '',
    description: query.get('errorDescription') ?? '',
    url: query.get('validatedURL') ?? '',
  };
}
