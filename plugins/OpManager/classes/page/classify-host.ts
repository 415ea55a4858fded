import { User } from '@ob/renderer';
import { COMMON_ORG, systemClock, textOf } from '@ob/trade';
import { confirm } from '@ob/ui';
import { opManagerApi, riskBaseStore } from '../../page/op-host';
import type { ClassEditorHost } from '../common/class-editor';
import type { Choice } from '../common/class-kinds';
import type { SaveHost } from '../common/save-class';

/** What lists can be narrowed to, and what organisations are called. Forms offer those behind the first two. */
export const orgList = (): readonly Choice[] => [
  { value: '', label: '全部机构' },
  { value: COMMON_ORG, label: '公共' },
  ...User.PB_USERORG.map(({ orgid, orgname }) => ({ value: textOf(orgid), label: textOf(orgname) })),
];

/** The user's own organisation stands first. */
export const editorHost = (): ClassEditorHost => {
  const own = textOf(User.PB_USERINFO.orgid);
  const orgs = orgList()
    .slice(2)
    .toSorted((a, b) => Number(b.value === own) - Number(a.value === own));
  return { clock: systemClock, store: riskBaseStore, orgs };
};

export const saveHost: SaveHost = {
  riskInfoQryApi: opManagerApi.riskInfoQryApi,
  store: riskBaseStore,
  ask: (message) => confirm({ message, confirmText: '继续保存' }),
};
