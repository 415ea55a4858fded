/*
 * Lists what has been declared in preferred shares and turns one clicked declaration into the
 * instruction that confirms it. `preferredDeclarations` queries the rows and hands the selected
 * one to its host; a `PreferredAnswer` built on such a row asks for account and quantity and
 * derives from them the input, its refusal and the row as it would look. `confirmedSide` is shared
 * by list and answer, so both show the same side. `confirmationsAmong` finds the instructions that
 * already answer a declaration.
 */
import {
  type Account,
  type Ask,
  answerRows,
  bsFlagConst,
  type Clock,
  cellClassOf,
  columnTable,
  PBDicts as F,
  Form,
  isBlankValue,
  type ListAction,
  type ListDescription,
  marketType,
  numberOf,
  opTypeConst,
  PB_LBM,
  queriedSource,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeAutoObservable } from 'mobx';
import type { RowTerms } from '../../confirm-popups/common/confirmation';
import type { SearchFilterKey } from '../../lists/common/filters';
import type { NegotiatedTradeRules } from '../../rules/common/negotiated-trades';
import { rulesOf } from './preferred-shares';
import { refreshingQuotes } from './quote-lists';

// What others have declared to the user's seats, and his word on it. The declaration tells the side of who confirms it: what
// the question shows is what goes out.

const { HBQRMC, DJS, QRWTMR, QRWTMC } = bsFlagConst;
/**
 * The sale flag of a confirmation is among them, so a flag that has been through `confirmedSide`
 * once maps to itself: '9J' stays '9J'.
 */
const sales: readonly unknown[] = [HBQRMC, DJS, QRWTMC];

/** As a side of the form, and as it goes out. */
export function confirmedSide(bsflag: unknown): { opType: string; bsFlag: string } {
  // The comparison is strict: whatever isn't in `sales`, a missing flag included, comes out as a
  // purchase.
  return sales.includes(bsflag)
    ? { opType: opTypeConst.Sale, bsFlag: QRWTMC }
    : { opType: opTypeConst.Buy, bsFlag: QRWTMR };
}

export interface PreferredAnswerHost {
  readonly rules: NegotiatedTradeRules;
  /**
   * Handed to the account field detached from its host, so it can't rely on `this`.
   */
  serves(account: Account): boolean;
  stktype(market: string, stkcode: string): string;
}

interface AnswerValues {
  projectid: string | number;
  num: string;
}

const missing = { projectid: '请选择【产品/账户】', num: '请输入数量' } as const;

export class PreferredAnswer implements RowTerms {
  readonly form: Form<AnswerValues>;
  readonly tips = '';
  readonly fields = ['projectid', 'num'] as const;

  constructor(
    /** As it was clicked, whatever the list shows later. */
    readonly declaration: TradeRow,
    private readonly host: PreferredAnswerHost,
  ) {
    // The quantity starts as what was declared, so as a rule only the account is left to choose.
    this.form = new Form<AnswerValues>({
      fields: [
        {
          ...{ name: 'projectid', label: '产品/账户', kind: 'account', value: '' },
          props: { trade: true, canShowTags: false, placeholder: '8位资金账户/产品名称', onFilter: host.serves },
        },
        {
          ...{ name: 'num', label: '数量', kind: 'number', value: textOf(declaration['num']) },
          props: { unit: '股', decimals: 0 },
        },
      ],
    });
    // The getters become computed values. The declaration is left out because MobX would otherwise
    // replace the plain row by an observable copy.
    makeAutoObservable<this, 'host'>(this, {
      ...{ declaration: false, host: false, form: false, tips: false, fields: false, agreed: false, applied: false },
    });
  }

  get side(): string {
    return confirmedSide(this.declaration['bsflag']).opType;
  }

  /** As rules and firm read it. */
  get input(): TradeRow {
    const { stkcode, stkname, bsflag, orderprice, contactsno, targetseat, targetsecuid } = this.declaration;
    const { projectid, num } = this.form.values;
    // Names change on the way: `contactsno` goes out as `contractNo`, and `orderprice` as the
    // number `price`, '100.5' becoming 100.5.
    return {
      ...{ ...confirmedSide(bsflag), projectid, num, stkcode, stkname, market: marketType.NT },
      ...{ stktype: this.host.stktype(marketType.NT, textOf(stkcode)), price: numberOf(orderprice) },
      ...{ contractNo: contactsno, targetSeat: textOf(targetseat), targetSecUid: textOf(targetsecuid) },
    };
  }

  get refusal(): string {
    const { values } = this.form;
    // Blank fields come first, in the order of `fields`, so the rules are asked only once account
    // and quantity are filled in.
    const empty = this.fields.find((field) => isBlankValue(values[field]));
    if (empty) return missing[empty];
    const { errorMsg, shouldDoOrder } = rulesOf(this.host.rules).validate(this.input, false);
    if (!shouldDoOrder) return textOf(errorMsg);
    const declared = numberOf(this.declaration['num']);
    // Both sides are numbers by now, so a typed '200' matches a declared 200, while '100' is
    // refused. An empty text means that nothing stands in the way.
    return numberOf(values.num) === declared ? '' : `数量须与对方申报的${declared}股一致`;
  }

  get choice(): string {
    return JSON.stringify(this.input);
  }

  applied(row: TradeRow): TradeRow {
    const { projectid, price, num, bsFlag, opType } = this.input;
    return { ...row, projectid, price, qty: numberOf(num), bsflag: bsFlag, opType };
  }

  agreed(): void {}
}

/** By which declarations are told apart. */
const keys = ['stkcode', 'targetseat', 'contactsno'];

/** The day's instructions that confirm it, whoever has placed them: lists show it until one is ordered. */
export function confirmationsAmong(instrs: Iterable<TradeRow>, declaration: TradeRow): readonly TradeRow[] {
  const { stkcode, targetseat, contactsno } = declaration;
  // Put through `textOf`, so a number 77 in the declaration matches '77' in an instruction. The
  // order of the four parts must be that of the fields below.
  const known = [marketType.NT, stkcode, targetseat, contactsno].map(textOf).join();
  // Status isn't looked at: cancelled instructions come back too, and whoever calls has to weigh
  // them.
  return [...instrs].filter(
    (row) =>
      [QRWTMR, QRWTMC].some((flag) => flag === row[F.FN_BSFLAG]) &&
      [F.FN_MARKET, F.FN_STKCODE, F.FN_TARGETSEAT, F.FN_CONTRACTNO].map((name) => textOf(row[name])).join() === known,
  );
}

const sideText = (bsflag: unknown) => (confirmedSide(bsflag).opType === opTypeConst.Sale ? '卖出' : '买入');

const columns = columnTable([
  { title: 'stkcode', label: '代码', sortable: true, width: 68 },
  { title: 'stkname', label: '名称', sortable: true, width: 92 },
  { title: 'bsflag', label: '本方方向', width: 72 },
  { title: 'orderprice', label: '价格', dataType: 'money', dataTypeParam: 3, sortable: true, width: 84 },
  { title: 'num', label: '数量(股)', dataType: 'number', sortable: true, width: 80 },
  { title: 'contactsno', label: '约定编号', width: 84 },
  { title: 'targetseat', label: '对方席号', width: 76 },
  { title: 'targetname', label: '对方', width: 120 },
]);

const plainClass = cellClassOf(columns);

export interface DeclarationsHost {
  readonly ask: Ask;
  readonly clock: Clock;
  /** Asks the user, and sends it. */
  confirm(declaration: TradeRow): void;
  /** He wants to confirm, and has chosen nothing. */
  lacksRow(): void;
}

export function preferredDeclarations({
  ask,
  clock,
  confirm,
  lacksRow,
}: DeclarationsHost): ListDescription<SearchFilterKey> {
  const answer: ListAction = {
    ...{ id: 'confirmPreferred', caption: '确认申报', action: 'confirm-preferred', takesCurrent: true },
    log: ['优先股协议转让', '确认申报'],
    async run([row]) {
      if (row) confirm(row);
      else lacksRow();
      return undefined;
    },
  };
  const refreshing = refreshingQuotes({ clock });
  const query = async () => {
    const data = answerRows(await ask(PB_LBM.QUERY_PREFERRED_STOCK_ASSIGN_QUOTE));
    // The row's key, such as 826001_900501_77; two declarations that agree in all three parts
    // would get the same one.
    return data.map((row) => ({ ...row, kid: keys.map((name) => row[name]).join('_') }));
  };
  return {
    ...{ name: 'neeq.preferredDeclarations', refreshing, source: refreshing.source(queriedSource(query, clock)) },
    ...{ columns, values: { bsflag: ({ bsflag }) => sideText(bsflag) }, filters: [], actions: [answer] },
    cellClass: (field, row) =>
      field === 'bsflag' ? (row[field] === '卖出' ? 'green text-left' : 'red text-left') : plainClass(field),
    sort: { sortKey: 'stkcode', asc: true },
    open: confirm,
    empty: '没有待确认的对手方申报',
  };
}
