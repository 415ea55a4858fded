import { action, makeObservable, observableRef } from 'mobx';
import { type FastSettings, type SettingFault, type SettingValues, settingFault } from './fast-settings';
import { SAVED } from './settings-fields';

/** What a trader changes in the settings dialog. Nothing of it holds before it is saved. */
export class SettingsDraft {
  values: SettingValues;
  group: string;
  fault: SettingFault | undefined = undefined;

  constructor(readonly settings: FastSettings) {
    this.values = settings.values;
    this.group = settings.ownGroups[0]!.id;
    makeObservable(this, {
      ...{ values: observableRef, group: observableRef, fault: observableRef },
      ...{ change: action, open: action, save: action },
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

  /** False: something is wrong, and the user stands where he can mend it. */
  save(): boolean {
    const { settings, values } = this;
    this.fault = settingFault(settings.ownGroups, values, settings.mostFavourites);
    if (this.fault) {
      this.group = this.fault.group;
      return false;
    }
    const changed = Object.entries(values).filter(
      ([field, value]) => value !== settings.values[field] && !settings.locked.has(field),
    );
    settings.apply({ ...Object.fromEntries(changed), [SAVED]: '1' });
    return true;
  }
}
