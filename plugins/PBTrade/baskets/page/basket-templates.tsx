/*
 * Lists the baskets and ETFs that can serve as templates, and hands the opened one to the form.
 * The hand-over is an action sent through the dispatcher, which BasketLists receives. Baskets can
 * also be created, changed and deleted here; changing and deleting first pass ownOf, which allows
 * just one ticked row that is not public. The basket list follows an event of the cache, while the
 * ETF list is read again each time it comes into view.
 */
import { AppDispatcher, serverClock, User } from '@ob/renderer';
import { ActionTypes, type ListAction, type ListSource, storeEvent, type TradeRow, textOf } from '@ob/trade';
import { confirm, ListPanel, openInForm, ShowMessageBox, TemplateLink } from '@ob/ui';
import { basketTemplateCache, tradeCacheStore } from '../../data/page/trade-data';
import { tradePage } from '../../lists/page/list-host';
import type { CodeTemplate, TemplateKind } from '../../order-entry/common/code-templates';
import { etfList, etfRow, indexAction, indexInfo, isPublic, templateList } from '../common/basket-templates';
import { previews } from './basket-desk';
import { showEtfMembers } from './etf-members';
import { openBasketEditor } from './template-editor';

// The templates that baskets are ordered from, below their forms. A double click hands one to the form.

const baskets: ListSource = {
  open(target) {
    // Replaces all rows with what the cache holds. The indexid becomes the kid, by which a row is
    // known, and the name is repeated under the field bastketname.
    const take = () =>
      target.rows.replace(
        tradeCacheStore
          .getBasketInfo()
          .map((row) => ({ ...row, kid: textOf(row['indexid']), bastketname: row['indexname'] })),
        target.accepts,
      );
    take();
    // The first filling is done by now, so the event is needed only for later changes. The
    // subscription is returned for the list to end.
    return tradeCacheStore.on(storeEvent.BasketInfoChange, take);
  },
};

/** The one template that is ticked, if it is the user's to change. */
function ownOf(rows: readonly TradeRow[]): TradeRow | undefined {
  // No row and several rows are refused alike, a public basket with a text of its own. The message
  // is shown here, so callers only have to stop on undefined.
  const [row, ...others] = rows;
  const refusal = !row || others.length ? '请勾选一个篮子' : isPublic(row) ? '没有权限修改公共指数' : '';
  if (refusal) ShowMessageBox('提示', refusal);
  return refusal ? undefined : row;
}

const actions: readonly ListAction[] = [
  {
    ...{ id: 'createBasket', action: 'create-basket', caption: '新建篮子' },
    log: ['[BasketTemplateList.create]', '[新建篮子]'],
    async run() {
      openBasketEditor();
      return undefined;
    },
  },
  {
    ...{ id: 'editBasket', action: 'edit-basket', caption: '修改', takesCurrent: true },
    log: ['[BasketTemplateSettings.edit]', '[篮子模板设置]'],
    async run(rows) {
      const row = ownOf(rows);
      if (row) openBasketEditor(row);
      return undefined;
    },
  },
  {
    ...{ id: 'deleteBasket', action: 'delete-basket', caption: '删除', takesCurrent: true },
    log: ['[BasketTemplateSettings.delete]', '[删除篮子]'],
    async run(rows) {
      const row = ownOf(rows);
      if (!row) return undefined;
      const name = textOf(row['indexname']);
      if (!(await confirm({ title: '删除篮子', message: `是否将${name}篮子进行删除?` }))) return undefined;
      // Three endings are told apart below. A refusal shows its reason and changes nothing; an
      // unknown result has the list read again; otherwise the cache is asked directly.
      const { state, reason } = await basketTemplateCache.remove(
        indexInfo(row, indexAction.remove, User.PB_USERINFO.uid),
      );
      if (state === 'refused') ShowMessageBox('删除篮子', `删除失败：${reason}`);
      // Must be awaited: the check that follows is worth something only after the baskets have
      // been read again.
      if (state === 'unknown') await tellUnknown(name);
      // After an unknown result the cache decides. If the basket is still in it, this ends like a
      // refusal; if it is gone, the work goes on as after a confirmed deletion.
      if (state === 'refused' || basketTemplateCache.has(row['indexid'])) return undefined;
      // Either preview may be using the basket, so both are told; undefined stands where a changed
      // template would be.
      for (const preview of Object.values(previews)) preview.templateChanged(textOf(row['indexid']), undefined);
      return rows;
    },
  },
];

/** No answer came. By the time that this was read, the list knows. */
async function tellUnknown(name: string): Promise<void> {
  const message = `没有收到应答，不知道篮子“${name}”是否已删除。确定后重新读取篮子列表，仍在其中时可以再次删除。`;
  // The answer is not looked at: however the dialog is closed, the list is read again.
  await confirm({ title: '删除结果未知', message, confirmText: '确定', cancelText: '' });
  await basketTemplateCache.queryBasketInfo();
}

/** Hands a template to the form. */
function takeTemplate(templetType: TemplateKind, code: CodeTemplate): void {
  // BasketLists unpacks this as code.val, so the wrapping has to stay the same on both sides.
  const data: TakenTemplate = { templetType, code: { val: code } };
  AppDispatcher.handleViewAction({ type: ActionTypes.MINSTR_BASKET_TEMPLET_POSITION, data });
}
export interface TakenTemplate {
  readonly templetType: TemplateKind;
  readonly code: { readonly val: CodeTemplate };
}

/**
 * The indexid travels as stkcode, and membersOf later sends it as indexid to load the members. The
 * row itself goes along as data.
 */
const describe = () =>
  templateList({
    ...{ source: baskets, actions },
    open: openInForm((data) =>
      takeTemplate('basket', { stkcode: textOf(data['indexid']), market: '', name: textOf(data['indexname']), data }),
    ),
  });

export const BasketTemplates = ({ toolbar }: { toolbar: Element | null }) => (
  <ListPanel
    page={tradePage('basketTemplates', describe)}
    toolbar={toolbar}
    tools={<TemplateLink name="篮子导入模板" text="模板下载" />}
  />
);

const showMembers: ListAction = {
  ...{ id: 'etfMembers', action: 'etf-members', caption: '查看成分', takesCurrent: true },
  log: ['[BasketTemplateList.detail]', '[ETF成分]'],
  // Only the first of the given rows is used, and with none nothing happens.
  async run([row]) {
    if (row) await showEtfMembers(row);
    return undefined;
  },
};

const etfs: ListSource = {
  // No event is followed here, hence the empty dispose; see fills the list again when it becomes
  // visible.
  open(target) {
    const take = () => {
      // Read at every filling, so a list left open overnight is reckoned with the new day once it
      // is seen again.
      const today = serverClock.now();
      // An ETF for which etfRow gives no row is left out of the list.
      const rows = tradeCacheStore
        .getETF()
        .map((stock) => etfRow(stock, tradeCacheStore.getETFBaseInfo(stock.market, stock.stkcode), today))
        .filter((row) => row !== undefined);
      target.rows.replace(rows, target.accepts);
    };
    take();
    // they come some time after the login
    return { see: (isSeen: boolean) => void (isSeen && take()), dispose() {} };
  },
};

/**
 * The market and channel type go along with the code here, as membersOf passes the whole template
 * to the ETF query.
 */
const describeEtfs = () =>
  etfList({
    ...{ source: etfs, actions: [showMembers] },
    open: openInForm(({ market, stkcode, stkname, chaneltype }) =>
      takeTemplate('etf', {
        stkcode: textOf(stkcode),
        market: textOf(market),
        name: textOf(stkname),
        chaneltype: textOf(chaneltype),
        data: {},
      }),
    ),
  });

export const EtfTemplates = ({ toolbar }: { toolbar: Element | null }) => (
  <ListPanel page={tradePage('etfTemplates', describeEtfs)} toolbar={toolbar} />
);
