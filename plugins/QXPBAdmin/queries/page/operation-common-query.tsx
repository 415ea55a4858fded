/*
 * Runs stored query templates that a password unlocks. Leaving the password field loads the
 * templates, choosing one clears the last result, and submitting asks for the columns and then the
 * rows. A shared counter, `turn`, marks the latest action, and answers to earlier ones are
 * dropped. The password goes out encrypted with each request.
 */
import { protectSecrets } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type GridColumn, type TradeRow, textOf } from '@ob/trade';
import { Button, FormRow, type PasswordHandle, PasswordInput, Select } from '@ob/ui';
import { useRef, useState } from 'react';
import { exportWithPreview } from '../../forms/page/export-preview';
import { PagedGrid } from '../../forms/page/paged-grid';
import { askRows } from '../../page/requests';
import './queries.css';

/**
 * Kept as one value, so the grid never gets the columns of one answer with the rows of another.
 */
interface Found {
  readonly headers: readonly GridColumn[];
  readonly rows: readonly TradeRow[];
}

/** Questions that the firm keeps for its operations staff: who gives his password sees those that he may ask. */
export default function OperationCommonQuery() {
  const password = useRef<PasswordHandle>(null);
  const [templates, setTemplates] = useState<readonly TradeRow[]>([]);
  const [templatesno, setTemplate] = useState('');
  const [found, setFound] = useState<Found>({ headers: [], rows: [] });
  const [state, setState] = useState<{ isBusy?: boolean; fault?: string; note?: string; isLocked?: boolean }>({});
  // The password that the templates were last asked with. `unlock` does nothing while it is
  // unchanged, and `search` won't run with a different one.
  const asked = useRef('');
  const turn = useRef(0);

  const cipher = async () => (await protectSecrets(['password'], password.current?.getValue() ?? ''))[0] ?? '';

  /** What was found belongs to the template that was chosen, and to who gave his password. */
  function choose(next: string): void {
    // Makes pending answers outdated: a search begun as turn 4 finds 5 and returns. It then never
    // resets `isBusy` itself, which is why the state is emptied here.
    turn.current++;
    setTemplate(next);
    setFound({ headers: [], rows: [] });
    setState({});
  }

  /** Once it is typed, not with each key. A firm that didn't answer is asked again only when the user says so. */
  async function unlock(isAgain = false): Promise<void> {
    const typed = password.current?.getValue() ?? '';
    if (typed === asked.current && !isAgain) return;
    // Noted before the wait, so that leaving another field of the form meanwhile doesn't ask a
    // second time.
    asked.current = typed;
    setTemplates([]);
    // Has to come before `own` is taken, because it raises the turn; the other way round the
    // answer would always be dropped.
    choose('');
    if (!typed) return;
    const own = turn.current;
    const { rows, fault } = await askRows(ADMIN_PAGE_LBM.OPERATION_COMMON_SELECT, { password: await cipher() });
    if (own !== turn.current) return;
    setTemplates(rows);
    // A fault offers the retry button. An empty list only gets the hint, as asking again with the
    // same password would hardly help.
    setState({ note: fault || (rows.length ? '' : '没有可查询的模板，请核对密码'), isLocked: Boolean(fault) });
  }

  // Enter submits without the field being left, so a changed password can arrive here first. It
  // then loads the templates and searches nothing.
  async function search(): Promise<void> {
    // another password has other templates
    if ((password.current?.getValue() ?? '') !== asked.current) return unlock();
    if (!templatesno || state.isBusy) return;
    const own = ++turn.current;
    setState({ isBusy: true });
    const params = { password: await cipher(), templatesno: Number(templatesno) };
    // Asked twice with the same parameters: '1' brings the column names, '0' the rows.
    const head = await askRows(ADMIN_PAGE_LBM.OPERATION_COMMON_TABLE, { ...params, qryhead: '1' });
    const body = await askRows(ADMIN_PAGE_LBM.OPERATION_COMMON_TABLE, { ...params, qryhead: '0' });
    if (own !== turn.current) return;
    // Replaces the whole state, which also ends `isBusy`. After a fault the earlier result stays,
    // and `stale` says so.
    setState({ fault: head.fault || body.fault });
    // columns and rows belong together
    if (head.fault || body.fault) return;
    // A column named 'FundId' gets the title 'fundid' and keeps 'FundId' as its label. Rows are
    // numbered by position to have a `kid`.
    setFound({
      headers: head.rows.map(({ name }) => ({ title: textOf(name).toLowerCase(), label: textOf(name) })),
      rows: body.rows.map((row, index) => ({ ...row, kid: String(index) })),
    });
  }

  const { isBusy = false, fault = '', note = '', isLocked = false } = state;
  const { headers, rows } = found;
  const stale = fault && `查询失败：${fault}${rows.length ? '，为上次查询的结果' : ''}`;
  return (
    <div className="universal-query">
      <div className="universal-page">
        <form
          className="common-query"
          onBlur={() => void unlock()}
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault();
            void search();
          }}
        >
          <FormRow label="登录密码">
            <PasswordInput ref={password} placeholder="请输入登录密码" />
          </FormRow>
          <FormRow label="查询模板编号" hint={note}>
            <Select
              aria-label="查询模板编号"
              value={templatesno}
              options={templates.map(({ sno, remark }) => ({
                ...{ value: textOf(sno), label: `${textOf(sno)}-${textOf(remark)}` },
              }))}
              onChange={choose}
              empty="请先输入登录密码"
            />
          </FormRow>
          {isLocked && <Button onClick={() => void unlock(true)}>重试</Button>}
          <Button kind="main" type="submit" disabled={isBusy || !templatesno}>
            查询
          </Button>
          <Button
            disabled={!rows.length}
            onClick={() =>
              exportWithPreview({
                title: '运营通用查询导出',
                keyId: 'exportData',
                headers,
                data: rows,
                stale,
              })
            }
          >
            导出
          </Button>
        </form>
        <PagedGrid
          key={headers.map(({ title }) => title).join()}
          keyId={`operationCommon${templatesno}`}
          headers={headers}
          data={rows}
          isLoading={isBusy}
          emptyTip="选择模板后查询"
          stale={stale}
        />
      </div>
    </div>
  );
}
