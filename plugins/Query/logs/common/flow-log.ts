/*
 * Asks for the steps that instructions went through and describes the list that shows them. The
 * form's values go to queryInstrFlowLog, which fixes the parameters and returns a function for one
 * page at a time. flowLog joins form, columns and cells, where codes become names by way of the
 * host's dictionaries. timeIn and businessColours serve the risk log too.
 */
import {
  accountsOf,
  accountValues,
  businessProps,
  captionText,
  columnTable,
  Dict,
  PBDicts as F,
  formatTimeOfDay,
  type ListDescription,
  PB_LBM,
  post_val_to_const,
  type RowHost,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountRules, dateRules } from '../../common/query-checks';
import { askedQuery, type QueryFormHost, type QueryValues } from '../../common/query-form';
import { INCREMENT_PAGESIZE, type PagesHost, pageIn } from '../../common/query-pages';

// What became of instructions on their way through the firm: each step with who took it.

export interface LogHost extends RowHost, QueryFormHost, PagesHost {
  stockName(market: string, stkcode: string): string;
}

const sortable = true;

const columns = columnTable([
  { label: '操作日期', title: 'operdate', dataType: 'date', sortable, width: 84 },
  { label: '操作时间', title: 'opertime', sortable, width: 100 },
  { label: '指令编号', title: F.FN_INSTRSNO, sortable, width: 88 },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 180 },
  { label: '操作', title: 'opertype', width: 80 },
  { label: '操作结果', title: 'operstatus', width: 72 },
  { label: '操作人', title: 'username', width: 84 },
  { label: '岗位', title: 'usertype', width: 72 },
  { label: '买卖方向', title: F.FN_BSFLAG_S, width: 88 },
  { label: '证券代码', title: F.FN_STKCODE, sortable, width: 76 },
  { label: '证券名称', title: F.FN_STKNAME, width: 100 },
  { label: '指令数量', title: F.FN_INSTRQTY, dataType: 'number', width: 96 },
  { label: '指令时间', title: 'directtime', sortable, width: 100 },
  { label: '交易类型', title: 'instradetype', width: 80 },
  { label: '工作流', title: 'flowtype', width: 150 },
  { label: '指令操作类型', title: 'instrtype_s', width: 100 },
  { label: '备注', title: F.FN_REMARK, width: 160 },
]);

/**
 * Found by the text of the code, and the names here are in turn the keys of resultColours.
 */
const results: Readonly<Record<string, string>> = { 1: '通过', 2: '拒绝' };
/**
 * cellClass looks up by name, so its row must already hold the shown text: a bare 1 would be
 * white.
 */
const resultColours: Readonly<Record<string, string>> = { 通过: 'green', 拒绝: 'red' };
/** Of purchases and sales, by their names. */
export const businessColours = new Map(Object.values(businessProps).map(({ text, color }) => [text, color]));

/** HHMMSSmmm without the zeros that it begins with. */
export const timeIn = (field: string) => (row: TradeRow) => {
  // 93005007 has eight digits, is filled up to 093005007 and shown as 09:30:05.007. An empty text
  // stays empty and doesn't become midnight.
  const digits = textOf(row[field]);
  return digits && formatTimeOfDay(digits.padStart(9, '0'));
};

/**
 * The parameters are settled once, so every page belongs to the same question. For today both days
 * go as 0, whatever dates the form holds; otherwise the text 20260105 goes as that number. Without
 * a security, its code and market are empty texts.
 */
export function queryInstrFlowLog(host: LogHost, values: QueryValues) {
  const { funds, dates, intraday, input_stock, username = '' } = values;
  const params = {
    accounts: accountsOf(funds, 'projectid', host.assets()).join(),
    ...{ begindate: intraday ? 0 : Number(dates.begin), enddate: intraday ? 0 : Number(dates.end) },
    ...{ stkcode: input_stock ? input_stock.stkcode : '', market: input_stock ? input_stock.market : '' },
    ...{ userinfo: username.trim(), pagesize: INCREMENT_PAGESIZE },
  };
  return async (currpage = 1) => {
    const { rows, size, total } = pageIn(await host.askTables(PB_LBM.INSTRFLOWLOG_QUERY, { ...params, currpage }));
    // A page shorter than its size is the last. If the rows fill the last page exactly, one more
    // request finds the end with an empty page.
    return { rows, total, next: rows.length < size ? undefined : currpage + 1 };
  };
}

export function flowLog(host: LogHost): ListDescription<SharedFilterKey> {
  // The dictionary has the field's own name unless another is given, as for the direction. A code
  // without a name is shown itself.
  const named =
    (field: string, dictionary = field) =>
    (row: TradeRow) =>
      host.dict(dictionary, textOf(row[field])) || textOf(row[field]);
  return {
    name: 'query.log.flow',
    ...askedQuery(host, {
      fields: [
        ...(['funds', 'dates', 'intraday', 'input_stock'] as const),
        { name: 'username', label: '操作人', value: '', props: { placeholder: '用户编号或姓名' } },
      ],
      rules: [...dateRules, ...accountRules],
      question: (values) => queryInstrFlowLog(host, values),
    }),
    columns,
    values: {
      ...accountValues(host),
      ...{ opertime: timeIn('opertime'), directtime: timeIn('directtime') },
      ...{ opertype: named('opertype'), instradetype: named('instradetype'), flowtype: named('flowtype') },
      ...{ instrtype_s: named('instropertype'), [F.FN_BSFLAG_S]: named(F.FN_BSFLAG, 'bsflags') },
      // States other than 1 and 2 are shown as they came.
      operstatus: (row) => results[textOf(row['operstatus'])] ?? textOf(row['operstatus']),
      // Goes from code to post and from post to caption: 4 becomes 审批员. A code without a post is
      // tried as a caption key itself.
      usertype: (row) => captionText(Dict.postCn, post_val_to_const[textOf(row['usertype'])] ?? row['usertype']),
      // what isn't traded any more may have its name with it
      [F.FN_STKNAME]: (row) =>
        host.stockName(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])) || textOf(row[F.FN_STKNAME]),
    },
    cellClass(field, row) {
      if (field === F.FN_STKNAME || field === F.FN_STKCODE) return 'yellow1 text-left';
      if (field === F.FN_INSTRQTY) return 'white data';
      if (field === 'operstatus') return `${resultColours[textOf(row[field])] ?? 'white'} text-left`;
      // Keyed by the name of the direction, not by its code, as with the results above.
      if (field === F.FN_BSFLAG_S) return `${businessColours.get(textOf(row[field])) ?? 'white'} text-left`;
      return 'white text-left';
    },
    filters: [],
    sort: [],
    ...{ empty: '没有找到匹配的结果', exportName: '指令流程日志' },
  };
}
