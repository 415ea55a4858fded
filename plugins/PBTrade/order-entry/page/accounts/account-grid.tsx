/*
 * Defines the grid of accounts: which columns it has for a given form, and how a raw account row
 * becomes what its cells show. `columnsFor` builds the headers from the wishes of the panel. For
 * each row the grid calls `dataForRow`, which looks up the account's order through the
 * `reflection` prop and adds texts, marks and flags. The class functions then choose colours from
 * these finished values, so a text that is changed in `dataForRow` has to be changed in the
 * comparisons there too.
 */
import { asset_fundacctstatus, PBDicts as F, marketType, shareHolderCardTypeName, textOf } from '@ob/trade';
import { Button, extendConfig, type GridColumn } from '@ob/ui';
import { FundActivePopup } from '../../../confirm-popups/page/fund-active-popup';
import type { OrderRow } from '../../../rules/common/order-form';
import { orderedOf } from '../../common/order-totals';
import { RateCell } from './rate-cell';
import type { TradeAccounts } from './trade-accounts';

/** What the order comes to for an account. */
const ORDERED = 'ordered';

/**
 * The order here is the order on screen. `columnsFor` finds its places by title, so a column that
 * is taken out also takes along whatever is inserted beside it.
 */
const columns: readonly GridColumn[] = [
  { title: F.FN_Ft_PROJECTNAME, label: '资产单元', width: 100, minWidth: 76, sortable: false },
  // names are read whole, with the mark behind them
  { title: F.FN_FUNDNAME, label: '产品名称', width: 140, minWidth: 128, sortable: false },
  { title: F.FN_EX_FUNDACCT, label: '资金账户', width: 96, minWidth: 86 },
  { title: F.FN_T1INSASSETAVL, label: '可用资金', dataType: 'money', width: 118, minWidth: 102 },
  { title: ORDERED, label: '分配', width: 92, minWidth: 88, sortable: false },
  { title: F.FN_NETASSET, label: '净资产', dataType: 'money', width: 118, minWidth: 102 },
  { title: F.FN_EX_ACCOUNT_STATUS, label: '状态', width: 58, minWidth: 52, sortable: false },
  // for who chooses them in the settings of the columns
  { title: F.EXT_FETCH_BALANCE, label: '可取资金', dataType: 'money', width: 118, minWidth: 106, hide: true },
  { title: F.FN_FULLASSET, label: '总资产', dataType: 'money', width: 118, minWidth: 106, hide: true },
  { title: F.FN_TRADEDESK, label: '交易柜台', width: 80, hide: true },
  { title: F.FN_EX_SCHEME_COUNT, label: '组合数量', dataType: 'number', width: 80, hide: true },
  { title: F.FN_PROJECTID, label: '资产单元编号', dataType: 'number', width: 104, hide: true },
];
/**
 * Stands just before the ordered quantity, and only where the accounts share it.
 */
const rate: GridColumn = { title: F.FN_EX_SHARE_RATE, label: '分摊比例', width: 82, minWidth: 68, sortable: false };

/** Where the accounts share the quantity, each has a part of its own. */
const sharingColumns = columns.flatMap((column) => (column.title === ORDERED ? [rate, column] : [column]));

/** Orders go to shareholder cards. */
const cards: readonly GridColumn[] = [
  { title: F.FN_SECUID, label: '股东卡编号', width: 124, minWidth: 118 },
  { title: F.FN_EX_ACCOUNTTYPE, label: '类型', width: 48, minWidth: 44, sortable: false },
];
/**
 * Hidden at first, and added behind the total assets only for forms with shareholder cards.
 */
const balancesOfCards: readonly GridColumn[] = [
  { title: F.FN_EXT_FROZEN_BALANCE, label: '冻结资金', dataType: 'money', width: 118, minWidth: 106, hide: true },
  { title: F.FN_LONG_MKTVALUE, label: '持仓市值', dataType: 'money', width: 118, minWidth: 106, hide: true },
];
const professional: GridColumn = { title: 'prof_flag', label: '专业投资者', width: 78 };

const agency: GridColumn = { title: 'mm_status', label: '免密状态', width: 78, sortable: false };

interface ColumnWishes {
  hasCards: boolean;
  isForProfessionals: boolean;
  /** The accounts share the quantity. */
  isShared: boolean;
  /** The user trades through accounts that need no password. */
  isAgency: boolean;
  /** Told where no order form says what each account gets. */
  figures?: readonly GridColumn[] | undefined;
}

/**
 * Columns that are hidden once cards are shown.
 */
const isOfAccount = new Set<string>([F.FN_EX_FUNDACCT, F.FN_NETASSET]);

/** With the columns that a business and its user have besides. */
export function columnsFor(wishes: ColumnWishes): readonly GridColumn[] {
  // Each column passes through the conditions below from the top, and the first that fits decides.
  // So an account's net assets are hidden by figures or the professional mark before the question
  // of cards comes up, with the same result.
  const { hasCards, isForProfessionals, isShared, isAgency, figures } = wishes;
  const own = (isShared ? sharingColumns : columns).flatMap((column) => {
    // An empty list counts as given: the ordered column then goes and nothing takes its place,
    // while the net assets stay visible.
    if (figures && column.title === ORDERED) return figures;
    // there is no room for all
    if ((figures?.length || isForProfessionals) && column.title === F.FN_NETASSET) return [{ ...column, hide: true }];
    // Cards stand before the available money, so that the card is read first and its balance after
    // it.
    if (hasCards && column.title === F.FN_T1INSASSETAVL) return [...cards, column];
    if (hasCards && column.title === F.FN_FULLASSET) return [column, ...balancesOfCards];
    // there is no room for all: the card tells the account
    if (hasCards && isOfAccount.has(column.title)) return [{ ...column, hide: true }];
    return isForProfessionals && column.title === F.FN_EX_ACCOUNT_STATUS ? [professional, column] : [column];
  });
  // `agency` comes last, whatever else was inserted.
  return isAgency ? [...own, agency] : own;
}

/** What the grid's owner hands to its rows; they follow whatever is read here. */
export interface AccountGridParts {
  /**
   * `orderOf` is asked with the `kid` of a row, so its keys have to be made the same way.
   */
  readonly accounts: TradeAccounts;
  orderOf(projectid: string): OrderRow | undefined;
  unit(): string;
  /** Some accounts buy and others sell. */
  isRebalancing(): boolean;
}

const looks: Readonly<Record<string, string>> = {
  [F.FN_Ft_PROJECTNAME]: 'yellow1',
  [F.FN_T1INSASSETAVL]: 'highlight data',
  [F.FN_NETASSET]: 'data',
  [F.FN_EX_FUNDACCT]: 'gray',
};
/**
 * Titles of columns that have a data type, which `cssClassForCell` shows as figures. The figures
 * of a page aren't among them and are looked up in `accounts.figures`.
 */
const numbers = new Set([...columns, ...balancesOfCards].flatMap(({ title, dataType }) => (dataType ? [title] : [])));

/**
 * `reflection` carries functions rather than finished values, so each row reads the order at the
 * time it is built.
 */
export const AccountGrid = extendConfig()({
  dataForRow: (row, _index, grid) => {
    const { accounts, orderOf, unit, isRebalancing } = grid.props.reflection as AccountGridParts;
    const id = textOf(row['kid']);
    const order = orderOf(id);
    const marks = [row['isFrozen'] ? '冻结' : '', row['isCredit'] ? '信用' : ''].filter(Boolean);
    // Only this one status offers the link to activate; any other is shown as 已激活.
    const isInactive = textOf(row[F.FN_EX_ACCOUNT_STATUS]) === asset_fundacctstatus.no;
    // The raw row is spread first, so what follows replaces its fields. Card fields are replaced
    // only where the row has a card. A market other than Shenzhen is shown as 沪. The share rate
    // can be edited only for accounts that are selected.
    return {
      ...row,
      ...(marks.length > 0 && { [F.FN_FUNDNAME]: <Marked name={textOf(row[F.FN_FUNDNAME])} marks={marks} /> }),
      [ORDERED]: orderedOf(order, unit(), isRebalancing()),
      prof_flag: textOf(row['prof_flag']) === '1' ? '是' : '否',
      ...(row[F.FN_SECUID] !== undefined && {
        [F.FN_SECUID]: `${row[F.FN_MARKET] === marketType.sz ? '深' : '沪'} ${textOf(row[F.FN_SECUID])}`,
        [F.FN_EX_ACCOUNTTYPE]: (shareHolderCardTypeName as Readonly<Record<string, string>>)[
          textOf(row[F.FN_EX_ACCOUNTTYPE])
        ],
      }),
      [F.FN_EX_SHARE_RATE]: accounts.isSelected(id) ? <RateCell accounts={accounts} id={id} /> : '',
      [F.FN_EX_ACCOUNT_STATUS]: isInactive ? <Inactive projectid={id} /> : '已激活',
      isOver: Boolean(order?.remark),
      isUnable: !accounts.canTrade(id),
    };
  },
  // `isUnable` was set by `dataForRow` from `canTrade`.
  cssClassForRow: ({ row }) => (row['isUnable'] ? 'gridrow-disabled' : ''),
  // Compares with the texts that `dataForRow` has put in: `—` is what `orderedOf` gives for
  // nothing ordered, and an inactive account has an element instead of 已激活, so it differs and is
  // marked. An order with a remark is marked as an error even if it has a quantity.
  cssClassForCell: ({ label, row }, grid) => {
    if ((grid.props.reflection as AccountGridParts).accounts.figures.some(({ title }) => title === label))
      return 'data';
    if (label === ORDERED) return row['isOver'] ? 'error-info' : row[ORDERED] === '—' ? 'gray' : 'highlight';
    if (label === agency.title) return row[label] === '正常' ? 'gray' : 'error-info';
    if (label === F.FN_EX_ACCOUNT_STATUS) return row[label] === '已激活' ? 'gray' : 'error-info';
    return looks[label] ?? (numbers.has(label) ? 'data' : 'text-left');
  },
});

/** Leads to what makes it active. */
function Inactive({ projectid }: { projectid: string }) {
  return (
    <Button
      kind="link"
      className="error-info"
      onClick={(event) => {
        // Keeps the click from the row around the link, so that it opens the popup and does
        // nothing else there.
        event.stopPropagation();
        FundActivePopup.show({ fundArr: [projectid] });
      }}
    >
      未激活
    </Button>
  );
}

/**
 * The tooltip repeats the name with its marks for when the column is too narrow. At most 冻结 and 信用
 * come here, once each, so a mark can serve as its own key.
 */
function Marked({ name, marks }: { name: string; marks: readonly string[] }) {
  return (
    <span className="marked" title={`${name} ${marks.join(' ')}`}>
      <span>{name}</span>
      {marks.map((mark) => (
        <span key={mark} className="tm-tag">
          {mark}
        </span>
      ))}
    </span>
  );
}
