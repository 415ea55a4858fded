/*
 * Shows the books of `amaWall`; `BooksPage` does all the rest.
 */
import type { MenuPageProps } from '@ob/renderer';
import { amaWall } from './book-walls';
import { BooksPage } from './books-page';

export default function FeedBooks({ isShown }: MenuPageProps) {
  return <BooksPage wallOf={amaWall} isShown={isShown} />;
}
