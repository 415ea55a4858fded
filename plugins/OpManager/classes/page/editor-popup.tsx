/*
 * Opens the popup in which a class is made or changed, whatever its kind. The kind picks an editor
 * and the form that belongs to it; the popup puts that form under the fields that all kinds share.
 * The editor is started before the popup shows, and ClassForm follows its progress from there.
 * Pressing 确定 hands the editor to saveClass, whose result decides whether the popup goes away.
 */
import { MOST_CLASS_NAME } from '@ob/trade';
import { Button, Empty, FormRow, Popup, Select, TextField, toast, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { ClassRow } from '../../common/risk-base-store';
import { riskAdditionsOfForm } from '../../page/op-host';
import type { ClassEditor } from '../common/class-editor';
import { kindNameOf } from '../common/class-kinds';
import { ComposeClassifyEditor, RatingClassifyEditor } from '../common/composed-editors';
import { CodeClassifyEditor, CreditCodeClassifyEditor } from '../common/list-editors';
import { saveClass } from '../common/save-class';
import { editorHost, saveHost } from './classify-host';
import { ComposeForm, RatingForm } from './composed-forms';
import { CodeForm, CreditCodeForm } from './list-forms';

/** The form of each kind of class. */
const forms: Readonly<
  Record<string, (row: ClassRow | undefined) => { readonly editor: ClassEditor; readonly form: ReactNode }>
> = {
  2: (row) => {
    const editor = new CodeClassifyEditor(editorHost(), row);
    return { editor, form: <CodeForm editor={editor} /> };
  },
  3: (row) => {
    const editor = new ComposeClassifyEditor(editorHost(), row);
    return { editor, form: <ComposeForm editor={editor} /> };
  },
  4: (row) => {
    const editor = new RatingClassifyEditor(editorHost(), row);
    return { editor, form: <RatingForm editor={editor} /> };
  },
  5: (row) => {
    const editor = new CreditCodeClassifyEditor(editorHost(), row);
    return { editor, form: <CreditCodeForm editor={editor} /> };
  },
};

/** Lets the user make a class of a kind, or change one. */
export function editClass(class_type: string, row?: ClassRow): void {
  // A kind without a form is passed over silently: no popup and no message.
  const made = forms[class_type]?.(row);
  if (!made) return;
  const { editor, form } = made;
  const title = `${row ? '编辑' : '新增'}${kindNameOf({ class_type })}`;
  // For a new class the query function is replaced by one made here, once for each popup, so
  // repeated presses of 确定 in the same form go through the same one.
  const host = row ? saveHost : { ...saveHost, riskInfoQryApi: riskAdditionsOfForm() };
  let isSaving = false;
  // Not awaited: the popup shows a veil until the editor is ready, and a fault with a retry button
  // if opening failed.
  void editor.open();
  Popup.show({
    ...{ title, className: 'Standard class-editor-popup', buttons: ['确定', '取消'], force: true },
    content: <ClassForm editor={editor}>{form}</ClassForm>,
    async onBtnClick(press) {
      // Buttons count from 0 in the order given above, so 1 is 取消, which closes without saving.
      if (press === 1) return true;
      isSaving = true;
      // The flag is reset even if saving throws; otherwise popupClosing would hold the popup open
      // for good.
      const isSaved = await saveClass(editor, host).finally(() => {
        isSaving = false;
      });
      if (isSaved) toast({ type: 'success', content: `${title}成功` });
      // After a refusal the popup stays, with what was typed.
      return isSaved;
    },
    // who leaves while it is on its way would take it for given up
    popupClosing: () => isSaving,
  });
}

/** What all kinds have: a name and an organisation. */
const ClassForm = observer(function ClassForm({ editor, children }: { editor: ClassEditor; children: ReactNode }) {
  const { classifyName, org, error, isReady, fault } = editor;
  // The organisations are read once, when the form is mounted. With just one there is nothing to
  // choose, and the field is left out.
  const [{ orgs }] = useState(editorHost);
  const name = useRef<HTMLInputElement>(null);
  // nobody could type there before
  useEffect(() => {
    // Depends on isReady, so the focus moves to the name when loading ends and not again while the
    // user types elsewhere.
    if (isReady) name.current?.focus();
  }, [isReady]);
  if (fault) {
    return (
      <div className="class-editor">
        <Empty title={fault}>
          <Button onClick={() => void editor.open()}>重试</Button>
        </Empty>
      </div>
    );
  }
  // The kind's own form is mounted only once the editor is ready, so its fields never start from
  // half-loaded members.
  return (
    <Veil className="class-editor" loading={!isReady} tip="分类成员加载中...">
      <div className="tm-form">
        <FormRow label="分类名称">
          <TextField
            ref={name}
            value={classifyName}
            maxLength={MOST_CLASS_NAME}
            onChange={({ target }) => editor.change({ classifyName: target.value })}
          />
        </FormRow>
        {orgs.length > 1 && (
          <FormRow label="所属机构">
            <Select options={orgs} value={org} onChange={(value) => editor.change({ org: value })} />
          </FormRow>
        )}
      </div>
      {isReady && children}
      <p className="tips" role="alert">
        {error}
      </p>
    </Veil>
  );
});
