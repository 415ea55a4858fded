import { type TradeRow, textOf } from '../common/trade/row';
import { Constants } from '../common/vocabulary/constants';
import { names } from '../common/vocabulary/names';
import { PBDicts } from '../common/vocabulary/pbdicts';

/** The sounds that a user can choose for notices. */
export const Sound = names(
  'error',
  'important',
  'info',
  'msg',
  'urgent',
  'warning',
  'notify_1',
  'notify_2',
  'notify_3',
  'notify_4',
  'notify_5',
  'notify_6',
  'notify_7',
  'notify_8',
  'notify_9',
  'notify_10',
  'notify_11',
);
export type Sound = keyof typeof Sound;

/** The sound that a user set for notices of a type. */
export type SoundSetting = (noticeType: number) => string | undefined;

/** The sound for some notices, which is that of the first. */
export function soundOf(notices: readonly TradeRow[], setting: SoundSetting): Sound | undefined {
  const type = Constants.notice_sub_type_to_type[textOf(notices[0]?.[PBDicts.FN_NOTICE_SUB_TYPE])];
  const name = type === undefined ? undefined : setting(type);
  return name && Object.hasOwn(Sound, name) ? (name as Sound) : undefined;
}
