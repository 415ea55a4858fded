import type { LbmOptions } from '../../backend/common/api';
import type { LbmResult } from '../../backend/common/calls';
import { SentOnce } from '../../backend/common/sent-once';
import { api } from '../../backend/page/backend';
import { confirm } from '../../ui/page/kit/confirm';

const AGAIN = '上一次相同的提交没有收到应答，可能已经生效。请先核对，确定再次提交？';
const changes = new SentOnce(() => confirm({ message: AGAIN, confirmText: '再次提交' }));

/** Has the firm change what a user has filled in. After a silence the same thing isn't sent again unasked. */
export const sendChange = (funcid: number, params: object, options?: LbmOptions): Promise<LbmResult> =>
  changes.send(funcid, params, () => api.callLBMAsync(funcid, params, options));
