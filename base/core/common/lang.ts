import { texts } from './lang-texts';
import { format } from './text';

/** Gives the text of a key, with the arguments in its places "{0}", "{1}" … A key without a text is its own text. */
export type Lookup = (key: string, ...args: unknown[]) => string;
export type LangTable = Readonly<Record<string, string>>;

/** English screens show the keys themselves; the other languages load a table. */
export function lang(load: (language: string) => LangTable, language: string): Lookup {
  const table = language === 'en-us' ? {} : load(language);
  return (key, ...args) => format(Object.hasOwn(table, key) ? table[key]! : key, ...args);
}

let lookup = lang(baseTexts, 'zh-cn');

export const LangUtil = {
  /** The texts that all screens share, in the page's language. */
  Lang: ((key, ...args) => lookup(key, ...args)) as Lookup,

  /** For the start of a page: what is on the screen already keeps its language. */
  use(language: string): void {
    lookup = lang(baseTexts, language);
  },
};

/** The characters of the texts that Hong Kong writes differently, one above the other. */
const simplified =
  '确绝过导篮键盘设预览托仓单认动补没选记录审执现请时货条价汇总废达败签应缴风试债类创级别状态标准监势对冲间删图样档细个简况数综参专统线颜号叠种输码画当买卖担资称涨额换开净产内发连续计获账证场备注';
const traditional =
  '確絕過導籃鍵盤設預覽託倉單認動補沒選記錄審執現請時貨條價彙總廢達敗籤應繳風試債類創級別狀態標準監勢對沖間刪圖樣檔細個簡況數綜參專統線顏號疊種輸碼畫當買賣擔資稱漲額換開淨產內發連續計獲賬證場備註';

function baseTexts(language: string): LangTable {
  if (language !== 'zh-hk') return texts;
  const characters = new Map([...simplified].map((character, index) => [character, traditional[index]]));
  const write = (text: string) => [...text].map((character) => characters.get(character) ?? character).join('');
  return Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, write(text)]));
}
