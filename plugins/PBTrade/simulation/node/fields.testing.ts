import type { Hand } from './hand.testing';
import { isSeen, readable } from './layout.testing';

// Fields that are known by the caption beside them, and what is clicked by its text.

/** The one with exactly this text. */
export const named = (selector: string, text: string, place: ParentNode = document): HTMLElement | undefined =>
  [...place.querySelectorAll<HTMLElement>(selector)].find((one) => isSeen(one) && readable(one) === text);

export function fieldIn(place: ParentNode | undefined, caption: string): HTMLElement | null | undefined {
  return named('.caption', caption, place)?.parentElement?.querySelector('input');
}

/** Instead of what was there. */
export async function fill(hand: Hand, field: Element | null | undefined, text: string): Promise<void> {
  await hand.click(field);
  await hand.press('a', { ctrlKey: true });
  await hand.type(text);
}
