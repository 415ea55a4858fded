import type { ListPage } from '@ob/trade';

type Asked = Pick<ListPage, 'form' | 'asked'>;

/** What each question was taken over from. */
const origins = new WeakMap<object, object>();
const originOf = (asked: object) => origins.get(asked) ?? asked;

/**
 * Another list of the same screen answers what the one before has answered: the question that was sent, whatever its form says
 * by now. That goes over, too, and is sent by whoever means it. A question that was sent again since is asked anew.
 */
export function takeOver(from: Asked, to: Asked): void {
  const { form } = to;
  if (!from.form || !form) return;
  const fill = (values: object) => {
    for (const [name, value] of Object.entries(values)) if (form.has(name)) form.$(name).value = value;
  };
  const { asked } = from;
  if (asked && (!to.asked || originOf(asked) !== originOf(to.asked))) {
    fill(asked);
    const before = to.asked;
    // it asks at once, or not at all
    void form.submit();
    if (to.asked && to.asked !== before) origins.set(to.asked, originOf(asked));
  }
  fill(Object.fromEntries(from.form.fields.map(({ name, value }) => [name, value])));
}
