/*
 * Queries, downloads, deletes and uploads files on the content server. Reads go through `ask`, and
 * their answers are judged by `resourceFault`; deletes and uploads go through `change`, which
 * boils the answer down to a fault text, '' meaning done. The dialogs show that text themselves
 * and report to the page through `told`, so that it can read its list again.
 */
import { writeNewFile } from '@ob/node';
import { additionsOfFormTo, api, sendChangeTo } from '@ob/renderer';
import { type FileSource, type FileTask, PB_LBM, safeFileName, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, FormRow, folderOf, Popup, showFileRun, TextField, toast } from '@ob/ui';
import { useRef, useState } from 'react';
import { changed, type ResourceAnswer, resourceFault } from '../common/resources';

export const FILE_FOLDER = 'ContentFilesConfig';
/** Bytes. They go to the firm in one message. */
const LARGEST = 10 * 1024 * 1024;

/**
 * '0' means done; a delete that failed or has an unknown result gives '-1'.
 */
type Told = (answer: { errorCode: string }) => void;

const requestOf = (interface_id: number, params: TradeRow) => ({
  ...{ system_id: PB_LBM.STATIC_RESOURCES_SYSTEM, interface_id, method: 'POST', params },
});

/**
 * The cast checks nothing, so an answer has to pass `resourceFault` before its data is used.
 */
const ask = async (interface_id: number, params: TradeRow): Promise<ResourceAnswer | undefined> =>
  (await api.callConnectorAsync(requestOf(interface_id, params))) as ResourceAnswer | undefined;

/** Answers why it wasn't done, or ''. After a silence the same thing isn't sent again unasked. */
const change = async (interface_id: number, params: TradeRow, send = sendChangeTo): Promise<string> =>
  (await send(requestOf(interface_id, params), (answer) => changed(answer as ResourceAnswer | undefined))).fault;

const source: FileSource<FileTask> = {
  async fetchFile({ id, name }) {
    const answer = await ask(PB_LBM.STATIC_RESOURCES_DOWNLOAD_INTERFACE, { id });
    const fault = resourceFault(answer);
    if (fault) throw new Error(fault);
    // a long name is cut before its ending, which says what opens it
    const [ending = ''] = /\.\w{1,8}$/.exec(name) ?? [];
    // For `a/b.pdf` the ending is `.pdf` and the stem `a/b` becomes `a_b`, since a slash would
    // make a path of the name. A name without a dot and one to eight word characters at its end
    // has the ending '' and is all stem.
    const stem = name.slice(0, name.length - ending.length).replace(/[\\/]/g, '_');
    return { name: `${safeFileName(stem)}${ending}`, base64: textOf(Object(answer?.data)['content']) };
  },
  save: ({ name, base64 }) => writeNewFile(folderOf(FILE_FOLDER), name, base64),
  atOnce: 3,
};

/** Files on the firm's content server, and the dialogs that change them. */
export const CdnFile = {
  // There is one object, and its methods don't use `this`. The page relies on that when it passes
  // `queryResourceList` and `downloadFilePopup` on as bare functions.
  getInstance: () => CdnFile,

  queryResourceList: (params: TradeRow) => ask(PB_LBM.STATIC_RESOURCES_QUERY, params),

  downloadFilePopup(records: readonly TradeRow[]): void {
    const tasks = records.map(({ id, filename }) => ({ id: textOf(id), name: textOf(filename) }));
    showFileRun({ title: '文件下载', tasks, source });
  },

  async deleteFilePopup(records: readonly TradeRow[], told: Told): Promise<void> {
    const names = records.map(({ filename }) => textOf(filename));
    // At most three names are spelled out: two files give 确定删除a、b？ and five give 确定删除a、b、c等5个文件？
    const message = `确定删除${names.slice(0, 3).join('、')}${names.length > 3 ? `等${names.length}个文件` : ''}？`;
    if (!(await confirm({ title: '删除', message }))) return;
    // All ids go in one request, joined by commas as in `3,7,12`, so a single fault stands for the
    // whole batch.
    const fault = await change(PB_LBM.STATIC_RESOURCES_DELETE, { ids: records.map(({ id }) => textOf(id)).join() });
    if (fault) await confirm({ title: '删除', message: fault, cancelText: '' });
    else toast({ type: 'success', content: '删除成功' });
    // Told after a failure as well, once the user has dealt with the message. Declining the
    // question returns earlier and tells nothing.
    told({ errorCode: fault ? '-1' : '0' });
  },

  uploadFilePopup(told: Told): void {
    let chosen: Upload = { alias: '', remark: '' };
    let tell = (_fault: string) => {};
    let isSending = false;
    // Made once for each popup and kept over every press of 确定, so that repeated tries go through
    // the same sender. `upload` hands it to `change` in place of `sendChangeTo`.
    const add = additionsOfFormTo();
    Popup.show({
      ...{ title: '文件上传', className: 'Standard', style: { width: 480 }, buttons: ['确定', '取消'] },
      content: (
        <UploadForm
          onChange={(next) => {
            chosen = next;
          }}
          onTell={(told) => {
            tell = told;
          }}
        />
      ),
      async onBtnClick(press) {
        if (press === 1) return true;
        isSending = true;
        const fault = await upload(chosen, add);
        isSending = false;
        // Also called with '', which clears the message of an earlier try.
        tell(fault);
        if (fault) return false;
        toast({ type: 'success', content: '上传成功' });
        // Unlike a delete, an upload is reported only when it succeeded; after a fault the popup
        // stays open with the form as filled in.
        told({ errorCode: '0' });
        return true;
      },
      popupClosing: () => isSending,
    });
  },
};

interface Upload {
  readonly file?: File;
  readonly alias: string;
  readonly remark: string;
}

/**
 * Returns '' when the upload is done, else the text to show. A missing, too large, empty or
 * unreadable file is turned down before anything is sent. The limit is on the file itself, and
 * exactly 10485760 bytes still pass; as base64 the content is about a third longer.
 */
async function upload({ file, alias, remark }: Upload, add: typeof sendChangeTo): Promise<string> {
  if (!file) return '请选择文件';
  if (file.size > LARGEST) return '文件不能超过10MB';
  const content = await base64Of(file).catch(() => '');
  if (!content) return '文件没有内容，或无法读取';
  const params = { filename: file.name, filealias: alias.trim(), remark: remark.trim(), content };
  return change(PB_LBM.STATIC_RESOURCES_UPLOAD_INTERFACE, params, add);
}

const base64Of = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    // The result looks like `data:text/plain;base64,aGk=`, and only the part after the comma is
    // sent. An empty file leaves '' here, which `upload` reports as having no content.
    reader.onload = () => resolve(textOf(reader.result).split(',')[1] ?? '');
    reader.onerror = () => reject(reader.error ?? new Error(file.name));
    reader.readAsDataURL(file);
  });

interface UploadFormProps {
  onChange(upload: Upload): void;
  onTell(tell: (fault: string) => void): void;
}

function UploadForm({ onChange, onTell }: UploadFormProps) {
  const [form, setForm] = useState<Upload>({ alias: '', remark: '' });
  const [fault, setFault] = useState('');
  const input = useRef<HTMLInputElement>(null);
  // Gives the popup a way to show a fault in this form. React keeps the setter the same between
  // renders, so handing it out each time changes nothing.
  onTell(setFault);
  const change = (changes: Partial<Upload>) => {
    // The whole form goes both to the state, which draws the fields, and to the popup, which sends
    // it. Merging keeps the rest: choosing a file doesn't lose an alias typed before.
    const next = { ...form, ...changes };
    setForm(next);
    onChange(next);
  };
  return (
    <div className="upload-form">
      <FormRow label="文件" group>
        {/* the browser's own button speaks its own language */}
        <Button size="s" onClick={() => input.current?.click()}>
          选择文件
        </Button>
        <span className="chosen">{form.file?.name ?? '尚未选择'}</span>
        <input
          ref={input}
          type="file"
          hidden
          aria-label="文件"
          onChange={({ target }) => change({ file: target.files?.[0] })}
        />
      </FormRow>
      <FormRow label="文件别名">
        <TextField
          aria-label="文件别名"
          value={form.alias}
          onChange={({ target }) => change({ alias: target.value })}
          maxLength={60}
        />
      </FormRow>
      <FormRow label="备注">
        <TextField
          aria-label="备注"
          value={form.remark}
          onChange={({ target }) => change({ remark: target.value })}
          maxLength={200}
        />
      </FormRow>
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </div>
  );
}
