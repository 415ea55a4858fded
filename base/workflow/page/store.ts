import type { ConfigMirror } from '../../../shared/common/mirror';
import type { Api } from '../../backend/common/api';
import type { CacheStore } from '../../backend/common/base-info/cache-store';
import { MSG_EVENTS } from '../../backend/common/msg-events';
import type { MsgManager } from '../../backend/common/msg-manager';
import type { SessionRecord } from '../../backend/common/session-record';
import { systemClock } from '../../core/common/clock';
import { isRecord, type TradeRow } from '../../core/common/trade/row';
import type { Host } from '../../host/page/host';
import { WorkflowStore as Store } from '../common/workflow-store';
import { WorkflowView } from '../common/workflow-view';

/** Where the user's choices are kept. Stored settings know them by this name. */
const CHOICES = 'workflowNextSelected';
const SILENT = 'noLongerRemindWorkFlow';
const POPUPS = 'pbtradepopupConfig';

/** Questions that the user can do without. */
export type WorkflowTip = 'transferFlowTip' | 'offlineTip' | 'divergenceConfirmTip';

/** What the screens of the workflows need of the window. */
export interface WorkflowScreens {
  /** The products that the user trades. */
  assets(): readonly TradeRow[];
  asks(tip: WorkflowTip): boolean;
  setAsks(tip: WorkflowTip, isAsked: boolean): void;
  /** Whether the popup opens by itself when the user fills in an order. */
  opensItself(): boolean;
  setOpensItself(isOpened: boolean): void;
}

// The page's own. They are there as soon as the page of the trading window or of a view has begun.
export let WorkflowStore: Store;
export let screens: WorkflowScreens;
export const workflowView = new WorkflowView();

/** Once, before anything is drawn. */
export function offerWorkflowStore(store: Store, parts: WorkflowScreens): void {
  WorkflowStore = store;
  screens = parts;
}

export interface WorkflowParts {
  readonly api: Api;
  readonly cache: CacheStore;
  readonly messages: Pick<MsgManager, 'on'>;
  readonly user: SessionRecord;
  readonly config: Pick<ConfigMirror, 'getPrivate' | 'setPrivate' | 'onChange'>;
  readonly host: Pick<Host, 'prefs' | 'storage'>;
}

export function offerWorkflows({ api, cache, messages, user, config, host }: WorkflowParts): void {
  const store = new Store({
    ...{ clock: systemClock, cache, uid: () => user.PB_USERINFO.uid },
    callLBM: (funcid, params, options) => api.callLBMAsync(funcid, params, { ...options, isQuery: true }),
    choices: {
      read: () => config.getPrivate(CHOICES),
      write: (choices) => config.setPrivate(CHOICES, choices),
      onChange: (listener) => config.onChange(({ key }) => key === CHOICES && listener()),
    },
    onDataChange: (listener) => messages.on(MSG_EVENTS.dataChange, listener),
    onLineBack: (listener) => messages.on(MSG_EVENTS.lineBack, listener),
  });
  const switches = () => {
    const { workflow } = host.prefs.getPref(POPUPS);
    return (isRecord(workflow) ? workflow : {}) as Record<string, { value?: boolean } | undefined>;
  };
  offerWorkflowStore(store, {
    assets() {
      const traded = new Set(user.PB_CANTRADEPID.map(Number));
      return cache.getAllAsset().filter(({ projectid }) => traded.has(Number(projectid))) as unknown as TradeRow[];
    },
    asks: (tip) => switches()[tip]?.value !== false,
    setAsks: (tip, value) => host.prefs.savePart(POPUPS, ['workflow', tip, 'value'], value),
    opensItself: () => !host.storage.getItemPrivate(null, SILENT),
    setOpensItself: (isOpened) => host.storage.setItemPrivate(null, SILENT, !isOpened),
  });
}
