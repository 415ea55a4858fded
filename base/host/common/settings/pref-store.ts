import { deepClone } from '../../../core/common/objects';
import { processLog } from '../../../core/common/process-log';
import { isRecord } from '../../../core/common/trade/row';
import { type PreferenceGroup, PreferenceSetting } from '../../../core/common/vocabulary/preference-setting';
import type { SettingsStorage } from './storage';

type Values = Record<string, unknown>;

/**
 * What goes out without a question, what a key or a double click does, and what is shown, is each user's own choice, also
 * where several share a machine.
 */
const ownGroups = new Set<string>([
  ...['pbtradepopup', 'pbtradepopupConfig', 'fastTradeConfig', 'T0TradeConfig', 'pbtradeshortcuts'],
  ...['holdConfig', 'instrConfig', 'timeExport', 'isWatchQuote', 'stockquote', 'instrApprove'],
  ...['ExportSettingConfigObj', 'exportsSettingSConfigStore', 'msgremind', 'Query_RiskLog_Params'],
  ...['pbtradeAvailableChecks', 'level2PanelInfo', 'lv2PlusPanelInfo'],
]);

/** The user's preferences by group, completed by the defaults. */
export class PrefStore {
  constructor(
    private readonly storage: Pick<SettingsStorage, 'getItem' | 'setItem' | 'setPart'>,
    private readonly userId: () => unknown = () => '',
  ) {}

  getPref(group: PreferenceGroup | (string & {})): Values {
    const defaults = Object.hasOwn(PreferenceSetting, group) ? PreferenceSetting[group as PreferenceGroup] : {};
    return fill(this.stored(group), defaults);
  }

  /** Lists of choices, whose names begin with "__", are not the user's. */
  setPref(group: PreferenceGroup | (string & {}), values: Values): void {
    const own = Object.entries(values).filter(([key]) => !key.startsWith('__'));
    this.storage.setItem(null, this.nameOf(group), Object.fromEntries(own));
  }

  savePref(group: PreferenceGroup | (string & {}), key: string, value: unknown): void {
    const stored = this.storage.getItem(null, this.nameOf(group));
    const values = typeof stored === 'string' ? JSON.parse(stored) : stored;
    this.setPref(group, { ...(isRecord(values) ? values : {}), [key]: value });
  }

  /** Changes a part of a group, so that windows which change different parts of one don't undo each other's. */
  savePart(group: PreferenceGroup | (string & {}), part: readonly string[], value: unknown): void {
    // earlier versions stored texts
    if (typeof this.storage.getItem(null, this.nameOf(group)) === 'string') this.setPref(group, this.stored(group));
    this.storage.setPart(null, this.nameOf(group), part, value);
  }

  private nameOf(group: string): string {
    const id = this.userId();
    return id && ownGroups.has(group) ? `${group}_${id}` : group;
  }

  private stored(group: string): Values {
    try {
      const stored = this.storage.getItem(null, this.nameOf(group));
      const values = typeof stored === 'string' ? JSON.parse(stored) : stored;
      return isRecord(values) ? values : {};
    } catch (error) {
      processLog.warn('[PrefStore] unreadable, the defaults hold:', group, error);
      return {};
    }
  }
}

function fill(values: Values, defaults: unknown): Values {
  if (!isRecord(defaults)) return values;
  const filled = { ...values };
  for (const [key, value] of Object.entries(defaults)) {
    const own = filled[key];
    if (own === undefined || own === null) filled[key] = deepClone(value);
    else if (isRecord(own) && isRecord(value)) filled[key] = fill(own, value);
  }
  return filled;
}
