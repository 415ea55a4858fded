import { User } from '@ob/renderer';
import { BasketTypeOptions, right_type_val, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import {
  Button,
  FormRow,
  importDesk,
  ListPanel,
  type OpenImport,
  openImport,
  Popup,
  RadioGroup,
  Select,
  ShowMessageBox,
  TextField,
  UploadContent,
} from '@ob/ui';
import { useState } from 'react';
import { basketTemplateCache, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import {
  indexAction,
  indexInfo,
  memberHeaders,
  memberImport,
  membersRequest,
  textsOfMember,
} from '../common/basket-templates';
import { membersOf, previews } from './basket-desk';

// A template with all that is in it: typed in, or taken from a sheet. It is saved as a whole.

class TemplateEditor {
  indexid: string;
  name: string;
  righttype: string;
  private known: string;
  readonly members: OpenImport['rows'];
  readonly page: OpenImport['page'];

  constructor(template: TradeRow = {}) {
    this.indexid = textOf(template['indexid']);
    this.name = textOf(template['indexname']);
    this.righttype = textOf(template['righttype']) || right_type_val.QUANTITY_MODE;
    this.known = this.mark;
    const opened = openImport(
      memberImport({
        righttype: () => this.righttype,
        stock: (market, stkcode) => tradeCacheStore.stock(market, stkcode),
        save: (rows) => this.write(rows),
      }),
      // it is saved as a whole, with its name
      { hasNoButton: true },
    );
    this.members = opened.rows;
    this.page = opened.page;
  }

  private get mark(): string {
    return [this.name, this.righttype].join();
  }

  async load(): Promise<void> {
    if (!this.indexid) return;
    const members = await membersOf('basket', { market: '', stkcode: this.indexid });
    if (members.length) this.members.read([sheetOf(members.map(textsOfMember))]);
  }

  /** Behind those that are there. One of the same security takes its place. */
  append(lines: readonly string[][]): void {
    const { members: rows } = this;
    const own = rows.rows.map((row) => {
      const texts = rows.textsOf(row);
      return ['market', 'stkcode', 'qty', 'rightrate', 'stkamt'].map((field) => textOf(texts[field]));
    });
    const keyOf = ([, code = '']: string[]) => code.replace(/\D/g, '').padStart(6, '0');
    const news = new Set(lines.map(keyOf));
    rows.read([sheetOf([...own.filter((line) => !news.has(keyOf(line))), ...lines])]);
  }

  /** Answers whether it was saved. What isn't right is told. */
  async save(): Promise<boolean> {
    const { members: rows } = this;
    const wrong = rows.rows.find((row) => row['importState'] === 'faulty');
    const refusal =
      (!this.name.trim() && '请填写篮子名称') ||
      (!rows.rows.length && '篮子没有成分证券') ||
      (wrong && `第 ${wrong['importLine']} 行：${textOf(wrong['importResult'])}`);
    if (refusal) {
      ShowMessageBox('篮子模板设置', refusal);
      return false;
    }
    const done = await rows.send([]);
    if (done.length) return true;
    const { importState, importResult } = rows.rows[0] ?? {};
    const what = importState === 'unknown' ? '保存结果未知，请先核对篮子模板，再重试' : '未保存';
    ShowMessageBox('篮子模板设置', `${what}：${textOf(importResult)}`);
    return false;
  }

  private async write(rows: readonly TradeRow[]) {
    const told = (state: string, reason = '') => rows.map((row) => ({ row, state, reason }));
    const { indexid, name: indexname, righttype } = this;
    if (!indexid || this.known !== this.mark) {
      const action = indexid ? indexAction.modify : indexAction.create;
      const info = indexInfo({ indexid, indexname, righttype }, action, User.PB_USERINFO.uid);
      const { errcode, errmsg, data } = await basketTemplateCache.createIndexInfo(info);
      if (errcode) return told(failureOf(errcode), errmsg);
      // who tries again fills this one
      this.indexid ||= textOf(data[0]?.['indexid']);
      this.known = this.mark;
      if (!this.indexid) return told('refused', '系统没有返回篮子编号');
    }
    const members = rows.map((row) => ({ ...row, market: row['marketid'], stkcode: row['code'] }));
    const request = membersRequest(this.indexid, righttype, members);
    try {
      await basketTemplateCache.ImportIndexstkdetail(request, (params) =>
        tradeRequestService.ImportIndexstkdetail(params),
      );
    } catch (error) {
      const { errcode, errmsg } = error as TradeRow;
      return told(failureOf(errcode), textOf(errmsg) || '篮子明细保存失败');
    }
    const now = tradeCacheStore.getBasketInfo().find((one) => textOf(one['indexid']) === this.indexid);
    for (const preview of Object.values(previews)) preview.templateChanged(this.indexid, now);
    return told('done');
  }
}

/** Without an answer it may have been saved: who tries again at once would have it twice. */
const failureOf = (errcode: unknown) => (errcode === TIMED_OUT ? 'unknown' : 'refused');

const sheetOf = (lines: readonly (readonly string[])[]) => ({
  ...{ name: '', headers: [...memberHeaders] },
  rows: lines.map((line) => Object.fromEntries(memberHeaders.map((header, at) => [header, line[at] ?? '']))),
});

type Sheets = Parameters<OpenImport['rows']['read']>[0];
const linesIn = ([sheet]: Sheets) =>
  (sheet?.rows ?? []).map((row) => sheet!.headers.map((header) => row[header] ?? ''));

export function openBasketEditor(template?: TradeRow): void {
  const editor = new TemplateEditor(template);
  Popup.show({
    ...{ title: template ? '篮子模板设置' : '新建篮子', modal: true, buttons: ['确认', '取消'], style: { width: 900 } },
    ...{ className: 'basket-editor', disableEnter: true },
    content: <Editor editor={editor} />,
    onBtnClick: (press) => press === 1 || editor.save(),
  });
  editor.load().catch((error: unknown) => {
    ShowMessageBox('篮子模板设置', error instanceof Error ? error.message : textOf(error));
  });
}

const ways = [
  { value: 'replace', label: '替换' },
  { value: 'append', label: '追加' },
];

function Editor({ editor }: { editor: TemplateEditor }) {
  const [, setVersion] = useState(0);
  const [way, setWay] = useState('replace');
  const change = (values: Partial<Pick<TemplateEditor, 'name' | 'righttype'>>) => {
    Object.assign(editor, values);
    if (values.righttype) editor.members.renew();
    setVersion((version) => version + 1);
  };
  const add = async () => {
    const columns = editor.members.spec.columns.filter(({ isBuilt }) => !isBuilt);
    const texts = await importDesk.mend(columns, {}, '');
    if (texts) editor.append([columns.map(({ title }) => textOf(texts[title]))]);
  };
  return (
    <>
      <div className="head">
        <FormRow label="篮子名称">
          <TextField
            autoFocus
            value={editor.name}
            maxLength={20}
            onChange={({ target }) => change({ name: target.value })}
          />
        </FormRow>
        <FormRow label="篮子类型">
          <Select
            aria-label="篮子类型"
            options={[...BasketTypeOptions]}
            value={editor.righttype}
            onChange={(righttype) => change({ righttype })}
          />
        </FormRow>
      </div>
      <div className="head">
        <Button onClick={() => void add()}>添加证券</Button>
        <RadioGroup joined label="文件导入方式" options={ways} value={way} onChange={setWay} />
        <UploadContent
          supportType={['xls', 'xlsx', 'csv']}
          templateName="篮子导入模板"
          handleFile={({ sheets }) => (way === 'append' ? editor.append(linesIn(sheets)) : editor.members.read(sheets))}
        />
      </div>
      <div className="members">
        <ListPanel page={editor.page} />
      </div>
    </>
  );
}
