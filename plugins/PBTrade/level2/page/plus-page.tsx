/*
 * A menu page that shows BooksPage with the wall that plusWall gives.
 */
import type { MenuPageProps } from '@ob/renderer';
import { plusWall } from './book-walls';
import { BooksPage } from './books-page';

export default function PlusBooks({ isShown }: MenuPageProps) {
  return <BooksPage wallOf={plusWall} isShown={isShown} />;
}
