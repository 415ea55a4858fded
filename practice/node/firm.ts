import type { Clock } from '../../base/core/common/clock';
import { Exchange } from '../common/exchange/exchange';
import { noticeOf } from '../common/exchange/notices';
import type { Faults } from '../common/faults';
import { Prices } from '../common/prices';
import { randomOf } from '../common/random';
import { Securities } from '../common/securities';
import { seedProjects } from '../common/seed-projects';
import { DEALER } from '../common/seed-users';
import { ClientSettings } from './client-settings';
import { Logins } from './logins';
import { Pushes } from './pushes';

/** What all sites of the practice firm share. */
export type Firm = ReturnType<typeof createFirm>;

export function createFirm({
  clock,
  folder,
  seed,
  faults,
}: {
  clock: Clock;
  folder: string;
  seed: number;
  faults: Faults;
}) {
  const logins = new Logins();
  const pushes = new Pushes(clock, logins, faults);
  const securities = new Securities(clock.now(), seed);
  const prices = new Prices(clock);
  const projects = seedProjects();
  const exchange = new Exchange({
    ...{ clock, securities, prices, projects, random: randomOf(seed), trader: DEALER },
    publish(changes) {
      pushes.publish(changes);
      for (const notice of changes.map(noticeOf)) if (notice) pushes.notify(notice);
    },
  });
  return { clock, logins, settings: new ClientSettings(folder), pushes, securities, prices, projects, exchange };
}
