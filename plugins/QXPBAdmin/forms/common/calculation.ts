import { parseExactly, type TradeRow, textOf } from '@ob/trade';

// What the firm works out about a security, line by line. Its answer is a text in a text.

const read = (text: unknown): TradeRow => {
  try {
    return Object(typeof text === 'string' ? parseExactly(text) : text) as TradeRow;
  } catch {
    return {};
  }
};

export function calculationLines(answer: unknown): string[] {
  const told = Object(answer) as TradeRow;
  const outer = read((Object(told['data']) as TradeRow)['data'] ?? told['data']);
  const inner = read(outer['data']);
  const lines = inner['data'] || inner['errorMsg'] || inner['errmsg'] || outer['errorMsg'] || told['errmsg'];
  const shown = (Array.isArray(lines) ? lines : [lines])
    .map((line) => (line !== null && typeof line === 'object' ? JSON.stringify(line) : textOf(line)))
    .filter(Boolean);
  return shown.length ? shown : ['没有计算结果'];
}
