/*
 * Shows a dialog that explains the CSV files other programs hand in, with one tab for each kind of
 * file. Its two exported functions pass a caption and a list of kinds to the same helper, which
 * opens the modal. The chosen tab is the dialog's sole state; file name, table rows and the
 * optional column of codes are worked out from it at each render.
 */
import { CacheStore } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { Modal, TabStrip } from '@ob/ui';
import { useState } from 'react';
import { cancelFileColumns, type FileColumn, instrFileColumns } from '../common/file-columns';
import { taskFileColumns } from '../common/task-columns';

// What other programs have to write into their files.

const captions = ['序号', '字段', '类型', '最大长度', '是否必填', '说明', '取值字典'];
interface FileKind {
  readonly id: string;
  readonly label: string;
  /** What such a file is called. */
  readonly name: string;
  readonly columns: readonly FileColumn[];
}
const orderKinds: readonly FileKind[] = [
  { id: 'instr', label: '报单文件', name: 'instr_编号.csv', columns: instrFileColumns },
  { id: 'cancel', label: '撤单文件', name: 'cancel_编号.csv', columns: cancelFileColumns },
];
const taskKinds: readonly FileKind[] = [
  { id: 'task_new', label: '任务创建', name: 'task_new.时间.csv', columns: taskFileColumns.task_new },
  { id: 'task_modify', label: '任务修改', name: 'task_modify.时间.csv', columns: taskFileColumns.task_modify },
  { id: 'task_cancel', label: '任务停止', name: 'task_cancel.时间.csv', columns: taskFileColumns.task_cancel },
];

export const showFileHelp = (): void => showHelp('文件单', orderKinds);
export const showTaskFileHelp = (): void => showHelp('策略单', taskKinds);

/**
 * The caption serves twice: '文件单' gives the title '文件单说明' and the template name '文件单导入模板'. That
 * name is also the key by which the template is looked up, so rewording a caption changes which
 * template is found.
 */
function showHelp(caption: string, kinds: readonly FileKind[]): void {
  Modal.show({
    ...{ title: `${caption}说明`, className: 'file-help', style: { width: 980 }, buttons: ['关闭'] },
    ...{ content: <FileHelp template={`${caption}导入模板`} kinds={kinds} />, onBtnClick: () => true },
  });
}

function FileHelp({ template, kinds }: { template: string; kinds: readonly FileKind[] }) {
  // Needs at least one kind, and ids that differ, since the lookup below takes the first match.
  const [chosen, setChosen] = useState(kinds[0]!.id);
  const { name, columns } = kinds.find(({ id }) => id === chosen)!;
  // One column with codes is enough to give the whole table its seventh heading. Otherwise
  // slice(0, -1) drops the last caption, so '取值字典' has to stay at the end of the captions.
  const hasValues = columns.some(({ values }) => values);
  // If this comes out empty, the download link is left out and the rest of the dialog still shows.
  const path = textOf(CacheStore.getStaticFileInfoByName(template)?.['resource_path']);
  return (
    <>
      <p>
        模板的数据格式参照以下:
        {path && (
          <a className="tm-button link" href={path} target="_blank" rel="noreferrer" title="点击下载导出格式文件模板">
            下载模板
          </a>
        )}
      </p>
      <TabStrip label="文件类别" tabs={kinds} value={chosen} onChange={setChosen} />
      <p>文件名为 {name}，首行为字段名，字段以逗号分隔，列的顺序不限。写完后再放入文件夹，或先以其他名称写入再改名。</p>
      <div className="rows">
        <table>
          <thead>
            <tr>
              {captions.slice(0, hasValues ? undefined : -1).map((caption) => (
                <th key={caption}>{caption}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {columns.map((column, index) => (
              <ColumnRow key={column.name} {...{ column, hasValues }} number={index + 1} />
            ))}
          </tbody>
        </table>
      </div>
    </>
  );
}

function ColumnRow({ column, number, hasValues }: { column: FileColumn; number: number; hasValues: boolean }) {
  // The empty default lets a column without codes still draw its cell when another column has
  // some, so that rows stay as wide as the heading.
  const { name, type, maxLength, isRequired, meaning, values = [] } = column;
  return (
    <tr>
      <td>{number}</td>
      <td>{name}</td>
      <td>{type}</td>
      <td>{maxLength}</td>
      <td>{isRequired ? '是' : '否'}</td>
      <td>{meaning}</td>
      {hasValues && (
        <td>
          {values.map(([code, text]) => (
            <span key={code}>
              {code} {text}
            </span>
          ))}
        </td>
      )}
    </tr>
  );
}
