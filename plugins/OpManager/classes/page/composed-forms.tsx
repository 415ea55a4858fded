/*
 * Draws the form bodies for two kinds of class: those composed of other classes, and those chosen
 * by rating. The components hold no state of their own: each value is read from the editor that is
 * passed in, and each change is handed back to it. Being observers, they redraw when the editor
 * changes. The name, the organisation and saving are left to the popup around them.
 */
import { Button, FormRow, MultipleCombobox, RadioGroup, Select } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { ALL_AGENCIES, ALL_GRADES, type Choice, comboList, ratingCategories } from '../common/class-kinds';
import {
  type Choosing,
  type ComposeClassifyEditor,
  type ComposeList,
  choiceActions,
  type RatingClassifyEditor,
} from '../common/composed-editors';
import { ClassifySearch } from './class-select';

/** Classes that are joined, and those that are taken away or have to hold them as well. */
export const ComposeForm = observer(function ComposeForm({ editor }: { editor: ComposeClassifyEditor }) {
  // The second list serves two ways of combining. With the symbol '&' it is headed 交集, otherwise
  // 剔除, while its rows stay in exceptList either way.
  const { combination, classifyPreview } = editor;
  return (
    <>
      <div className="tm-form">
        <FormRow label="组合方式" group>
          <RadioGroup
            options={comboList}
            value={combination.value}
            onChange={(value: string) => editor.combine(value)}
          />
        </FormRow>
      </div>
      <div className="class-parts">
        <Parts editor={editor} list="unionList" title="并集" />
        <Parts editor={editor} list="exceptList" title={combination.symbol === '&' ? '交集' : '剔除'} />
      </div>
      <output className="class-preview" aria-label="分类组成">
        {classifyPreview || '请选择证券分类'}
      </output>
    </>
  );
});

/**
 * One of the two lists of parts, with its rows numbered from 1: the first row of unionList is
 * labelled 并集1 but reaches the editor as position 0. The list name is passed along with each call,
 * so one component serves both.
 */
const Parts = observer(function Parts(props: { editor: ComposeClassifyEditor; list: ComposeList; title: string }) {
  const { editor, list, title } = props;
  return (
    <fieldset>
      <legend>{title}</legend>
      {editor[list].map((part, at) => (
        <ClassifySearch
          // biome-ignore lint/suspicious/noArrayIndexKey: rows may be empty, and are alike then
          key={at}
          label={`${title}${at + 1}`}
          value={part}
          orgid={editor.org}
          defalutSelect={editor.rowData?.class_sno}
          onSelect={(chosen) => editor.choose(list, at, chosen)}
          onRemove={() => editor.handleRemove(list, at)}
        />
      ))}
      <Button size="s" onClick={() => editor.addSelect(list)}>
        添加分类
      </Button>
    </fieldset>
  );
});

/** Bonds by who has rated them, and how. */
export const RatingForm = observer(function RatingForm({ editor }: { editor: RatingClassifyEditor }) {
  // The options are read from the editor and not fixed here, as are the values. Each control
  // reports only its own field to editor.set.
  const { formData, options } = editor;
  return (
    <div className="tm-form">
      <FormRow label="评级对象" group>
        <RadioGroup
          options={ratingCategories}
          value={formData.class_category}
          onChange={(class_category: string) => editor.set({ class_category })}
        />
      </FormRow>
      <FormRow label="评级类型">
        <Select
          options={options.types}
          value={formData.grade_type}
          onChange={(grade_type) => editor.set({ grade_type })}
        />
      </FormRow>
      <Chosen
        label="评级机构"
        options={options.agencies.filter(({ label }) => label !== ALL_AGENCIES)}
        value={formData.grade_org}
        onChange={(grade_org) => editor.set({ grade_org })}
      />
      <Chosen
        label="信用评级"
        options={options.grades.filter(({ label }) => label !== ALL_GRADES)}
        value={formData.credit_grade}
        onChange={(credit_grade) => editor.set({ credit_grade })}
      />
    </div>
  );
});

/**
 * What a choice of several needs: the way of choosing and the chosen codes travel together in one
 * value, so onChange hands over both each time.
 */
interface ChosenProps {
  label: string;
  options: readonly Choice[];
  value: Choosing;
  onChange(value: Choosing): void;
}

/**
 * A radio group decides how the codes count, and a box for picking them appears unless the action
 * is '0'. Changing the action passes the chosen codes on untouched: with AA and AAA picked, going
 * to '0' hides the box, and going back shows both again, as long as the editor keeps them.
 */
function Chosen({ label, options, value, onChange }: ChosenProps) {
  // The box wants whole options while the value holds codes only. Options are therefore filtered
  // by code for display, and what is picked is turned back into strings.
  const { action_type, chosen } = value;
  return (
    <FormRow label={label} group>
      <RadioGroup
        options={choiceActions}
        value={action_type}
        onChange={(next: string) => onChange({ action_type: next, chosen })}
      />
      {action_type !== '0' && (
        <MultipleCombobox
          options={options}
          value={options.filter((option) => chosen.includes(option.value))}
          placeholder={`请选择${label}`}
          onSelect={(picked) => onChange({ action_type, chosen: picked.map((option) => String(option.value)) })}
        />
      )}
    </FormRow>
  );
}
