import { agCacheStore, CacheStore } from '@ob/renderer';
import { ADMIN_PAGE_LBM, processLog, SYS_PARAMS, type TradeRow, textOf } from '@ob/trade';
import { Button, Checkbox, confirm, Empty, Icon, MultipleCombobox, Veil } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { CodesSelect } from '../../forms/page/choices';
import { type AdminDialogProps, CHANGED_MEANWHILE, Explained, Fault, saved, useSaving } from '../../page/admin-dialog';
import { dictionaries } from '../../page/admin-host';
import { askRows, change } from '../../page/requests';
import {
  choiceText,
  emptyRight,
  fundRightData,
  isSameRights,
  type ProductRight,
  productRightsOf,
  setChoice,
  setFlag,
} from '../common/product-rights';
import '../rights.css';

export interface OperateRightProps extends AdminDialogProps {
  userInfo: TradeRow;
  /** Organisations that the user sees: products of others aren't for him. */
  origId: readonly string[];
}

const names: Readonly<Record<string, string>> = { 0: '@fund', 1: '@asset', 2: '@comb' };
const nameOf = (layer: string, id: string): string =>
  (names[layer] && dictionaries.getDictSubItemName(names[layer], id)) || id;
const ROW = 27;
/** A third more than is in sight: the height of the table. */
const IN_SIGHT = 16;

const namesOf = (dictitem: string, codes: string): string =>
  codes === '@' ? '全部' : dictionaries.getMultiSubItemName(dictitem, codes);

/** What a user may do with products, their asset units and combinations. */
export function OperateRightDialog(props: OperateRightProps) {
  const { userInfo, origId, doAction } = props;
  const { userid, username, orgid } = userInfo;
  const disabled = textOf(CacheStore.data.sysParam[SYS_PARAMS.DISABLED_AUTO_QUERY_ORG]?.['paramvalue']).split(',');
  const isAsked = disabled.includes(textOf(orgid));
  const [offered, setOffered] = useState<readonly { value: string; label: string }[]>([]);
  const [chosen, setChosen] = useState<readonly { value: string | number; label: string | number }[]>([]);
  const [loaded, setLoaded] = useState<readonly ProductRight[]>([]);
  const [lines, setLines] = useState<readonly ProductRight[]>([]);
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  const [autoSelectChild, setAutoSelectChild] = useState(false);
  const [isBusy, setBusy] = useState(true);
  const [unread, setUnread] = useState('');
  const [top, setTop] = useState(0);

  /** What the lines were made of. */
  const shownTree = useRef<{ rows: readonly TradeRow[]; fundids: string | undefined }>({
    rows: [],
    fundids: undefined,
  });

  /** Lines are saved whole: what a colleague has taken away since would be back. */
  async function changedMeanwhile(): Promise<string> {
    const { rows, fundids } = shownTree.current;
    const existing = await askExisting();
    if (existing.fault) return `${existing.fault}，未保存`;
    const now = productRightsOf(rows, existing.rows, textOf(userid), { nameOf });
    if (isSameRights(now, loaded)) return '';
    await load(fundids);
    return CHANGED_MEANWHILE;
  }

  const askExisting = () =>
    askRows(ADMIN_PAGE_LBM.QUERY_USER_PRODUCT_RIGHT, { userid, layer: '', fundid: '', projectid: '', combid: '' });

  async function load(fundids?: string): Promise<void> {
    setBusy(true);
    // what was set meanwhile counts, and rights that aren't known are no missing ones
    const [existing, tree] = await Promise.all([
      askExisting(),
      askRows(ADMIN_PAGE_LBM.QUERY_PROD_ASSET_COMB, { targetuserid: userid, ...(fundids && { fundids }) }),
    ]);
    setBusy(false);
    const fault = existing.fault || tree.fault;
    setUnread(fault);
    if (fault) return;
    const next = productRightsOf(tree.rows, existing.rows, textOf(userid), { nameOf });
    shownTree.current = { rows: tree.rows, fundids };
    setLoaded(next);
    setLines(next);
    setTop(0);
  }

  async function begin(): Promise<void> {
    setBusy(true);
    const tables = await agCacheStore.getCacheConfigData(['@fund', '@asset', '@comb']);
    const seen = new Map((tables['@fund'] ?? []).map((row) => [textOf(row['fundid']), textOf(row['orgid'])]));
    const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_FUND_PRODUCT_RIGHT, { targetuserid: userid });
    const ids = [...new Set(rows.map(({ fundid }) => textOf(fundid)))];
    const isVisible = (id: string) => !seen.get(id) || origId.includes(seen.get(id)!);
    setOffered(ids.filter(isVisible).map((value) => ({ value, label: `${value} - ${nameOf('0', value)}` })));
    setUnread(fault);
    if (fault || isAsked) setBusy(false);
    else await load();
  }
  const begun = useEffectEvent(begin);
  useEffect(() => void begun(), []);

  const query = () => {
    if (chosen.length) return load(chosen.map(({ value }) => value).join());
    setLoaded([]);
    setLines([]);
    return undefined;
  };

  const data = fundRightData(lines, loaded);
  const queryOthers = async () => {
    const message = '已修改的产品权限尚未保存，重新查询后将丢失。是否继续？';
    if (!data.rows.length || (await confirm({ title: '询问', message }))) await query();
  };
  const fault = useSaving(props, !isBusy && !unread, async () => {
    if (!data.rows.length) return '';
    const bare = emptyRight(lines, loaded);
    if (bare) return `【${bare.fundname}】有操作权限，请选择业务操作权限`;
    const refusal = await changedMeanwhile();
    if (refusal) return refusal;
    return saved(change(ADMIN_PAGE_LBM.SET_OPRATE_RIGHT, { userid, fundrightdata: data }), doAction);
  });

  const shown = lines.filter(({ key }) => {
    const parts = key.split('-');
    return parts.every((_, at) => at === 0 || !folded.has(parts.slice(0, at).join('-')));
  });
  const first = Math.max(0, Math.min(Math.floor(top / ROW) - 2, shown.length - IN_SIGHT));
  const fold = (key: string) => {
    const next = new Set(folded);
    if (!next.delete(key)) next.add(key);
    setFolded(next);
  };
  /** `type` is what was changed. */
  const edit = ({ key, layer }: ProductRight, type: string, next: readonly ProductRight[]) => {
    if (layer !== '0') processLog.info(`[产品操作权限][setNotFundTreeData][type: ${type}][修改数据对应索引: ${key}]`);
    setLines(next);
  };
  const flag = (line: ProductRight, name: 'qryflag' | 'operflag', caption: string) => (
    <td>
      <Checkbox
        label={`${line.fundname} ${caption}`}
        checked={line[name] === '1'}
        onChange={(isOn) => edit(line, name, setFlag(lines, line.key, name, isOn ? '1' : '0', autoSelectChild))}
      />
    </td>
  );
  const choice = (line: ProductRight, name: 'traderight' | 'pt_investkind', dictitem: string, caption: string) => {
    const options = dictionaries.getSelectOptions(dictitem, { onlyNames: true });
    return (
      <td title={namesOf(dictitem, line[name])}>
        <CodesSelect
          label={`${line.fundname} ${caption}`}
          options={options}
          value={line[name]}
          disabled={line.operflag === '0' || autoSelectChild}
          onChange={(codes) =>
            edit(line, name, setChoice(lines, line.key, name, choiceText(codes, options, line[name])))
          }
        />
      </td>
    );
  };
  return (
    <>
      <Explained>
        设置用户 【{textOf(userid)}.{textOf(username)}】的产品操作权限, 当前操作用户必须有该产品的查询/操作权限,
        待设置的用户必须有相应产品的机构设置权限
      </Explained>
      <div className="admin-asked">
        {isAsked && (
          <>
            <span>产品</span>
            <MultipleCombobox
              aria-label="产品"
              placeholder="请选择"
              options={offered}
              value={chosen}
              onSelect={setChosen}
            />
            <Button kind="main" disabled={isBusy} onClick={() => void queryOthers()}>
              查询
            </Button>
          </>
        )}
        <Checkbox checked={autoSelectChild} onChange={setAutoSelectChild}>
          自动选择下级节点
        </Checkbox>
      </div>
      <Veil
        className="product-rights"
        loading={isBusy}
        tip="加载中..."
        stale={
          unread && (
            <>
              {unread}，暂不能设置
              <Button size="s" onClick={() => void (isAsked && offered.length ? query() : begin())}>
                重试
              </Button>
            </>
          )
        }
      >
        <div className="rows" onScroll={({ currentTarget }) => setTop(currentTarget.scrollTop)}>
          <table aria-label="产品操作权限">
            <colgroup>
              {[300, 50, 50, 100, 300, 140].map((width, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: they never change
                <col key={at} width={width} />
              ))}
            </colgroup>
            <thead>
              <tr>
                <th>产品/资产单元组合</th>
                <th>查询</th>
                <th>操作</th>
                <th>业务操作权限</th>
                <th>业务操作权限</th>
                <th>投资范围</th>
              </tr>
            </thead>
            <tbody>
              <tr style={{ height: first * ROW }} />
              {shown.slice(first, first + IN_SIGHT).map((line) => {
                const hasMore = lines.some(({ key }) => key.startsWith(`${line.key}-`));
                const depth = line.key.split('-').length - 1;
                return (
                  <tr key={line.key} className={line === loaded.find(({ key }) => key === line.key) ? '' : 'changed'}>
                    <td style={{ paddingLeft: 8 + depth * 18 }}>
                      <button
                        type="button"
                        className="bare fold"
                        disabled={!hasMore}
                        aria-expanded={hasMore ? !folded.has(line.key) : undefined}
                        onClick={() => fold(line.key)}
                      >
                        <span className="mark">
                          {hasMore && <Icon name={folded.has(line.key) ? 'right' : 'down'} size={12} />}
                        </span>
                        {line.fundname}
                      </button>
                    </td>
                    {flag(line, 'qryflag', '查询')}
                    {flag(line, 'operflag', '操作')}
                    <td>{line.traderight}</td>
                    {choice(line, 'traderight', '50061', '业务操作权限')}
                    {choice(line, 'pt_investkind', '90035', '投资范围')}
                  </tr>
                );
              })}
              <tr style={{ height: Math.max(0, shown.length - first - IN_SIGHT) * ROW }} />
            </tbody>
          </table>
          {!lines.length && !isBusy && !unread && <Empty title={isAsked ? '请选择产品后查询' : '没有可以设置的产品'} />}
        </div>
      </Veil>
      <Fault>{fault}</Fault>
    </>
  );
}
