import type { MenuPageProps } from '@ob/renderer';
import { FastDeskView } from './fast-desk-view';
import { screens } from './fast-host';

/** One account, traded by keys alone. */
export default function FastPage({ isShown }: MenuPageProps) {
  return <FastDeskView screen={screens.fast} isShown={isShown} />;
}
