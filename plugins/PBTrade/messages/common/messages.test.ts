/*
 * Checks how a notice becomes lines of text and how the notice store keeps what was read. The
 * first part needs no store, only a host that looks up accounts; the second drives one store
 * through pushes, reading and a change of user.
 */
import { messageLines } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { Notices } from '../../data/common/notices';

/**
 * Knows account 1 alone, so a row of account 2 shows an empty account text.
 */
const host = { account: (id: unknown) => (id === 1 ? { fundname: '云舟', projectname: '一号' } : undefined) };
const notice = { NOTICE_DATE: '20261231093005', notice_remark: '成交300' };

test.each([
  ['a match', { projectid: 1, NOTICESUBTYPE: 'b' }, ['云舟/一号', '成交消息', '普通']],
  ['an account that is not the user’s', { projectid: 2, NOTICESUBTYPE: '7' }, ['', '风控消息', '重要']],
  ['a kind without a name', { NOTICESUBTYPE: 'smart' }, ['', '', '']],
  ['an unknown kind', {}, ['', '', '']],
])('a message says what it is about: %s', (_name, row, said) => {
  const lines = messageLines(host, { ...notice, ...row }).map(([, text]) => text);
  expect(lines).toEqual(['2026-12-31 09:30:05', ...said, '成交300']);
});

test('what was read stays read when it is pushed again, and is nobody else’s', () => {
  const emit = vi.fn();
  const notices = new Notices({ emit });
  notices.belongTo(1);
  const push = () => ['a', 'b'].map((kid) => ({ kid, NOTICE_ISREAD: false }));
  notices.receive(push());
  // An unknown kid must change nothing: of two messages one stays unread.
  notices.read(['a', 'unknown']);
  notices.receive(push());
  expect([notices.unread, notices.rows.get('a')]).toEqual([1, { kid: 'a', NOTICE_ISREAD: true }]);
  expect(emit).toHaveBeenLastCalledWith('CacheNoticeUnreadNum', 1);
  // The same user again keeps both rows; another one empties the store.
  notices.belongTo(1);
  expect(notices.rows.size).toBe(2);
  notices.belongTo(2);
  expect([notices.rows.size, notices.unread]).toEqual([0, 0]);
});
