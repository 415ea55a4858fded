const markets: Readonly<Record<string, string>> = {
  sh: '沪',
  sz: '深',
  ggt: '港股通(沪)',
  szgt: '港股通(深)',
  NT: '北',
  sect: '板块',
};

/** Behind the name of a security: its code, its market, and whether it can be bought on credit. */
export function StockMarks({ market, code, credit }: { market: string; code: string; credit?: number | undefined }) {
  return (
    <small>
      {code}
      <span>{markets[market] ?? market}</span>
      {Boolean(credit) && <span title="融资融券标的">R</span>}
    </small>
  );
}
