import { countSending, systemClock } from '@ob/trade';
import { GridSelected, tellOutcomes, toast } from '@ob/ui';
import { recordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { foMonitor } from '../../files/page/file-orders';
import { hedgeService } from '../../hedges/page/hedge-service';
import { cancelAtOnce, cancelTips, isBeingCancelled } from '../../workflow/page/cancel-instructions';
import { DeskCancels } from '../common/desk-cancels';
import { keepAwaited } from './awaited-cancels';
import { type FastDesk, orderEnds } from './fast-host';
import { canCancel } from './open-orders';

/** The cancel keys of a desk, and the locks of its list. */
export class FastCancel extends DeskCancels {
  constructor(
    desk: FastDesk,
    readonly ticks = new GridSelected(),
  ) {
    const { trade, late, settings, screen } = desk;
    super({
      ...{ clock: systemClock, cache: tradeCacheStore, recent: tradeRequestService.recent, ends: orderEnds },
      ...{ trade, late, ticks, canCancel, isBeingCancelled, cancelAtOnce, tipsOf: cancelTips, recordsNote, toast },
      projectid: () => desk.account?.['projectid'],
      isByBatch: () => settings.isOn('cancleByWthOrPch'),
      keepAwaited: (count) => keepAwaited(screen.id, count),
      sending: () =>
        [countSending() && '表格导入', foMonitor.unfinished.processing && '文件单'].filter(
          (name) => typeof name === 'string',
        ),
      hedgesOf: (projectid) => hedgeService.unfinishedOf(projectid),
      tellOutcomes: (outcomes) => void tellOutcomes('撤单', outcomes),
    });
  }
}
