import { pageContext } from './page-context';

/** Something that has to be put away before the terminal ends. It has three seconds. */
export function atQuit(save: () => void | Promise<void>): void {
  pageContext().onQuit?.(save);
}
