import { MsgManager } from '@ob/renderer';
import { Dict, PBDicts as F, PB_MSG } from '@ob/trade';
import { toast } from '@ob/ui';

const { ERROR } = PB_MSG.NOTICE_SUB_TYPE;

/** What a service has to tell that acts for a user: he reads it now, or finds it in the notice centre when he is back. */
export function tellTrouble(content: string): void {
  toast({ type: 'warning', duration: 10_000, content });
  MsgManager.sendNotice('instr', ERROR, { [F.FN_TITLE]: Dict.notice_sub_type[ERROR], [F.FN_REMARK]: content });
}
