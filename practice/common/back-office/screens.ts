import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE } from '../../../base/core/common/vocabulary/menus';

// Screens of the back office that nobody has programmed in the terminal: the firm describes them here, each with its records. A new
// one is a new entry, and there with the next login.

export interface ScreenField {
  readonly name: string;
  readonly caption: string;
  /** The control, as "0" a text, "2" a number, "3" a choice, "b" a day. */
  readonly control?: string;
  /** "S", "I", "F", "C". */
  readonly type?: string;
  readonly length?: number;
  readonly decimals?: number;
  readonly isRequired?: boolean;
  /** It can also be asked for. */
  readonly isSearched?: boolean;
  readonly dictitem?: string;
  /** More that its control is told. */
  readonly style?: string;
  /** What choosing something here means for others. */
  readonly valuelist?: string;
  /** How the list shows it. */
  readonly format?: string;
  readonly scale?: number;
}

export interface Screen {
  readonly menuid: number;
  readonly title: string;
  /** By which a record is known. Without it the records can only be read. */
  readonly key?: string;
  readonly fields: readonly ScreenField[];
  /** The field whose values stand in a tree beside the list. */
  readonly tree?: { readonly field: string; readonly title: string };
  readonly rows?: readonly TradeRow[];
  /** A dialog of the terminal's own about the record that is chosen, and what answers it. */
  readonly popup?: { readonly name: string; readonly caption: string; readonly interfaceId: number };
  /** Of what the firm knows anyway. */
  read?(): readonly TradeRow[];
}

/** The first function of each screen; the next ones change, remove and import its records. */
const FIRST = 108_500;
const PER_SCREEN = 10;

export const contacts: Screen = {
  menuid: ADMIN_PAGE.PRODUCT_CONTACTS,
  title: '产品联系人',
  key: 'contactid',
  tree: { field: 'orgid', title: '全部机构' },
  fields: [
    { name: 'contactid', caption: '编号', type: 'I', control: '2', length: 8, isRequired: true },
    {
      ...{ name: 'orgid', caption: '所属机构', control: '3', dictitem: '@org', isRequired: true, isSearched: true },
      // another organisation has other products
      valuelist: '<D>fundid&>:0|FilterText=orgid={*orgid}#?|FilterText=',
    },
    { name: 'fundid', caption: '产品', control: '3', dictitem: '@fund', isRequired: true, isSearched: true },
    { name: 'contactname', caption: '联系人', length: 20, isRequired: true, isSearched: true },
    { name: 'phone', caption: '电话', length: 20 },
    { name: 'kind', caption: '类型', control: '4', dictitem: '0|业务;1|清算;2|应急' },
    {
      ...{ name: 'share', caption: '费用分摊', control: '2', type: 'F', length: 8, decimals: 4, scale: 2 },
      ...{ style: 'scale=2;suffixmsg=%;max=100', format: '#,##0.00%' },
    },
    { name: 'begindate', caption: '生效日期', control: 'b', format: 'Y-M-D' },
    { name: 'remark', caption: '备注', control: 'm', length: 200 },
  ],
  rows: [
    ...[1, 2, 3, 4, 5].map((contactid) => ({
      ...{
        contactid,
        orgid: '1001',
        fundid: 500 + contactid,
        contactname: ['江澄', '陆离', '方圆', '沈确', '许诺'][contactid - 1],
      },
      ...{
        phone: `021-555010${contactid}`,
        kind: String(contactid % 3),
        share: 0.05,
        begindate: '20260105',
        remark: '',
      },
    })),
  ],
};

export interface ScreenAnswer {
  readonly refusal?: string;
  readonly sets?: readonly (readonly TradeRow[])[];
}

/** The records of all screens, and what terminals are told of them. */
export class DescribedScreens {
  private readonly screens = new Map<number, Screen>();
  private readonly records = new Map<number, TradeRow[]>();

  constructor(...screens: readonly Screen[]) {
    for (const screen of screens) this.add(screen);
  }

  add(screen: Screen): void {
    this.screens.set(screen.menuid, screen);
    this.records.set(
      screen.menuid,
      (screen.rows ?? []).map((row) => ({ ...row })),
    );
  }

  get menus(): readonly Pick<Screen, 'menuid' | 'title'>[] {
    return [...this.screens.values()];
  }

  rowsOf(menuid: number): readonly TradeRow[] {
    return this.screens.get(menuid)?.read?.() ?? this.records.get(menuid) ?? [];
  }

  /** What describes a form: itself, its pages, and what can be done there; or, with the flag 1, its fields and columns. */
  describe(formid: number, flag: number): TradeRow[][] {
    const screen = this.screens.get(formid);
    if (!screen) return flag ? [[], []] : [];
    if (flag) return [this.inputs(screen), this.outputs(screen)];
    const page = { formid, pageid: 1, caption: screen.title, defexecactid: '1001', authorityid: 0, describe: '' };
    return [
      [{ formid, title: screen.title, defexecactid: '1001' }],
      [{ ...page, defcreateact: screen.key ? 24 : 8 }],
      [],
      this.actions(screen),
    ];
  }

  /** How records are imported on the page with this code. */
  importOf(code: number): TradeRow[][] {
    const screen = [...this.screens.values()].find(({ menuid, key }) => key && (menuid + 1) * 10 === code);
    if (!screen) return [[], []];
    const columns = screen.fields.map(({ name, caption, isRequired, dictitem = '', length = 0 }) => ({
      ...{ fieldname: name, displayname: caption, allownull: isRequired ? '0' : '1', dictitem, datalen: length },
    }));
    return [[{ caption: `导入${screen.title}`, callid: this.first(screen) + 1, defaultparams: 'action=A' }], columns];
  }

  /** What one of the screens' functions does. */
  call(funcid: number, params: TradeRow): ScreenAnswer {
    const screen = [...this.screens.values()][Math.floor((funcid - FIRST) / PER_SCREEN)];
    if (!screen) return { refusal: `没有此功能：${funcid}` };
    if ((funcid - FIRST) % PER_SCREEN === 0) return this.find(screen, params);
    if (!screen.key) return { refusal: `${screen.title}不能修改` };
    return this.change(screen, screen.key, params);
  }

  /** The menu whose page calls this function. */
  menuOf(funcid: number): number | undefined {
    return [...this.screens.keys()][Math.floor((funcid - FIRST) / PER_SCREEN)];
  }

  private find(screen: Screen, params: TradeRow): ScreenAnswer {
    const asked = screen.fields.filter(({ name, isSearched }) => isSearched && textOf(params[name]).trim());
    const rows = this.rowsOf(screen.menuid).filter((row) =>
      asked.every(({ name, dictitem }) =>
        dictitem
          ? textOf(params[name]).split(',').includes(textOf(row[name]))
          : textOf(row[name]).includes(textOf(params[name]).trim()),
      ),
    );
    const size = Number(params['page_size']) || 30;
    const from = ((Number(params['current_page']) || 1) - 1) * size;
    return { sets: [rows.slice(from, from + size), [{ total: rows.length }]] };
  }

  private change({ menuid, fields }: Screen, key: string, params: TradeRow): ScreenAnswer {
    const rows = this.records.get(menuid)!;
    const id = textOf(params[key]);
    const at = rows.findIndex((row) => textOf(row[key]) === id);
    const action = textOf(params['action']);
    if (!['A', 'U', 'D'].includes(action)) return { refusal: `操作类型${action}有误` };
    if (action === 'A' && at >= 0) return { refusal: `编号${id}已存在` };
    if (action !== 'A' && at < 0) return { refusal: `编号${id}不存在，可能已被删除` };
    if (action === 'D') {
      rows.splice(at, 1);
      return {};
    }
    const wrong = fields.find(({ name, isRequired }) => isRequired && !textOf(params[name]).trim());
    if (wrong) return { refusal: `${wrong.caption}不能为空` };
    const unread = fields.find((field) => !canStand(textOf(params[field.name]), field));
    if (unread) return { refusal: `${unread.caption}“${textOf(params[unread.name])}”有误` };
    const far = fields.find(({ name, type, scale = 0 }) => type === 'F' && Number(params[name]) > 100 / 10 ** scale);
    if (far) return { refusal: `${far.caption}超出范围` };
    const record = Object.fromEntries(fields.map(({ name }) => [name, params[name] ?? '']));
    if (at < 0) rows.push(record);
    else rows[at] = record;
    return {};
  }

  private first({ menuid }: Screen): number {
    return FIRST + [...this.screens.keys()].indexOf(menuid) * PER_SCREEN;
  }

  private actions(screen: Screen): TradeRow[] {
    const first = this.first(screen);
    const linkctrl = screen.tree && `j1|keyfield=${screen.tree.field};displaytopname=${screen.tree.title}`;
    const common = { formid: screen.menuid, pageid: 1, authorityid: 0, mustparamvalue: 0, afterexecactid: 0 };
    const query = {
      ...common,
      actionid: 1001,
      actionname: '查询',
      actiontype: '1',
      callid: first,
      isshow: '2',
      linkctrl,
    };
    const { name, caption, interfaceId } = screen.popup ?? {};
    const own = { ...common, actionid: 1005, actionname: caption, actiontype: '4', isshow: '1', mustparamvalue: 1 };
    const popup = name ? [{ ...own, callid: 0, afterexecactid: interfaceId, popup: name }] : [];
    if (!screen.key) return [query, ...popup];
    const change = { ...common, callid: first + 1, isshow: '1', afterexecactid: 1001 };
    return [
      query,
      { ...change, actionid: 1002, actionname: '新增', actiontype: '3' },
      { ...change, actionid: 1003, actionname: '修改', actiontype: '4', mustparamvalue: 2, shortcut: '@' },
      { ...change, actionid: 1004, actionname: '删除', actiontype: '2', callid: first + 2, mustparamvalue: 2 },
      ...popup,
    ];
  }

  private inputs(screen: Screen): TradeRow[] {
    const first = this.first(screen);
    const formid = screen.menuid;
    const inputs = (lbmid: number, fields: readonly ScreenField[], columns: number) =>
      inputRows({ formid, lbmid }, fields, columns);
    const hidden = { ctrltype: '0', paramtype: 'S', ctrlstyle: 'visible=false', allownull: '1' };
    const searched = screen.fields.filter(({ isSearched }) => isSearched);
    const action = { ...hidden, formid, paramname: 'action', defaultvalue: '1002=A;1003=U;1004=D' };
    if (!screen.key) return inputs(first, searched, 4);
    return [
      ...inputs(first, searched, 4),
      ...[...inputs(first + 1, screen.fields, 2), { ...action, lbmid: first + 1 }],
      ...[
        { ...hidden, formid, paramname: screen.key, lbmid: first + 2 },
        { ...action, lbmid: first + 2 },
      ],
    ];
  }

  private outputs(screen: Screen): TradeRow[] {
    return outputRows({ formid: screen.menuid, lbmid: this.first(screen) }, screen.fields);
  }
}

/** Numbers and days are stored as such, and of a list of its own only what it has. */
function canStand(text: string, { control, type = 'S', dictitem = '' }: ScreenField): boolean {
  if (!text.trim()) return true;
  if (control === 'b') return /^(0|\d{8})$/.test(text);
  if (dictitem.includes('|')) return dictitem.split(';').some((part) => part.split('|')[0] === text);
  return type === 'S' || Number.isFinite(Number(text));
}

interface Place {
  readonly formid: number;
  readonly lbmid: number;
}

/** What is filled in for a function, in so many columns. */
export const inputRows = (place: Place, fields: readonly ScreenField[], columns: number): TradeRow[] =>
  fields.map(({ name, caption, control = '0', type = 'S', ...field }, index) => ({
    ...{ ...place, paramname: name, caption, ctrltype: control, paramtype: type, ctrlstyle: field.style ?? '' },
    ...{ datalen: field.length ?? 0, declen: field.decimals ?? 0, dictitem: field.dictitem ?? '', status: 0 },
    ...{ allownull: columns === 2 && field.isRequired ? '0' : '1', valuelist: field.valuelist ?? '' },
    ...{ beginrow: Math.floor(index / columns), begincol: index % columns, sno: index + 1 },
  }));

/** What a function answers. */
export const outputRows = (place: Place, fields: readonly ScreenField[]): TradeRow[] =>
  fields.map(({ name, caption, type = 'S', dictitem = '', format = '', scale = 0, decimals = 0 }) => ({
    ...{ ...place, fieldname: name, displayname: caption, datatype: type },
    ...{ dictitem, displayformat: format, scale, declen: decimals, visible: '1', redundant: 0, displaywidth: 14 },
  }));
