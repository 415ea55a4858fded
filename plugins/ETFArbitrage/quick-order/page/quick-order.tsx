/** One security to buy or sell, with its book and its last trades. */
export function QuickOrder() {
  return <section className="panel" aria-label="快速下单" />;
}
