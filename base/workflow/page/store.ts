import type { ConfigMirror } from '../../../shared/common/mirror';
import type { Api } from '../../backend/common/api';
import type { CacheStore } from '../../backend/common/base-info/cache-store';
import { MSG_EVENTS } from '../../backend/common/msg-events';
import type { MsgManager } from '../../backend/common/msg-manager';
import type { SessionRecord } from '../../backend/common/session-record';
import { systemClock } from '../../core/common/clock';
import { WorkflowStore as Store } from '../common/workflow-store';

/** Where the user's choices are kept. Stored settings know them by this name. */
const CHOICES = 'workflowNextSelected';

/** The page's own. It is there as soon as the page of the trading window or of a view has begun. */
export let WorkflowStore: Store;

export interface WorkflowParts {
  readonly api: Api;
  readonly cache: CacheStore;
  readonly messages: Pick<MsgManager, 'on'>;
  readonly user: SessionRecord;
  readonly config: Pick<ConfigMirror, 'getPrivate' | 'setPrivate' | 'onChange'>;
}

/** Once, before anything is drawn. */
export function offerWorkflows({ api, cache, messages, user, config }: WorkflowParts): void {
  WorkflowStore = new Store({
    ...{ clock: systemClock, cache, uid: () => user.PB_USERINFO.uid },
    callLBM: (funcid, params, options) => api.callLBMAsync(funcid, params, options),
    choices: {
      read: () => config.getPrivate(CHOICES),
      write: (choices) => config.setPrivate(CHOICES, choices),
      onChange: (listener) => config.onChange(({ key }) => key === CHOICES && listener()),
    },
    onDataChange: (listener) => messages.on(MSG_EVENTS.dataChange, listener),
  });
}
