/*
 * Renders the page on which parameters are edited, for the company or for one organisation. A
 * single SysArgs object holds the loaded values, the edits and the open tab; the form boxes report
 * typing to it through args.edit, and the observer redraws from it. Steps that would lose edits,
 * such as choosing another organisation or refreshing, first pass through confirmDataChange and go
 * on only if it answers true. Finding a parameter and meeting a faulty field both end in show,
 * which opens the right tab and has the row highlighted.
 */
import { agCacheStore, api, type MenuPageProps, sendOnce } from '@ob/renderer';
import { ADMIN_PAGE, ADMIN_PAGE_LBM, ANSWER_LIMIT, type LbmResult, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, Empty, Loader, ResizePanel, ShowMessageBox, TabStrip, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { LbminField } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { EntryTree } from '../../forms/page/entry-tree';
import { dictionaries, formDefinitionApi } from '../../page/admin-host';
import { useUnsaved } from '../../page/use-unsaved';
import { COMPANY, initTreeNode, type ParamGroup, SysArgs } from '../common/sys-args';
import { askToSave, findParameter, showResults } from './parameter-popups';
import './parameters.css';

const TABLE = '@sysparam';
/**
 * Defaults for both calls to the server; each spreads them first, so that its own options win.
 */
const quietly = { alertErr: false, tryUpOneDataset: false, keepDatasetWithEmpty: true } as const;

const newSysArgs = (isSystemPage: boolean) =>
  new SysArgs({
    isSystemPage,
    dicts: dictionaries,
    async query(orgid) {
      // The order matters: alertErr from the defaults is false and is overridden here, so a failed
      // query is reported while a failed change is left to its callback.
      const options = { ...quietly, alertErr: true, isQuery: true };
      const answer = await formDefinitionApi.callLBMAsync(ADMIN_PAGE_LBM.SYS_PARAM_QUERY, { orgid }, options);
      return { ...answer, data: answer.data as unknown as TradeRow[][] };
    },
    modify(record) {
      // The same limit is given twice, so waiting for the answer and giving up on it end together.
      const limits = { timeout: ANSWER_LIMIT, givesUpAfter: ANSWER_LIMIT };
      const call = (callback: (answer: LbmResult) => void) =>
        api.callLBMAsync(ADMIN_PAGE_LBM.SYS_PARAM_MODIFY, record, { ...quietly, ...limits, callback });
      // some are passwords, which nothing keeps for the next page
      return sendOnce(ADMIN_PAGE_LBM.SYS_PARAM_MODIFY, record, call, undefined);
    },
    changed: () => void agCacheStore.getCacheConfigData([TABLE], true),
  });

/** The system's parameters: of the company, and of organisations that have values of their own. */
export default observer(function SysConfigSettings({ menuid, isShown }: MenuPageProps) {
  const isSystemPage = menuid === ADMIN_PAGE.SYSTEM_PARAMETERS;
  // Created once per mounted page. The edits live in this object, so building it anew on a render
  // would lose them; a later change of menuid doesn't replace it either.
  const [args] = useState(() => newSysArgs(isSystemPage));
  const [organisations, setOrganisations] = useState<readonly TradeRow[]>([]);
  // An object rather than a bare id: finding the same parameter twice still makes a new value, so
  // the highlighting effect runs again.
  const [found, setFound] = useState<{ paramid: string }>();
  const page = useRef<HTMLDivElement>(null);
  // The mounted form boxes by the id of their second-level group, through which isWrong reaches
  // the field of a parameter.
  const boxes = useRef(new Map<string, FormBox>());
  const { curOrgId, curTab, curOrgParamsGroup: tabs, isLoading, modified } = args;

  useUnsaved({
    isShown,
    title: '业务配置修改询问',
    message: '业务配置已修改，暂未保存，是否离开？',
    isChanged: () => args.getModifiedParamsList().length > 0,
    discard: () => args.discard(),
  });
  useEffect(() => {
    void args.initData();
    // The system page has no tree of organisations, so it neither loads them nor listens for
    // changes.
    if (isSystemPage) return;
    const load = () =>
      void agCacheStore.getCacheConfigData(['@org']).then((tables) => setOrganisations(tables['@org'] ?? []));
    load();
    const changes = agCacheStore.onChange((names) => names.includes('@org') && load());
    return () => changes.dispose();
  }, [args, isSystemPage]);
  // others may have changed them meanwhile
  const refresh = useEffectEvent(() => {
    // Typed values that are still unsaved hold the reload back.
    if (!args.inited && !args.getModifiedParamsList().length) void args.getSysArgs();
  });
  // Depends on isShown alone. Refresh is an effect event, so it reads the current args without
  // making the effect run again when they change.
  useEffect(() => {
    if (isShown) refresh();
  }, [isShown]);
  useEffect(() => {
    // Hands the clean-up of highlight to React, so the mark of an earlier find is removed before
    // the next one is set.
    if (found) return highlight(page.current, found.paramid);
  }, [found]);

  /** Answers whether the caller may go on: what was typed is saved otherwise, and its user sees what became of it. */
  async function confirmDataChange(isKept = false): Promise<boolean> {
    // Without changes nobody is asked and the caller goes on at once.
    const changes = args.getModifiedParamsList();
    if (!changes.length) return true;
    const answer = await askToSave(args.rowsOf(changes));
    if (answer === 'save') {
      // The answer is false even after a successful save, so the caller stops here: a user who was
      // switching organisations stays on the current one and has to choose again.
      if (!isWrong()) showResults(await args.updateSysArgs(changes));
      return false;
    }
    // With isKept the typed values survive a 'discard', which is how the save button lets its user
    // back out. Closing the popup gives undefined, so nothing is discarded and the answer is
    // false.
    if (!isKept && answer === 'discard') args.discard();
    return answer === 'discard';
  }

  /** What can't be sent as it was typed is said at its field. */
  function isWrong(): boolean {
    for (const { paramid } of args.getModifiedParamsList()) {
      // The parameter leads to its group, the group to its form box, and the box to the field. If
      // one of them is missing, the parameter is passed over.
      const field = boxes.current.get(textOf(args.paramOf(paramid)?.['groupid']))?.form.$(paramid);
      if (!field?.fault) continue;
      // Marks the first faulty field and stops, so several faults are shown one save at a time.
      field.invalidate(field.fault);
      show(paramid);
      return true;
    }
    return false;
  }

  function show(paramid: string): void {
    const group = textOf(args.paramOf(paramid)?.['groupid']);
    // Tabs are groups of the first level, while a parameter knows its group of the second, so the
    // tab is the one whose children include that group.
    const tab = tabs.find(({ children }) => children.some(({ groupid }) => groupid === group));
    if (tab) args.open(tab.groupid);
    setFound({ paramid });
  }

  async function choose(orgid: string): Promise<void> {
    // The comparison comes first: picking the organisation that is already open neither asks about
    // changes nor loads again.
    if (orgid !== curOrgId && (await confirmDataChange())) await args.choose(orgid);
  }

  async function saveSysArgs(): Promise<void> {
    if (!modified.length) return void ShowMessageBox('提示', '系统参数没有变动，无需保存。');
    // The result is ignored, because nothing follows that would need permission.
    await confirmDataChange(true);
  }

  async function refreshArgs(): Promise<void> {
    if (await confirmDataChange()) await args.getSysArgs();
  }

  async function clear({ paramname, caption }: LbminField): Promise<void> {
    const orgid = textOf(args.paramOf(paramname)?.['orgid']);
    // A parameter without an orgid has no value of its own to delete.
    if (!orgid) return;
    const name = `（${orgid}）${dictionaries.getDictSubItemName('@org', orgid)}`;
    const message = `你确认删除【${name}】下的参数【${textOf(caption)}】吗？删除后该参数将会应用【公司参数】的值。`;
    if (!(await confirm({ title: '询问', message }))) return;
    // A text that comes back is the reason for a refusal and is shown; otherwise the deletion
    // passes without a message.
    const refusal = await args.deleteOrgSysArgs(paramname);
    if (refusal) ShowMessageBox('提示', refusal);
  }

  async function sysArgsConfigFind(): Promise<void> {
    const paramid = await findParameter(args.findable, isSystemPage);
    if (paramid) show(paramid);
  }

  if (args.inited) return <Loader tip="加载中..." />;
  return (
    <div className="universal-query sys-config" ref={page}>
      {!isSystemPage && (
        <ResizePanel width={240} minWidth={140} maxWidth={480} className="universal-tree">
          <EntryTree
            label="机构列表"
            useSearch
            entries={initTreeNode(organisations)}
            value={curOrgId}
            disabled={isLoading}
            onPick={(orgid) => void choose(orgid)}
          />
        </ResizePanel>
      )}
      <Veil className="universal-page" loading={isLoading} tip="数据加载中..." stale={args.fault}>
        {tabs.length > 0 ? (
          <>
            <TabStrip
              label="参数分组"
              tabs={tabs.map(({ groupid, groupname }) => ({ id: groupid, label: groupname }))}
              value={curTab}
              onChange={(groupid) => args.open(groupid)}
            />
            <div className="param-tabs">
              {tabs.map((tab) => (
                <div key={`${curOrgId}-${args.round}-${tab.groupid}`} hidden={tab.groupid !== curTab}>
                  {tab.children.map((group) => (
                    <GroupPanel
                      key={group.groupid}
                      {...{ args, group }}
                      onClear={(field) => void clear(field)}
                      onBox={(box) => {
                        // A box is registered when it mounts and removed when React passes null,
                        // so isWrong doesn't reach a form that is gone.
                        if (box) boxes.current.set(group.groupid, box);
                        else boxes.current.delete(group.groupid);
                      }}
                    />
                  ))}
                </div>
              ))}
            </div>
          </>
        ) : (
          <Empty title={nothingToShow(args, isSystemPage)} />
        )}
        <footer className="page-actions">
          <Button disabled={isLoading || !(curOrgId || isSystemPage)} onClick={() => void refreshArgs()}>
            刷新
          </Button>
          <Button kind="main" disabled={isLoading || !curOrgId} onClick={() => void saveSysArgs()}>
            保存
          </Button>
          <Button disabled={isLoading || !tabs.length} onClick={() => void sysArgsConfigFind()}>
            查找
          </Button>
          {modified.length > 0 && <span className="unsaved">{modified.length}项修改尚未保存</span>}
        </footer>
      </Veil>
    </div>
  );
});

function nothingToShow({ curOrgId, fault }: SysArgs, isSystemPage: boolean): string {
  // The order decides the text: a failed load also leaves no tabs, and would otherwise be taken
  // for an empty configuration.
  if (fault) return '系统参数加载失败，请刷新';
  if (isSystemPage) return '没有可配置的选项';
  if (!curOrgId) return '请在左侧选择公司参数或机构';
  return curOrgId === COMPANY ? '没有可配置的选项' : '该机构没有可单独配置的参数';
}

interface GroupPanelProps {
  args: SysArgs;
  group: ParamGroup;
  onClear(field: LbminField): void;
  onBox(box: FormBox | null): void;
}

/** The parameters of a group of the second level. */
function GroupPanel({ args, group, onClear, onBox }: GroupPanelProps) {
  const { groupid, groupname, describe, params } = group;
  // Computed once per mount. The key of the surrounding tab contains curOrgId and args.round, so a
  // change of either mounts new panels with fresh fields and values.
  const [lbmin] = useState(() =>
    params.map((field): LbminField => {
      // Both are needed: the parameter may fall back to a parent value, and it has an
      // organisation's own value that can be cleared.
      const canBeCleared = textOf(field['useparentvalue']) === '1' && textOf(field['orgid']) !== '';
      return canBeCleared ? { ...field, ctrlstyles: { ...field.ctrlstyles, fe_clearFn: onClear } } : field;
    }),
  );
  // Starting values as they are at mounting; later typing goes out through onFormChange and
  // doesn't come back this way.
  const [initial] = useState(() =>
    Object.fromEntries(params.map(({ paramname }) => [paramname, args.valueOf(paramname)])),
  );
  return (
    <details className="param-group" open>
      <summary title={describe || groupname}>{groupname}</summary>
      <ConfigableFormBox
        ref={onBox}
        keyId={`formBox-${args.curOrgId}-${groupid}`}
        className="search-box col-3"
        lbmin={lbmin}
        initFormData={initial}
        onFormChange={(changed) => args.edit(changed)}
      />
    </details>
  );
}

/** After the panels around it have opened. The next click ends it. */
function highlight(page: HTMLElement | null, paramid: string): () => void {
  for (const panel of page?.querySelectorAll('details') ?? []) panel.open = true;
  let row: Element | null | undefined;
  // Can run more than once, from a click and again from the clean-up. The listener is removed with
  // the same capture flag as it was added, or it would stay.
  const end = () => {
    row?.classList.remove('found');
    removeEventListener('click', end, true);
  };
  const timer = setTimeout(() => {
    // The id is escaped because it goes into a selector, where characters such as a dot or quote
    // have a meaning of their own.
    row = page?.querySelector(`[data-field="${CSS.escape(paramid)}"]`)?.closest('.tm-row');
    row?.classList.add('found');
    row?.scrollIntoView({ behavior: 'smooth', block: 'center' });
    // Added only now, so the click that led here doesn't end the mark at once. Capturing lets it
    // see clicks whose propagation is stopped further down.
    addEventListener('click', end, true);
  }, 300);
  return () => {
    clearTimeout(timer);
    end();
  };
}
