/*
 * Loads everything that a form's fields can choose from, then draws the form around one FormBox.
 * Until the choices are there a loader stands in its place, and if some can't be had, a fault with
 * a button to try again. Later changes of the caches load the choices anew and feed them into the
 * same FormBox, so the form isn't built again. The ref hands that box to the caller, who verifies
 * and reads the form through it.
 */
import { agCacheStore } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { Button, Checkbox, classes, type FormControls, type FormLine, FormView, Loader, SubmitButton } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { asyncDictitem, cachesOf } from '../../common/dictionaries';
import { captionsOf, dictionaries, formDefinitionApi, getBusidate } from '../../page/admin-host';
import type { LbminField, SelectOption } from '../common/definitions';
import { FormBox, type FormBoxOptions } from '../common/form-box';
import { columnsOf, placesOf } from '../common/layout';
import './forms.css';

export interface ConfigableFormBoxProps extends Omit<FormBoxOptions, 'dicts' | 'asked' | 'today' | 'onSubmit'> {
  /** What it looks like, "search-box" or "popup-box", and in how many columns, "col-3". */
  className?: string;
  keyId?: string;
  isShowBtn?: boolean;
  btnText?: string;
  isLoading?: boolean;
  /** Its days aren't those on which people work. */
  noToday?: boolean;
  /** Of fields that name their own `control`. */
  controls?: FormControls;
  onBtnClick?(params: Record<string, unknown>): unknown;
  /** Behind its own button, and in a line of their own at the right. */
  leftBtns?: ReactNode;
  defaultBtns?: ReactNode;
  /** There as soon as what can be chosen is known. */
  ref?: Ref<FormBox>;
}

/** A form in the firm's words. It is drawn when all that can be chosen in it is there. */
export function ConfigableFormBox({ ref, ...props }: ConfigableFormBoxProps) {
  const { lbmin } = props;
  const [choices, setChoices] = useState<Choices>();
  const [attempt, setAttempt] = useState(0);
  // Stands for the fields in the effect's dependencies: a new lbmin array with the same
  // dictionaries and value lists loads nothing again.
  const named = lbmin.map(({ dictitem, valuelist }) => `${textOf(dictitem)} ${textOf(valuelist)}`).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: fields of the same tables need nothing new
  useEffect(() => {
    // Set on leaving, and also when the effect starts over for other fields, so that an answer
    // still on its way can't overwrite the newer state.
    let isLeft = false;
    let asked = 0;
    const load = async () => {
      // Two cache changes in quick succession start loads 1 and 2; if 1 ends last, its turn no
      // longer equals the counter and it is dropped.
      const turn = ++asked;
      const loaded = await loadChoices(lbmin);
      if (isLeft || turn !== asked) return;
      // what is being filled in doesn't go because something newer can't be had
      setChoices((before) => (loaded.fault && before && !before.fault ? before : loaded));
    };
    void load();
    // Only a change of a cache that this form uses loads again, including those that its value
    // lists lead to.
    const caches = new Set(cachesIn(lbmin));
    const changes = agCacheStore.onChange((names) => names.some((name) => caches.has(name)) && void load());
    return () => {
      isLeft = true;
      changes.dispose();
    };
  }, [named, attempt]);
  if (!choices) return <Loader tip="数据加载中..." />;
  if (choices.fault) {
    return (
      <p className="form-box-fault" role="alert">
        {choices.fault}
        <Button
          size="s"
          onClick={() => {
            // Brings the loader back at once; the new attempt below is what makes the effect run
            // again.
            setChoices(undefined);
            setAttempt(attempt + 1);
          }}
        >
          重试
        </Button>
      </p>
    );
  }
  // Once drawn, the form stays mounted: a reload that fails keeps the earlier choices, and only
  // the retry button, which isn't there then, clears them.
  return <FilledBox {...props} asked={choices.asked} handle={ref} />;
}

interface Choices {
  readonly asked: ReadonlyMap<string, readonly SelectOption[]>;
  readonly fault: string;
}

/** Those too that other choices lead to. */
const cachesIn = (lbmin: readonly LbminField[]): string[] =>
  cachesOf(
    lbmin.flatMap(({ dictitem, valuelist }) => [dictitem, ...(textOf(valuelist).match(/@[a-z]+(?=[|;#^]|$)/g) ?? [])]),
  );

async function loadChoices(lbmin: readonly LbminField[]): Promise<Choices> {
  const names = cachesIn(lbmin);
  const loaded = await agCacheStore.getCacheConfigData(names);
  const missing = names.filter((name) => !loaded[name]);
  const asked = new Map<string, readonly SelectOption[]>();
  for (const { dictitem } of lbmin) {
    const about = asyncDictitem(textOf(dictitem));
    // Several fields may name the same dictionary; it is asked for once.
    if (!about || asked.has(textOf(dictitem))) continue;
    // No alert is shown for a failure, since it ends up in the fault that the form shows in its
    // own place.
    const { errcode, data } = await formDefinitionApi.callLBMAsync(
      about.funcid,
      {},
      { alertErr: false, isQuery: true },
    );
    if (errcode) missing.push(textOf(dictitem));
    const options = data.flat().map((raw) => {
      const value = textOf(raw[about.key]);
      return { value, label: `${value} - ${textOf(raw[about.name])}`, raw };
    });
    // The options of about.first come before those that were fetched. The entry is set after a
    // failure too, which keeps the next field with this dictionary from asking again.
    asked.set(textOf(dictitem), [...dictionaries.getSelectOptions(about.first), ...options]);
  }
  // One missing dictionary is enough to hold back the whole form, as a fault is shown instead of
  // the fields.
  return { asked, fault: missing.length ? `${await captionsOf(missing)}加载失败，暂不能填写` : '' };
}

type FilledBoxProps = Omit<ConfigableFormBoxProps, 'ref'> &
  Pick<FormBoxOptions, 'asked'> & { handle: Ref<FormBox> | undefined };

const FilledBox = observer(function FilledBox({ handle, ...props }: FilledBoxProps) {
  const { className = '', keyId = 'formBox', isShowBtn, btnText = '查询', isLoading, leftBtns, defaultBtns } = props;
  // The FormBox is made once and would otherwise keep the callbacks of the first render. Through
  // this ref it calls those of the latest one.
  const latest = useRef(props);
  latest.current = props;
  const [box] = useState(
    () =>
      new FormBox({
        ...{ ...props, dicts: dictionaries },
        ...(hasToday(props) && { today: getBusidate }),
        onSubmit: (params) => latest.current.onBtnClick?.(params),
        onFormChange: (changed, all) => latest.current.onFormChange?.(changed, all),
      }),
  );
  const { asked } = props;
  // Choices that are loaded later go into the existing box; the constructor saw only the first
  // ones.
  useEffect(() => box.renewChoices(asked), [box, asked]);
  useImperativeHandle(handle, () => box, [box]);
  const columns = columnsOf(className);
  // Left out before the places are worked out, so that places and fields have the same indexes.
  const fields = box.fields.filter((field) => !box.isUnknown(field));
  // Without "col" in the class name placesOf is given 0, whatever columnsOf answers.
  const places = placesOf(fields, /col/.test(className) ? columns : 0);
  const rows = fields.map((field, index): FormLine<Record<string, unknown>> => {
    const styles = box.stylesOf(field);
    // A style may carry a function, which then gets a link of its own beside the field and is
    // called with that field.
    const clear = styles['fe_clearFn'];
    return {
      fields: [field.paramname],
      label: styles['fe_text_right'] === true ? '' : textOf(field.caption),
      place: places[index]!,
      note: () => (
        <>
          {box.inWords(field)}
          {typeof clear === 'function' && (
            <Button kind="link" onClick={() => (clear as (field: LbminField) => void)(field)}>
              清空
            </Button>
          )}
        </>
      ),
    };
  });
  // defaultBtns don't count here: without the form's own button or leftBtns they aren't drawn.
  const hasButtons = isShowBtn || leftBtns;
  return (
    <div id={keyId} className={classes('form-box', className)}>
      <FormView
        {...{ form: box.form, rows, columns, takesFocus: true }}
        {...(props.controls && { controls: props.controls })}
      >
        {hasButtons && (
          <>
            {isShowBtn && (
              <SubmitButton form={box.form} disabled={isLoading === true}>
                {btnText}
              </SubmitButton>
            )}
            {leftBtns}
            {hasToday(props) && box.datePair && <Today box={box} pair={box.datePair} />}
            {defaultBtns && <span className="defaults">{defaultBtns}</span>}
          </>
        )}
      </FormView>
    </div>
  );
});

/**
 * Asked twice, for the day that the FormBox is given and for the tick box, so that both are there
 * or neither.
 */
const hasToday = ({ isShowBtn, noToday }: Pick<ConfigableFormBoxProps, 'isShowBtn' | 'noToday'>) =>
  isShowBtn && !noToday;

/** Asks for the day on which people work now. Another day that is chosen takes the tick away. */
const Today = observer(function Today({ box, pair }: { box: FormBox; pair: readonly [string, string] }) {
  const today = getBusidate();
  // Both ends of the pair must be today. Ticking sets the two of them, and taking the tick away
  // empties them.
  const isToday = pair.every((name) => box.valueOf(name) === today);
  const choose = (isChosen: boolean) =>
    box.updateFormData(Object.fromEntries(pair.map((name) => [name, isChosen ? today : ''])));
  return (
    <Checkbox checked={isToday} onChange={choose}>
      查询当日
    </Checkbox>
  );
});
