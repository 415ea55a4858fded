import {
  type Ask,
  type Clock,
  captionText,
  Dict,
  type ListDescription,
  marketType,
  PB_LBM,
  pagedQuery,
  type TradeRow,
  textOf,
} from '@ob/trade';

// Who may trade bonds on the exchanges' platforms, as the firm knows them: traders, the entities that they trade for, dealers.

interface Asked {
  market: string;
  /** A code or a part of a name. */
  own: string;
  memberinfo: string;
}

interface Kind {
  readonly id: string;
  readonly label: string;
  readonly funcid: number;
  /** In which its code or name is asked for, and what the field says. Dealers have only the field that all have. */
  readonly own?: readonly [param: string, placeholder: string];
  readonly columns: readonly (readonly [field: string, label: string, width: number])[];
}

const dealer = [
  ['memberid', '交易商代码', 110],
  ['membername', '交易商名称', 200],
] as const;

export const participantKinds: readonly Kind[] = [
  {
    ...{ id: 'TraderInfo', label: '交易员信息', funcid: PB_LBM.BOND_TRADE_ID_INFO },
    own: ['traderinfo', '交易员编号/名称'],
    columns: [['tradercode', '交易员编号', 110], ['tradername', '交易员名称', 160], ...dealer],
  },
  {
    ...{ id: 'BondInvesterInfo', label: '交易主体信息', funcid: PB_LBM.BOND_TRADE_INVENSTOR_INFO },
    own: ['investorinfo', '交易主体代码/名称'],
    columns: [
      ['investorid', '交易主体代码', 110],
      ['investorname', '交易主体名称', 200],
      ['investorshortname', '简称', 110],
      ['investortype', '主体类型', 90],
      dealer[0],
    ],
  },
  { ...{ id: 'agencyInfo', label: '交易商信息', funcid: PB_LBM.BOND_TRADE_AGENCY_INFO }, columns: dealer },
];

const MOST = 1000;
const exchanges = [marketType.sh, marketType.sz, marketType.NT];
const marketName = (market: unknown) => captionText(Dict.MarketCn, market);

export function participantList(kind: Kind, { ask, clock }: { ask: Ask; clock: Clock }): ListDescription<never> {
  const { id, label, funcid, own, columns } = kind;
  return {
    name: id,
    ...pagedQuery<Asked, never>({
      clock,
      form: {
        fields: [
          {
            ...{ name: 'market', label: '交易市场', kind: 'select', value: '' },
            props: {
              options: [
                { value: '', label: '全部市场' },
                ...exchanges.map((value) => ({ value, label: marketName(value) })),
              ],
            },
          },
          {
            name: 'own',
            label: own?.[1] ?? '',
            kind: 'text',
            value: '',
            hidden: !own,
            props: { placeholder: own?.[1] },
          },
          {
            ...{ name: 'memberinfo', label: '交易商代码/名称', kind: 'text', value: '' },
            props: { placeholder: '交易商代码/名称' },
          },
        ],
      },
      question: (asked) => async () => {
        const { errcode, errmsg, data } = await ask(funcid, {
          ...{ market: asked.market, memberinfo: asked.memberinfo.trim(), limit_num: MOST },
          ...(own && { [own[0]]: asked.own.trim() }),
        });
        if (errcode) throw new Error(errmsg);
        const note = data.length < MOST ? undefined : `只显示前${MOST}条，请缩小查询范围`;
        return { rows: data.map((row, index) => ({ ...row, kid: String(index) })), note };
      },
    }),
    columns: [['market', '交易市场', 90] as const, ...columns].map(([title, caption, width]) => ({
      ...{ title, label: caption, width, sortable: true },
    })),
    values: { market: (row: TradeRow) => marketName(textOf(row['market'])) },
    cellClass: () => 'text-left',
    filters: [],
    sort: { sortKey: columns[0]![0], asc: false },
    ...{ empty: '填写条件后查询', exportName: label },
  };
}
