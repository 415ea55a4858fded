/*
 * Reads the home service's answers and keeps two lists from them: the categories of cards, and the
 * marks, which are mere pairs of ids. The liked cards are worked out by joining the two, so none
 * can show before both queries have come in. load() asks for both together; updateFavorites()
 * changes the marks first and asks the service second. The answers pass through homeAnswer, which
 * turns them into rows or a fault text.
 */
import { PB_LBM, recordsIn, type TradeRow, textOf } from '@ob/trade';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';

// The terminal's functions as cards, and which of them the user likes.

export interface FunctionCard {
  readonly parentId: string;
  readonly minorId: string;
  readonly minorName: string;
  readonly minorIcon: string;
  readonly businessScenario: readonly string[];
  readonly functionDesc: readonly string[];
  readonly operationDesc: string;
  readonly op_desc_url: string;
  readonly menuId: string;
}

export interface Category {
  readonly majorName: string;
  readonly subCategoryList: readonly FunctionCard[];
}

/** Where a card leads: a page of the settings, a menu with an address inside, or nowhere. */
export type Target =
  { readonly settings: string } | { readonly menuid: number; readonly targetUrl?: string } | undefined;

/**
 * Parts are divided by '|'. 'setting|A|b' gives the settings page 'A.b', and without a third part
 * just 'A'. Otherwise the first part must be a number other than 0: text gives NaN, an empty
 * string 0, and both lead nowhere.
 */
export function targetOf(menuId: string): Target {
  const [first = '', second = '', third = ''] = menuId.split('|');
  if (menuId.includes('setting')) return { settings: third ? `${second}.${third}` : second };
  const menuid = Number(first);
  if (!menuid) return undefined;
  // an address may have the character that parts it from its menu
  const targetUrl = menuId.slice(first.length + 1);
  return targetUrl ? { menuid, targetUrl } : { menuid };
}

/** What the system of the home page answers; an error is the answer of whoever stands before it. */
export type AskHome = (interfaceId: number, body: TradeRow) => Promise<unknown>;

/**
 * Object() makes {} of undefined or null, so a lost answer doesn't throw here: its code falls back
 * to '0', it has no list, and it ends as the fault '应答有误[0]'. With a fault the data is [], so
 * callers must look at the fault before they replace a list.
 */
export function homeAnswer(answer: unknown): { data: TradeRow[]; fault: string } {
  const { errorCode, errorMsg, errcode, errno, errmsg, data } = Object(answer) as TradeRow;
  const code = textOf(errorCode ?? errcode ?? errno ?? '0');
  if (code === '0' && Array.isArray(data)) return { data: recordsIn(data), fault: '' };
  return { data: [], fault: textOf(errorMsg) || textOf(errmsg) || `应答有误[${code}]` };
}

type Mark = Pick<FunctionCard, 'parentId' | 'minorId'>;
const isSame = (one: Mark, other: Mark) => one.parentId === other.parentId && one.minorId === other.minorId;

export class FavoritesStore {
  totalData: readonly Category[] = [];
  favorites: readonly Mark[] = [];
  loading = true;
  fault = '';
  /**
   * Keys of cards with a question under way; a second press on such a card is dropped. Nothing
   * drawn reads it, so it isn't observable.
   */
  private readonly changing = new Set<string>();

  constructor(
    private readonly ask: AskHome,
    private readonly tell: (fault: string) => void,
  ) {
    makeObservable(this, {
      ...{ totalData: observableRef, favorites: observableRef, loading: observableRef, fault: observableRef },
      favoritesDetail: computed,
    });
  }

  /** Those that are still there, in the order in which they were marked. */
  get favoritesDetail(): readonly FunctionCard[] {
    const cards = this.totalData.flatMap(({ subCategoryList }) => subCategoryList);
    // A mark without a card yields [] and vanishes from the result, though it stays in favorites.
    return this.favorites.flatMap((mark) => cards.find((card) => isSame(card, mark)) ?? []);
  }

  async load(): Promise<void> {
    runInAction(() => {
      this.loading = true;
    });
    // When both fail, the fault of the marks is the one kept. A failed query leaves its earlier
    // list in place.
    const faults = await Promise.all([this.getFavorites(), this.getTotalData()]);
    runInAction(() => {
      this.loading = false;
      this.fault = faults.find(Boolean) ?? '';
    });
  }

  async getFavorites(): Promise<string> {
    const { data, fault } = homeAnswer(await this.ask(PB_LBM.HOME_OPER_QUERY, { querytype: '1' }));
    if (!fault) {
      runInAction(() => {
        this.favorites = data.map((row) => ({ parentId: textOf(row['parentId']), minorId: textOf(row['minorId']) }));
      });
    }
    return fault;
  }

  async getTotalData(): Promise<string> {
    const { data, fault } = homeAnswer(await this.ask(PB_LBM.HOME_OPER_QUERY, { querytype: '0' }));
    if (!fault) {
      runInAction(() => {
        this.totalData = data.map((row) => ({
          majorName: textOf(row['majorName']),
          subCategoryList: recordsIn(row['subCategoryList']).map(cardOf),
        }));
      });
    }
    return fault;
  }

  /** Shown at once, and taken back when the firm refuses it. */
  async updateFavorites(parentId: string, minorId: string, mark: boolean): Promise<void> {
    const key = `${parentId} ${minorId}`;
    if (this.changing.has(key)) return;
    this.changing.add(key);
    const card = { parentId, minorId };
    // Taken before the list changes, as the place is lost once the card is out. Unmarking the
    // first of three gives 0, and a refusal puts it back at 0.
    const before = this.favorites.findIndex((one) => isSame(one, card));
    this.set(card, mark);
    const body = { parentId, minorId, mark: mark ? '1' : '0' };
    const { fault } = homeAnswer(await this.ask(PB_LBM.HOME_OPER_MANAGE, body));
    this.changing.delete(key);
    if (!fault) return;
    this.set(card, !mark, before);
    this.tell(`${mark ? '收藏' : '取消收藏'}失败：${fault}`);
  }

  /**
   * Takes the card out first, so marking twice doesn't double it; by default it then goes to the
   * end. Math.max is there because toSpliced would count a -1 from findIndex backwards from the
   * end.
   */
  private set(card: Mark, isMarked: boolean, place = this.favorites.length): void {
    const others = this.favorites.filter((one) => !isSame(one, card));
    runInAction(() => {
      this.favorites = isMarked ? others.toSpliced(Math.max(0, place), 0, card) : others;
    });
  }
}

const textsOf = (value: unknown) => (Array.isArray(value) ? value.map(textOf).filter(Boolean) : []);

function cardOf(row: TradeRow): FunctionCard {
  const text = (name: string) => textOf(row[name]);
  return {
    ...{ parentId: text('parentId'), minorId: text('minorId'), minorName: text('minorName') },
    ...{ minorIcon: text('minorIcon'), menuId: text('menuId') },
    ...{ businessScenario: textsOf(row['businessScenario']), functionDesc: textsOf(row['functionDesc']) },
    ...{ operationDesc: text('operationDesc'), op_desc_url: text('op_desc_url') },
  };
}
