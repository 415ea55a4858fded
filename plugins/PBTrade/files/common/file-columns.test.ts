/*
 * Holds the names and the order of both column lists to the templates: a column that moved fails
 * like a missing one.
 */
import { expect, test } from 'vitest';
import { orderFileTemplates } from '../../../../practice/common/import-templates';
import { cancelFileColumns, instrFileColumns } from './file-columns';

test('what users read about, and what is checked, are the columns of the firm’s templates', () => {
  const headings = [instrFileColumns, cancelFileColumns].map((columns) => columns.map(({ name }) => name).join());
  expect(headings).toEqual(Object.values(orderFileTemplates));
});
