/*
 * Draws the form bodies for classes that are plain lists of members: securities by code, or
 * companies by credit code. Members is the shared part, with file import, search and the grid;
 * each of the two forms gives it a field for typing, its columns and a function that reads a
 * file's rows. The editor owns the members, the search text and the tips, so typed and imported
 * members end up in the same list. The forms keep only what is being typed.
 */
import type { GridColumn, TradeRow } from '@ob/trade';
import {
  Button,
  confirm,
  FileImportControl,
  FormRow,
  type Security,
  StockInput,
  TemplateLink,
  TextField,
  Veil,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { opManagerApi, securityLookup } from '../../page/op-host';
import {
  type CodeClassifyEditor,
  type CreditCodeClassifyEditor,
  companyOf,
  type ImportResult,
  isAccepted,
  isCreditCode,
  memberOf,
  readCompanies,
  readSecurities,
} from '../common/list-editors';
import { memberGrid } from './classify-grid';
import { showImportResult } from './import-result';

/**
 * The last column of both grids; it has no data of its own to sort by.
 */
const operation: GridColumn = { title: 'operation', label: '操作', width: 70, sortable: false, isDrawn: true };
const stockColumns: readonly GridColumn[] = [
  { title: 'marketname', label: '市场', width: 90 },
  { title: 'code', label: '证券代码', width: 110 },
  { title: 'name', label: '证券名称', width: 190 },
  operation,
];
const companyColumns: readonly GridColumn[] = [
  { title: 'code', label: '统一社会信用代码', width: 180 },
  { title: 'name', label: '企业名称', width: 210 },
  operation,
];

/**
 * A message with a single button, for import problems that concern no particular field.
 */
const tell = (message: string) => void confirm({ message, cancelText: '' });

type ListEditor = CodeClassifyEditor | CreditCodeClassifyEditor;

/**
 * What differs between the two lists. The headers are those a file has to have, and they also
 * decide how the result of an import is shown.
 */
interface MembersProps {
  editor: ListEditor;
  columns: readonly GridColumn[];
  headers: readonly string[];
  template: string;
  /** What is typed to add one. */
  field: ReactNode;
  doubleTip: string;
  /**
   * Turns the rows of a file into members and faulty lines; it may have to ask elsewhere, hence
   * the promise.
   */
  read(rows: readonly TradeRow[]): Promise<ImportResult>;
}

/** Members are typed or come from a file, and stand in a list that can be searched. */
const Members = observer(function Members(props: MembersProps) {
  const { editor, columns, headers, template, field, doubleTip, read } = props;
  const { filterList: shown, filterStock, isDouble, isReading } = editor;
  // Made once, so that React keeps the same grid across renders. The remove button gives back the
  // row's kid, by which the editor finds the member.
  const [Grid] = useState(() => memberGrid(({ kid }) => editor.remove(kid)));
  async function take(rows: readonly TradeRow[]): Promise<void> {
    try {
      // The promise itself is handed to the editor, not its result, so the editor can know that
      // reading is under way. A 'market' header marks a file of securities: ['market', 'stkcode']
      // does, ['compcode'] doesn't.
      showImportResult(await editor.replace(read(rows)), headers.includes('market'));
    } catch (error) {
      // If reading or replacing fails as a whole, one message tells so; single faulty lines come
      // with the result instead.
      tell(`导入未完成：${(error as Error).message}`);
    }
  }
  return (
    <>
      <div className="tm-form">
        <FormRow label="添加代码" group>
          {field}
          <FileImportControl
            option={{ allowFileTypeArr: ['csv'], allowFileHeader: headers, iconvDecode: 'gbk' }}
            busy={isReading}
            onChange={({ data }) => void take(data)}
            onError={tell}
          />
          <TemplateLink name={template} text="模板下载" />
        </FormRow>
      </div>
      <button type="button" className="bare double-tip" hidden={!isDouble} onClick={() => editor.hideTip()}>
        {doubleTip}
      </button>
      <div className="members-head">
        <h3>已选代码({shown.length})</h3>
        <TextField
          aria-label="已选代码搜索"
          placeholder="已选代码搜索"
          value={filterStock}
          onChange={({ target }) => editor.search(target.value)}
        />
      </div>
      <Veil className="members" loading={isReading} tip="文件读取中...">
        <Grid
          name="OpManagerClassMembers"
          headers={columns}
          data={shown.map((member): TradeRow => ({ ...member }))}
          flatten
          paginationVisible={false}
          empty={filterStock ? '没有匹配的代码' : '暂无代码'}
          {...{ keySupport: true }}
        />
      </Veil>
    </>
  );
});

/**
 * An empty choice, which clears the input once a security has been added.
 */
const none: Security = { stkcode: '', market: '', name: '' };

export function CodeForm({ editor }: { editor: CodeClassifyEditor }) {
  const [stock, setStock] = useState(none);
  const add = (chosen: Security) => {
    // The tip about a double belongs to the previous attempt, so it goes before the next one may
    // raise it again.
    editor.hideTip();
    // An input without a code isn't offered to the editor. If the editor doesn't take the
    // security, it stays in the field for the user to see; if it does, the field is emptied for
    // the next one.
    const isNew = Boolean(chosen.stkcode) && editor.add(memberOf(chosen as unknown as TradeRow));
    setStock(isNew ? none : chosen);
  };
  return (
    <Members
      editor={editor}
      columns={stockColumns}
      headers={['market', 'stkcode']}
      template="导入格式文件模板"
      doubleTip="已添加该证券代码"
      field={
        <StockInput
          aria-label="证券代码"
          stockSetType="all"
          maxLength={8}
          value={stock}
          optionsFilter={(one) => isAccepted(one as unknown as TradeRow, securityLookup.today())}
          onInputStock={add}
          width={190}
        />
      }
      read={(rows) => readSecurities(rows, securityLookup)}
    />
  );
}

export function CreditCodeForm({ editor }: { editor: CreditCodeClassifyEditor }) {
  const [code, setCode] = useState('');
  const [isAsking, setAsking] = useState(false);
  async function add(): Promise<void> {
    // Checked before asking, so an incomplete code costs no request.
    if (!isCreditCode(code)) return editor.tell('请输入18位统一社会信用代码');
    setAsking(true);
    try {
      // The query takes many codes and answers with a map; here it is asked for one. A code
      // without a name in the map has no company and isn't added.
      const name = (await opManagerApi.queryRegisterCompany([code])).get(code);
      if (!name) editor.tell('没有该信用代码对应的企业');
      else if (editor.add(companyOf(code, name))) setCode('');
    } catch (error) {
      editor.tell((error as Error).message);
    } finally {
      // Also after a failure, or the button would stay busy and Enter would do nothing.
      setAsking(false);
    }
  }
  return (
    <Members
      editor={editor}
      columns={companyColumns}
      headers={['compcode']}
      template="企业信用代码导入模板"
      doubleTip="已添加该信用代码"
      field={
        <>
          <TextField
            aria-label="信用代码"
            placeholder="统一社会信用代码"
            maxLength={18}
            value={code}
            onChange={({ target }) => {
              // Pasted blanks and small letters are put right while typing, so the check and the
              // query see the code in one form only.
              setCode(target.value.trim().toUpperCase());
              editor.hideTip();
            }}
            onKeyDown={(event) => {
              // With nothing typed, Enter is left to whatever surrounds the field.
              if (event.key !== 'Enter' || !code) return;
              // the key is meant for the field, not for the popup around it
              event.preventDefault();
              event.stopPropagation();
              // The button shows itself as busy, but the key needs its own guard against a second
              // request for the same code.
              if (!isAsking) void add();
            }}
          />
          <Button busy={isAsking} disabled={!code} onClick={() => void add()}>
            添加
          </Button>
        </>
      }
      read={(rows) => readCompanies(rows, opManagerApi.queryRegisterCompany)}
    />
  );
}
