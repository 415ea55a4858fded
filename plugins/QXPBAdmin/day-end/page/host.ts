/*
 * Binds the day-end logic to the running client, giving it the clock, server calls, system dates,
 * messages and private storage it works with.
 */
import { firmClock, host, User } from '@ob/renderer';
import { ShowMessageBox, Types } from '@ob/ui';
import { formDefinitionApi, getSysVarValue } from '../../page/admin-host';
import { DayEnd } from '../common/day-end';
import type { DayEndHost } from '../common/steps';

export const dayEndHost: DayEndHost = {
  clock: firmClock,
  call: formDefinitionApi.callLBMAsync,
  // Two blank ids would be equal, so the first test keeps a session without a logout id from
  // counting as over.
  isOver: () => User.logoutSessionId !== '' && User.logoutSessionId === User.PB_GPARAMS.g_sessionid,
  today: () => getSysVarValue('@sysdate'),
  nextDay: () => getSysVarValue('@orderdate'),
  newTicks: () => new Types.Grid.Selected(),
  notice: (text) => void ShowMessageBox('提示', text),
  kept: host.privateStorage,
};

/** What runs goes on while its user looks at another page. */
export const dayEnd = new DayEnd(dayEndHost);
