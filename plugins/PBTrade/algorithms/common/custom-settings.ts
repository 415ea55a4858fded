import { PB_MENU, SYS_PARAMS, type SysParam } from '@ob/trade';
import { SelectType } from '../../rules/common/algorithm-checks';

// What an institution may turn on and off in screens that leave orders to algorithms or chases.

/** Each group with its settings. */
const catalog = { orderForm: ['isOffered'] } as const;

type Catalog = typeof catalog;
export type CustomSettings = { readonly [Group in keyof Catalog]: Readonly<Record<Catalog[Group][number], boolean>> };

export interface CustomSettingOptions {
  /** The firm's switch. */
  readonly systemParamId: SysParam;
  /** The menu that a user needs. */
  readonly userMenuId: number;
  /** Whether his accounts may. */
  checkEveryFundFn(): boolean;
  /** Who splits his orders himself may in any case. */
  readonly isAlgo?: boolean;
  readonly customSettings?: { readonly [Group in keyof Catalog]?: Partial<CustomSettings[Group]> };
}

type HasMenu = CustomSettingHost['hasMenu'];

/** Chases go on in the window of whoever ordered them, and nowhere for a user without this menu. */
export const mayChase = (hasMenu: HasMenu): boolean => hasMenu(PB_MENU.AUTO_INST);

export const chaseOptions = (hasMenu: HasMenu): CustomSettingOptions => ({
  ...{ systemParamId: SYS_PARAMS.AUTO_ORDER_ENABLE, userMenuId: PB_MENU.SINGLE_INST },
  checkEveryFundFn: () => mayChase(hasMenu),
});

export interface CustomSettingHost {
  isOn(systemParamId: SysParam): boolean;
  hasMenu(menuid: number): boolean;
  splitsOrders(): boolean;
}

/** One function for each kind of choice. What it says first holds for as long as the window lives. */
export function customSettings(host: CustomSettingHost) {
  const settingsOf = (): ((options: CustomSettingOptions) => CustomSettings) => {
    let known: CustomSettings | undefined;
    return (options) => (known ??= resolve(host, options));
  };
  return { [SelectType.QXAlgo]: settingsOf(), [SelectType.AutoOrder]: settingsOf() };
}

function resolve(host: CustomSettingHost, options: CustomSettingOptions): CustomSettings {
  const { systemParamId, userMenuId, checkEveryFundFn, isAlgo, customSettings: own = {} } = options;
  const may = (host.hasMenu(userMenuId) && checkEveryFundFn()) || (isAlgo === true && host.splitsOrders());
  const isOn = host.isOn(systemParamId) && may;
  const groups = Object.entries(catalog).map(([group, settings]) => {
    const given: Readonly<Record<string, boolean>> = own[group as keyof Catalog] ?? {};
    return [group, Object.fromEntries(settings.map((setting) => [setting, given[setting] ?? isOn]))];
  });
  return Object.fromEntries(groups) as CustomSettings;
}
