// Pages may get files of other servers from this machine.
import type { BrowserEvent, Chromium } from './chromium';

/** The file that an address stands for, "refused" when it must not be shown, nothing when the page shall fetch it. */
export type CachedFile = (url: string) => Promise<{ body: Buffer; type: string } | 'refused' | undefined>;

export const requestPaused = 'Fetch.requestPaused';

/** Chromium asks before it fetches a script, a style, a picture or a film. */
export const askBeforeFetch = {
  patterns: ['Script', 'Stylesheet', 'Image', 'Media'].map((resourceType) => ({ urlPattern: 'http*', resourceType })),
};

export async function answerFetch(browser: Chromium, { params, sessionId }: BrowserEvent, find: CachedFile) {
  const { requestId, request } = params as { requestId: string; request: { url: string } };
  const file = await find(request.url).catch(() => undefined);
  const answer = (method: string, more: object = {}) =>
    browser.send(method, { requestId, ...more }, sessionId).catch(() => {});
  if (!file) return answer('Fetch.continueRequest');
  if (file === 'refused') return answer('Fetch.failRequest', { errorReason: 'Failed' });
  const headers = { 'Content-Type': file.type, 'Access-Control-Allow-Origin': '*' };
  return answer('Fetch.fulfillRequest', {
    responseCode: 200,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    body: file.body.toString('base64'),
  });
}
