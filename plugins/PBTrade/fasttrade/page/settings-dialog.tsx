/*
 * Opens the settings of a fast trading desk in a popup and edits them through a draft. Controls
 * write into the draft, Save passes it on, and a fault keeps the popup open and marks the fields
 * concerned. The account is different: it changes on the desk at once, so its former state is
 * remembered on opening and given back unless the settings were saved.
 */
import { LangUtil, splitList } from '@ob/trade';
import {
  FormRow,
  Icon,
  NumberField,
  type OpenPopup,
  Popup,
  Select,
  Switch,
  TabStrip,
  TextAreaField,
  TreeField,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { menuCaption } from '../../data/page/user';
import { enterSource } from '../../level2/page/price-sources';
import { SettingsDraft } from '../common/settings-draft';
import { type SettingField, SHORTCUTS } from '../common/settings-fields';
import { AccountChoice } from './account-choice';
import type { FastDesk } from './fast-host';

const { Lang } = LangUtil;

let current: OpenPopup | undefined;
/**
 * Also false before the first opening, since undefined isn't equal to false.
 */
export const isSettingOpen = (): boolean => current?.isClosed === false;

/** `onSaved`: the forms begin anew with what was set. Who leaves it finds them as they were. */
export function openFastSettings(desk: FastDesk, onSaved: () => void): void {
  const draft = new SettingsDraft(desk.settings);
  // Has to be taken before the popup shows, while the account and the all-in setting are still as
  // the trader left them.
  const goBack = desk.remember();
  let isSaved = false;
  const caption = menuCaption(desk.screen.menu);
  current = Popup.show({
    title: `${caption}设置`,
    className: 'OB-Popup fast-settings-popup',
    buttons: [Lang('Save'), Lang('Abort')],
    content: <FastSettingsPanel {...{ desk, draft }} />,
    async onBtnClick(press) {
      // Buttons count from 0, so 1 is the second one, which leaves without saving.
      if (press === 1) return true;
      // a source that the user can't log in to would leave him without prices
      isSaved = await draft.save(enterSource);
      // A failed save returns false and the popup stays, with the fault shown below the fields.
      return isSaved;
    },
    // Runs whichever way the popup closes. isSaved is true only after a successful save, so every
    // other way gives the former account back.
    popupWillClose() {
      draft.leave();
      // the account is the desk's own as soon as it is chosen
      if (isSaved) onSaved();
      else goBack();
    },
  });
}

const FastSettingsPanel = observer(function FastSettingsPanel({
  desk,
  draft,
}: {
  desk: FastDesk;
  draft: SettingsDraft;
}) {
  const { settings, screen } = desk;
  const { group, fault } = draft;
  const groups = settings.ownGroups;
  // A group that isn't among the user's own shows no fields.
  const fields = groups.find(({ id }) => id === group)?.fields ?? [];
  return (
    <div className="fast-settings">
      {screen.isForDayTraders && (
        <FormRow label="账户选择">
          <AccountChoice desk={desk} />
        </FormRow>
      )}
      <TabStrip
        label="设置"
        tabs={groups.map(({ id, label }) => ({ id, label }))}
        value={group}
        onChange={(id) => draft.open(id)}
      >
        <div className={group === SHORTCUTS ? 'setting-rows keys' : 'setting-rows'}>
          {fields.map((field) => (
            <SettingRow key={field.field} {...{ draft, field }} />
          ))}
        </div>
      </TabStrip>
      <p className="tm-form-message" role="alert">
        {fault && (
          <>
            <Icon name="warning" size={14} /> {fault.message}
          </>
        )}
      </p>
    </div>
  );
});

const SettingRow = observer(function SettingRow({ draft, field }: { draft: SettingsDraft; field: SettingField }) {
  const { text, child = [], desc, type } = field;
  // A checkbox shows its description beside the switch, so a hint here would say it twice.
  const hint = type === 'checkbox' ? undefined : desc;
  return (
    <FormRow group={child.length > 0} label={type === 'shortcutKeys' ? `按下 · ${text}` : text} hint={hint}>
      <SettingControl {...{ draft, field }} />
      {child.map((one) => (
        <SettingControl key={one.field} draft={draft} field={one} />
      ))}
    </FormRow>
  );
});

const SettingControl = observer(function SettingControl(props: {
  draft: SettingsDraft;
  field: SettingField;
}): ReactNode {
  const { draft, field } = props;
  const { field: name, text, type, option = [], unit, placeholder, decimals = 0, minValue = 0, desc } = field;
  const value = draft.valueOf(name);
  const change = (next: string) => draft.change(name, next);
  // One fault can name several fields, and each of them is marked.
  const invalid = draft.fault?.fields.includes(name) ?? false;
  const common = { 'aria-label': text, invalid, ...(placeholder && { placeholder }) };
  switch (type) {
    // Stored as '1' or '0'; any other value counts as off. A locked field, such as all-in for a
    // day trader's credit account, can be seen but not switched.
    case 'checkbox':
      return (
        <>
          <Switch
            label={text}
            checked={value === '1'}
            disabled={draft.settings.locked.has(name)}
            onChange={(isOn) => change(isOn ? '1' : '0')}
          />
          <span className="desc">{desc}</span>
        </>
      );
    case 'select':
    case 'shortcutKeys':
      return <Select {...common} options={option} value={value} onChange={change} />;
    // Not the same as 'select' above: the capital letter stands for a choice of several, kept as
    // one string. Choosing '8' and 'E' stores '8,E', which splitList takes apart again.
    case 'Select':
      return (
        <TreeField
          {...common}
          several
          options={option}
          value={splitList(value)}
          onChange={(values) => change(values.join())}
        />
      );
    case 'textarea':
      return <TextAreaField {...common} value={value} onChange={change} />;
    // Other types are edited as numbers. A minus sign is allowed only if the field's minimum lies
    // below zero; without a stated minimum it is 0, so there is none.
    default:
      return <NumberField {...common} {...{ value, decimals, unit }} minus={minValue < 0} onChange={change} />;
  }
});
