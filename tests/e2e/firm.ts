// The practice firm, built as the terminal's own programs are. Of its sources each test file would load hundreds anew, and
// run them slower: a quarter of what a login costs.
import { createRequire } from 'node:module';
import type * as firm from './node/firm.entry';

export type { Practice } from '../../practice/node/practice';
export const { startPractice }: typeof firm = createRequire(import.meta.url)('../../dist/node/firm.js');
