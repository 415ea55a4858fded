/*
 * Keeps what a user has chosen on the supply side of the page (tab, client, folded or not) and
 * builds the list page of a tab. The lists read the chosen client and the industries through
 * functions, so they meet the present values and not those from when they were built. A change of
 * client therefore has to be stored before the lists are reloaded. The action on a list leads into
 * the popup of openMerge with the tab and client of that moment.
 */
import { firmClock, User } from '@ob/renderer';
import { FilterCatalog, isRecord, type ListPage, PB_LBM, ShownOnce, type TradeRow, textOf } from '@ob/trade';
import { openInForm, pageOf, storedChoices } from '@ob/ui';
import { makeAutoObservable, runInAction } from 'mobx';
import { flushSync } from 'react-dom';
import { ask } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { perUser } from '../../data/page/user';
import { contentOf, faultOf } from '../common/connector';
import { type SupplyDay, type SupplyTab, supplyFilters, supplyList, supplyTabs } from '../common/supply';
import { days, hub, note, service } from './lending-desk';
import { openMerge } from './source-merge';

// The sources that are on offer, for as long as the window lives.

class LendingSourceList {
  tabIndex: SupplyDay = 'T0';
  /** For whom something is to be borrowed; '' for nobody in particular. */
  clientId = '';
  isExpand = true;
  industries: readonly string[] = [];

  constructor() {
    makeAutoObservable(this);
  }

  toggleShow(): void {
    this.isExpand = !this.isExpand;
  }

  open(tab: SupplyDay): void {
    this.tabIndex = tab;
  }

  /** Other clients may be offered other sources. */
  choose(clientId: string): void {
    if (clientId === this.clientId) return;
    this.clientId = clientId;
    for (const tab of supplyTabs) supplyPage(tab).reload();
  }

  async initIndtData(): Promise<void> {
    // Industries that are there are not asked for again. After a failure the list stays empty, so
    // the next call tries once more.
    if (this.industries.length) return;
    let result = await service.queryLendingIndustries();
    const { totalElements, totalPages, size }: TradeRow = isRecord(result.res.data) ? result.res.data : {};
    // The first answer may be just one page. With 45 elements on 3 pages of 20, 20 rows are fewer
    // than 45, and the second request asks for 60 at once.
    if (!faultOf(result) && contentOf(result).length < Number(totalElements)) {
      result = await service.queryLendingIndustries({ size: Number(size) * Number(totalPages) });
    }
    const fault = faultOf(result);
    if (fault) note(`[行业列表]${fault}`);
    runInAction(() => {
      // Runs inside runInAction because the code after an `await` no longer belongs to the action
      // that began it.
      this.industries = fault ? [] : contentOf(result).map(({ indtChName }) => textOf(indtChName));
    });
  }
}

/** What one user has chosen says nothing about another. */
export const sources = perUser(() => new LendingSourceList());

export const supplyPage = (tab: SupplyTab): ListPage =>
  pageOf(
    `lending.${tab.id}`,
    () =>
      supplyList(
        {
          ...{ service, hub, days, openInForm, clock: firmClock, clientId: () => sources().clientId },
          quotes: (securities) => tradeRequestService.queryQuote([...securities]),
          actions: [
            {
              ...{ id: 'mergeSource', action: 'mergeSource', caption: '券源融入', takesCurrent: true, isCounted: true },
              log: ['[LendingSourceGrid]', '[券源融入]'],
              run: (rows) => openMerge(rows, tab.id, sources().clientId),
            },
          ],
        },
        tab,
      ),
    (place) =>
      new FilterCatalog(
        supplyFilters(() => sources().industries),
        storedChoices(place),
      ),
  );

/** For keys that lead to what is folded away. */
export function unfold(): void {
  // flushSync has React draw the unfolded panel before this returns, so that a caller can set the
  // focus in it on its next line.
  if (!sources().isExpand) flushSync(() => sources().toggleShow());
}

const SETTING = 'securities_lending_source_guide';
/** That a double click takes a source into the form. */
export const guide = perUser(
  () =>
    new ShownOnce({
      async read() {
        const params = { action_type: '2', userid: User.PB_USERINFO.uid, config_list: [{ paramname: SETTING }] };
        const { errcode, errmsg, data } = await ask(PB_LBM.CLIENT_SETTING, params);
        // Without this a failed request would look like a setting that was never saved.
        if (errcode) throw new Error(errmsg);
        return data.find(({ paramname }) => paramname === SETTING)?.['paramvalue'];
      },
      write: () =>
        tradeRequestService.queryOrSaveClientSetting({
          type: 1,
          config_list: [{ paramname: SETTING, paramvalue: 'true' }],
        }),
    }),
);
