import { fill } from './fields.testing';
import type { Hand } from './hand.testing';
import { dialogs, isSeen, question, readable } from './layout.testing';
import type { World } from './world.testing';

// What is filled in and answered in dialogs, found by what is written there.

/** What has to be answered, by its title. */
export const titleOf = (asked: Element | undefined): string =>
  asked?.getAttribute('aria-label') || readable(asked?.querySelector('h2')) || '';

export const labelled = (place: Element | undefined, label: string, at = 0): HTMLInputElement | undefined =>
  [...(place?.querySelectorAll<HTMLInputElement>(`[aria-label="${label}"]`) ?? [])].filter(isSeen)[at];

export const buttonIn = (place: Element | undefined, name: RegExp): HTMLElement | undefined =>
  [...(place?.querySelectorAll<HTMLElement>('button, label, [role=tab]') ?? [])].find(
    (one) => isSeen(one) && name.test(readable(one) || one.title),
  );

/** One that can be pressed, beside the one that leaves. */
export const canAgree = (asked: Element): boolean =>
  [...asked.querySelectorAll('footer button')].some(
    (one) => !one.matches(':disabled') && !/取消|关闭/.test(readable(one)),
  );

/** Types what is looked for, and takes it from the list that comes. */
export async function choose({ pass, between }: World, hand: Hand, field: HTMLElement | undefined, text: string) {
  await fill(hand, field, text);
  await pass(between(300, 900));
  await hand.press('Enter');
}

/** Ticks these rows of a list, and no others. Answers whether all of them are there. */
export async function tickRows(hand: Hand, list: Element | undefined, numbers: readonly unknown[]): Promise<boolean> {
  const rows = [...(list?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
  const isMeant = (row: Element) => numbers.some((number) => readable(row).includes(String(number)));
  for (const row of rows)
    if (isMeant(row) !== row.matches('.checked')) await hand.click(row.querySelector('.check_box'));
  return rows.filter(isMeant).length === numbers.length;
}

const results = [
  ['结果未知', 'unknown'],
  ['导入中', 'silent'],
  ['核对中', 'kept'],
  ['未提交', 'kept'],
  ['已提交', 'done'],
  ['成功', 'done'],
  ['失败', 'refused'],
  ['待导入', 'kept'],
  ['有误', 'kept'],
] as const;
/** What a row from a sheet says became of it. */
export const saidOfRow = (row: string) => results.find(([word]) => row.includes(word))?.[1];

/** What all that lies above the page says, without messages that go by themselves. */
export const saidAbove = (): string => dialogs().map(saidIn).join(' | ');
export const saidIn = (asked: Element | undefined) =>
  [...(asked?.children ?? [])]
    .filter((one) => !one.matches('.tm-messages'))
    .map(readable)
    .join(' ');

/** The question as its user has read it. `undefined`: it has gone or changed meanwhile. */
export async function readQuestion({ pass, between }: World): Promise<HTMLElement | undefined> {
  const asked = question();
  const text = saidIn(asked);
  await pass(between(600, 3000));
  return question() === asked && saidIn(asked) === text ? asked : undefined;
}
