/*
 * Puts pictures on the content server and gives back their addresses. Banners are drawn here as
 * SVG from a title, a text and a colour, while uploads are published with the bytes they came
 * with. In both cases the path is built first, and the address is the server's origin followed by
 * it.
 */
import type { ContentServer } from './content-server';

const SIZE = { width: 1200, height: 168 };
const banners = [
  ['休市安排', '节假日前一个交易日夜盘不交易，请提前安排资金', '#1d3c78'],
  ['新功能上线', '多账户指令支持表格导入', '#14505a'],
  ['投资者教育', '警惕场外配资，远离非法荐股', '#3a2f6e'],
] as const;

/** The home page's pictures, one after another. */
export function publishBanners(content: ContentServer): { filename: string; uri: string; body: string }[] {
  // Paths count from 1 in the order of the list, so moving a banner changes its address.
  return banners.map(([filename, text, colour], index) => {
    const path = `/pictures/banner-${index + 1}.svg`;
    const body = picture(filename, text, colour);
    content.publish(path, { type: 'image/svg+xml', body });
    return { filename, uri: content.origin + path, body };
  });
}

const types: Readonly<Record<string, string>> = { svg: 'image/svg+xml', png: 'image/png', jpg: 'image/jpeg' };

/** What administrators have uploaded. */
export function publishUpload(content: ContentServer, id: number, filename: string, body: Uint8Array): string {
  const path = `/pictures/${id}`;
  // The last part after a dot decides, in any case: "a.b.PNG" gives image/png. An unknown ending,
  // or a name like "photo" without a dot, falls back to plain bytes.
  const type = types[filename.split('.').at(-1)?.toLowerCase() ?? ''] ?? 'application/octet-stream';
  content.publish(path, { type, body });
  return content.origin + path;
}

function picture(title: string, text: string, colour: string): string {
  // The view box has the size of the drawing, so the picture scales as a whole; the line in the
  // background is drawn for these measures.
  const { width, height } = SIZE;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}"><defs><linearGradient id="a">
<stop stop-color="#15294f"/><stop offset=".6" stop-color="${colour}"/><stop offset="1" stop-color="#16305f"/></linearGradient></defs>
<rect width="${width}" height="${height}" fill="url(#a)"/>
<path d="M560 140L640 116 720 128 800 88 880 104 960 60 1040 80 1120 44 1200 24" fill="none" stroke="#7fb2ff" stroke-width="2" opacity=".6"/>
<g font-family="sans-serif" fill="#fff"><text x="40" y="72" font-size="36">${title}</text>
<text x="40" y="118" font-size="24" fill="#c3d0ea">${text}</text></g></svg>`;
}
