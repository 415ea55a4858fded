import { CacheStore } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { Modal, TabStrip } from '@ob/ui';
import { useState } from 'react';
import { cancelFileColumns, type FileColumn, instrFileColumns } from '../common/file-columns';

// What other programs have to write into their files.

const TEMPLATE = '文件单导入模板';
const captions = ['序号', '字段', '类型', '最大长度', '是否必填', '说明', '取值字典'];
const kinds = [
  { id: 'instr', label: '报单文件', name: 'instr_编号.csv', columns: instrFileColumns },
  { id: 'cancel', label: '撤单文件', name: 'cancel_编号.csv', columns: cancelFileColumns },
] as const;

export function showFileHelp(): void {
  Modal.show({
    ...{ title: '文件单说明', className: 'file-help', style: { width: 980 }, buttons: ['关闭'] },
    ...{ content: <FileHelp />, onBtnClick: () => true },
  });
}

function FileHelp() {
  const [chosen, setChosen] = useState<(typeof kinds)[number]['id']>('instr');
  const { name, columns } = kinds.find(({ id }) => id === chosen)!;
  const path = textOf(CacheStore.getStaticFileInfoByName(TEMPLATE)?.['resource_path']);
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
              {captions.map((caption) => (
                <th key={caption}>{caption}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {columns.map((column, index) => (
              <ColumnRow key={column.name} column={column} number={index + 1} />
            ))}
          </tbody>
        </table>
      </div>
    </>
  );
}

function ColumnRow({ column, number }: { column: FileColumn; number: number }) {
  const { name, type, maxLength, isRequired, meaning, values = [] } = column;
  return (
    <tr>
      <td>{number}</td>
      <td>{name}</td>
      <td>{type}</td>
      <td>{maxLength}</td>
      <td>{isRequired ? '是' : '否'}</td>
      <td>{meaning}</td>
      <td>
        {values.map(([code, text]) => (
          <span key={code}>
            {code} {text}
          </span>
        ))}
      </td>
    </tr>
  );
}
