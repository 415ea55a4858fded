/*
 * Draws the list of rules: category tabs, a search field, a grid and a footer with counts. Data
 * runs one way: RuleList takes the rows from the rule store, adds flags to make a ShownRow of
 * each, and the grid turns these into cells and row classes. Clicks go back as calls to the store
 * or open a popup, and the changed store draws the list again. The component itself keeps just the
 * grid instance, which it needs to move the marked row.
 */
import { HighlightText } from '@ob/renderer';
import { type GridColumn, type RuleType, riskStatus, riskTypes } from '@ob/trade';
import { Button, Checkbox, confirm, extendConfig, Icon, Switch, TabStrip, TextField, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { isFor, pairOf } from '../common/rule-edits';
import { checkIsAdminRisk, checkIsEnable, genRiskStatus, type RiskRow } from '../common/rule-list';
import { RelationList } from './relation-list';
import { ruleTables, riskRuleStore as store, tell } from './rule-host';
import { addRule, copyRule, showRelated } from './rule-popups';

/**
 * Each title is also the key under which dataForRow returns the cell, so the two must be renamed
 * together.
 */
const headers: readonly GridColumn[] = [
  { title: 'risk_id', label: '编号', width: 54 },
  { title: 'summary', label: '风控名称', width: 130 },
  { title: 'related', label: '关联产品', dataType: 'number', width: 72 },
  { title: 'state', label: '状态', width: 60 },
  { title: 'onoff', label: '开关', width: 48, sortable: false, isDrawn: true },
  { title: 'tools', label: '操作', width: 68, sortable: false, isDrawn: true },
];

/**
 * The rows go into the grid and come back out of it through casts, so the compiler doesn't check
 * that both ends mean the same shape.
 */
interface ShownRow extends RiskRow {
  /**
   * The risk_id as text, the same form in which selectKid and setFocus name a row.
   */
  readonly kid: string;
  /** The latest stands first, before it one that isn't saved. */
  readonly place: number;
  /** What was searched for. */
  readonly word: string;
  /**
   * True for the rule whose details the store holds as loaded.
   */
  readonly isCurrent: boolean;
  /**
   * Can be true for the current row alone, since the store has one flag for unsaved edits.
   */
  readonly isUnsaved: boolean;
  /**
   * True while the store is changing this rule's status; the switch is disabled until then.
   */
  readonly isSwitching: boolean;
}

/**
 * Goes through the known products, so an id in the rule that isn't in the product table is not
 * counted.
 */
const productsOf = ({ ctrl_fund_pro }: RiskRow) =>
  ruleTables.products.filter(({ value }) => isFor(ctrl_fund_pro, value));

const Grid = extendConfig({
  useRaw: false,
  // Apart from the product table, the cells are made from the row alone. A new piece of store
  // state shows up here only after RuleList has put it into the row.
  dataForRow(raw) {
    const row = raw as unknown as ShownRow;
    // Found once per row, so the number in the cell and the list behind it agree.
    const products = productsOf(row);
    return {
      risk_id: row.word ? <HighlightText data={String(row.risk_id || '-')} keyword={row.word} /> : row.risk_id || '-',
      summary: row.isUnsaved || row.word ? <Name {...row} /> : row.summary,
      related: (
        <RelationList
          title="关联产品"
          type="prod"
          entries={() => products.map(({ value, name }) => ({ id: value, name }))}
        >
          {products.length}
        </RelationList>
      ),
      state: genRiskStatus(row),
      onoff: row.risk_id > 0 ? <OnOff row={row} /> : '',
      tools: <RowTools row={row} />,
    };
  },
  cssClassForRow({ row }) {
    const { isCurrent, isUnsaved, status } = row as unknown as ShownRow;
    return [isCurrent && 'is-current', isUnsaved && 'is-unsaved', status === riskStatus.off && 'is-off']
      .filter(Boolean)
      .join(' ');
  },
})();

/**
 * Also used for an unsaved row when nothing is searched for; the keyword is then empty and just
 * the badge matters.
 */
const Name = ({ summary, word, isUnsaved }: ShownRow) => (
  <>
    <HighlightText data={summary} keyword={word} />
    {isUnsaved && <span className="was">未保存</span>}
  </>
);

const OnOff = ({ row }: { row: ShownRow }) => (
  // the click is the switch's, not the row's
  <span className="on-off" onClick={(event) => event.stopPropagation()}>
    <Switch
      label={`启用${row.summary}`}
      checked={row.status === riskStatus.on}
      disabled={!checkIsEnable(row) || row.isSwitching}
      onChange={() => void store.onRollChange(row)}
    />
  </span>
);

function RowTools({ row }: { row: ShownRow }) {
  // Whoever doesn't manage the rule gets no buttons. A missing is_edit isn't looked at here:
  // remove answers it with a message.
  if (!checkIsAdminRisk(row)) return null;
  return (
    <span className="row-tools" onClick={(event) => event.stopPropagation()}>
      <button
        type="button"
        className="tm-icon-button"
        aria-label="复制"
        title="复制"
        onClick={() => void copyRule(row)}
      >
        <Icon name="copy" size={14} />
      </button>
      <button type="button" className="tm-icon-button" aria-label="删除" title="删除" onClick={() => void remove(row)}>
        <Icon name="trash" size={14} />
      </button>
    </span>
  );
}

/**
 * The refusals come before the question, so nobody confirms a deletion that can't take place.
 */
async function remove(row: RiskRow): Promise<void> {
  if (!row.is_edit) return tell('删除风控', '没有该风控的操作权限');
  // A rule in a related pair has to be unlinked first; otherwise the pair would go on naming a
  // rule that is gone.
  if (pairOf(store.relatedRisks, row.risk_id)) {
    return tell('删除风控', '该风控已经进行关联绑定，需要进行解绑才能进行风控指标的删除。');
  }
  // An empty name adds nothing, so the question then reads without quotation marks.
  const message = `是否删除风控${row.summary && `“${row.summary}”`}？`;
  if (await confirm({ title: '删除风控', message })) await store.remove(row.risk_id);
}

/**
 * Sorts by place, not by risk_id: ids 12, 0 and 7 get the places 12, the largest safe integer and
 * 7, and so stand as 0, 12, 7.
 */
const latestFirst = { sortKey: 'place', asc: false, type: 'number' } as const;

/** The rules of the chosen product. */
export const RuleList = observer(function RuleList() {
  // Read while rendering, so that the observer draws again when one of them changes.
  const { riskList, catalog, btnValue, riskDetailInfo: current, isUnsaved, switching, searchWord, fault } = store;
  const [grid, setGrid] = useState<InstanceType<typeof Grid> | null>(null);
  const currentKid = current ? String(current.risk_id) : '';
  // Builds new row objects at each render, which leaves the store's own rows untouched.
  const data = riskList.map((row): ShownRow => {
    const isCurrent = row.risk_id === current?.risk_id;
    return {
      ...row,
      ...{ kid: String(row.risk_id), isCurrent, isUnsaved: isCurrent && isUnsaved },
      place: row.risk_id || Number.MAX_SAFE_INTEGER,
      ...{ isSwitching: switching.has(row.risk_id), word: searchWord.trim() },
    };
  });
  // what isn't saved yet does nothing
  const saved = riskList.filter(({ risk_id }) => risk_id);
  // The total in the footer does count the unsaved rule: of 5 rows, one without an id and 3
  // switched on, it shows 5, 3 and 1.
  const on = saved.filter(({ status }) => status === riskStatus.on).length;
  async function open(risk_id: number): Promise<void> {
    // The store may end up with another rule than the one clicked, so what is current is read from
    // it again after the wait; the values taken at render time are old by then.
    await store.select(risk_id);
    // who stays with the rule that he is at sees it marked again
    const now = store.currRiskDetailInfo;
    // With no rule at all in the store the focus stays where it is.
    if (now && now.risk_id !== risk_id) grid?.map.selected.setFocus(String(now.risk_id));
  }
  return (
    <section className="tm-section rule-list">
      <TabStrip
        label="风控类别"
        tabs={(catalog?.riskTypeList ?? []).map((id) => ({ id, label: riskTypes[id].caption }))}
        value={btnValue ?? 'A'}
        onChange={(riskType: RuleType) => void store.changeCategory(riskType)}
        tools={
          <>
            <Button size="s" onClick={() => void showRelated()}>
              关联风控设置
            </Button>
            <Button size="s" kind="main" onClick={() => void addRule()}>
              新增
            </Button>
          </>
        }
      />
      <div className="find">
        <TextField
          type="search"
          placeholder="风控编号 / 名称"
          aria-label="风控编号 / 名称"
          value={searchWord}
          suffix={<Icon name="search" size={14} />}
          onChange={(event) => store.set({ searchWord: event.target.value })}
        />
        <Checkbox checked={store.filterUnable} onChange={(filterUnable) => store.set({ filterUnable })}>
          隐藏未启用
        </Checkbox>
      </div>
      <Veil
        className="rows"
        stale={
          fault && (
            <>
              {fault}
              <Button size="s" onClick={() => void store.refreshRiskList()}>
                重试
              </Button>
            </>
          )
        }
      >
        <Grid
          ref={setGrid}
          name="riskRules"
          headers={headers}
          data={data as never}
          sort={latestFirst}
          selectKid={currentKid}
          empty={searchWord || store.filterUnable ? '没有符合条件的风控' : '该产品没有此类风控'}
          paginationVisible={false}
          {...{ flatten: true, selectable: true, sortable: true, keySupport: true }}
          onClick={(_view, raw) => void open(Number(raw['risk_id']))}
          onDblClick={(_view, raw) => void open(Number(raw['risk_id']))}
        />
      </Veil>
      <footer className="tm-sums">
        <span>
          共 <b>{riskList.length}</b> 条
        </span>
        <span>
          已启用 <b>{on}</b>
        </span>
        <span>
          未启用 <b>{saved.length - on}</b>
        </span>
      </footer>
    </section>
  );
});
