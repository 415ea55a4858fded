/** The day's instructions, orders, trades, holdings and messages. */
export function BottomTabs() {
  return <section className="panel" aria-label="当日业务" />;
}
