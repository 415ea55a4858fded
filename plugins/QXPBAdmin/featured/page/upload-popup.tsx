/*
 * Lets the user choose a sheet, previews it, and sends it to the platform on 保存. `Upload` reads
 * and checks the sheet and reports it through `onChange`; the popup's button handler, which stands
 * outside the component, sends what was reported last. Faults travel the other way, through the
 * setter that `Upload` hands out by `onTell`.
 */
import { PB_LBM, type TradeRow } from '@ob/trade';
import { Popup, type PopupContentProps, ShowMessageBox, UploadContent } from '@ob/ui';
import { useEffect, useState } from 'react';
import { PagedGrid } from '../../forms/page/paged-grid';
import { type FeaturedKind, missingIn, rowsOfSheet, uploadBody } from '../common/featured-products';
import { changePlatform } from './platform';
import './featured.css';

interface Chosen {
  readonly name: string;
  readonly rows: readonly TradeRow[];
}

/** Shows a sheet before it takes the place of the list that clients see. */
export function showUpload(kind: FeaturedKind, uploaded: () => void): void {
  // The handler below can't see React state, so these three variables link it with the form. Until
  // `Upload` has rendered, `tell` does nothing.
  let chosen: Chosen | undefined;
  let isSending = false;
  let tell = (_fault: string) => {};
  Popup.show({
    ...{ title: '文件上传', className: 'Standard', style: { width: 860 }, buttons: ['保存', '取消'] },
    content: (
      <Upload
        kind={kind}
        onChange={(next) => {
          chosen = next;
        }}
        onTell={(told) => {
          tell = told;
        }}
      />
    ),
    async onBtnClick(press) {
      // Presses count from 0 in the order of `buttons`, so 1 is 取消.
      if (press === 1) return true;
      if (!chosen) return false;
      // Set before the request and cleared after its answer, so `popupClosing` gives true while
      // the sheet is on its way.
      isSending = true;
      const body = uploadBody(kind, chosen.name, chosen.rows);
      const { data, fault, isUnknown } = await changePlatform(PB_LBM.UPLOAD_FEATURED_PRODUCT, body);
      isSending = false;
      // the list may have changed without a word: it is read again in any case
      uploaded();
      // An empty fault is passed on too, and wipes the message of an earlier try.
      tell(fault && (isUnknown ? `${fault}，上传结果未知：请先查看列表，再决定是否重试` : `上传未成功：${fault}`));
      if (fault) return false;
      ShowMessageBox('提示', typeof data === 'string' && data ? data : '上传成功');
      return true;
    },
    popupClosing: () => isSending,
  });
}

interface UploadProps {
  kind: FeaturedKind;
  onChange(chosen: Chosen | undefined): void;
  onTell(tell: (fault: string) => void): void;
  /** The popup gives it. */
  setOkBtnDisabled?: PopupContentProps['setOkBtnDisabled'];
}

function Upload({ kind, onChange, onTell, setOkBtnDisabled }: UploadProps) {
  const [rows, setRows] = useState<readonly TradeRow[]>([]);
  const [fault, setFault] = useState('');
  onTell(setFault);
  // Nothing is chosen yet, so 保存 starts disabled; `handleFile` enables it once a sheet has rows
  // and lacks nothing.
  useEffect(() => setOkBtnDisabled?.(true), [setOkBtnDisabled]);
  const headers = Object.entries(kind.columns).map(([title, label]) => ({ title, label }));
  return (
    <div className="featured-upload">
      <UploadContent
        supportType={['.xls', '.xlsx']}
        // clients see the list as it is here: a column that goes by another name would come out empty
        headers={Object.values(kind.columns)}
        showsPercents
        templateName={kind.template}
        handleFile={({ data, path }) => {
          const read = rowsOfSheet(kind, data);
          const missing = read.length ? missingIn(kind, read) : '文件没有数据';
          setRows(read);
          setFault(missing);
          setOkBtnDisabled?.(Boolean(missing));
          // A faulty sheet is reported as undefined, so that a good one chosen before it can't be
          // sent while the faulty one is on view. The name is what follows the last slash of
          // either kind.
          onChange(missing ? undefined : { name: path.split(/[\\/]/).at(-1) ?? '', rows: read });
        }}
      />
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
      <PagedGrid keyId={`${kind.grid}Upload`} headers={headers} data={rows} emptyTip="选择文件后预览" />
    </div>
  );
}
