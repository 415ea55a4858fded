import { action, makeObservable, observableRef, runInAction } from 'mobx';
import { type FastSettings, type SettingFault, type SettingValues, settingFault } from './fast-settings';
import { SAVED } from './settings-fields';

const SOURCE = 'quote_source';

/** What a trader changes in the settings dialog. Nothing of it holds before it is saved. */
export class SettingsDraft {
  values: SettingValues;
  group: string;
  fault: SettingFault | undefined = undefined;
  private hasLeft = false;

  constructor(readonly settings: FastSettings) {
    this.values = settings.values;
    this.group = settings.ownGroups[0]!.id;
    makeObservable(this, {
      ...{ values: observableRef, group: observableRef, fault: observableRef },
      ...{ change: action, open: action },
    });
  }

  open(group: string): void {
    this.group = group;
  }

  /** What is locked follows from the account, and is none of the user's changes. */
  valueOf(field: string): string {
    const { settings } = this;
    return (settings.locked.has(field) ? settings.values : this.values)[field] ?? '';
  }

  change(field: string, value: string): void {
    this.values = { ...this.values, [field]: value };
    this.fault = undefined;
  }

  /** The dialog is closed: what a price source answers from now on saves nothing any more. */
  leave(): void {
    this.hasLeft = true;
  }

  /**
   * False: something is wrong, and the user stands where he can mend it. `enter` says why another price source can't be
   * had; '' where it can.
   */
  async save(enter: (source: string) => Promise<string>): Promise<boolean> {
    const { settings, values } = this;
    const isGood = (fault: SettingFault | undefined) => {
      runInAction(() => Object.assign(this, { fault, group: fault?.group ?? this.group }));
      return !fault;
    };
    if (!isGood(settingFault(settings.ownGroups, values, settings.mostFavourites))) return false;
    const source = values[SOURCE] ?? '';
    const refusal = source === settings.values[SOURCE] ? '' : await enter(source);
    if (this.hasLeft) return false;
    const group = settings.ownGroups.find(({ fields }) => fields.some(({ field }) => field === SOURCE))?.id ?? '';
    if (refusal && !isGood({ message: `行情源登录失败，设置未保存：${refusal}`, group, fields: [SOURCE] }))
      return false;
    // the user has gone on while the source answered
    if (this.values !== values) return this.save(enter);
    const changed = Object.entries(values).filter(
      ([field, value]) => value !== settings.values[field] && !settings.locked.has(field),
    );
    settings.apply({ ...Object.fromEntries(changed), [SAVED]: '1' });
    return true;
  }
}
