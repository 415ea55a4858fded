/*
 * Replaces the contents of the page's loader with the code, description and address of a failed
 * load, if the query string holds one.
 */
import { readFailedLoad } from '../common/fail-load';

const failed = readFailedLoad(location.search);
if (failed) {
  const line = (className: string, text: string) =>
    Object.assign(document.createElement('div'), { className, textContent: text });
  document
    .querySelector('.loader-wrap')
    ?.replaceChildren(line('load-error', `[${failed.code}]${failed.description}`), line('load-url', failed.url));
}
