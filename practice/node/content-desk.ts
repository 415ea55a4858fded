/*
 * Holds uploaded files and the contents that show them, both in memory. Both maps go by the id of
 * the file: a content has no number of its own, and a file carries at most one content. Files come
 * in by the constructor or by upload, manage puts them on show or takes them off, and shown joins
 * the two. Methods that change something answer with an empty text when done and otherwise with
 * the reason.
 */
import { formatDate } from '../../base/core/common/date';
import { splitList, type TradeRow, textOf } from '../../base/core/common/trade/row';

// Files that terminals show, and what is shown: pictures of the home page with the texts and links that belong to them.

/** Answers where a file can be fetched. */
type Publisher = (id: number, filename: string, body: Uint8Array) => string;

/**
 * Measured on the decoded bytes; the base64 text that carries them is about a third longer.
 */
const LARGEST = 10 * 1024 * 1024;

export class ContentDesk {
  private readonly files = new Map<number, TradeRow & { content: string }>();
  private readonly contents = new Map<number, TradeRow>();
  /**
   * The highest id given so far. Ids of removed files aren't given again.
   */
  private last = 0;

  constructor(
    private readonly publish: Publisher,
    private readonly now: () => number,
    pictures: readonly { filename: string; uri: string; body: string }[],
  ) {
    // These pictures have an address already, so they are kept without being published, and each
    // is put on show at once.
    for (const { filename, uri, body } of pictures) {
      const content = Buffer.from(body).toString('base64');
      const id = this.keep({ filename: `${filename}.svg`, filealias: filename, remark: '' }, content, uri, '运营');
      this.contents.set(id, { id, content: filename, labelid: '0', org_types: '1,2,3', jump_link: '', remark: '首页' });
    }
  }

  find({ name, status, current_page, page_size }: TradeRow): TradeRow {
    const wanted = textOf(name).trim();
    // An empty status or name doesn't narrow the search. The file's base64 text is left out of the
    // rows; download is what hands it out.
    const found = [...this.files.values()]
      .filter((file) => !textOf(status) || textOf(status) === file['status'])
      .filter(({ filename, filealias }) => `${textOf(filename)} ${textOf(filealias)}`.includes(wanted))
      .map(({ content: _, ...row }) => row);
    // A missing page or size, or one of 0, falls back to page 1 and 20 rows. Page 2 then takes
    // entries 20 to 39, while total counts what was found before the cut.
    const size = Number(page_size) || 20;
    const page = Number(current_page) || 1;
    const data_list = found.slice((page - 1) * size, page * size);
    return { data_list, current_page: page, page_size: size, total: found.length };
  }

  upload({ filename, filealias, remark, content }: TradeRow, username: string): string {
    // Buffer skips characters that aren't base64 and doesn't throw, so a text with nothing usable
    // in it shows up as an empty body.
    const body = Buffer.from(textOf(content), 'base64');
    if (!body.length) return '文件没有内容';
    if (body.length > LARGEST) return '文件不能超过10MB';
    if (!textOf(filename)) return '文件名称不能为空';
    // The address is made with the id that keep is about to give. Nothing may raise last between
    // these two steps, or the address would carry another id than the file.
    const uri = this.publish(this.last + 1, textOf(filename), body);
    this.keep({ filename, filealias, remark }, textOf(content), uri, username);
    return '';
  }

  download(id: unknown): TradeRow | undefined {
    const file = this.files.get(Number(id));
    return file && { filename: file['filename'], content: file.content };
  }

  /** All of them, or none when one is still shown. */
  remove(ids: unknown): string {
    const wanted = splitList(ids).map(Number);
    const missing = wanted.find((id) => !this.files.has(id));
    if (!wanted.length || missing) return '文件不存在，可能已被删除';
    const used = wanted.find((id) => this.contents.has(id));
    if (used) return `“${textOf(this.files.get(used)?.['filename'])}”正用于运营内容，请先删除该内容`;
    // Deleting starts after the whole list has been checked, so a refusal leaves the files as they
    // were.
    for (const id of wanted) this.files.delete(id);
    return '';
  }

  get shown(): readonly TradeRow[] {
    return [...this.contents.values()].map((row) => {
      const file = this.files.get(Number(row['id']));
      // Name and address are taken from the file at each reading and aren't copied into the
      // content.
      return { ...row, filename: file?.['filename'], uri: file?.['uri'] };
    });
  }

  manage({ action, id, org_types, labelid, content, jump_link, remark }: TradeRow): string {
    const file = Number(id);
    // Taking a content off show leaves its file in place, and from then on remove accepts that
    // file.
    if (action === 'D') return this.contents.delete(file) ? '' : '该内容不存在，可能已被删除';
    if (!this.files.has(file)) return '内容素材不存在，可能已被删除';
    // A content can't be overwritten: to change it, it is deleted and added again.
    if (this.contents.has(file)) return '该素材已用于其他内容';
    if (!textOf(content) || !textOf(org_types)) return '内容说明和机构类型不能为空';
    this.contents.set(file, { id: file, org_types, labelid, content, jump_link, remark });
    return '';
  }

  private keep(fields: TradeRow, content: string, uri: string, username: string): number {
    const id = ++this.last;
    const now = new Date(this.now());
    // The status is a text because find compares it as one. The time loses its leading zero as a
    // number: 093005 becomes 93005.
    this.files.set(id, {
      ...{ ...fields, id, uri, content, username, orgid: '1001', status: '1' },
      // as numbers: before ten o'clock the time has five digits
      ...{ uploaddate: formatDate('yyyyMMdd', now), uploadtime: Number(formatDate('hhmmss', now)) },
    });
    return id;
  }
}
