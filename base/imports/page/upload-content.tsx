/*
 * Draws the file picker of an import with its hints: the accepted types, a template to download
 * and tables that explain the fields. A picked file goes to the caller's handleFile, and what that
 * throws is shown in a message box, as are the picker's own errors. The explanations open in a
 * modal, which splits them into tabs when they name any. Template links are looked up by name in
 * CacheStore at each render.
 */
import { useState } from 'react';
import { textOf } from '../../core/common/trade/row';
import { CacheStore } from '../../renderer/page/market';
import { FileImportControl } from '../../ui/page/fields/file-import';
import { Icon } from '../../ui/page/kit/icons';
import { TabStrip } from '../../ui/page/kit/tab-strip';
import { ShowMessageBox } from '../../ui/page/popup/message-box';
import { Modal } from '../../ui/page/popup/modal';
import type { Sheet } from '../../workers/common/sheets';
import './imports.css';

/**
 * The captions are also the keys under which FieldTable reads a tip's rows, so changing one here
 * blanks its column unless the data changes too. The numbers are widths in pixels.
 */
const tipColumns = [
  ['字段', 160],
  ['字段类型', 100],
  ['是否必填', 100],
  ['字段说明', 500],
] as const;

export interface ImportTip {
  description: string;
  templateName?: string;
  /** Of a file with several sheets: its own tab. */
  tab?: string;
  /** What each field of the file means, by the captions of the columns. */
  data: readonly Readonly<Record<string, unknown>>[];
}

export interface UploadContentProps {
  /** With or without the dot. */
  supportType?: readonly string[];
  /** The columns that a file must have. */
  headers?: readonly string[];
  /** Cells that show percents are read as they look. */
  showsPercents?: boolean;
  /**
   * May throw or reject with an Error whose message users can read: UploadContent shows it.
   */
  handleFile?(file: { data: Sheet['rows']; sheets: readonly Sheet[]; path: string }): void | Promise<void>;
  handleFilePath?(path: string): void;
  /** A file that the firm hands out. */
  templateName?: string;
  tipsConfig?: { title: string; configs: readonly ImportTip[] };
}

/**
 * Takes one leading dot off, so that ".csv" and "csv" both come out as "csv"; the hint below the
 * button puts the dot back.
 */
const types = (given: readonly string[]) => given.map((type) => type.replace(/^\./, ''));
const tell = (message: string) => ShowMessageBox('提示', message);

/** Where users choose a file to import, and learn what it has to look like. */
export function UploadContent(props: UploadContentProps) {
  const {
    supportType = ['csv', 'xls'],
    headers = [],
    showsPercents,
    handleFile,
    handleFilePath,
    templateName,
    tipsConfig,
  } = props;
  return (
    <div className="upload-content">
      <span className="upload-tools">
        <FileImportControl
          size="s"
          kind="main"
          option={{ allowFileTypeArr: types(supportType), allowFileHeader: headers, iconvDecode: 'gbk', showsPercents }}
          onChange={async (file) => {
            // what the file lacks is told here too
            try {
              // Awaited, or the rejection of an async handler would slip past the catch below.
              await handleFile?.(file);
            } catch (error) {
              tell((error as Error).message);
            }
          }}
          onFilePathChange={handleFilePath}
          onError={tell}
        />
        {templateName && <TemplateLink name={templateName} text="模板下载" />}
        {tipsConfig && (
          <button
            type="button"
            className="tm-icon-button"
            aria-label={tipsConfig.title}
            title={tipsConfig.title}
            onClick={() => showTips(tipsConfig)}
          >
            <Icon name="info" />
          </button>
        )}
      </span>
      <small>
        支持文件拓展名：
        {types(supportType)
          .map((type) => `.${type}`)
          .join(',')}
      </small>
    </div>
  );
}

/** Where the firm hands out a file to be filled in. */
export function TemplateLink({
  name,
  text,
  tip = '点击下载导出格式文件模板',
}: {
  name: string;
  text: string;
  tip?: string;
}) {
  // Blank when the store knows no file of this name; the text then stands without a link.
  const path = textOf(CacheStore.getStaticFileInfoByName(name)?.['resource_path']);
  if (!path) return <span>{text}</span>;
  return (
    <a className="tm-button link" href={path} target="_blank" rel="noreferrer" title={tip}>
      {text}
    </a>
  );
}

function showTips({ title, configs }: NonNullable<UploadContentProps['tipsConfig']>): void {
  Modal.show({
    title,
    className: 'Standard PreUpload-ImportTips',
    buttons: ['关闭'],
    content: <ImportTips configs={configs} />,
    onBtnClick: () => true,
  });
}

export function ImportTips({ configs }: { configs: readonly ImportTip[] }) {
  // Tips without a tab, or with a blank one, add nothing here. When none has a tab the list is
  // empty and the tips are drawn one under the other, each with its own heading.
  const tabs = configs.flatMap(({ tab }) => (tab ? [{ id: tab, label: tab }] : []));
  // Hooks must run in the same order at each render, so this stands before the early return. It
  // starts undefined when there are no tabs.
  const [chosen, setChosen] = useState(tabs[0]?.id);
  const [first] = configs;
  if (!first || !tabs.length) return configs.map((config) => <Fields key={config.description} {...config} />);
  return (
    <>
      <Heading {...first} />
      <TabStrip label="工作表" tabs={tabs} value={chosen ?? ''} onChange={setChosen} />
      {configs.map(({ tab, data }) => tab === chosen && <FieldTable key={tab} data={data} />)}
    </>
  );
}

const Fields = (tip: ImportTip) => (
  <section className="import-tips">
    <Heading {...tip} />
    <FieldTable data={tip.data} />
  </section>
);

const Heading = ({ description, templateName }: ImportTip) => (
  <p>
    {description}:{templateName && <TemplateLink name={templateName} text="下载模板" />}
  </p>
);

/**
 * The height grows with the rows: 30 + 27 * 3 = 111 pixels for three of them. Rows are keyed by
 * kid, or by their place where they have none.
 */
const FieldTable = ({ data }: Pick<ImportTip, 'data'>) => (
  <div className="import-tips">
    <table style={{ height: 30 + 27 * data.length }}>
      <thead>
        <tr>
          {tipColumns.map(([caption, width]) => (
            <th key={caption} style={{ width }}>
              {caption}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {data.map((row, at) => (
          <tr key={textOf(row['kid'] ?? at)}>
            {tipColumns.map(([caption]) => (
              <td key={caption}>{textOf(row[caption])}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
);
