/*
 * Shows the chosen rule and lets it be edited in place, from a sentence that spells it out down to
 * the conditions under which it takes effect. Apart from a time that is being typed, the fields
 * keep no draft: a change is handed to store.edit as a function from the present rule to the next,
 * and the observers draw the result. Factors and steps are edited in popups. A change that breaks
 * a rule is refused with a message and leaves the store as it was. Edits gather in the store until
 * they are saved or restored from the bar at the bottom.
 */
import { FOR_ALL, type RiskRule, riskConditions, riskScope, riskTypes } from '@ob/trade';
import {
  Button,
  confirm,
  DateField,
  Empty,
  FormRow,
  NumberField,
  Select,
  TextField,
  TimeField,
  ToolTip,
  Veil,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { kindNameOf } from '../../classes/common/class-kinds';
import { riskBaseStore } from '../../page/op-host';
import { checkFactorItem, mayAddFactor, withSingleScope } from '../common/factor-checks';
import {
  DIRECTION,
  type FactorCatalog,
  type FactorRow,
  mergeFactorTableHeader,
  optionOf,
  SECURITIES,
} from '../common/factors';
import { actionDict, BAN, ONE_STEP, TransformDire2sign, valueText } from '../common/gradings';
import {
  denominatorQuestion,
  effectTimeToObj,
  riskTypeOf,
  withCondition,
  withDenominator,
  withDenominatorAsked,
  withFactor,
  withInfo,
  withProducts,
} from '../common/rule-edits';
import { checkIsAdminRisk } from '../common/rule-list';
import { sentenceOf, switchText } from '../common/sentence';
import { deleteFactor, editFactor } from './factor-popup';
import { editOrTell, ruleTables, riskRuleStore as store, tell } from './rule-host';
import { ProductScope } from './rule-popups';
import { deleteGrading, editGrading } from './step-popup';

/** The chosen rule: what it says, and what it is made of, in the order in which it is counted. */
export const RulePanel = observer(function RulePanel() {
  // Two states of one rule: riskDetailInfo is the rule as loaded, currRiskDetailInfo the one with
  // the edits in it. The fields show the second.
  const { currRiskDetailInfo: rule, riskDetailInfo: loaded, catalog, isUnsaved, isBusy, changes, foreign } = store;
  // Everything below relies on all four being there. Until they are, the empty panel stands in,
  // with the veil over it while the store is busy.
  if (!rule || !loaded || !catalog || !changes) {
    return (
      <section className="tm-section rule-panel">
        <Veil loading={isBusy}>
          <Empty title="未选中风控" hint="在左侧选择一条风控，或新增一条。" />
        </Veil>
      </section>
    );
  }
  // The permissions are in the list row, not in the rule's details, so the row has to be looked
  // up.
  const row = store.rows.find(({ risk_id }) => risk_id === rule.risk_id);
  // A rule without a row counts as editable. One with a row needs both is_edit and
  // checkIsAdminRisk, or it can be read but not changed.
  const isFixed = row !== undefined && !(row.is_edit && checkIsAdminRisk(row));
  const { summary } = rule.risk_info;
  // The missing permission comes first; that somebody else changed the rule concerns those who can
  // edit it.
  const note = isFixed ? '没有该风控的操作权限，仅可查看' : foreign && foreignText(foreign);
  // The heading keeps the loaded name while a new one is typed, and falls back to the typed one if
  // the loaded name is empty. The fieldset disables the native controls inside it; isFixed is also
  // passed to the fields that take it as a prop. The number of changes is shown just for a rule
  // with an id, since a new one has no saved state to count against.
  return (
    <section className="tm-section rule-panel">
      <header>
        <b>{loaded.risk_info.summary || summary}</b>
        <span>{rule.risk_id || '新风控'}</span>
        {isUnsaved && <span className="unsaved">未保存</span>}
      </header>
      <Veil loading={isBusy} tip={isUnsaved ? '保存中...' : '加载中...'} note={note}>
        <Says rule={rule} />
        <fieldset disabled={isFixed}>
          <div className="part fields">
            <FormRow label="风控名称">
              <TextField
                value={summary}
                maxLength={50}
                onChange={({ target }) => store.edit((now) => withInfo(now, { summary: target.value }))}
              />
            </FormRow>
            <ScopeField rule={rule} isFixed={isFixed} />
            <div className="wide">
              <FormRow label="产品范围">
                <ProductScope
                  value={rule.risk_account_ctrl_param.ctrl_fund_pro}
                  disabled={isFixed}
                  onChange={(products) => store.edit((now) => withProducts(now, products))}
                />
              </FormRow>
            </div>
          </div>
          <Factors catalog={catalog} marks={changes.factors} />
          <div className="part steps-and-class">
            <Gradings rule={rule} marks={changes.steps} />
            <ClassCard />
          </div>
          <Condition rule={rule} isFixed={isFixed} />
        </fieldset>
      </Veil>
      {!isFixed && (
        <footer className="save-bar">
          {isUnsaved && (
            <span>{rule.risk_id > 0 && `${changes.count} 处修改　`}当前风控设置尚未保存，切换后将丢失未保存内容</span>
          )}
          <Button kind="main" size="l" busy={isBusy} disabled={!isUnsaved} onClick={() => void store.save()}>
            保存
          </Button>
          <Button size="l" disabled={!isUnsaved || isBusy} onClick={() => void restore(rule)}>
            {rule.risk_id ? '还原' : '放弃'}
          </Button>
        </footer>
      )}
    </section>
  );
});

/**
 * Either the word 'removed' or the rule as it stands after somebody else's change. The second text
 * says what each button will do, because saving overwrites the other change.
 */
const foreignText = (foreign: RiskRule | 'removed') =>
  foreign === 'removed'
    ? '该风控已被他人删除，您的修改尚未保存'
    : '该风控已被他人修改，您的修改尚未保存：还原后可见他人的修改，保存则将其覆盖';

async function restore({ risk_id }: RiskRule): Promise<void> {
  // A rule that has an id goes back to its loaded state without a question. One without an id
  // would be lost altogether, so that is asked first.
  if (risk_id || (await confirm({ message: '放弃新增的风控？' }))) store.restore();
}

const Says = observer(function Says({ rule }: { rule: RiskRule }) {
  // Built from the edited state, so the sentence follows each edit before it is saved. Without
  // factors there is nothing to say, even if steps exist.
  const { factors, denominator, steps } = sentenceOf(rule, store.factorIndexList, store.denominatorOption);
  if (!factors) return <p className="says empty">新增因子指标后，这里会写出风控的含义。</p>;
  return (
    <p className="says">
      <b>{factors}</b>
      {denominator && (
        <>
          ，占<b>{denominator}</b>的比例
        </>
      )}
      {steps.map(({ when, action, isBan }, at) => (
        <span key={when + action}>
          {at || !denominator ? '，' : ''}
          {when}
          <em className={isBan ? 'ban' : 'warn'}>{action}</em>
        </span>
      ))}
      。
    </p>
  );
});

const scopes = [
  { value: riskScope.single, label: '单产品控制' },
  { value: riskScope.joint, label: '多产品联合控制' },
];

/**
 * Switches between control of single products and joint control of several. A refused choice
 * changes nothing in the store, so the field goes on getting the old value.
 */
function ScopeField({ rule, isFixed }: { rule: RiskRule; isFixed: boolean }) {
  // In spite of its name this field holds the scope, a value of riskScope, and not whether the
  // rule is switched on.
  const { ctrl_onoff } = rule.risk_account_ctrl_param;
  function choose(next: number): void {
    // Single scope is open to any factor and condition, so it needs no check. What else has to
    // change with it is left to withSingleScope.
    if (next === riskScope.single) return store.edit(withSingleScope);
    // A support_range of '0' marks a factor or denominator that can't be used for joint control.
    // The denominator is optional, hence the check for undefined.
    const single = [...store.factorIndexList.map(({ factor }) => factor), store.denominatorOption].find(
      (one) => one?.support_range === '0',
    );
    // One cause is enough for the message, and the condition is looked at first. Condition refuses
    // the same combination from its side, so the two checks have to be kept in step.
    const cause =
      rule.risk_condition.action_condition === riskConditions.unitValue
        ? '“产品单位净值”生效条件'
        : single && `“${single.detail_name}”`;
    if (cause) return tell('校验不通过', `${cause}不支持多产品联合控制，请重新选择`);
    // Starts from the rule that store.edit passes in, not from the rendered one, so that an edit
    // made in between isn't overwritten.
    store.edit((now) => ({
      ...now,
      risk_account_ctrl_param: { ...now.risk_account_ctrl_param, ctrl_onoff: riskScope.joint },
    }));
  }
  return (
    <FormRow label="控制范围">
      <Select options={scopes} value={ctrl_onoff} disabled={isFixed} onChange={choose} />
    </FormRow>
  );
}

/**
 * An empty mark draws nothing, so callers can pass it on without a test.
 */
const Mark = ({ children }: { children: ReactNode }) => (children ? <span className="was">{children}</span> : null);

/**
 * Rows, marks and the numbers given to the popups all go by a factor's place. The marks must
 * therefore stand in the same order as the rows.
 */
const Factors = observer(function Factors({ catalog, marks }: { catalog: FactorCatalog; marks: readonly string[] }) {
  const { factorIndexList: rows, currRiskDetailInfo: rule, denominatorOption } = store;
  if (!rule) return null;
  const letter = riskTypeOf(rule);
  // The factors' parameters become the columns of one shared table. The direction is taken out
  // because it gets a column of its own, with buttons in place of text.
  const names = mergeFactorTableHeader(rows).filter((name) => name !== DIRECTION);
  // One factor with a direction is enough for the column; the others show a dash in it.
  const hasDirection = rows.some(({ items }) => items.some(({ paramname }) => paramname === DIRECTION));
  // Without a category there are no denominators, and the field for them isn't drawn.
  const denominators = letter ? catalog.denominators(letter) : [];
  // Shown as the button's title; the click still goes to editFactor.
  const refusal = mayAddFactor(rows);
  return (
    <div className="part">
      <h3>
        因子指标
        <Button size="s" title={refusal} onClick={() => void editFactor(catalog)}>
          新增因子指标
        </Button>
      </h3>
      <div className="table">
        <table className="tm-table">
          <thead>
            <tr>
              <th>因子类别</th>
              <th>因子指标</th>
              {names.map((name) => (
                <th key={name}>{name}</th>
              ))}
              {hasDirection && <th>{DIRECTION}</th>}
              <th>操作</th>
            </tr>
          </thead>
          <tbody>
            {rows.map((row, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a factor has no name but its place
              <tr key={at} className={marks[at] ? 'is-unsaved' : undefined}>
                <td>{riskTypes[row.riskType].caption}</td>
                <td className="strong">
                  {row.factor.detail_name}
                  <Mark>{marks[at]}</Mark>
                </td>
                {names.map((name) => (
                  <Cell key={name} row={row} name={name} />
                ))}
                {hasDirection && (
                  <td>
                    <Direction {...{ row, at, catalog }} />
                  </td>
                )}
                <td className="links">
                  <Button kind="link" onClick={() => void editFactor(catalog, at)}>
                    编辑
                  </Button>
                  <Button kind="link" className="cut" onClick={() => void deleteFactor(at)}>
                    删除
                  </Button>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
        {!rows.length && <p className="nothing">还没有因子指标：风控要先知道计算什么。</p>}
      </div>
      {denominators.length > 0 && rows.length > 0 && (
        <div className="fields">
          <FormRow label="分母指标" hint={denominatorOption?.remark}>
            <Select
              options={[
                { value: '', label: '无' },
                ...denominators
                  .filter((one) => supports(catalog, one, rows))
                  .map(({ detail_type, detail_name }) => ({ value: detail_type, label: detail_name })),
              ]}
              value={denominatorOption?.detail_type ?? ''}
              onChange={(value) => void chooseDenominator(catalog, value)}
            />
          </FormRow>
        </div>
      )}
    </div>
  );
});

/**
 * A denominator is offered if the catalog allows it for the 汇总方式 of each factor. With the values
 * '1' and '2' in two factors, both must be allowed. Factors without this parameter set no limit.
 */
const supports = (catalog: FactorCatalog, one: Parameters<FactorCatalog['allows']>[0], rows: readonly FactorRow[]) =>
  rows.every(({ items }) =>
    items.every(({ paramname, value }) => paramname !== '汇总方式' || catalog.allows(one, value)),
  );

/**
 * Choosing a denominator can conflict with the rest of the rule. If it does, the user is asked and
 * the change that resolves the conflict is made; if not, the denominator is simply set.
 */
async function chooseDenominator(catalog: FactorCatalog, value: string): Promise<void> {
  const { currRiskDetailInfo: rule } = store;
  const letter = rule && riskTypeOf(rule);
  // The value '' stands for no denominator on both sides, so picking the present choice again is
  // no edit and leaves no unsaved mark.
  if (!letter || value === (store.denominatorOption?.detail_type ?? '')) return;
  // Stays undefined for the choice 无, which takes the denominator away.
  const option = catalog.denominators(letter).find(({ detail_type }) => detail_type === value);
  const question = denominatorQuestion(rule, option);
  if (!question) return store.edit((now) => withDenominator(now, option, catalog));
  // Matched by the end of the text: a question that ends in 联合控制 gets the added warning that the
  // scope changes and the steps are cleared. Rewording it in denominatorQuestion would drop the
  // warning.
  const message = question.endsWith('联合控制') ? `${question}，选择后将改为单产品控制并清空已有分档信息` : question;
  // The store can move on while the dialog is open, so editOrTell is also given the rule that the
  // question was about.
  if (await confirm({ message })) editOrTell(rule, (now) => withDenominatorAsked(now, option, catalog));
}

function Cell({ row, name }: { row: FactorRow; name: string }) {
  const cell = row.items.find(({ paramname }) => paramname === name);
  // A dash stands both for a factor that lacks this parameter and for one whose parameter has
  // status '9'.
  const text = !cell || cell.status === '9' ? '-' : cell.label;
  return (
    <td title={text} className={cell?.param_id === SECURITIES ? 'name' : undefined}>
      {text}
    </td>
  );
}

/** Whether a factor is added or taken away. */
function Direction({ row, at, catalog }: { row: FactorRow; at: number; catalog: FactorCatalog }) {
  const now = row.items.find(({ paramname }) => paramname === DIRECTION);
  if (!now) return <>-</>;
  // A click on a sign goes through the factor check before it is stored. From '1', a click on the
  // minus gives '-1', which is checked and then written to the row as both value and label.
  function choose(value: string): void {
    // The same place is used in risk_param as in the row list, so both must keep the same order.
    const param = store.currRiskDetailInfo?.risk_param[at];
    // checkFactorItem works on the form of a factor, not on a table row, so the stored parameter
    // is turned back into that form first.
    const panel = param && catalog.transformFactorToTableData(param, row.riskType);
    if (!panel || value === now?.value) return;
    // Replaces the chosen direction in a copy; the panel keeps the old one and is still read below
    // for the label.
    const factorShowList = panel.factorShowList.map((one) =>
      one.paramname === DIRECTION ? { ...one, selectedOption: optionOf(one, value) } : one,
    );
    const rows = store.factorIndexList;
    // The rows still contain the factor in its old state; place tells the check which of them is
    // being replaced.
    const fault = checkFactorItem({ ...panel, factorShowList }, { rows, place: at, catalog });
    if (fault) return tell('校验不通过', fault);
    const { label } = optionOf(panel.factorShowList.find(({ paramname }) => paramname === DIRECTION)!, value);
    // Compared by identity, so just the direction item is replaced and the other items are passed
    // on as they are.
    const items = row.items.map((one) => (one === now ? { ...one, value, label } : one));
    store.edit((rule) => withFactor(rule, { ...row, items }, at, catalog));
  }
  return (
    <span className="directions" role="group" aria-label={DIRECTION}>
      {[
        ['1', '+'],
        ['-1', '−'],
      ].map(([value = '', sign]) => (
        <button key={value} type="button" aria-pressed={now.value === value} onClick={() => choose(value)}>
          {sign}
        </button>
      ))}
    </span>
  );
}

interface GradingsProps {
  rule: RiskRule;
  /**
   * One entry for each step, by place. The value in was is the one from before the change and is
   * missing if there is none to compare with.
   */
  marks: readonly { mark: string; was?: { ctrl_value: number } | undefined }[];
}

/**
 * Lists the steps at which the rule warns or forbids. How a step reads depends on the factors, so
 * the table also follows changes made there.
 */
const Gradings = observer(function Gradings({ rule, marks }: GradingsProps) {
  const letter = riskTypeOf(rule);
  const [first] = store.factorIndexList;
  // With a denominator the step values are ratios, which changes the column title and how
  // valueText writes them.
  const isPart = store.denominatorOption !== undefined;
  // Category 'I' takes a single step: as soon as risk_ctrl has one entry the button is disabled
  // and its tooltip gives the reason.
  const isFull = letter === 'I' && rule.risk_ctrl.length > 0;
  function add(): void {
    // A step needs something to measure, so the first factor has to exist before the popup opens.
    if (!letter || !first) return tell('校验不通过', '请先新增因子指标后再新增分档');
    void editGrading(rule, letter);
  }
  return (
    <div className="gradings">
      <h3>
        分档
        <ToolTip title={isFull && ONE_STEP}>
          <Button size="s" disabled={isFull} onClick={add}>
            新增分档
          </Button>
        </ToolTip>
      </h3>
      <table className="tm-table">
        <thead>
          <tr>
            <th>{isPart ? '比例分档' : '因子分档'}</th>
            <th>风控操作</th>
            <th>操作</th>
          </tr>
        </thead>
        <tbody>
          {rule.risk_ctrl.map((step, at) => {
            // A step without a mark of its own counts as unchanged.
            const { mark, was } = marks[at] ?? { mark: '' };
            // If the value itself changed, the old one is shown: a step that went from 5 to 8 is
            // marked 原 with the 5. If something else changed, such as the action alone, the mark's
            // own text is used.
            const isOther = mark && was && was.ctrl_value !== step.ctrl_value;
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: a step has no name but its place
              <tr key={at} className={mark ? 'is-unsaved' : undefined}>
                <td className="strong">
                  {letter === 'I' && first
                    ? switchText(first)
                    : `${TransformDire2sign(step.compare_direction)} ${valueText(step.ctrl_value, isPart)}`}
                  <Mark>{isOther ? `原 ${valueText(was.ctrl_value, isPart)}` : mark}</Mark>
                </td>
                <td className={String(step.action) === BAN ? 'ban' : 'warn'}>{actionDict(step.action)}</td>
                <td className="links">
                  <Button kind="link" onClick={() => letter && void editGrading(rule, letter, at)}>
                    编辑
                  </Button>
                  <Button kind="link" className="cut" onClick={() => void deleteGrading(at)}>
                    删除
                  </Button>
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
      {!rule.risk_ctrl.length && <p className="nothing">还没有分档：风控不会预警或禁止。</p>}
    </div>
  );
});

/** The class of securities that the rule is about. */
const ClassCard = observer(function ClassCard() {
  // The classes aren't stored as such in the rule; they are the values of the factors' SECURITIES
  // parameters.
  const named = store.factorIndexList.flatMap(({ items }) => items.filter(({ param_id }) => param_id === SECURITIES));
  // Two factors may name the same class, which should count once: 'A', 'A' and 'B' show the card
  // of 'A' and say that there are 2.
  const numbers = [...new Set(named.map(({ value }) => value))];
  const [number = ''] = numbers;
  // If the class isn't in the loaded list there is nothing to describe, and the card is left out.
  const known = riskBaseStore.stockClassify.find(({ class_sno }) => class_sno === number);
  if (!known) return null;
  const made = ruleTables.compositionOf(known);
  const organ = ruleTables.organs.find(({ value }) => value === known.orgid);
  // The organ falls back to its bare id if the table has no label for it. The composition has a
  // line only if there is one.
  const rows = [
    ['分类编号', known.class_sno],
    ['分类类型', kindNameOf(known)],
    ['所属机构', known.orgid === FOR_ALL ? '全部机构' : (organ?.label ?? known.orgid)],
    ...(made ? [['分类组成', made]] : []),
  ];
  return (
    <div className="class-card">
      <h3>
        证券分类<span className="name">{known.class_name}</span>
        {numbers.length > 1 && <i>等 {numbers.length} 个</i>}
      </h3>
      <dl>
        {rows.map(([name, text]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd title={text}>{text}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
});

const conditions = [
  { value: '', label: '无' },
  { value: riskConditions.unitValue, label: '产品单位净值' },
];

function Condition({ rule, isFixed }: { rule: RiskRule; isFixed: boolean }) {
  const { risk_condition: condition } = rule;
  // Merges a few changed fields into the present condition, so each control names just its own.
  const put = (changes: Partial<RiskRule['risk_condition']>) => store.edit((now) => withCondition(now, changes));
  const isJoint = rule.risk_account_ctrl_param.ctrl_onoff === riskScope.joint;
  function choose(action_condition: string): void {
    // The counterpart of the check in ScopeField: whichever of the two is chosen second is
    // refused.
    if (action_condition && isJoint) {
      return tell('校验不通过', '“产品单位净值”生效条件不支持多产品联合控制，请重新选择');
    }
    // Taking the indicator away also empties its limits. Their fields disappear with it, and old
    // values would otherwise stay in the rule unseen.
    put({ action_condition, ...(!action_condition && { action_minvalue: '', action_maxvalue: '' }) });
  }
  // Dates are kept as numbers, with 0 for no limit: an emptied field gives Number(''), which is 0,
  // and 0 is shown as an empty field again.
  return (
    <div className="part">
      <h3>生效条件</h3>
      <div className="fields">
        <FormRow label="生效日期" group>
          {(['effect_begindate', 'effect_enddate'] as const).map((name, at) => (
            <DateField
              key={name}
              aria-label={at ? '生效结束日期' : '生效开始日期'}
              placeholder="不限"
              disabled={isFixed}
              value={condition[name] ? String(condition[name]) : ''}
              onChange={(day) => put({ [name]: Number(day) })}
            />
          ))}
        </FormRow>
        <FormRow label="生效时间" group>
          <EffectTime name="effect_begintime" {...{ condition, isFixed, put }} />
          <EffectTime name="effect_endtime" {...{ condition, isFixed, put }} />
        </FormRow>
        <FormRow label="条件指标">
          <Select options={conditions} value={condition.action_condition} disabled={isFixed} onChange={choose} />
        </FormRow>
        {condition.action_condition && (
          <FormRow label="条件范围" group>
            {(['action_minvalue', 'action_maxvalue'] as const).map((name, at) => (
              <NumberField
                key={name}
                {...{ decimals: 4, minus: true, disabled: isFixed, 'aria-label': at ? '上限' : '下限' }}
                placeholder={at ? '上限' : '下限'}
                value={condition[name]}
                onChange={(value) => put({ [name]: value })}
              />
            ))}
          </FormRow>
        )}
      </div>
    </div>
  );
}

interface EffectTimeProps {
  name: 'effect_begintime' | 'effect_endtime';
  condition: RiskRule['risk_condition'];
  isFixed: boolean;
  put(changes: Partial<RiskRule['risk_condition']>): void;
}

/** A time that is still being typed changes nothing. */
function EffectTime({ name, condition, isFixed, put }: EffectTimeProps) {
  // What is being typed, or undefined when the stored time is to be shown.
  const [typed, setTyped] = useState<string>();
  const isEnd = name === 'effect_endtime';
  // The parts are joined in the order of the object's keys, so effectTimeToObj has to list them in
  // the order in which they are read.
  const stored = Object.values(effectTimeToObj(condition[name], isEnd ? 'end' : 'begin')).join('');
  // Moving between the parts of the field keeps the typed text. Once the focus leaves the whole
  // span it is dropped, and the field shows the stored time again.
  return (
    <span onBlur={({ currentTarget, relatedTarget }) => !currentTarget.contains(relatedTarget) && setTyped(undefined)}>
      <TimeField
        aria-label={isEnd ? '生效结束时间' : '生效开始时间'}
        disabled={isFixed}
        value={typed ?? stored}
        onChange={(time) => {
          // Kept even when empty, or the field would jump back to the stored time in the middle of
          // typing. The store gets a time only when there is one.
          setTyped(time);
          if (time) put({ [name]: Number(time) });
        }}
      />
    </span>
  );
}
