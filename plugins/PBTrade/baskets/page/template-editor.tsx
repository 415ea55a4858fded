/*
 * Edits a basket template in a popup: its name, its type and its member securities. TemplateEditor
 * holds the state outside React, and the Editor component changes it and redraws itself. Members
 * that are loaded, typed in or imported all become lines of text in the order of memberHeaders,
 * which are read into the import list as one sheet. Saving checks the whole, then sends the name
 * and type if they are new or changed, and after that the members, because these need the
 * template's id.
 */
import { User } from '@ob/renderer';
import { BasketTypeOptions, errorText, right_type_val, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import {
  Button,
  FormRow,
  GridSelected,
  ListPanel,
  type OpenImport,
  openImport,
  Popup,
  RadioGroup,
  Select,
  ShowMessageBox,
  StockInput,
  TextField,
  UploadContent,
} from '@ob/ui';
import { useState } from 'react';
import { basketTemplateCache, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import {
  indexAction,
  indexInfo,
  isMember,
  type MembersHost,
  madeSince,
  marketNames,
  memberHeaders,
  memberImport,
  memberKey,
  membersFault,
  membersRequest,
  textsOfMember,
} from '../common/basket-templates';
import { membersOf, previews } from './basket-desk';
import { CodeLocator } from './code-locator';

// A template with all that is in it: typed in, or taken from a sheet. It is saved as a whole.

class TemplateEditor {
  /**
   * Empty until the template has been created. Once write has filled it, a further save modifies
   * that template and doesn't create a second one.
   */
  indexid: string;
  name: string;
  righttype: string;
  /**
   * The name and type as last sent with success. While mark still equals it, an existing template
   * needs only its members saved.
   */
  private known: string;
  /** Why nobody knows what is in it: saved as it is here, the rest would be gone. */
  private unknown = '';
  /** What of it the firm has taken, when it doesn't take its securities. */
  private saved = '';
  /** Those that were there before a new one was asked for, and nobody answered. */
  private before: ReadonlySet<string> | undefined;
  /**
   * How each member came into the list, by memberKey. It is replaced as a whole by replace and
   * append, and a member that isn't in it has an empty origin.
   */
  private origins: ReadonlyMap<string, string> = new Map();
  /**
   * The host reads the editor at the time of each call, so a change of type or origins is seen
   * without building the import again.
   */
  private readonly host: MembersHost = {
    righttype: () => this.righttype,
    stock: (market, stkcode) => tradeCacheStore.stock(market, stkcode),
    originOf: (row) => this.origins.get(memberKey(row)) ?? '',
    save: (rows) => this.write(rows),
  };
  readonly members: OpenImport['rows'];
  readonly page: OpenImport['page'];

  constructor(template: TradeRow = {}) {
    this.indexid = textOf(template['indexid']);
    this.name = textOf(template['indexname']);
    this.righttype = textOf(template['righttype']) || right_type_val.QUANTITY_MODE;
    this.known = this.mark;
    const opened = openImport(
      memberImport(this.host),
      // it is saved as a whole, with its name
      { hasNoButton: true, empty: '在上方添加证券，或从文件导入' },
    );
    this.members = opened.rows;
    this.page = opened.page;
  }

  private get mark(): string {
    return [this.name, this.righttype].join();
  }

  async load(): Promise<void> {
    if (!this.indexid) return;
    // Also serves as a flag: save refuses while it is set, and replace clears it. After the await,
    // an empty text thus means that the loaded members must not overwrite the file's.
    this.unknown = '篮子成分加载中，请稍候';
    try {
      const members = await membersOf('basket', { market: '', stkcode: this.indexid });
      // a file has taken their place
      if (!this.unknown) return;
      this.unknown = '';
      // Lines typed in while the request was under way are set aside first, because the read below
      // replaces the rows. They are then appended, so a typed line wins over a loaded one of the
      // same security.
      const added = this.lines;
      if (members.length) this.members.read([sheetOf(members.map(textsOfMember))]);
      if (members.length && added.length) this.append(added);
    } catch (error) {
      // Stays empty if a file has replaced the members meanwhile, so the failed load doesn't block
      // saving them. The error still goes to the caller.
      this.unknown &&= errorText(error);
      throw error;
    }
  }

  /** In place of those that are there. */
  replace(lines: readonly string[][]): void {
    this.unknown = '';
    // originOf looks into this map, so it is renewed before the rows are read.
    this.origins = new Map(lines.map((line) => [this.keyOf(line), '新增证券']));
    this.members.read([sheetOf(lines)]);
  }

  /** Behind those that are there. One of the same security takes its place. */
  append(lines: readonly string[][]): void {
    // With A and B in the list, appending B and C gives A, B, C: the old B is filtered out, the
    // new B is marked as covering it, and C is marked as new. The own lines must be taken before
    // the read replaces them.
    const own = this.lines;
    const before = new Set(own.map((line) => this.keyOf(line)));
    const news = new Set(lines.map((line) => this.keyOf(line)));
    this.origins = new Map([
      ...[...before].map((key) => [key, '原有证券'] as const),
      ...[...news].map((key) => [key, before.has(key) ? '新增证券覆盖原有篮子证券' : '新增证券'] as const),
    ]);
    this.members.read([sheetOf([...own.filter((line) => !news.has(this.keyOf(line))), ...lines])]);
  }

  /**
   * The order of these fields has to match memberHeaders, since sheetOf pairs cells with headers
   * by position and amountOf counts places in the same order.
   */
  private get lines(): string[][] {
    const { members: rows } = this;
    return rows.rows.map((row) => {
      const texts = rows.textsOf(row);
      return ['market', 'stkcode', 'qty', 'rightrate', 'stkamt'].map((field) => textOf(texts[field]));
    });
  }

  /** Answers why it can't be taken in, or ''. */
  add({ market, stkcode }: Chosen, amount: string): string {
    const [at] = amountOf(this.righttype);
    // Places 0 and 1 take the market name and the code, and the amount goes to the place of the
    // current type. In RIGHT_MODE that is place 3, so the line is market, code, '', amount, ''.
    const line = memberHeaders.map(
      (_header, place) => [marketNames[market] ?? market, stkcode][place] ?? (place === at ? amount : ''),
    );
    // A typed security that is already there is refused, whereas append on its own would replace
    // it.
    if (this.members.rows.some((row) => memberKey(row) === this.keyOf(line))) return '篮子明细已经存在';
    this.append([line]);
    return '';
  }

  /**
   * The line goes through the list's own build first, so its key can be compared with that of a
   * row in the list.
   */
  private keyOf([market = '', stkcode = '']: readonly string[]): string {
    return memberKey(this.members.spec.build!({ market, stkcode }));
  }

  /** Answers whether it was saved. What isn't right is told. */
  async save(): Promise<boolean> {
    const { members: rows } = this;
    // The first reason that applies is told. Unknown members come first, because an empty list may
    // only mean that they haven't arrived.
    const refusal =
      this.unknown ||
      (!this.name.trim() && '请填写篮子名称') ||
      (!rows.rows.length && '篮子没有成分证券') ||
      membersFault(this.host, rows.rows);
    if (refusal) {
      ShowMessageBox('篮子模板设置', refusal);
      return false;
    }
    // who presses again has looked: the whole of it takes the place of what may be there
    if (rows.rows.some(({ importState }) => importState === 'unknown')) rows.read([sheetOf(this.lines)]);
    const done = await rows.send([]);
    if (done.length) return true;
    // write gives all rows the same state and reason, so the first row speaks for the whole save.
    const { importState, importResult } = rows.rows[0] ?? {};
    // The saved prefix tells how far it got: if a new basket was created but its members were
    // refused, this reads '篮子已新建，成分未保存'.
    const what = importState === 'unknown' ? '保存结果未知，请先核对篮子模板，再重试' : `${this.saved}未保存`;
    ShowMessageBox('篮子模板设置', `${what}：${textOf(importResult)}`);
    return false;
  }

  /**
   * Undefined unless a creation has timed out, since before is set only then.
   */
  private get madeUnheard(): TradeRow | undefined {
    const { before, name: indexname, righttype } = this;
    return before && madeSince(before, tradeCacheStore.getBasketInfo(), { indexname, righttype });
  }

  private async write(rows: readonly TradeRow[]) {
    const told = (state: string, reason = '') => rows.map((row) => ({ row, state, reason }));
    const { indexid, name: indexname, righttype } = this;
    // An existing template with the same name and type skips this step and goes straight to its
    // members.
    if (!indexid || this.known !== this.mark) {
      const action = indexid ? indexAction.modify : indexAction.create;
      this.saved = '';
      const templates = new Map(tradeCacheStore.getBasketInfo().map((one) => [textOf(one['indexid']), one]));
      // The cached record is spread first and the edited values over it, so its other fields are
      // kept. For a new template there is none, and nothing is spread.
      const known = templates.get(indexid);
      const info = indexInfo({ ...known, indexid, indexname, righttype }, action, User.PB_USERINFO.uid);
      const before = new Set(templates.keys());
      const { errcode, errmsg, data } = await basketTemplateCache.createIndexInfo(info);
      // The snapshot of the first unanswered creation is kept. One taken at a later try might
      // already contain the template made by the first, which would then no longer count as new.
      if (!indexid && errcode === TIMED_OUT) this.before ??= before;
      // If the creation reports an error but a fitting template has turned up since an unanswered
      // try, that one is taken as made and its members are saved into it.
      const made = indexid ? undefined : this.madeUnheard;
      if (errcode && !made) return told(failureOf(errcode), errmsg);
      // who tries again fills this one
      this.indexid ||= textOf((made ?? data[0])?.['indexid']);
      // Noted before the members are sent, so that if they fail, a retry with the same name and
      // type sends only the members.
      this.known = this.mark;
      if (!this.indexid) return told('refused', '系统没有返回篮子编号');
      // The local indexid still has its value from before the creation, which is how a new basket
      // is told from a modified one.
      this.saved = `${indexid ? '名称和类型已保存' : '篮子已新建'}，成分`;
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
    // Looked up after the import, so the previews get the record as the cache has it now, or
    // undefined if it isn't there.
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
/**
 * Only the first sheet is used, and its columns count by position: its own header texts are
 * dropped and memberHeaders take their place in sheetOf. Without a sheet there are no lines.
 */
const linesIn = ([sheet]: Sheets) =>
  (sheet?.rows ?? []).map((row) => sheet!.headers.map((header) => row[header] ?? ''));

export function openBasketEditor(template?: TradeRow): void {
  const editor = new TemplateEditor(template);
  Popup.show({
    ...{ title: template ? '篮子模板设置' : '新建篮子', modal: true, buttons: ['确认', '取消'], style: { width: 980 } },
    ...{ className: 'basket-editor', disableEnter: true },
    content: <Editor editor={editor} />,
    // Button 1 is cancel and is answered with true at once. Confirm is answered by save, which
    // gives false when something was refused.
    onBtnClick: (press) => press === 1 || editor.save(),
  });
  // Runs after the popup is shown, so the user can already type or import while the members are on
  // their way.
  editor.load().catch((error: unknown) => {
    ShowMessageBox('篮子模板设置', errorText(error));
  });
}

type Chosen = Parameters<NonNullable<Parameters<typeof StockInput>[0]['onInputStock']>>[0];

/** The place in a sheet of what is said of each security, and what it is called. */
function amountOf(righttype: string): readonly [number, string] {
  // Places in memberHeaders: 3 is the ratio, 4 the amount of money, and 2 the quantity, which is
  // also taken for any other type.
  const at = righttype === right_type_val.RIGHT_MODE ? 3 : righttype === right_type_val.AMT_MODE ? 4 : 2;
  return [at, memberHeaders[at]];
}

const none: Chosen = { stkcode: '', market: '', name: '' };

/** One more security, found by its code or name. */
function Adding({ editor, label }: { editor: TemplateEditor; label: string }) {
  const [stock, setStock] = useState<Chosen>(none);
  const [amount, setAmount] = useState('');
  const [fault, setFault] = useState('');
  const add = () => {
    const refusal = stock.stkcode ? editor.add(stock, amount) : '请选择证券';
    // An empty refusal also clears the fault shown before. After a real one the stock and amount
    // stay in place to be corrected.
    setFault(refusal);
    if (refusal) return;
    setStock(none);
    setAmount('');
  };
  return (
    <div className="head adding">
      <StockInput aria-label="证券代码" value={stock} onInputStock={setStock} optionsFilter={isOffered} width={180} />
      <TextField
        aria-label={label}
        placeholder={label}
        value={amount}
        onChange={({ target }) => setAmount(target.value.trim())}
        onKeyDown={({ key }) => key === 'Enter' && add()}
      />
      <Button onClick={add}>添加</Button>
      {fault && <em role="alert">{fault}</em>}
    </div>
  );
}

function isOffered({ market, stkcode }: Chosen): boolean {
  const security = tradeCacheStore.stock(market, stkcode);
  return security !== undefined && isMember(security);
}

const ways = [
  { value: 'replace', label: '替换' },
  { value: 'append', label: '追加' },
] as const;

const explained = [
  '支持A股（沪市、深市、京市）、债券（沪市、深市）。',
  `文件第一行为表头，各列依次为${memberHeaders.join('、')}。`,
  '替换：以文件中的证券取代全部明细；追加：并入现有明细，重复的证券以文件为准。',
].join('');

function Editor({ editor }: { editor: TemplateEditor }) {
  const [, setVersion] = useState(0);
  const [way, setWay] = useState<'replace' | 'append'>('replace');
  const [ticks] = useState(() => new GridSelected());
  // The editor is a plain object whose changes React doesn't notice, so the version is raised to
  // draw the form again.
  const change = (values: Partial<Pick<TemplateEditor, 'name' | 'righttype'>>) => {
    Object.assign(editor, values);
    // host.righttype answers differently from here on, so the rows are renewed. A new name alone
    // doesn't need that.
    if (values.righttype) editor.members.renew();
    setVersion((version) => version + 1);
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
        <RadioGroup joined label="文件导入方式" options={ways} value={way} onChange={setWay} />
        <UploadContent
          supportType={['xls', 'xlsx', 'csv']}
          templateName="篮子导入模板"
          handleFile={({ sheets }) => editor[way](linesIn(sheets))}
        />
      </div>
      <p className="explained">
        <b>说明</b>
        {explained}
      </p>
      <Adding editor={editor} label={amountOf(editor.righttype)[1]} />
      <div className="members">
        <ListPanel page={editor.page} ticks={ticks} tools={<CodeLocator ticks={ticks} />} />
      </div>
    </>
  );
}
