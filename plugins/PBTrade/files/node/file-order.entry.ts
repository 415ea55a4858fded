import { FileCodeEvent, WK_SUBTOPIC } from '@ob/trade';
import { orderDesk } from '../common/file-desks';
import { serveFiles } from './file-worker';

const { base, thread } = serveFiles(orderDesk, FileCodeEvent.change);
base.onSend(WK_SUBTOPIC.WKFileOrder.EndLineBreak, (isOn) => {
  thread.endLineBreak = isOn === true;
});
// the page's first messages follow at once
void base.init();
