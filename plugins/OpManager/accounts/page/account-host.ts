import { protectSecrets, User } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { screenHost } from '../../page/screen-host';
import type { FreeAccountHost } from '../common/free-accounts';

export const accountHost: FreeAccountHost = {
  ...screenHost,
  orgs: () =>
    User.PB_USERORG.map(({ orgid, orgname }) => ({
      value: textOf(orgid),
      label: `${textOf(orgid)}-${textOf(orgname)}`,
    })).toSorted((one, other) => one.value.localeCompare(other.value)),
  protect: async (password) => (await protectSecrets(['password'], password))[0] ?? '',
};
