import { type Answer, errorOf, toDataset } from '../dataset';
import { SchemeStatus } from '../vocabulary/codes/instructions';
import { PB_LBM } from '../vocabulary/function-ids';
import { PBDicts } from '../vocabulary/pbdicts';
import type { TradeRow } from './row';

const keys = [
  'schemeid',
  'schemename',
  'opendate',
  'opentime',
  'modifydate',
  'modifyoperid',
  'openoperid',
  'projectid',
  'status',
];

export interface SchemeServices {
  call(funcid: number, params: Record<string, unknown>): Promise<Answer>;
  /** The notice centre, which tells the user what came of a request. */
  sendMsgToNotice(request: TradeRow, answer: Answer): void;
  /** The user who opens schemes that name nobody. */
  uid: unknown;
}

/** Changes a holding group on the back end, and gives its answer. A failed one rejects the promise, as it stands. */
export async function managerSchemeInfo(action: unknown, scheme: TradeRow, services: SchemeServices): Promise<Answer> {
  const answer = await services.call(PB_LBM.SCHEME_MANAGER_FUNC, schemeParams(action, scheme, services.uid));
  services.sendMsgToNotice({ action, schemeInfo: scheme }, answer);
  if (errorOf(answer)) throw answer;
  return answer;
}

export function schemeParams(action: unknown, scheme: TradeRow, uid: unknown): Record<string, unknown> {
  const row = [
    scheme[PBDicts.FN_SCHEMEID],
    scheme[PBDicts.FN_SCHEMENAME] || '',
    scheme[PBDicts.FN_SCHEME_OPENDATE] || 0,
    scheme[PBDicts.FN_SCHEME_OPENTIME] || 0,
    scheme[PBDicts.FN_SCHEME_MODIFY_DATE] || 0,
    scheme[PBDicts.FN_SCHEME_MODIFY_OPERID] || 0,
    scheme[PBDicts.FN_SCHEME_OPEN_OPERID] || uid,
    scheme[PBDicts.FN_PROJECTID],
    Number(scheme[PBDicts.FN_SCHEME_STATUS] || SchemeStatus.Normal),
  ];
  return { action, parampack: toDataset(keys, [row]) };
}
