import type { Clock } from '../../base/core/common/clock';
import { ClientSettings } from './client-settings';
import { Logins } from './logins';

/** What all sites of the practice firm share. */
export interface Firm {
  readonly clock: Clock;
  readonly logins: Logins;
  readonly settings: ClientSettings;
}

export function createFirm(clock: Clock, folder: string): Firm {
  return { clock, logins: new Logins(), settings: new ClientSettings(folder) };
}
