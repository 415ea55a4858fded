import type { Filter, OrderBy } from '../../base/backend/common/sqlite/filter';
import type { Column, RecordKind } from '../../base/backend/common/sqlite/trade-record-schema';
import type { Mutation, Query, Subscription } from './procedure-types';
import type { DictRow } from './system-dict';

type Row = Record<string, unknown>;
type Setting = { key: string; value: unknown };
type ModalEvent = { id: string };

/** Local databases that pages may use through the utility process. */
export type DatabaseName = 'sdb';
type OnDatabase<Input> = { db?: DatabaseName } & Input;
type Statement = OnDatabase<{ sql: string; params?: unknown[] }>;
type Rows = OnDatabase<{ table: string; rows: Row[]; fields: (string | Column)[] }>;
type Answer<Data> = { error?: string; data: Data };

type RecordQuery = { kind: RecordKind; filter?: Filter; orders?: OrderBy[] };

/** Contracts of an agreed business that a user operated on a day. */
export interface OperatedList {
  readonly day: string;
  readonly uid: string;
  readonly businessType: string;
}
export interface OperatedMark {
  readonly projectId: string;
  readonly contractSno: string;
}

/** What the utility process does for every page. The tables have a process of their own: a long list must keep no setting. */
export interface UtilityProcedures {
  persistantStore: {
    get: Query<string, unknown>;
    set: Mutation<Setting>;
    getForPrivate: Query<string, unknown>;
    setForPrivate: Mutation<Setting>;
  };
  zoom: {
    getLayoutRatio: Query<undefined, number>;
    setLayoutRatio: Mutation<number>;
    setBasicZoom: Mutation<number>;
  };
  modal: {
    open: Mutation<ModalEvent>;
    close: Mutation<ModalEvent>;
    onOpen: Subscription<undefined, ModalEvent>;
    onClose: Subscription<undefined, ModalEvent>;
  };
  user: {
    bindUserInfo: Mutation<unknown>;
    bindUserMenu: Mutation<unknown>;
    bindCanTradePid: Mutation<unknown>;
    bindServerGroup: Mutation<unknown>;
    bindSysInitStatus: Mutation<unknown>;
    bindPidCounts: Mutation<unknown>;
    bindFixUserFilter: Mutation<unknown>;
  };
  operated: {
    all: Query<OperatedList, OperatedMark[]>;
    mark: Mutation<OperatedList & OperatedMark>;
    onMark: Subscription<undefined, OperatedList & OperatedMark>;
  };
  sysParam: { setAllSysParam: Mutation<unknown> };
  recProcessMode: { setRecProcessMode: Mutation<unknown> };
  fileTrade: { enableFileInterfaceExport: Mutation<unknown> };
  stock: { setStockInfoType: Mutation<unknown> };
  serverDict: { init: Mutation<DictRow[]> };
  fund: { setAllFund: Mutation<unknown> };
  asset: { setAllAsset: Mutation<unknown> };
  algo: { setAlgoComp: Mutation<unknown>; setSimplifyAlgoComp: Mutation<unknown> };
  /** The log root with its folder for each day. */
  logs: {
    /** In bytes. */
    getSize: Query<undefined, number>;
    /** The days before today, or only those of earlier months. */
    clean: Mutation<{ all: boolean }, { removed: number; failed: number; inUse: number }>;
    /** Makes the folders that the next start needs there; fails when it can't. */
    prepareRoot: Mutation<string>;
  };
  /** The helpers of `@ob/node`, which pages can't run themselves. */
  node: { call: Mutation<{ name: string; args: unknown[] }, unknown> };
  db: {
    sqliteDB: {
      query: Query<Statement, Answer<Row[]>>;
      get: Query<Statement, Answer<Row | undefined>>;
      run: Mutation<Statement, Answer<undefined>>;
      insertData: Mutation<Rows>;
      insertOrUpdate: Mutation<Rows>;
      createTable: Mutation<OnDatabase<{ table: string; columns: (string | Column)[] | string }>>;
      createIndex: Mutation<OnDatabase<{ table: string; columns: string }>>;
      queryAllTableName: Query<OnDatabase<object>, Row[]>;
      queryTableField: Query<OnDatabase<{ table: string }>, Row[]>;
      /** "EXCLUSIVE": a writer would get in now; "UNLOCKED": it would not. */
      checkLockStatus: Query<OnDatabase<object>, string>;
    };
    /** The trade records that the firm pushed in this run. */
    tradeRecord: {
      getTradeRecord: Query<RecordQuery & { limit?: number; offset?: number }, Row[]>;
      getKeys: Query<RecordQuery, unknown[]>;
      getDataCount: Query<RecordQuery, { total: number }[]>;
      loadAllData: Query<RecordQuery, { data: Row[]; total: number }>;
      loadAllDataWithPages: Query<RecordQuery, { data: Row[]; total: number }>;
      getAsset: Query<string | number, Row>;
      getAllAsset: Query<undefined, Row[]>;
      getInstr: Query<string | number, Row>;
    };
  };
}

/** How large a window's page is drawn: the user's ratio, and the one that suits the screen. Both are texts. */
export const layoutRatioKey = 'Settings::LayoutRatio';
export const basicZoomKey = 'Settings::basicZoom';
