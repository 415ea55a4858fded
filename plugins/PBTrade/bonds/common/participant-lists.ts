/*
 * Describes the query lists of who may trade bonds: one table of kinds holds each list's function
 * id, conditions and columns, and a single builder turns an entry into a form, a question and a
 * grid. The set of hidden conditions is shared by all kinds and observable, so hiding one takes
 * its field out of every list that has it. A question passes through the host's ask, and its
 * answer comes back as rows plus a note when the limit was reached. Nothing about a hidden
 * condition is sent, even if its field still holds text.
 */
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
import { action, observable } from 'mobx';

// Who may trade bonds on the exchanges' platforms, as the firm knows them: traders, the entities that they trade for, dealers.

interface Asked {
  market: string;
  investortype: string;
  /** A code or a part of a name. */
  own: string;
  memberinfo: string;
}

/** What can be asked for. Users choose which of it stands above the lists, and what doesn't isn't asked. */
const conditions = {
  ...{ market: '交易市场', trader: '交易员', investorType: '主体类型', investor: '交易主体', member: '交易商' },
} as const;
export type ParticipantCondition = keyof typeof conditions;

/** The choice of the conditions, for as long as the terminal runs. */
const hidden = observable.set<ParticipantCondition>();

/**
 * Keeps the order in which the kind declares its conditions. It reads the observable set, so a
 * MobX observer that calls it follows later changes.
 */
export const shownConditions = ({ conditions: own }: Pick<Kind, 'conditions'>) =>
  own.map((key) => ({ key, label: conditions[key], isShown: !hidden.has(key) }));

export const showCondition = action((key: ParticipantCondition, isShown: boolean) => {
  if (isShown) hidden.delete(key);
  else hidden.add(key);
});

interface Kind {
  readonly id: string;
  readonly label: string;
  /**
   * Number of the query that is passed to ask.
   */
  readonly funcid: number;
  /** In which its code or name is asked for, and what the field says. Dealers have only the field that all have. */
  readonly own?: readonly [param: string, placeholder: string];
  /**
   * Either 'trader' or 'investor' here governs whether the kind's own field is shown, so a kind
   * with an own field needs one of them.
   */
  readonly conditions: readonly ParticipantCondition[];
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
    conditions: ['market', 'trader', 'member'],
    columns: [['tradercode', '交易员编号', 110], ['tradername', '交易员名称', 160], ...dealer],
  },
  {
    ...{ id: 'BondInvesterInfo', label: '交易主体信息', funcid: PB_LBM.BOND_TRADE_INVENSTOR_INFO },
    own: ['investorinfo', '交易主体代码/名称'],
    conditions: ['market', 'investorType', 'investor', 'member'],
    columns: [
      ['investorid', '交易主体代码', 110],
      ['investorname', '交易主体名称', 200],
      ['investorshortname', '简称', 110],
      ['investortype', '主体类型', 90],
      dealer[0],
    ],
  },
  {
    ...{ id: 'agencyInfo', label: '交易商信息', funcid: PB_LBM.BOND_TRADE_AGENCY_INFO },
    ...{ conditions: ['market', 'member'], columns: dealer },
  },
];

/**
 * Sent as the limit of a question and also used to tell whether the answer may be cut off, so both
 * must stay the same number.
 */
const MOST = 1000;
const exchanges = [marketType.sh, marketType.sz, marketType.NT];
const marketName = (market: unknown) => captionText(Dict.MarketCn, market);

export interface ParticipantHost {
  readonly ask: Ask;
  readonly clock: Clock;
  /** What entities can be, as the firm calls it. */
  investorTypes(): readonly { readonly value: string; readonly label: string }[];
}

export function participantList(kind: Kind, host: ParticipantHost): ListDescription<never> {
  const { id, label, funcid, own, columns } = kind;
  // True if the kind doesn't know the condition or the user has hidden it. It is evaluated at each
  // call, so a list that is already open follows the choice.
  const lacks = (key: ParticipantCondition) => !kind.conditions.includes(key) || hidden.has(key);
  // A kind has at most one of the two, and the other is lacking anyway, so the result hangs on the
  // one it has. Dealers have neither, which hides the field for them.
  const lacksOwn = () => lacks('trader') && lacks('investor');
  const choice = (all: string, options: readonly { value: string; label: string }[]) => ({
    options: [{ value: '', label: all }, ...options],
  });
  const text = (placeholder = '') => ({ kind: 'text', label: placeholder, value: '', props: { placeholder } }) as const;
  return {
    name: id,
    ...pagedQuery<Asked, never>({
      clock: host.clock,
      form: {
        fields: [
          {
            ...{ name: 'market', label: conditions.market, kind: 'select', value: '', hidden: () => lacks('market') },
            props: choice(
              '全部市场',
              exchanges.map((value) => ({ value, label: marketName(value) })),
            ),
          },
          {
            ...{ name: 'investortype', label: conditions.investorType, kind: 'select', value: '' },
            hidden: () => lacks('investorType'),
            // A function, so that the host's types are read when the field needs them and not when
            // the list is built.
            props: () => choice('全部类型', host.investorTypes()),
          },
          { name: 'own', hidden: lacksOwn, ...text(own?.[1]) },
          { name: 'memberinfo', hidden: () => lacks('member'), ...text('销售商代码/名称') },
        ],
      },
      question: (asked) => async () => {
        // The hidden conditions are looked up when the question runs. Market, dealer and own text
        // are then sent blank, while the investor type is left out of the parameters altogether.
        const { errcode, errmsg, data } = await host.ask(funcid, {
          ...{ market: lacks('market') ? '' : asked.market, limit_num: MOST },
          memberinfo: lacks('member') ? '' : asked.memberinfo.trim(),
          ...(own && { [own[0]]: lacksOwn() ? '' : asked.own.trim() }),
          ...(!lacks('investorType') && { investortype: asked.investortype }),
        });
        // An error becomes an exception, so that a failed question doesn't look like an answer
        // without rows.
        if (errcode) throw new Error(errmsg);
        // With 999 rows there is no note; with exactly 1000 there is one, as a full answer can't
        // be told from one that was cut off.
        const note = data.length < MOST ? undefined : `只显示前${MOST}条，请缩小查询范围`;
        // The index is unique within one answer only; the same participant may get another kid
        // next time.
        return { rows: data.map((row, index) => ({ ...row, kid: String(index) })), note };
      },
    }),
    columns: [['market', '交易市场', 90] as const, ...columns].map(([title, caption, width]) => ({
      ...{ title, label: caption, width, sortable: true },
    })),
    values: {
      market: (row: TradeRow) => marketName(textOf(row['market'])),
      // A type that the host doesn't list is shown by its code.
      investortype: ({ investortype: type }: TradeRow) =>
        host.investorTypes().find(({ value }) => value === textOf(type))?.label ?? textOf(type),
    },
    cellClass: () => 'text-left',
    filters: [],
    sort: { sortKey: columns[0]![0], asc: false },
    ...{ empty: '填写条件后查询', exportName: label },
  };
}
