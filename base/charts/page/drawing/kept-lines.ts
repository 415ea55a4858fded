import { systemClock } from '../../../core/common/clock';
import { host } from '../../../host/page/host';
import { LineStore } from '../../common/drawing/line-store';

let lines: LineStore | undefined;

/** The lines that are kept for the user, for all charts of the page. */
export function userLines(): LineStore {
  lines ??= new LineStore(host.privateStorage, () => systemClock.now());
  return lines;
}
