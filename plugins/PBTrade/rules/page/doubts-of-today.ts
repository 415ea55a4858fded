import { host, serverClock } from '@ob/renderer';
import { type KeptDoubts, keptDoubts } from '@ob/trade';

/** What may have been done today, in the settings of this page's user. `business`: those of others are theirs. */
export const doubtsOfToday = (business: string): KeptDoubts =>
  keptDoubts(
    host.privateStorage,
    () => serverClock.dayToKeep,
    business,
    (day) => serverClock.mayBeToday(day),
  );
