/*
 * Holds the values of a query form and the query they feed. Starting values are worked out from
 * the fields and accounts, the user's changes from the page cache are laid over them, and the
 * result goes through transformParams to submitQuery. submitForm checks the fields first and then
 * has the query fetch again. The caller gets a formik-like object together with the fields and the
 * query's own members.
 */
import { useMemo, useState } from 'react';
import type { Asset } from '../../backend/common/base-info/assets';
import { formatDate } from '../../core/common/date';
import { marketType } from '../../core/common/vocabulary/codes';
import { usePageCache } from '../../ui/page/kit/page-cache';
import { CacheStore } from './market';
import { serverClock } from './server-clock';

export interface QueryField {
  /** What it asks for: "linkedAccounts", "market", "date" … Each stands once. */
  readonly type: string;
  readonly key?: string;
  readonly config?: { readonly options?: readonly unknown[] };
  /** What is wrong with the value, if anything. */
  isError?(value: unknown, values: QueryValues, accounts: readonly Asset[]): unknown;
}

export type QueryValues = Readonly<Record<string, unknown>>;

interface Query {
  remove?(): void;
  refetch?(options: { cancelRefetch: true }): unknown;
}

export interface QueryFormOptions<Q extends Query> {
  config?: readonly QueryField[];
  /** Values are found again under it for as long as the page lives. */
  cacheKey: string;
  /**
   * Called during each render and not just on submit, so it may use hooks, under the usual rules
   * for them.
   */
  submitQuery(params: QueryValues): Q;
  /**
   * A function gets the usual defaults to build on; either way the result is laid over them, so it
   * need not repeat them.
   */
  defaultValue?: QueryValues | ((values: QueryValues) => QueryValues);
  /** Shares the values with all forms that do. */
  useCommonCache?: boolean;
  beforeSubmit?(): void;
  transformParams?(values: QueryValues, accounts: readonly Asset[]): QueryValues;
}

/**
 * The accounts stand among the values as projectids; the other types are their own keys.
 */
const usual: readonly QueryField[] = ['linkedAccounts', 'date', 'market', 'input_stock'].map((type) => ({
  ...{ type, key: type === 'linkedAccounts' ? 'projectids' : type },
}));
const usualMarkets: readonly string[] = [marketType.sh, marketType.sz];

/** The form of a query screen: it begins with the user's accounts and the day, and each submit asks anew. */
export function useQueryForm<Q extends Query>(options: QueryFormOptions<Q>) {
  const { cacheKey, submitQuery, defaultValue, useCommonCache, beforeSubmit } = options;
  const config = useMemo(() => fieldsOf(options.config), [options.config]);
  const accounts = accountsOf(config);
  const begin = useMemo(() => {
    const values = defaultsOf(config, accounts);
    return { ...values, ...(typeof defaultValue === 'function' ? defaultValue(values) : defaultValue) };
  }, [config, accounts, defaultValue]);
  const [changed, change] = usePageCache<QueryValues>(useCommonCache ? 'query-form' : `query-form:${cacheKey}`, {});
  const [errors, setErrors] = useState<QueryValues>({});
  // The cache has just the changes, so an untouched field follows begin, and clearing the cache
  // brings the defaults back.
  const values: QueryValues = { ...begin, ...changed };
  const query = submitQuery(options.transformParams?.(values, accounts) ?? values);

  function submitForm(): boolean {
    const faults = config.flatMap(({ key = '', isError }) => {
      const fault = isError?.(values[key], values, accounts);
      return fault ? [{ [key]: fault }] : [];
    });
    // All fields are checked, but the errors shown are those of the first faulty one. Without a
    // fault, the errors of the last try are cleared.
    setErrors(faults[0] ?? {});
    if (faults.length) return false;
    beforeSubmit?.();
    query.remove?.();
    query.refetch?.({ cancelRefetch: true });
    return true;
  }

  const formik = {
    ...{ values, errors, submitForm },
    setFieldValue: (name: string, value: unknown) => change({ ...changed, [name]: value }),
    // Replaces the changes as a whole: a name missing in next falls back to its default.
    setValues: (next: QueryValues) => change(next),
    resetForm: () => change({}),
  };
  return { formik, config, ...query };
}

/** What is given for a type adds to what is usual there. */
function fieldsOf(given: readonly QueryField[] = []): readonly QueryField[] {
  if (!given.length) return usual;
  // The field's own properties win over the usual ones: { type: 'linkedAccounts' } gets the key
  // projectids unless it brings its own. isShow stands last, so it is true whatever was given.
  return given.map((field) => ({ ...usual.find(({ type }) => type === field.type), ...field, isShow: true }));
}

function accountsOf(config: readonly QueryField[]): readonly Asset[] {
  // Options given here narrow the form to those accounts. An empty list counts as given; a missing
  // one leads to all assets.
  const linked = config.find(({ type }) => type === 'linkedAccounts')?.config?.options as readonly Asset[] | undefined;
  return linked ?? CacheStore.getAllAsset();
}

function defaultsOf(config: readonly QueryField[], accounts: readonly Asset[]): QueryValues {
  const day = formatDate('yyyyMMdd', serverClock.now());
  // Accounts with custids 7, 7 and none give custids [7], while projectids keeps an entry for each
  // account. Without accounts projectid is undefined.
  return {
    ...{ intraday: true, date: day, begin_date: day, end_date: day, accountMode: 0 },
    projectid: accounts[0]?.projectid,
    projectids: accounts.map(({ projectid }) => projectid),
    custids: [...new Set(accounts.map(({ custid }) => custid).filter(Boolean))],
    market: config.find(({ type }) => type === 'market')?.config?.options ?? usualMarkets,
    input_stock: { stkcode: '' },
  };
}
